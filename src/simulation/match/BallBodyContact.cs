namespace Simulation;

/// Joins a player's clip to the ball: where the parts of his body are, and what their touch does to the ball.
public static partial class BallBodyContact
{
    /// Where a bone is at a frame. A root position comes back as the clip moves it: all of it, or with `heightOnly` just
    /// its height; `inPlace` keeps the root on the spot and the body straight.
    public static SFixMatrix GetNodeMatrix(Rig rig, string node, AnimClip clip, int frame, SFix heading,
        ref FixVector3 rootPosition, FixVector3 scale, bool heightOnly, bool inPlace) => Missing.Value<SFixMatrix>();

    /// The same for all bones of the rig at once, in its order.
    public static void FillNodeMatrixCache(SFixMatrix[] nodeMatrix, Rig rig, AnimClip clip, int frame, SFix heading,
        FixVector3 rootPosition, FixVector3 scale, bool heightOnly) => Missing.Body();

    /// Seen from the root, in the clip's own frame.
    public static FixVector3 GetAnklePosition(Rig rig, bool left, AnimClip clip, int frame) => Missing.Value<FixVector3>();
    public static FixVector3 GetAnkleVelocity(Rig rig, bool left, AnimClip clip, int frame) => Missing.Value<FixVector3>();

    public static BallTouchKind GetTouchIntentForNode(string node) =>
        node.Contains("ankle") || node.Contains("knee") ? BallTouchKind.IntentionalKicked : BallTouchKind.IntentionalNonkicked;

    /// Not ahead of a point, seen the way a side attacks.
    public static bool IsOutsideForwardCone(int defendedSide, SVector3 from, SVector3 to)
    {
        SFix ahead = SFix.Max((to.x - from.x) * -defendedSide, default);
        return SFix.Abs(to.y - from.y) > (ahead - SFix.kHalf) * SFix.kDotEight;
    }
}
