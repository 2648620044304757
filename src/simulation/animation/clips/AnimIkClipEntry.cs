namespace Simulation;

/// <summary>A window of a clip in which a foot stays on the ground, both ends included.</summary>
public sealed record AnimIkClipEntry(AnimIkFoot foot, int startFrame, int endFrame)
{
    /// <summary>Metres between the ground and the ankle meanwhile; only the picture reads it.</summary>
    public float ankleHeight { get; init; } = 0.14f;

    public AnimIkClipEntry Mirror() => this with { foot = foot == AnimIkFoot.Left ? AnimIkFoot.Right : AnimIkFoot.Left };
}
