namespace Simulation;

/// <summary>Properties taken from the name of a clip when it is loaded. If you add a clip, look up here which words in its name
/// affect the match.</summary>
[Flags]
public enum ClipWords
{
    None = 0,
    /// <summary>"head": plays the ball with the head.</summary>
    Head = 1,
    /// <summary>"header": heads the ball away instead of bringing it down.</summary>
    Header = 1 << 1,
    /// <summary>"chest"</summary>
    Chest = 1 << 2,
    /// <summary>"idle", "walk", "sprint": the pace at which the player takes the ball along.</summary>
    Idle = 1 << 3,
    Walk = 1 << 4,
    Sprint = 1 << 5,
    /// <summary>"accel" and "decel"</summary>
    Accelerates = 1 << 6,
    Brakes = 1 << 7,
    /// <summary>"trip": the player stumbles.</summary>
    Trip = 1 << 8,
    /// <summary>"000": straight ahead, without a turn.</summary>
    Straight = 1 << 9,
    /// <summary>"000_far": straight ahead to a distant ball.</summary>
    StraightFar = 1 << 10,
    /// <summary>"close": the ball stays close to the foot.</summary>
    Close = 1 << 11,
    /// <summary>"ballcontrol"</summary>
    BallControl = 1 << 12,
    /// <summary>The goalkeeper takes the ball on the spot without turning.</summary>
    KeepsFacing = 1 << 13,
}

public sealed partial class AnimClip
{
    public ClipWords Words { get; private set; }
    public bool Is(ClipWords word) => (Words & word) != 0;

    static ClipWords ReadWords(string name)
    {
        bool Says(string word) => name.Contains(word, StringComparison.Ordinal);
        var words = ClipWords.None;
        if (Says("head")) words |= ClipWords.Head;
        if (Says("header")) words |= ClipWords.Header;
        if (Says("chest")) words |= ClipWords.Chest;
        if (Says("idle")) words |= ClipWords.Idle;
        if (Says("walk")) words |= ClipWords.Walk;
        if (Says("sprint")) words |= ClipWords.Sprint;
        if (Says("accel")) words |= ClipWords.Accelerates;
        if (Says("decel") && !Says("nondecel")) words |= ClipWords.Brakes;
        if (Says("trip")) words |= ClipWords.Trip;
        if (Says("000")) words |= ClipWords.Straight;
        if (Says("000_far")) words |= ClipWords.StraightFar;
        if (Says("close")) words |= ClipWords.Close;
        if (Says("ballcontrol")) words |= ClipWords.BallControl;
        if (Says("holdball_front") || Says("idle") && Says("090") && !Says("trunk_holdball_close"))
            words |= ClipWords.KeepsFacing;
        return words;
    }
}
