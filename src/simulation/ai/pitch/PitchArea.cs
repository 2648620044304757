namespace Simulation;

/// <summary>Groups of pitch areas that the code refers to. The tables define more. `Forbidden`: the penalty area. `CrossPass`:
/// the wings, from where high passes are crosses.</summary>
public enum PitchAreaGroup { AttackedHalf = 1, OwnHalf = 2, Forbidden = 3, CrossPass = 9 }

/// <summary>An area of the pitch: as defined in the tables, in whole metres, and its bounds on the pitch of this match.</summary>
public sealed class PitchArea
{
    public int id;
    public int startX;
    public int startY;
    public int width;
    public int height;

    /// <summary>Minimum x and y, then maximum x and y. 10000 = 1 m.</summary>
    public long[]? bounds;

    /// <summary>For debug views. The match does not set it.</summary>
    public FloatColor color;

    /// <summary>Copies everything except id and colour.</summary>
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
