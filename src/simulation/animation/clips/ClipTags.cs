namespace Simulation;

/// <summary>Properties taken from the name of a clip when it is loaded. If you add a clip, look up here which words in its name
/// affect the match.</summary>
[Flags]
public enum ClipTags
{
    None = 0,
    /// <summary>"head": plays the ball with the head.</summary>
    Head = 1,
    /// <summary>"header": heads the ball away instead of bringing it down.</summary>
    Header = 1 << 1,
    /// <summary>"chest": plays the ball with the chest.</summary>
    Chest = 1 << 2,
    /// <summary>"idle", "walk", "sprint": the pace at which the player takes the ball along.</summary>
    Idle = 1 << 3,
    Walk = 1 << 4,
    Sprint = 1 << 5,
    /// <summary>"accel", "decel": the player speeds up or slows down.</summary>
    Accelerates = 1 << 6,
    Decelerates = 1 << 7,
    /// <summary>"trip": the player stumbles.</summary>
    Trip = 1 << 8,
    /// <summary>"000": straight ahead, without a turn.</summary>
    Straight = 1 << 9,
    /// <summary>"000_far": straight ahead to a distant ball.</summary>
    StraightFar = 1 << 10,
    /// <summary>"close": the ball stays close to the foot.</summary>
    Close = 1 << 11,
    /// <summary>"ballcontrol": dribbles the ball.</summary>
    BallControl = 1 << 12,
    /// <summary>"holdball_front", or "idle" and "090" without "trunk_holdball_close": in a save, the goalkeeper stays on the spot
    /// and does not turn.</summary>
    KeepsFacing = 1 << 13,
}

public sealed partial class AnimClip
{
    internal ClipTags Tags { get; private set; }
    public bool HasTag(ClipTags tag) => (Tags & tag) != 0;

    static ClipTags ParseTags(string name)
    {
        bool Contains(string word) => name.Contains(word, StringComparison.Ordinal);
        var words = ClipTags.None;
        if (Contains("head")) words |= ClipTags.Head;
        if (Contains("header")) words |= ClipTags.Header;
        if (Contains("chest")) words |= ClipTags.Chest;
        if (Contains("idle")) words |= ClipTags.Idle;
        if (Contains("walk")) words |= ClipTags.Walk;
        if (Contains("sprint")) words |= ClipTags.Sprint;
        if (Contains("accel")) words |= ClipTags.Accelerates;
        if (Contains("decel") && !Contains("nondecel")) words |= ClipTags.Decelerates;
        if (Contains("trip")) words |= ClipTags.Trip;
        if (Contains("000")) words |= ClipTags.Straight;
        if (Contains("000_far")) words |= ClipTags.StraightFar;
        if (Contains("close")) words |= ClipTags.Close;
        if (Contains("ballcontrol")) words |= ClipTags.BallControl;
        if (Contains("holdball_front") || Contains("idle") && Contains("090") && !Contains("trunk_holdball_close"))
            words |= ClipTags.KeepsFacing;
        return words;
    }
}
