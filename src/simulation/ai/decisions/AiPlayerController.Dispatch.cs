namespace Simulation;

// What a player does in each phase of the match: live play, restarts, stoppages and celebrations.
public sealed partial class AiPlayerController
{
    /// <summary>Adds the commands for the current phase of the match. Returns true if no others are needed in this
    /// step.</summary>
    bool Dispatch(PlayerCommandList commands, ref Decision decision)
    {
        bool live = match.IsHoldFlagSet();
        if (match.GetReferee().IsMatchOver) new Celebration(Me, commands).MoveAfterEnd();
        else if (match.GetStatistics().ShootOut.IsOn && !IsKeeper && !IsRestartHolder)
            new Celebration(Me, commands).WatchShootOut();
        else if (!live && match.GetRestartFlag()) MoveAfterGoal(commands);
        else if (match.InRestartPositioningWindow()) WaitForRestart(commands);
        else if (!live) MoveDuringStoppage(commands);
        else if (IsRestartHolder) TakeSetPiece(commands);
        else if (new FreeKickWall(ownTeam).IsJumping(Me)) JumpInWall(commands);
        else if (IsKeeper && new FreeKickWall(ownTeam).HidesBall()) WaitForRestart(commands);
        else
        {
            Play(commands, ref decision);
            return false;
        }
        return true;
    }

    void Play(PlayerCommandList commands, ref Decision decision)
    {
        bool running = match.IsClockRunning();
        if (IsKeeper)
        {
            if (running) StepGoalkeeper(commands, ref decision);
            return;
        }
        bool headerChance = Me.Reach.IsBallHighAtReach();
        bool isKeptFromBall = IsKeptFromBall;
        if (!isKeptFromBall && (IsPossessionPlayer || headerChance || IsChasingLooseBall))
        {
            if (Me.Reach.GetReachTime() <= kNearBallMs && (headerChance || ownTeam.GetSlotOrderCount() == 0))
                ChooseCarrierAction(commands, ref decision.direction, ref decision.speed, headerChance);
        }
        else if (isKeptFromBall || IsFreeOutfielder)
        {
            DecideByRole(ref decision.direction, ref decision.speed);
        }
    }

    bool IsPossessionPlayer => match.IsClockRunning() && match.GetPossessionPlayer() == owner;
    /// <summary>Whether this player takes the current restart, or holds the ball in his hands.</summary>
    bool IsRestartHolder => match.IsPlayStopped() && IsTaker || match.GetHolder() == owner;
    /// <summary>Whether the ball is loose and this player is the one of his team who goes for it.</summary>
    bool IsChasingLooseBall => match.GetControlSide() == -1 && ownTeam.GetControlledPlayer() == owner;
    bool IsFreeOutfielder => match.IsClockRunning() && !IsPossessionPlayer && match.GetHolder() != owner && !IsChasingLooseBall;

    void DecideByRole(ref FixVector3 direction, ref long speed)
    {
        if (ownTeam.GetPositioning().TryGetCornerPosition(Me, out var target))
        {
            var toTarget = target - Me.GetPosition();
            speed = GameplayTuning.GetRunSpeed(toTarget.Magnitude(), GameDefines.kSprintVelocityL);
            direction = toTarget.NormalizedOr(Me.GetFacing());
            return;
        }
        BrainOfRole?.Decide(evaluator, ref direction, ref speed);
    }

    RoleBrain? BrainOfRole => Me.GetFormationEntry().role switch
    {
        PlayerRole.CB or PlayerRole.LB or PlayerRole.RB => defenderBrain,
        PlayerRole.DM or PlayerRole.LM or PlayerRole.RM or PlayerRole.CM or PlayerRole.AM => midfielderBrain,
        PlayerRole.LWF or PlayerRole.RWF or PlayerRole.CF or PlayerRole.ST => forwardBrain,
        _ => null,
    };

    /// <summary>Name of the role brain that decides where the player runs. For debug output.</summary>
    public string BrainName => (IsKeeper ? goalkeeperBrain : BrainOfRole)?.BrainName ?? "";

    void StepGoalkeeper(PlayerCommandList commands, ref Decision decision)
    {
        SFix collectAdvantage = new(34, 10), holdAdvantage = new(13, 10);
        goalkeeperBrain!.AssessShot(match.Perception.GetEvaluatorAtTime(0));
        SaveAlert = goalkeeperBrain.IsShotOnGoal();
        bool hasBall = match.GetPossessionPlayer() == owner;
        if ((SaveAlert || !hasBall) && !match.Lesson.ShotsAlwaysScore)
        {
            decision.isKeeperRun = true;
            goalkeeperBrain.Decide(evaluator, ref decision.keeperDirection, ref decision.keeperSpeed);
        }
        if (!canPlayBallUncontested || reachAdvantage < collectAdvantage)
            IssueDeflect(commands, !SaveAlert && reachAdvantage > holdAdvantage);
        if (Me.Reach.GetReachTime() <= kNearBallMs && hasBall && match.GetPossessionTeamLeadPlayer() == owner)
            ChooseCarrierAction(commands, ref decision.direction, ref decision.speed, false);
    }

    FixVector3 BallOnGround => match.GetBall().CurrentPos().FlattenZ();

    void MoveAfterGoal(PlayerCommandList commands)
    {
        var celebration = new Celebration(Me, commands);
        if (!IsKeeper && celebration.IsInGoal) celebration.LeaveGoal();
        else if (match.GetEventSide() != ownTeam.GetIndex()) celebration.ShowDisappointment();
        else if (ownTeam.GetBallHolder() is { } scorer) celebration.CelebrateGoal(scorer);
        else WaitForRestart(commands);
    }

    void WaitForRestart(PlayerCommandList commands) =>
        commands.AddMovement(Me.GetFacing(), GameDefines.kIdleVelocity, BallOnGround);

    void JumpInWall(PlayerCommandList commands)
    {
        const int jumpClip = 5;
        commands.AddSpecialClip(jumpClip, Me.GetFacing(), GameDefines.kIdleVelocity);
        WaitForRestart(commands);
    }

    /// <summary>Makes the player slow down and turn towards the middle of the pitch. A player who has just been booked puts his
    /// hands on his head.</summary>
    void MoveDuringStoppage(PlayerCommandList commands)
    {
        var position = Me.GetPosition();
        var heading = Me.GetFacing();
        if (match.GetReferee().BookedPlayer == owner)
        {
            commands.AddReaction(Reaction.HandsOnHead, heading, GameDefines.kIdleVelocity);
            commands.AddMovement(heading, GameDefines.kIdleVelocity, match.GetOfficialsCrew().Referee.GetPosition());
            return;
        }
        var toCentre = (-position).NormalizedOr(heading);
        var direction = match.GetHolder() == owner ? toCentre : heading;
        SFix speed = GameDefines.kIdleVelocity;
        if (!match.IsPlayStopped())
        {
            direction = (heading * SFix.kDotSix + toCentre * SFix.kDotFour).NormalizedOr(heading);
            speed = AnimationLibrary.ClampSpeedFix(
                Me.GetMoveStateVelocity() * new SFix(95, 100) - match.Random.Random(SFix.kZero, new SFix(32, 10)));
        }
        if (IsTaker) speed = GameDefines.kIdleVelocity;
        commands.AddMovement(direction, speed, position + (BallOnGround - position).NormalizedOr(direction) * 10);
    }
}
