namespace Game;

/// <summary>Whether the ball was in the net in a recorded frame.</summary>
public struct BallNetSample
{
    public ulong time;
    public bool ballInNet;
}
