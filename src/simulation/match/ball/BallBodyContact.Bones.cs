namespace Simulation;

// Where the bones of a player are at a frame of his clip.
public static partial class BallBodyContact
{
    /// <summary>Returns the matrix of a bone at a clip frame. `rootPosition`: receives the root motion of the clip, with
    /// `heightOnly` only its height. `inPlace`: keeps the root on its spot and the body upright.</summary>
    internal static SFixMatrix GetNodeMatrix(Rig rig, string node, AnimClip clip, int frame, SFix heading,
        ref FixVector3 rootPosition, FixVector3 scale, bool heightOnly, bool inPlace)
    {
        HumanoidNodeRef info = rig.GetNodeInfo(node);
        SFixMatrix local = GetLocalMatrix(info, clip, frame, heading, ref rootPosition, scale, heightOnly, inPlace);
        if (string.IsNullOrEmpty(info.parentName)) return local;
        FixVector3 parentRoot = rootPosition;
        return GetNodeMatrix(rig, info.parentName, clip, frame, heading, ref parentRoot, scale, heightOnly, inPlace) * local;
    }

    /// <summary>Returns the matrix of a bone at a clip frame, relative to the start of the clip.</summary>
    public static SFixMatrix GetBoneMatrixAtFrame(Rig rig, string bone, AnimClip clip, int frame)
    {
        FixVector3 root = default;
        return GetNodeMatrix(rig, bone, clip, frame, default, ref root, FixVector3.One, false, false);
    }

    /// <summary>Fills `nodeMatrix` with the matrices of all bones, in the order of the rig, where parents come first. The
    /// parameters are those of `GetNodeMatrix`.</summary>
    public static void FillNodeMatrixCache(SFixMatrix[] nodeMatrix, Rig rig, AnimClip clip, int frame, SFix heading,
        FixVector3 rootPosition, FixVector3 scale, bool heightOnly)
    {
        IReadOnlyList<HumanoidNodeRef> nodes = rig.Nodes;
        for (int i = 0; i < nodes.Count; i++)
        {
            FixVector3 root = rootPosition;
            SFixMatrix local = GetLocalMatrix(nodes[i], clip, frame, heading, ref root, scale, heightOnly, false);
            int parent = i;
            while (--parent >= 0 && nodes[parent].name != nodes[i].parentName) { }
            nodeMatrix[i] = parent < 0 ? local : nodeMatrix[parent] * local;
        }
    }

    static SFixMatrix GetLocalMatrix(HumanoidNodeRef node, AnimClip clip, int frame, SFix heading,
        ref FixVector3 rootPosition, FixVector3 scale, bool heightOnly, bool inPlace)
    {
        FixQuaternion rotation = FixQuaternion.identity;
        FixVector3 position = default;
        clip.SampleTrack(node.name, frame, ref rotation, ref position);
        if (node.name == "player")
        {
            rootPosition = inPlace ? new(0, 0, position.z) : heightOnly ? rootPosition.WithZ(position.z) : position;
            return SFixMatrix.SetTRS(rootPosition.ToSVector3(), scale.ToSVector3(), rotation.ToSFixQuaternion());
        }
        if (node.name == "body")
        {
            if (inPlace) rotation = FixQuaternion.identity;
            rotation = (FixQuaternion.SetAngleAxis(heading, SVector3.SV001) * rotation).Normalized();
        }
        return SFixMatrix.SetTRS(node.offset.ToSVector3(), SVector3.SVOne, rotation.ToSFixQuaternion());
    }

    /// <summary>Returns the position of an ankle relative to the root, in clip space.</summary>
    internal static FixVector3 GetAnklePosition(Rig rig, bool left, AnimClip clip, int frame)
    {
        FixVector3 root = default;
        string ankle = left ? "left_ankle" : "right_ankle";
        return PositionOf(GetNodeMatrix(rig, ankle, clip, frame, default, ref root, FixVector3.One, false, true));
    }

    /// <summary>Returns the velocity of an ankle, as its movement in 1/150 s, measured between the frames before and after
    /// `frame`. The first and the last frame have the velocity of the frame next to them.</summary>
    internal static FixVector3 GetAnkleVelocity(FixVector3[] positions, int frame, int last)
    {
        int middle = frame == 0 ? 1 : frame == last ? last - 1 : frame;
        return (positions[middle + 1] - positions[middle - 1]) / 3;
    }

    public static FixVector3 PositionOf(in SFixMatrix matrix) =>
        FixVector3.FromSVector3(new SVector3(matrix.m03, matrix.m13, matrix.m23));
}
