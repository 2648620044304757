namespace Simulation;

// What he has done: counted for his record and told to whoever reacts to it.
public sealed partial class MatchPlayer
{
    bool isDribbling;
    /// 0 once it was counted as on target.
    ulong lastShotTime;

    /// A clip with a special move starts or ends; the argument is that move.
    public event Action<SpecialMoveCommand>? AnimationStarted;
    public event Action<SpecialMoveCommand>? AnimationEnded;
    public event Action<MatchPlayer>? LineCollided;

    public void OnAnimationStart(SpecialMoveCommand command) => AnimationStarted?.Invoke(command);
    public void OnAnimationEnd(SpecialMoveCommand command) => AnimationEnded?.Invoke(command);
    public void OnLineCollision(MatchPlayer other) => LineCollided?.Invoke(other);
    public void OnAnimationTouch(SpecialMoveCommand command) => match.Events.Raise(MatchEventKind.TouchBall, this, (int)command);
    public void RaiseBodyCollision(MatchPlayer other) => match.Events.Raise(MatchEventKind.BodyCollision, this, other);

    /// He takes the ball with a clip, or with none when it is given to him.
    public void TakeBallTouch(ClipPlayback? clip, BallTouchKind intent)
    {
        ulong now = match.GetMatchTimeMs();
        ballTakenTime = now;
        touchIntent = intent;
        lastTouchAction = clip?.actionType ?? PlayerActionType.None;
        if (clip == null) return;

        bool atContact = clip.contactFrame == clip.frame;
        bool inHands = match.GetHolder() == this;
        if (inHands && !atContact) return;
        if (lastTouchAction.IsPass())
        {
            playerData.AddPass();
            match.GetStatistics().AddPass(GetTeamIndex());
        }
        else if (lastTouchAction is PlayerActionType.BallControl or PlayerActionType.Trap)
        {
            ballControlledTime = now;
        }
    }

    public void CreditPassSuccess()
    {
        playerData.AddPassSuccess();
        match.Events.Raise(MatchEventKind.PasssSccess, this);
    }

    public void CreditShot()
    {
        lastShotTime = match.GetMatchTimeMs();
        playerData.AddShot();
    }

    public void CreditShotOnTarget()
    {
        lastShotTime = 0;
        playerData.AddShotForGoal();
        match.Events.Raise(MatchEventKind.ShotSccess, this);
    }

    public void CreditGoal()
    {
        const uint sameShot = 2000;
        playerData.AddGoalCount(match.GetMatchClock());
        if (lastShotTime != 0 && match.GetMatchTimeMs() - lastShotTime < sameShot)
        {
            lastShotTime = 0;
            playerData.AddShotForGoal();
            match.GetStatistics().CountScoredShot(GetTeamIndex());
        }
        match.Events.Raise(MatchEventKind.GoalEvent, this);
        ShowEvent(MatchPlayerEventKind.Goal);
    }

    public void CreditAssist() => playerData.AddAssists();

    public void CreditSteal()
    {
        playerData.AddSteals();
        match.Events.Raise(MatchEventKind.DefenseSccess, this);
    }

    public void CreditSave()
    {
        playerData.AddSaves();
        match.Events.Raise(MatchEventKind.SaveSccess, this);
    }

    public void SetDribbling(bool value)
    {
        if (!value && isDribbling) playerData.AddDribble();
        isDribbling = value;
    }

    public void CompleteDribble()
    {
        if (!isDribbling) return;
        SetDribbling(false);
        playerData.AddDribbleSuccess();
    }

    /// On the strip of the score board.
    void ShowEvent(MatchPlayerEventKind kind) =>
        match.View.Show(new MatchSignal(MatchSignalKind.Notification, GetTeamIndex(), playerIndex, Text: "PlayerEvent",
            Record: new MatchPlayerEventRecord(playerData, team.GetTeamData(), kind, match.GetRunningClock())));
}
