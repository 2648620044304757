namespace Simulation;

// The player's statistics, and events about his actions.
public sealed partial class MatchPlayer
{
    bool isDribbling;
    /// <summary>Match time of the player's last shot; 0: there was none, or it has been counted as on target.</summary>
    ulong lastShotTime;

    /// <summary>Raised when a clip with a special move starts or ends.</summary>
    public event Action<SpecialMoveCommand>? AnimationStarted;
    public event Action<SpecialMoveCommand>? AnimationEnded;
    public event Action<MatchPlayer>? LineCollided;

    internal void OnAnimationStart(SpecialMoveCommand command) => AnimationStarted?.Invoke(command);
    internal void OnAnimationEnd(SpecialMoveCommand command) => AnimationEnded?.Invoke(command);
    internal void OnLineCollision(MatchPlayer other) => LineCollided?.Invoke(other);
    internal void OnAnimationTouch(SpecialMoveCommand command) =>
        match.Events.Raise(MatchEventKind.TouchBall, this, (int)command);
    internal void RaiseBodyCollision(MatchPlayer other) => match.Events.Raise(MatchEventKind.BodyCollision, this, other);

    /// <summary>Called when the body has started a clip for a command. Tells skills, tactics and the receiver of a pass, and
    /// takes off the stamina that the action costs.</summary>
    internal void OnActionStarted(PlayerCommand command)
    {
        if (command.actionType == PlayerActionType.Sliding) team.OnSlide();
        SetInDragClip(GetPlayback().anim.HasTag(ClipTags.Trip));
        if (command.specialMoves != SpecialMoveCommand.None) OnAnimationStart(command.specialMoves);
        if (match.GetPossessionPlayer() == this)
            team.TacticRoutines.TryStartBehaviour(this, (int)command.actionType, command.kickMotion.receiver);
        match.Events.Raise(MatchEventKind.OtherBehavior, this, (int)command.actionType);
        match.Events.Raise(MatchEventKind.OwnBehavior, this, (int)command.actionType);
        if (command.actionType == PlayerActionType.ShortPass && command.kickMotion.receiver is { } receiver)
        {
            receiver.SetAuxState(true);
            team.SetFocusPlayer(receiver);
        }
        if (!GetPlayback().anim.HasTag(ClipTags.Header)) AerialDuel.Reset();
        Stamina.PayForAction(command.actionType);
    }

    /// <summary>Records that the player takes the ball. `clip`: `null` if the ball is given to him.</summary>
    internal void TakeBallTouch(ClipPlayback? clip, BallTouchKind intent)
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
            CreditPass();
        }
        else if (lastTouchAction is PlayerActionType.BallControl or PlayerActionType.Trap)
        {
            ballControlledTime = now;
        }
    }

    void CreditPass()
    {
        playerData.AddPass();
        match.GetStatistics().AddPass(GetTeamIndex());
    }

    internal void CreditPassSuccess()
    {
        playerData.AddPassSuccess();
        match.Events.Raise(MatchEventKind.PasssSccess, this);
    }

    internal void CreditShot()
    {
        lastShotTime = match.GetMatchTimeMs();
        playerData.AddShot();
    }

    internal void CreditShotOnTarget()
    {
        lastShotTime = 0;
        playerData.AddShotForGoal();
        match.Events.Raise(MatchEventKind.ShotSccess, this);
    }

    /// <summary>Takes back a shot on target. If the ball goes in after all, the shot counts again.</summary>
    internal void RevokeShotOnTarget(ulong shotTime)
    {
        lastShotTime = shotTime;
        playerData.AddShotForGoal(-1);
        match.GetStatistics().AddShotForGoal(GetTeamIndex(), -1);
    }

    internal void CreditGoal()
    {
        playerData.AddGoalCount(match.GetMatchClock());
        CreditShotOnTargetIfRecent();
        match.Events.Raise(MatchEventKind.GoalEvent, this);
        ShowEvent(MatchPlayerEventKind.Goal);
    }

    /// <summary>Counts the team's last shot as on target, also if the scorer has only turned in a teammate's shot.</summary>
    void CreditShotOnTargetIfRecent()
    {
        const uint sameShot = 2000;
        var shooter = this;
        foreach (var teammate in team.GetPlayers())
            if (teammate.lastShotTime > shooter.lastShotTime) shooter = teammate;
        if (shooter.lastShotTime == 0 || match.GetMatchTimeMs() - shooter.lastShotTime >= sameShot) return;
        shooter.lastShotTime = 0;
        shooter.playerData.AddShotForGoal();
        match.GetStatistics().CountScoredShot(GetTeamIndex());
    }

    internal void CreditAssist() => playerData.AddAssists();

    internal void CreditSteal()
    {
        playerData.AddSteals();
        match.Events.Raise(MatchEventKind.DefenseSccess, this);
    }

    internal void CreditSave()
    {
        playerData.AddSaves();
        match.Events.Raise(MatchEventKind.SaveSccess, this);
    }

    internal void SetDribbling(bool value)
    {
        if (!value && isDribbling) playerData.AddDribble();
        isDribbling = value;
    }

    internal void CompleteDribble()
    {
        if (!isDribbling) return;
        SetDribbling(false);
        playerData.AddDribbleSuccess();
    }

    /// <summary>Shows the event on the strip below the scoreboard.</summary>
    void ShowEvent(MatchPlayerEventKind kind) =>
        match.Signals.Send(new MatchSignal(MatchSignalKind.Notification, GetTeamIndex(), playerIndex, Text: "PlayerEvent",
            Record: new MatchPlayerEventRecord(playerData, team.GetTeamData(), kind, match.GetPeriodStartTime())));
}
