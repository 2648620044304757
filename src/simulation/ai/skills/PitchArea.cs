namespace Simulation;

/// <summary>One tile of the pitch: as the tables have it, in whole metres, and its bounds on the pitch of this match.</summary>
public sealed class PitchArea
{
    public int id;
    public int startX;
    public int startY;
    public int width;
    public int height;

    /// <summary>Smallest x and y, largest x and y; 10000 = 1 m.</summary>
    public long[]? bounds;

    /// <summary>For whoever draws it; the match has none.</summary>
    public FloatColor color;

    /// <summary>Id and colour stay each area's own.</summary>
    public void CopyFrom(PitchArea source)
    {
        startX = source.startX;
        startY = source.startY;
        width = source.width;
        height = source.height;
        if (source.bounds == null)
        {
            bounds = null;
            return;
        }
        if (bounds?.Length != source.bounds.Length) bounds = new long[source.bounds.Length];
        GameplayTuning.CopyRawArray(bounds, source.bounds);
    }

    public void Reset()
    {
        id = startX = startY = width = height = 0;
        bounds = null;
    }
}
