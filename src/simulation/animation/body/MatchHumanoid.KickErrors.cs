/*
 * Makes a kick less accurate than the one asked for. ApplyKickErrors first lets CapKickPower limit
 * the speed to what the clip and recent pushes allow, then slows the ball and lifts it according
 * to the player's skill, the way body and ball meet, and chance. The errors change speed and
 * height but add no sideways turn.
 */
namespace Simulation;

// Inaccuracy of kicks, caused by the player's ability, the clip and the situation.
public sealed partial class MatchHumanoid
{
    internal FixVector3 ApplyKickErrors(FixVector3 velocity, PlayerActionType action)
    {
        velocity = CapKickPower(action, velocity);
        // Difficulty falls as the stat rises: with a clip factor of 1 and a TechShortPass of 0.8,
        // a short pass gets 0.2, and a shot keeps the full 1.
        SFix difficulty = currentAnim.anim.Info.touchDifficultyFactor * action switch
        {
            PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.ChipPass =>
                SFix.kOne - player.GetStat(PlayerProperty.TechShortPass),
            PlayerActionType.HighPass or PlayerActionType.CrossPass =>
                SFix.kOne - player.GetStat(PlayerProperty.TechHighPass) * SFix.kDotNine,
            _ => SFix.kOne,
        };
        BallBodyContact.ComputeTouchErrorFactors(match, footballer, impulse.ToSVector3(), out SFix distance,
            out SFix height, out _);
        if (!match.HasExtraLocalController())
        {
            SFix level = GameplayTuning.BiasedUnitFactor(match.Difficulty.GetAiLevel());
            difficulty *= level;
            distance *= level;
            height *= level;
        }

        velocity *= SFix.kOne - SFix.kDotThree * distance;
        SFix rise = match.GetBall().GetMovement().z * height * SFix.kHalf + height;
        // With a difficulty of 0.2, chance lies between 0.2 and 1, so this part adds 0.2 to 1 m/s
        // of lift.
        SFix chance = difficulty * 5 * match.Random.Random(SFix.kDotTwo, SFix.kOne);
        return velocity.WithZ(velocity.z + (long)(distance * 15000) + (long)(rise * 10000) + (long)(chance * 10000));
    }

    /// <summary>Limits the speed of a kick, depending on the clip and on recent pushes. Part of the excess turns into
    /// height.</summary>
    internal FixVector3 CapKickPower(PlayerActionType action, FixVector3 velocity)
    {
        MatchDebugLog.Log("powers: {0}", velocity.Magnitude());
        SFix cap = action is PlayerActionType.HighPass or PlayerActionType.CrossPass ? 42 : 30;
        cap *= SFix.kDotSeven * currentAnim.anim.Info.MaxKickPower + SFix.kDotThree;
        SFix push = SFix.FromInt(impulse.Magnitude()) / 10000;
        // A push costs at most a quarter of the cap, reached at an impulse of 1000 (2.5 * 0.1 =
        // 0.25).
        cap *= SFix.kOne - SFix.Clamp(new SFix(25, 10) * push, SFix.kZero, SFix.kOneFourth);
        cap += SFix.kDotThree * match.GetBall().GetMovement().GetLength();

        long speed = velocity.Magnitude();
        if ((long)(cap * 10000) >= speed) return velocity;
        SFix excess = SFix.FromInt(speed) / 10000 - cap;
        velocity = velocity.NormalizedOr(default) * cap;
        // Each m/s over the cap gives 0.25 m/s of lift, up to 2.5: a kick of 36 m/s under a cap of
        // 30 gains 1.5.
        return velocity.WithZ(velocity.z + (long)(SFix.Clamp(excess, SFix.kZero, 10) * 2500));
    }
}
