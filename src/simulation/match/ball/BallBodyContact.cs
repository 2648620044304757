namespace Simulation;

/// <summary>Contact between a player's clip and the ball: where his body parts are, and which velocity a touch gives the
/// ball.</summary>
public static partial class BallBodyContact
{
    /// <summary>Returns how steady a body is: 1 if nobody pushes it, down to 0.</summary>
    static SFix Balance(SVector3 positionOffset) =>
        SFix.kOne - SFixMath.InverseLerp(positionOffset.GetLength(), 0, SFix.kDotOne);

    /// <summary>Returns the error caused by a close opponent. It grows with speed, and shrinks with composure and
    /// balance.</summary>
    static SFix GetPressureError(MatchPlayer player, AnimClip clip)
    {
        SFix pace = SFixMath.SineEaseBlend(
            SFixMath.InverseLerp(clip.GetEndSpeed(), GameDefines.kIdleVelocity, GameDefines.kSprintVelocity), SFix.kDotSeven);
        SFix composure = player.GetStat(PlayerProperty.MentalCalmness) * SFix.kHalf
            + player.GetStat(PlayerProperty.PhyBalance) * SFix.kDotThree;
        SFix opponent = player.GetDistanceToNearestOpponent().ToMetres();
        SFix pressure = SFix.kOne - SFixMath.InverseLerp(opponent, SFix.kHalf, new SFix(15, 10));
        return pressure * (SFix.kOne - composure) * pace;
    }

    internal static BallTouchKind GetTouchIntentForNode(string node) =>
        node.Contains("ankle") || node.Contains("knee") ? BallTouchKind.IntentionalKicked : BallTouchKind.IntentionalNonkicked;

    /// <summary>Whether `to` lies outside the cone that opens from `from` in the attacking direction.</summary>
    internal static bool IsOutsideForwardCone(int defendedSide, SVector3 from, SVector3 to)
    {
        SFix ahead = SFix.Max((to.x - from.x) * -defendedSide, default);
        return SFix.Abs(to.y - from.y) > (ahead - SFix.kHalf) * SFix.kDotEight;
    }
}
