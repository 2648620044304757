namespace Simulation;

/// <summary>Rounds stick directions to at most 16 sectors, so that a direction fits into four bits of an online match's
/// input.</summary>
public static partial class GameplayTuning
{
    const int MaxSectors = 16;

    /// <summary>Sector 0 lies along +x, and the next ones follow towards +y.</summary>
    public static int DirectionToSectorIndex(FixVector3 direction, int? sectors = null)
    {
        int count = CountSectors(sectors);
        return NearestSector(direction, count) % count;
    }

    /// <summary>Returns a unit vector (length 10000).</summary>
    public static FixVector3 SectorIndexToDirection(int index, int? sectors = null) =>
        FixVector3.UnitX.RotateXY(SectorAngle(index, CountSectors(sectors)));

    /// <summary>How far stick directions snap to the middle of their sector: from 0 to 1.</summary>
    public static SFix GetQuantizedDirectionBias() => TacticParamSet.GetInstance().GetParamTable()
        .GetFix("gameplay_quantizeddirectionbias", GameDefines.kDefaultQuantizedDirectionBias);

    /// <summary>Turns a direction towards the middle of its sector, by the fraction `bias`. Keeps its length.</summary>
    public static FixVector3 QuantizeDirection(FixVector3 direction, SFix bias, int? sectors = null)
    {
        int count = CountSectors(sectors);
        var unit = direction.NormalizedOr(default);
        var sector = FixVector3.UnitX.RotateXY(SectorAngle(NearestSector(unit, count), count));
        var blend = unit * (SFix.kOne - bias) + sector * bias;
        return blend.NormalizedOr(unit) * direction.Magnitude() / 10000;
    }

    static int CountSectors(int? sectors) => SFixMath.ClampInt(sectors ?? TacticParamSet.GetInstance().GetParamTable()
        .GetInt("gameplay_quantizeddirectioncount", GameDefines.kQuantizeDirectionCount), 1, MaxSectors);

    static int NearestSector(FixVector3 direction, int sectors) =>
        (int)SFix.Round(direction.HeadingAngle() / SFix.kPiTimes2 * sectors);

    static SFix SectorAngle(int index, int sectors) => SFix.FromInt(index) / sectors * SFix.kPiTimes2;
}
