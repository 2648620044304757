namespace Simulation;

/// <summary>World bounds of the parts of a body that can be hit, in the order of the rig's hitboxes.</summary>
[Scratch]
sealed class HitBoxes
{
    readonly Rig rig;
    /// <summary>One matrix for each bone of the rig. Recalculated before each use.</summary>
    readonly SFixMatrix[] nodeMatrix;
    /// <summary>For each hitbox, the index of its bone in `nodeMatrix`.</summary>
    readonly int[] hitBoxNodes;
    readonly FixBounds[] hitBoxBounds;

    public HitBoxes(Rig rig)
    {
        this.rig = rig;
        nodeMatrix = new SFixMatrix[rig.Nodes.Count];
        hitBoxNodes = [.. rig.GetColliders().Select(box => FindNode(box.boneName))];
        hitBoxBounds = [.. hitBoxNodes.Select(static _ => new FixBounds())];
    }

    int FindNode(string name)
    {
        for (int i = 0; i < rig.Nodes.Count; i++)
            if (rig.Nodes[i].name == name) return i;
        throw new InvalidOperationException($"A hitbox refers to \"{name}\", but the rig has no such bone.");
    }

    /// <summary>Calculates the bounds for the pose in a clip frame.</summary>
    public void Update(AnimClip clip, int frame, SFix heading, FixVector3 position, FixVector3 scale)
    {
        BallBodyContact.FillNodeMatrixCache(nodeMatrix, rig, clip, frame, heading, position, scale, true);
        for (int i = 0; i < hitBoxBounds.Length; i++)
        {
            var box = rig.GetColliders()[i];
            ref readonly var bone = ref nodeMatrix[hitBoxNodes[i]];
            var center = box.position + box.rotation * box.center;
            var half = box.size / 2;
            var min = FixVector3.CreateUniform(1000000);
            var max = FixVector3.CreateUniform(-1000000);
            for (int corner = 0; corner < 8; corner++)
            {
                var local = center + new FixVector3(
                    (corner & 1) != 0 ? half.x : -half.x,
                    (corner & 2) != 0 ? half.y : -half.y,
                    (corner & 4) != 0 ? half.z : -half.z);
                var point = FixVector3.FromSVector3(local.ToSVector3() * bone);
                min = new(Math.Min(min.x, point.x), Math.Min(min.y, point.y), Math.Min(min.z, point.z));
                max = new(Math.Max(max.x, point.x), Math.Max(max.y, point.y), Math.Max(max.z, point.z));
            }
            hitBoxBounds[i].SetMin(min);
            hitBoxBounds[i].SetMax(max);
        }
    }

    /// <summary>Returns the bounds of a hitbox, or null if the rig has none of that name.</summary>
    public FixBounds? Find(string name)
    {
        for (int i = 0; i < hitBoxBounds.Length; i++)
            if (rig.GetColliders()[i].name == name) return hitBoxBounds[i];
        return null;
    }
}
