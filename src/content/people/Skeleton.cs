using System.Numerics;
using Engine;
using Simulation;
using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>The rig in its bind pose: arms away from the body, elbows and knees half bent, so that neither running nor standing
/// deforms the skin much. In the game's neutral pose, arms and legs hang straight down. Scene axes: y is up, the face looks along
/// -z, left is +x.</summary>
sealed class Skeleton
{
    /// <summary>First the joints that clips animate, in their order, then the bones that only the game moves.</summary>
    public static readonly string[] Names =
    [
        .. BodyRig.Nodes, "left_hem_front", "left_hem_back", "left_fingers", "left_fingertips", "left_thumb",
        "right_hem_front", "right_hem_back", "right_fingers", "right_fingertips", "right_thumb", "left_armpit", "right_armpit",
    ];

    public const int Body = 0, Middle = 1, Neck = 2, Shoulder = 3, Elbow = 4, Thigh = 5, Knee = 6, Ankle = 7, FrontHem = 13,
        BackHem = 14, Fingers = 15, Fingertips = 16, Thumb = 17, Right = 5, Armpit = 23;
    /// <summary>Number of joints that clips animate. Heads and prints on shirts need no others.</summary>
    public static int Joints => BodyRig.Nodes.Length;
    /// <summary>Metres from the elbow to the knuckles, and to the middle joints of the fingers.</summary>
    public const float Knuckles = 0.352f, MiddleJoints = 0.389f;

    readonly Matrix4x4[] transforms = new Matrix4x4[Names.Length];
    public readonly Matrix4x4[] BindPoses = new Matrix4x4[Names.Length];

    public Skeleton(Rig rig)
    {
        for (int i = 0; i < Joints; i++)
        {
            Vector offset = Offset(Names[i]);
            // The spine never rotates, so the neck is attached to the waist.
            if (i == Neck) offset += Offset("spine");
            transforms[i] = Matrix4x4.CreateFromQuaternion(BindRotation(i)) * Matrix4x4.CreateTranslation(offset);
            if (BodyRig.Parents[i] >= 0) transforms[i] *= transforms[BodyRig.Parents[i]];
        }
        PlaceGameBones(0);
        PlaceGameBones(Right);
        for (int i = 0; i < Names.Length; i++) Matrix4x4.Invert(transforms[i], out BindPoses[i]);

        Vector Offset(string name) => rig.GetNodeInfo(name).offset.ToSceneVector();
    }

    /// <summary>Places the bones that only the game moves.</summary>
    void PlaceGameBones(int side)
    {
        // Cloth follows the direction of the thigh, but does not twist with it.
        Vector direction = Vector.TransformNormal(-Vector.UnitY, transforms[Thigh + side]);
        Quaternion along = Quaternion.CreateFromAxisAngle(Vector.UnitX, MathF.Atan2(-direction.Z, -direction.Y))
            * Quaternion.CreateFromAxisAngle(Vector.UnitZ, MathF.Asin(direction.X));
        transforms[FrontHem + side] = transforms[BackHem + side] =
            Matrix4x4.CreateFromQuaternion(along) * Matrix4x4.CreateTranslation(transforms[Thigh + side].Translation);
        transforms[Armpit + side / Right] = transforms[Shoulder + side];
        transforms[Fingers + side] = Beyond(Knuckles);
        // Because the fingers are half bent, the middle joints are nearer to the thigh.
        transforms[Fingertips + side] = Matrix4x4.CreateTranslation(side == 0 ? -0.012f : 0.012f, 0, 0) * Beyond(MiddleJoints);
        transforms[Thumb + side] = Matrix4x4.CreateTranslation(0, -0.282f, -0.026f) * transforms[Elbow + side];

        Matrix4x4 Beyond(float elbow) => Matrix4x4.CreateTranslation(0, -elbow, 0) * transforms[Elbow + side];
    }

    /// <summary>Attaches each vertex of a mesh to up to four bones.</summary>
    public Mesh Attach(MeshBuilder builder, List<((byte A, byte B, byte C, byte D) Bones, Vector4 Weights)> vertices)
    {
        Mesh mesh = WithBounds(builder);
        mesh.Bones = [.. vertices.Select(vertex => vertex.Bones), default, default];
        mesh.Weights = [.. vertices.Select(vertex => vertex.Weights), Vector4.UnitX, Vector4.UnitX];
        // Prints on the chest only need the joints of the rig.
        int last = mesh.Bones.Max(bones => Math.Max(Math.Max(bones.A, bones.B), Math.Max(bones.C, bones.D)));
        int count = last < Joints ? Joints : Names.Length;
        (mesh.BindPoses, mesh.BoneNames) = (BindPoses[..count], Names[..count]);
        return mesh;
    }

    /// <summary>Attaches a whole mesh to one joint.</summary>
    public Mesh Attach(MeshBuilder builder, int joint)
    {
        Mesh mesh = WithBounds(builder);
        mesh.Bones = [.. mesh.Vertices.Select(_ => ((byte)joint, (byte)0, (byte)0, (byte)0))];
        mesh.Weights = [.. mesh.Vertices.Select(_ => Vector4.UnitX)];
        (mesh.BindPoses, mesh.BoneNames) = (BindPoses[..Joints], Names[..Joints]);
        return mesh;
    }

    /// <summary>Adds two unused vertices, so that the bounding boxes of all parts of a player are the same and all of them switch
    /// to simpler meshes at the same distance.</summary>
    static Mesh WithBounds(MeshBuilder builder)
    {
        builder.AddPoint(new(-0.6f, 0, -0.4f), Vector.UnitY, default, default);
        builder.AddPoint(new(0.6f, 1.85f, 0.4f), Vector.UnitY, default, default);
        return builder.ToMesh();
    }

    static Quaternion BindRotation(int joint)
    {
        int side = joint >= Shoulder + Right ? -1 : 1;
        return (joint >= Shoulder + Right ? joint - Right : joint) switch
        {
            Shoulder => About(Vector.UnitZ, 38 * side) * About(Vector.UnitX, 12),
            Elbow => About(Vector.UnitX, 45),
            Thigh => About(Vector.UnitZ, 8 * side) * About(Vector.UnitX, 14),
            Knee => About(Vector.UnitX, -28),
            Ankle => About(Vector.UnitX, 8),
            _ => Quaternion.Identity,
        };
    }

    public static Quaternion About(Vector axis, float degrees) => Quaternion.CreateFromAxisAngle(axis, degrees * MathF.PI / 180);

    /// <summary>Converts a position relative to a bone to one in the model.</summary>
    public Vector At(int joint, float x, float y, float z) => Vector.Transform(new(x, y, z), transforms[joint]);
    public Vector At(int joint) => transforms[joint].Translation;
    public Vector Direction(int joint, float x, float y, float z) => Vector.TransformNormal(new(x, y, z), transforms[joint]);
    public Quaternion RotationOf(int joint) => Quaternion.CreateFromRotationMatrix(transforms[joint]);
    /// <summary>Converts a position in the model to one relative to a bone.</summary>
    public Vector ToBone(int joint, Vector at) => Vector.Transform(at, BindPoses[joint]);
}
