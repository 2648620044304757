namespace Game;

/// <summary>Whether the ball was in the net at one step of a replay.</summary>
public struct BallNetSample
{
    public ulong time;
    public bool ballInNet;
}
