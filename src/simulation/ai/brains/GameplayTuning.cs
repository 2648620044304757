namespace Simulation;

/// <summary>Small rules that many parts of a match share.</summary>
public static partial class GameplayTuning
{
    /// <summary>0 to 3; `mergeWalk` counts walking as dribbling, then sprinting is 2.</summary>
    public static int GaitRank(Gait gait, bool mergeWalk)
    {
        int rank = gait is Gait.Dribble or Gait.Walk or Gait.Sprint ? (int)gait : 0;
        return mergeWalk && rank > 1 ? rank - 1 : rank;
    }

    /// <summary>The nearer somebody is to where he wants to be, the slower he runs there. 10000 = 1 m and 1 m/s.</summary>
    public static long GetRunSpeed(long distance, long fastest = long.MaxValue) =>
        SFixMath.ClampLong((long)(SFix.FromInt(distance) * GameDefines.kDistanceToVelocityMultiplier), 0, fastest);

    /// <summary>From 0.2 to 1.2.</summary>
    public static SFix BiasedUnitFactor(SFix x) => SFixMath.InverseLerp(x, SFix.kZero, SFix.kOne) + SFix.kDotTwo;

    /// <summary>Does a player of the computer's side see his chance? The fresher he is, the more often. Draws nothing for a
    /// user's side.</summary>
    public static bool RollActionChance(MatchPlayer player)
    {
        var team = player.GetTeam();
        if (team.IsUserTeam()) return true;
        SFix chance = BiasedUnitFactor(player.GetFatigueScaledAiLevel());
        return team.GetMatch().Random.Random(SFix.kZero, SFix.kOne) >= SFix.kOne - chance;
    }
}
