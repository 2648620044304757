namespace Simulation;

/// A window of a clip in which a foot stays on the ground, both ends included.
public sealed record AnimIkClipEntry(AnimIkFoot foot, int startFrame, int endFrame)
{
    public AnimIkClipEntry Mirror() => this with { foot = foot == AnimIkFoot.Left ? AnimIkFoot.Right : AnimIkFoot.Left };
}
