namespace Simulation;

/// <summary>Small rules that several parts of a match share.</summary>
public static partial class GameplayTuning
{
    /// <summary>Ranks gaits by speed, from 0 to 3. With `mergeWalk`, walking counts as dribbling and sprinting is 2.</summary>
    public static int GaitRank(Gait gait, bool mergeWalk)
    {
        int rank = gait is Gait.Dribble or Gait.Walk or Gait.Sprint ? (int)gait : 0;
        return mergeWalk && rank > 1 ? rank - 1 : rank;
    }

    /// <summary>Running speed for the remaining distance: players slow down before they arrive. 10000 = 1 m and 1 m/s.</summary>
    public static long GetRunSpeed(long distance, long maxSpeed = long.MaxValue) =>
        SFixMath.ClampLong((long)(SFix.FromInt(distance) * GameDefines.kDistanceToVelocityMultiplier), 0, maxSpeed);

    /// <summary>Maps values from 0 to 1 to the range from 0.2 to 1.2.</summary>
    public static SFix BiasedUnitFactor(SFix x) => SFixMath.InverseLerp(x, SFix.kZero, SFix.kOne) + SFix.kDotTwo;

    /// <summary>Whether an AI player takes an opportunity to act; fresh players do so more often. Always true for a user's team,
    /// without a random draw.</summary>
    public static bool RollActionChance(MatchPlayer player)
    {
        var team = player.GetTeam();
        if (team.IsUserTeam()) return true;
        SFix chance = BiasedUnitFactor(player.GetFatigueScaledAiLevel());
        return team.GetMatch().Random.Random(SFix.kZero, SFix.kOne) >= SFix.kOne - chance;
    }
}
