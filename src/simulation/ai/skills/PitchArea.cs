namespace Simulation;

/// <summary>One tile of the pitch: as the tables have it, in whole metres, and its bounds on the pitch of this match.</summary>
public sealed class PitchArea
{
    /// <summary>Stays each area's own.</summary>
    [ByHand] public int id;
    public int startX;
    public int startY;
    public int width;
    public int height;

    /// <summary>Smallest x and y, largest x and y; 10000 = 1 m.</summary>
    public readonly long[] bounds = new long[4];

    public void CopyFrom(PitchArea source) => CopyPlan.CopyAll(source, this);

    public void Reset()
    {
        id = startX = startY = width = height = 0;
        Array.Clear(bounds);
    }
}
