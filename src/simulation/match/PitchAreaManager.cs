namespace Simulation;

/// The numbered areas of this match's pitch, and the groups that skills and tactics ask for.
public sealed class PitchAreaManager
{
    public int areaCount { get; private set; }

    /// 0: in no area.
    public int GetAreaIdAt(FixVector3 point) => Missing.Value<int>();
    /// `side`: x sign of the goal from whose side the area is read.
    public bool IsAreaInGroup(int areaId, int side, int group) => Missing.Value<bool>();
    public bool GetPlayerAreaValue(MatchPlayer? player, int group) => Missing.Value<bool>();
    /// The rectangle that the areas cover: least x, least y, greatest x, greatest y.
    public void GetMergedAreaBounds(ReadOnlySpan<int> areaIds, Span<long> destination) => Missing.Body();
}
