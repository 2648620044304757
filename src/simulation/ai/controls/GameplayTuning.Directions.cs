namespace Simulation;

/// The stick points into one of up to 16 sectors, so that four bits carry a direction to the other side.
public static partial class GameplayTuning
{
    const int MaxSectors = 16;

    /// 0 lies along +x, the next ones go round toward +y.
    public static int DirectionToSectorIndex(FixVector3 direction, int? sectors = null)
    {
        int count = CountSectors(sectors);
        return NearestSector(direction, count) % count;
    }

    /// A direction of length 10000.
    public static FixVector3 SectorIndexToDirection(int index, int? sectors = null) =>
        FixVector3.UnitX.RotateXY(SectorAngle(index, CountSectors(sectors)));

    /// For sticks: how far they snap to the middle of a sector.
    public static SFix GetQuantizedDirectionBias() => TacticParamSet.GetInstance().GetParamTable()
        .GetFix("gameplay_quantizeddirectionbias", GameDefines.kDefaultQuantizedDirectionBias);

    /// Turns a direction toward the middle of its sector, by the share `bias`; its length stays.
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
