namespace Simulation;

/// A window of a clip in which a foot stays on the ground, both ends included.
public sealed record AnimIkClipEntry(AnimIkFoot foot, int startFrame, int endFrame)
{
    /// Metres between the ground and the ankle meanwhile; only the picture reads it.
    public float ankleHeight { get; init; } = 0.14f;

    public AnimIkClipEntry Mirror() => this with { foot = foot == AnimIkFoot.Left ? AnimIkFoot.Right : AnimIkFoot.Left };
}
