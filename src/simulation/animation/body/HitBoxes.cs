namespace Simulation;

public partial class HumanoidBase
{
    /// <summary>One matrix for each bone of the rig. Recalculated before each use.</summary>
    [Scratch] readonly SFixMatrix[] nodeMatrix;

    /// <summary>For each hitbox, the index of its bone in `nodeMatrix`.</summary>
    [Scratch] readonly int[] hitBoxNodes;

    /// <summary>World bounds of the rig's hitboxes, in the same order.</summary>
    [Scratch] readonly FixBounds[] hitBoxBounds;

    /// <summary>Transform of a bone on the pitch, in the pose of the current frame.</summary>
    protected SFixMatrix GetBoneMatrix(string bone)
    {
        var root = motion.position;
        return BallBodyContact.GetNodeMatrix(rig, bone, currentAnim.anim, currentAnim.frame, clipStartHeading, ref root,
            FixVector3.FromSVector3(modelScale), true, false);
    }

    /// <summary>Updates the bounds that `GetHitBoxBounds` returns to the pose of the current frame.</summary>
    public void UpdateHitBoxes()
    {
        BallBodyContact.FillNodeMatrixCache(nodeMatrix, rig, currentAnim.anim, currentAnim.frame, clipStartHeading,
            motion.position, FixVector3.FromSVector3(modelScale), true);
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

    /// <summary>Returns null if the rig has no hitbox of that name.</summary>
    public FixBounds? GetHitBoxBounds(string name)
    {
        for (int i = 0; i < hitBoxBounds.Length; i++)
            if (rig.GetColliders()[i].name == name) return hitBoxBounds[i];
        return null;
    }
}
