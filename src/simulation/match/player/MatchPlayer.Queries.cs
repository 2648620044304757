namespace Simulation;

public sealed partial class MatchPlayer
{
    public PlayerActionType GetCurrentActionType() => GetPlaybackActionKind();
    /// <summary>Point at which the player's clip meets the ball.</summary>
    internal FixVector3 GetCurrentActionVector() => GetPlayback().fitTarget;
    /// <summary>Clip frame at which the player touches the ball; -1: none.</summary>
    internal int GetClipTouchIndex() => GetPlayback().contactFrame;
    /// <summary>Whether the player's clip touches the ball at any frame, past or future.</summary>
    internal bool HasPlannedTouch() => GetPlayback().contactFrame != -1;
    internal bool IsPlannedTouchAhead() => HasPlannedTouch() && GetPlayback().clockMark > match.GetMatchTimeMs();
    /// <summary>Whether the player is about to hit a long ball.</summary>
    public bool IsAboutToHitLongBall => GetCurrentActionType() is PlayerActionType.HighPass or PlayerActionType.CrossPass
        && IsPlannedTouchAhead();
    internal int GetClipFrameIndex() => GetPlayback().frame;
    public string GetLastName() => playerData.LastName;
    /// <summary>Name of the controller or AI brain that decides for the player, for reports and debug displays.</summary>
    public string DebugText => overrideController != null ? "Person" : GetAiController()?.BrainName ?? "";

    /// <summary>Makes the player wait with the ball in his hands.</summary>
    internal void ArrangeBodyForRestart() => GetMatchHumanoid().StartHoldingIdle();

    public bool IsPlayingHeaderClip() => GetPlayback().anim?.HasTag(ClipTags.Header) == true;

    internal MatchPlayer? FindNearestOpponent() =>
        DribbleEvaluator.FindNearestTeamPlayer(team.GetOpponent(), GetPosition(), false, null);

    public long GetDistanceToNearestOpponent()
    {
        var other = FindNearestOpponent();
        return other == null ? long.MaxValue : FixVector3.Distance(GetPosition(), other.GetPosition());
    }

    /// <summary>Average distance that the player has run per second over the last `seconds`.</summary>
    internal long GetRecentAverageStep(int seconds)
    {
        long sum = 0;
        for (int i = Math.Max(positionTrail.Count - seconds, 1); i < positionTrail.Count; i++)
            sum += FixVector3.Distance(positionTrail[i], positionTrail[i - 1]);
        return SFixMath.Div(sum, seconds);
    }

    internal bool IsInOwnPenaltyBox()
    {
        var position = GetPosition();
        return Math.Abs(position.y) < match.Defines.boxHalfHL
            && position.x * team.GetAttackDirection() < match.Defines.boxWidthL - match.Defines.pitchHalfWL;
    }

    /// <summary>Whether to highlight the player: all players under a user's control, or the controlled player of an AI
    /// team.</summary>
    public bool GetFrameHighlighted() => team.HasHumanControl && team.GetControlSlotCount() > 0
        ? team.IsPlayerControlled(playerIndex) : team.GetControlledPlayer() == this;

    internal SlotColour GetSlotColour() => team.GetSlotColour(playerIndex);

    /// <summary>Colour of the user's marker, as red, green and blue up to 255.</summary>
    public FixVector3 MarkerColour => GetSlotColour() switch
    {
        SlotColour.Blue => new(100, 140, 255),
        SlotColour.Green => new(100, 255, 140),
        SlotColour.Red => new(255, 110, 110),
        SlotColour.Yellow => new(255, 255, 60),
        SlotColour.Purple => new(200, 80, 200),
        _ => new(200, 200, 200),
    };
}
