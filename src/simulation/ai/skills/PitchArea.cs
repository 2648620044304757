namespace Simulation;

/// One tile of the pitch: as the tables have it, in whole metres, and its bounds on the pitch of this match.
public sealed class PitchArea
{
    public int id;
    public int startX;
    public int startY;
    public int width;
    public int height;

    /// Smallest x and y, largest x and y; 10000 = 1 m.
    public long[]? bounds;
}
