namespace Simulation;

/// <summary>A range of frames, both ends included, in which a foot stays on the ground.</summary>
public sealed record AnimIkClipEntry(AnimIkFoot foot, int startFrame, int endFrame)
{
    /// <summary>Height of the ankle above the ground in metres. Only used for drawing.</summary>
    public float ankleHeight { get; init; } = 0.14f;

    internal AnimIkClipEntry Mirror() => this with { foot = foot == AnimIkFoot.Left ? AnimIkFoot.Right : AnimIkFoot.Left };
}
