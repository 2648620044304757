using Simulation;

namespace Game;

/// <summary>An effect attached to a player or to the ball.</summary>
public class TimedEffectRecord : TimedRecord
{
    public string effectName = "";
    /// <summary>Key by which replays find the player. Empty for the ball.</summary>
    public string playerKey = "";
    public Node? effectTransform;
    /// <summary>Start time in ms of live play.</summary>
    public ulong shownAt;
    /// <summary>Name of the player who caused the effect.</summary>
    public string sourceName = "";
    /// <summary>Index of the player to whom the effect belongs.</summary>
    public int playerIndex;
    /// <summary>Whether the effect ends with the next frame.</summary>
    public bool endsNow;
    /// <summary>Whether replays show the effect.</summary>
    public bool isInReplays = true;

    public override void Reset()
    {
        (effectName, playerKey, sourceName, effectTransform, shownAt) = ("", "", "", null, 0);
        (playerIndex, endsNow, isInReplays) = (0, false, true);
        base.Reset();
    }
}
