namespace Simulation;

/// <summary>The stick points into one of up to 16 sectors, so that four bits carry a direction to the other side.</summary>
public static partial class GameplayTuning
{
    const int MaxSectors = 16;

    /// <summary>0 lies along +x, the next ones go round toward +y.</summary>
    public static int DirectionToSectorIndex(FixVector3 direction, int? sectors = null)
    {
        int count = CountSectors(sectors);
        return NearestSector(direction, count) % count;
    }

    /// <summary>A direction of length 10000.</summary>
    public static FixVector3 SectorIndexToDirection(int index, int? sectors = null) =>
        FixVector3.UnitX.RotateXY(SectorAngle(index, CountSectors(sectors)));

    /// <summary>For sticks: how far they snap to the middle of a sector.</summary>
    public static SFix GetQuantizedDirectionBias() => TacticParamSet.GetInstance().GetParamTable()
        .GetFix("gameplay_quantizeddirectionbias", GameDefines.kDefaultQuantizedDirectionBias);

    /// <summary>Turns a direction toward the middle of its sector, by the share `bias`; its length stays.</summary>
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
