namespace Game;

/// Whether the ball was in the net at one step of a replay.
public struct BallNetSample
{
    public ulong time;
    public bool ballInNet;
}
