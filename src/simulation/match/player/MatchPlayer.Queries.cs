namespace Simulation;

public sealed partial class MatchPlayer
{
    public PlayerActionType GetCurrentActionType() => GetPlaybackActionKind();
    /// Where his clip will meet the ball.
    public FixVector3 GetCurrentActionVector() => GetPlayback().fitTarget;
    /// The frame of the planned touch; -1: none.
    public int GetClipTouchIndex() => GetPlayback().contactFrame;
    /// His clip touches the ball at some frame, past or to come.
    public bool HasPlannedTouch() => GetPlayback().contactFrame != -1;
    public bool IsPlannedTouchAhead() => HasPlannedTouch() && GetPlayback().clockMark > match.GetMatchTimeMs();
    public int GetClipFrameIndex() => GetPlayback().frame;
    public string GetLastName() => playerData.LastName;

    /// He waits with the ball in his hands.
    public void ArrangeBodyForRestart() => GetMatchHumanoid().StartHoldingIdle();

    public bool IsPlayingHeaderClip() => GetPlayback().anim?.Is(ClipWords.Header) == true;

    public MatchPlayer? FindNearestOpponent() =>
        DribbleEvaluator.FindNearestTeamPlayer(team.GetOpponent(), GetPosition(), false, null);

    public long GetDistanceToNearestOpponent()
    {
        var other = FindNearestOpponent();
        return other == null ? long.MaxValue : FixVector3.Distance(GetPosition(), other.GetPosition());
    }

    /// How far he ran in each of the last seconds, on average.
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

    /// The view marks whom a person steers, and the controlled player of a side that the computer plays.
    public bool GetFrameHighlighted() => team.HasHumanControl && team.GetControlSlotCount() > 0
        ? team.IsPlayerControlled(playerIndex) : team.GetControlledPlayer() == this;

    public SlotColour GetSlotColour() => team.GetSlotColour(playerIndex);
}
