namespace Simulation;

public sealed partial class MatchPlayer
{
    public PlayerActionType GetCurrentActionType() => GetPlaybackActionKind();
    /// <summary>Where his clip will meet the ball.</summary>
    public FixVector3 GetCurrentActionVector() => GetPlayback().fitTarget;
    /// <summary>The frame of the planned touch; -1: none.</summary>
    public int GetClipTouchIndex() => GetPlayback().contactFrame;
    /// <summary>His clip touches the ball at some frame, past or to come.</summary>
    public bool HasPlannedTouch() => GetPlayback().contactFrame != -1;
    public bool IsPlannedTouchAhead() => HasPlannedTouch() && GetPlayback().clockMark > match.GetMatchTimeMs();
    /// <summary>He is about to hit a long ball.</summary>
    public bool BrainMark => GetCurrentActionType() is PlayerActionType.HighPass or PlayerActionType.CrossPass
        && IsPlannedTouchAhead();
    public int GetClipFrameIndex() => GetPlayback().frame;
    public string GetLastName() => playerData.LastName;
    /// <summary>Who decides for him, for reports and for whoever looks over his shoulder.</summary>
    public string DebugText => overrideController != null ? "Person" : GetAiController()?.BrainName ?? "";

    /// <summary>He waits with the ball in his hands.</summary>
    public void ArrangeBodyForRestart() => GetMatchHumanoid().StartHoldingIdle();

    public bool IsPlayingHeaderClip() => GetPlayback().anim?.Is(ClipWords.Header) == true;

    public MatchPlayer? FindNearestOpponent() =>
        DribbleEvaluator.FindNearestTeamPlayer(team.GetOpponent(), GetPosition(), false, null);

    public long GetDistanceToNearestOpponent()
    {
        var other = FindNearestOpponent();
        return other == null ? long.MaxValue : FixVector3.Distance(GetPosition(), other.GetPosition());
    }

    /// <summary>How far he ran in each of the last seconds, on average.</summary>
    public long GetRecentAverageStep(int seconds)
    {
        long sum = 0;
        for (int i = Math.Max(positionTrail.Count - seconds, 1); i < positionTrail.Count; i++)
            sum += FixVector3.Distance(positionTrail[i], positionTrail[i - 1]);
        return SFixMath.Div(sum, seconds);
    }

    public bool IsInOwnPenaltyBox()
    {
        var position = GetPosition();
        return Math.Abs(position.y) < match.Defines.boxHalfHL
            && position.x * team.GetAttackDirection() < match.Defines.boxWidthL - match.Defines.pitchHalfWL;
    }

    /// <summary>The view marks whom a person steers, and the controlled player of a side that the computer plays.</summary>
    public bool GetFrameHighlighted() => team.HasHumanControl && team.GetControlSlotCount() > 0
        ? team.IsPlayerControlled(playerIndex) : team.GetControlledPlayer() == this;

    public SlotColour GetSlotColour() => team.GetSlotColour(playerIndex);

    /// <summary>Red, green and blue, up to 255, of the mark for whoever steers him.</summary>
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
