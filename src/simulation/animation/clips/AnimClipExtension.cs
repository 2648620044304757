namespace Simulation;

/// <summary>Per-frame data of a clip besides its tracks, such as the position of the ball. The base class stores
/// nothing.</summary>
public class AnimClipExtension(AnimClip clip)
{
    internal readonly AnimClip clip = clip;

    internal virtual bool TryGetEntry(int frame, ref FixQuaternion rotation, ref FixVector3 position, ref SFix scalar) => false;

    /// <summary>Parses an "extension" line of a clip file, split at the commas.</summary>
    internal virtual void ParseLine(string[] items) { }

    /// <summary>Adjusts the data to a frame that is removed (direction -1) or inserted (+1).</summary>
    internal virtual void ShiftFrames(int frame, int direction) { }

    internal virtual void Mirror() { }

    /// <summary>Rotates all positions about the vertical axis by an angle in radians.</summary>
    internal virtual void Rotate(SFix angle) { }

    internal virtual void SetKey(int frame, FixQuaternion rotation, FixVector3 position, SFix value) { }

    internal virtual void CopyFrom(AnimClipExtension other) { }
}
