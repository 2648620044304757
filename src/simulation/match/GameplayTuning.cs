using System.Runtime.InteropServices;

namespace Simulation;

/// <summary>Helper functions and constants that several parts of a match share.</summary>
public static class GameplayTuning
{
    // Running

    /// <summary>Returns the rank of a gait by its speed: 0 standing, 1 dribbling, 2 walking, 3 sprinting. `mergeWalk`: walking is
    /// also 1, and sprinting 2.</summary>
    internal static int GaitRank(Gait gait, bool mergeWalk)
    {
        int rank = gait is Gait.Dribble or Gait.Walk or Gait.Sprint ? (int)gait : 0;
        return mergeWalk && rank > 1 ? rank - 1 : rank;
    }

    /// <summary>Returns a player's running speed for the distance that is left to his destination: he slows down before he
    /// arrives. 10000 = 1 m or 1 m/s.</summary>
    internal static long GetRunSpeed(long distance, long maxSpeed = long.MaxValue) =>
        SFixMath.ClampLong((long)(SFix.FromInt(distance) * GameDefines.kDistanceToVelocityMultiplier), 0, maxSpeed);

    // How well AI players act

    /// <summary>Clamps `x` to the range from 0 to 1, and adds 0.2.</summary>
    internal static SFix BiasedUnitFactor(SFix x) => SFixMath.InverseLerp(x, SFix.kZero, SFix.kOne) + SFix.kDotTwo;

    /// <summary>Decides at random whether an AI player uses an opportunity to act: the fresher he is, the more likely. Always
    /// true for a user's team, without a random draw.</summary>
    internal static bool RollActionChance(MatchPlayer player)
    {
        var team = player.GetTeam();
        if (team.IsUserTeam()) return true;
        SFix chance = BiasedUnitFactor(player.GetFatigueScaledAiLevel());
        return team.GetMatch().Random.Random(SFix.kZero, SFix.kOne) >= SFix.kOne - chance;
    }

    // Stick directions are rounded to at most 16 sectors, so that a direction fits into four bits of an online match's input.

    const int MaxSectors = 16;

    /// <summary>Returns the sector in which a direction lies. Sector 0 is around +x, and the numbers rise towards +y.</summary>
    public static int DirectionToSectorIndex(FixVector3 direction, int? sectors = null)
    {
        int count = CountSectors(sectors);
        return NearestSector(direction, count) % count;
    }

    /// <summary>Returns the direction in the middle of a sector, as a unit vector (length 10000).</summary>
    public static FixVector3 SectorIndexToDirection(int index, int? sectors = null) =>
        FixVector3.UnitX.RotateXY(SectorAngle(index, CountSectors(sectors)));

    /// <summary>How far stick directions snap to the middle of their sector: from 0 (not at all) to 1 (completely).</summary>
    internal static SFix GetQuantizedDirectionBias() => GameDefines.kDefaultQuantizedDirectionBias;

    /// <summary>Turns a direction towards the middle of its sector, by the fraction `bias`. Keeps its length.</summary>
    internal static FixVector3 QuantizeDirection(FixVector3 direction, SFix bias, int? sectors = null)
    {
        int count = CountSectors(sectors);
        var unit = direction.NormalizedOr(default);
        var sector = FixVector3.UnitX.RotateXY(SectorAngle(NearestSector(unit, count), count));
        var blend = unit * (SFix.kOne - bias) + sector * bias;
        return blend.NormalizedOr(unit).WithLength(direction.Magnitude());
    }

    static int CountSectors(int? sectors) =>
        SFixMath.ClampInt(sectors ?? GameDefines.kQuantizeDirectionCount, 1, MaxSectors);

    static int NearestSector(FixVector3 direction, int sectors) =>
        (int)SFix.Round(direction.HeadingAngle() / SFix.kPiTimes2 * sectors);

    static SFix SectorAngle(int index, int sectors) => SFix.FromInt(index) / sectors * SFix.kPiTimes2;

    // Match ratings

    internal static RatingWeights LoadRatingWeights(Config.Table tables) => RatingWeights.Load(tables);

    internal static float ComputePlayerRating(in RatingWeights weights, PlayerData player, int result, PlayerRoleDefine role,
        int matchSeconds = 300) => weights.Rate(player, result, role, matchSeconds);

    // Button colours in the hints of the guide

    public static readonly FloatColor kGuideSprintColor = FloatColor.ColorFromList([7, 216, 120]);
    public static readonly FloatColor kGuidePassColor = FloatColor.ColorFromList([50, 166, 255]);
    public static readonly FloatColor kGuideThroughPassColor = FloatColor.ColorFromList([255, 195, 0]);
    public static readonly FloatColor kGuideShootColor = FloatColor.ColorFromList([255, 74, 117]);
    public static readonly FloatColor kGuideDefenseColor = kGuideThroughPassColor;

    // Snapshots

    /// <summary>Copies `source` to `destination`. Allocates only if `destination` has to grow.</summary>
    internal static void CopyList<T>(List<T> destination, List<T> source)
    {
        CollectionsMarshal.SetCount(destination, source.Count);
        CollectionsMarshal.AsSpan(source).CopyTo(CollectionsMarshal.AsSpan(destination));
    }

    /// <summary>Copies `source` to the start of `destination`, which must be at least as long.</summary>
    internal static void CopyRawArray(long[] destination, long[] source) => source.CopyTo(destination, 0);
}
