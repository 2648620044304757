using Simulation;

namespace Game;

/// <summary>A smoothed ball position for cameras to look at.</summary>
public sealed class BallAverage : MatchComponent
{
    const int warmUp = 3;

    public static BallAverage? Ins { get; private set; }

    /// <summary>The ball.</summary>
    public Node? target { get; set; }
    int tickCount;

    protected override void OnStart()
    {
        tickCount = 0;
        Ins = this;
    }

    /// <summary>Moves the node part of the way to the ball. Call once per tick, before the match advances.</summary>
    public void Process()
    {
        if (target == null || tickCount < warmUp)
        {
            tickCount++;
            return;
        }
        float pace = Scene?.Camera.CameraMoveType == ECameraMove.closeview ? 1 : 2;
        Node.WorldPosition = Maths.Lerp(Node.WorldPosition, target.WorldPosition, pace * App.Delta);
    }

    public void Reset()
    {
        tickCount = 0;
        if (target != null) Node.WorldPosition = target.WorldPosition;
    }

    protected override void OnDestroy()
    {
        target = null;
        if (Ins == this) Ins = null;
    }
}
