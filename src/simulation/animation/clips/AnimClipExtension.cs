namespace Simulation;

/// <summary>What a clip carries beside its tracks, frame by frame: for instance where the ball is. The base keeps
/// nothing.</summary>
public class AnimClipExtension(AnimClip clip)
{
    public readonly AnimClip clip = clip;

    public virtual bool TryGetEntry(int frame, ref FixQuaternion rotation, ref FixVector3 position, ref SFix scalar) => false;

    /// <summary>One "extension" line of a clip file, split at the commas.</summary>
    public virtual void ParseLine(string[] items) { }

    /// <summary>A frame is taken out (direction -1) or put in (+1).</summary>
    public virtual void ShiftFrames(int frame, int direction) { }

    public virtual void Mirror() { }

    /// <summary>Turns every position about the vertical, in radians.</summary>
    public virtual void Rotate(SFix angle) { }

    public virtual void SetKey(int frame, FixQuaternion rotation, FixVector3 position, SFix value) { }

    public virtual void CopyFrom(AnimClipExtension other) { }
}
