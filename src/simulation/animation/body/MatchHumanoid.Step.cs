namespace Simulation;

public sealed partial class MatchHumanoid
{
    const int interruptionCooldownSteps = 12;

    /// <summary>Advances the body by one step of 10 ms. Both parameters are ignored.</summary>
    public override void Process(int phase, int index)
    {
        FadeImpulse(48);
        FadeExertion();
        evaluator = match.Memory.GetEvaluatorAtTime(GetPerceptionDelay());
        hasPerception = true;
        UpdateMotionFromClip(true);
        ProcessClip();
        AfterProcess();
    }

    /// <summary>Delay in milliseconds with which defending players see the ball and the other players.</summary>
    int GetPerceptionDelay() =>
        !hasPerception || match.GetPossessionTeamIndex() == team.GetIndex() || footballer.IsGoalkeeper()
            ? 0
            : player.GetActiveController().GetReactionDelay();

    void ProcessClip()
    {
        ulong now = match.GetMatchTimeMs();
        motion.pushVelocity = default;
        bool ownPace = !currentAnim.timeScaled;
        if (currentAnim.actionType == PlayerActionType.Sliding) SlideAfterBall(now);
        AdvanceClipClock(now);

        if (currentAnim.frame >= currentAnim.anim.GetFrameCount() && interruption == InterruptionReason.None)
            interruption = InterruptionReason.Switch;
        // Players waiting for the kick-off stop waiting once the clock runs.
        if (currentAnim.anim.Info.idleLevel == IdleLevel.BeforeKickOff && match.GetPeriodStartTime() != 0)
            interruption = InterruptionReason.Switch;
        if (ShouldInterrupt(now)) interruption = InterruptionReason.Interruption;
        if (interruption != InterruptionReason.None) SelectNextClip();
        interruptCooldown = Math.Max(interruptCooldown - 1, 0);
        interruption = InterruptionReason.None;

        ResolveControlledCollision();
        if (currentAnim.clockMark != 0 && currentAnim.clockMark == now)
        {
            StrikeBall();
            // The clip's time stood still in this step, so that the touch falls on its frame. Catch up, or the body would seem to
            // stop dead.
            if (ownPace) currentAnim.time += currentAnim.rate * GameDefines.kAnimIntervalMS;
        }
        if (match.GetHolder() == footballer) CarryHeldBall();
        UpdateContactCorrections();
        if (match.GetHolder() == footballer && footballer.IsGoalkeeper() && match.IsClockRunning()) KeepKeeperInBox();
        PublishPlayback();
    }

    void AdvanceClipClock(ulong now)
    {
        SFix pace = footballer.GetAgilityFactor();
        bool touchesNow = currentAnim.clockMark != 0 && currentAnim.clockMark == now;
        if (currentAnim.timeScaled) AdvanceTowardContact(now, pace);
        else if (!touchesNow) currentAnim.time += currentAnim.rate * GameDefines.kAnimIntervalMS;
        if (touchesNow) currentAnim.rate = pace;
        currentAnim.frame = (int)((currentAnim.time + GameDefines.kAnimIntervalMS / 2) / GameDefines.kAnimIntervalMS);
    }

    /// <summary>Plays the clip faster and faster towards the planned touch: 25% faster on average.</summary>
    void AdvanceTowardContact(ulong now, SFix pace)
    {
        int startTime = currentAnim.startFrame * GameDefines.kAnimIntervalMS;
        SFix elapsed = now - currentAnim.startClock;
        SFix duration = currentAnim.clockMark - currentAnim.startClock;
        currentAnim.time = startTime + (SFix.kOne + elapsed / duration / 4) * elapsed * pace;
        if (currentAnim.time >= currentAnim.contactFrame * GameDefines.kAnimIntervalMS || currentAnim.clockMark == now)
        {
            currentAnim.rate = pace;
            currentAnim.timeScaled = false;
            return;
        }
        SFix rate = SFix.kOne + (currentAnim.time - startTime) / (currentAnim.contactFrame - currentAnim.startFrame) * 5;
        currentAnim.rate = SFix.Min(rate, GameDefines.kAnimMaxPlaySpeed) * pace;
    }

    /// <summary>Whether the current clip may be interrupted now if there is a better one.</summary>
    bool ShouldInterrupt(ulong now)
    {
        if (!InterruptionOn || interruption != InterruptionReason.None || currentAnim.HasSpecialState()
            || !IsInterruptionTested(now)) return false;
        return currentAnim.actionType switch
        {
            PlayerActionType.Movement => footballer.Reach.CanPlayBall || IsStandingMovementClip() || IsBallNearSoon()
                || footballer.Reach.IsBallHighAtReach(),
            PlayerActionType.Trap => true,
            // A kick does not have to wait for the last steps after a touch.
            PlayerActionType.BallControl => IsContactPending() || player.GetActiveController().IsKickDue,
            _ => false,
        };
    }

    /// <summary>Searching for a clip is expensive. Only users' players and goalkeepers under threat do it in every step. The
    /// others do it less often, with the two teams taking turns, and not at all when they are far from the ball.</summary>
    bool IsInterruptionTested(ulong now)
    {
        long distance = ((motion.position + motion.velocity / 10).FlattenZ()
            - match.GetBall().PredictL(100).FlattenZ()).Magnitude();
        if (footballer.IsGoalkeeper() && (distance <= 199999 || player.GetActiveController().SaveAlert)) return true;
        if (team.IsPlayerControlled(player.GetPlayerIndex())) return true;
        ulong teamIndex = (ulong)team.GetIndex();
        if (match.GetPossessionPlayer() == footballer) return (now + 10 * teamIndex) % (distance < 30000 ? 20u : 30u) == 0;
        if (team.GetControlledPlayer() == footballer) return (now + 20 * teamIndex) % 40 == 0;
        if (distance < 50000 || IsStandingMovementClip()) return (now + 20 * teamIndex) % 50 == 0;
        return distance <= 99999 && (now + 40 * teamIndex) % 80 == 0;
    }

    bool IsBallNearSoon()
    {
        const long near = 160000;
        var ball = evaluator!.GetPredictedPosition(500, player).FlattenZ();
        return (ball - motion.position).Magnitude() < near;
    }

    void SelectNextClip()
    {
        FillCommands();
        var started = StartFirstPossibleClip();
        if (started == null)
        {
            if (interruption != InterruptionReason.Switch) return;
            LogRefusedCommands();
            SetPositionAndDirection(motion.position, match.GetBall().CurrentPos().FlattenZ());
            return;
        }
        if (!currentAnim.anim.HasTag(ClipTags.Header)) footballer.AerialDuel.Reset();
        clipStartPosition = motion.position;
        clipStartHeading = selectionHeading;
        CalculatePredictedSituation(out predictedPosition, out predictedHeading);
        footballer.Stamina.PayForAction(currentAnim.actionType);
        exertion = SFix.Max(exertion, currentAnim.anim.Info.difficulty);
        if (interruption == InterruptionReason.Interruption && currentAnim.actionType == previousActionType)
            interruptCooldown = interruptionCooldownSteps;
    }

    protected override void LogRefusedCommands()
    {
        MatchDebugLog.Log("body: no clip fits any request");
        MatchDebugLog.Log("body: current action: {0}", currentAnim.actionType);
        MatchDebugLog.Log("body: current clip: {0}", currentAnim.anim.GetName());
        foreach (var command in commands.commands)
        {
            if (command.isFree) continue;
            MatchDebugLog.Log("body: requested action: {0}", command.actionType);
            MatchDebugLog.Log("body: requested speed: {0}", command.desiredVelocity);
            var direction = command.desiredDirection;
            MatchDebugLog.Log("body: requested direction: {0}, {1}, {2}", direction.x, direction.y, direction.z);
        }
    }

    PlayerCommand? StartFirstPossibleClip()
    {
        bool kickRequested = false;
        foreach (var command in commands.commands)
        {
            if (command.isFree) continue;
            bool ballHigh = false;
            if (command.actionType.IsKick())
            {
                kickRequested = true;
                ballHigh = footballer.Reach.IsBallHighAtReach();
            }
            selectionHeading = command.actionType == PlayerActionType.Deflect && motion.gait == Gait.Dribble
                ? motion.FacingAngle
                : motion.heading;
            bool started = SelectAnim(command, interruption, kickRequested);
            if (!started && ballHigh && motion.gait != Gait.Idle)
            {
                selectionHeading = motion.FacingAngle;
                started = SelectAnim(command, interruption, kickRequested);
            }
            if (!started) continue;
            match.Events.Raise(MatchEventKind.OtherBehavior, footballer, (int)currentAnim.actionType);
            match.Events.Raise(MatchEventKind.OwnBehavior, footballer, (int)currentAnim.actionType);
            TakeGrantedShot();
            if (command.actionType == PlayerActionType.ShortPass && command.kickMotion.receiver is { } receiver)
            {
                receiver.SetAuxState(true);
                team.SetFocusPlayer(receiver);
            }
            return command;
        }
        return null;
    }

    /// <summary>If a skill has granted a computer player a special shot, turns his next shot into that one, even if the skill has
    /// only become active during the swing. He never shoots just to use it.</summary>
    void TakeGrantedShot()
    {
        var move = footballer.Skills.GetTimedMoveCommand().ForKick(true);
        if (currentAnim.actionType != PlayerActionType.Shot || move == SpecialMoveCommand.None || footballer.IsUserControlled)
            return;
        currentAnim.command.specialMoves |= move;
        currentAnim.command.kickMotion.kickPower = footballer.Skills.GrantedPower;
    }

    protected override SFix GetBlendWeight()
    {
        if (currentAnim.startReason == InterruptionReason.None) return SFix.kZero;
        return currentAnim.actionType switch
        {
            PlayerActionType.Shot or PlayerActionType.ShortPass or PlayerActionType.HighPass or PlayerActionType.CrossPass
                or PlayerActionType.Deflect or PlayerActionType.Sliding or PlayerActionType.BallControl
                or PlayerActionType.Trap => SFix.kDotEight,
            PlayerActionType.Movement when currentAnim.startReason == InterruptionReason.Switch
                && previousActionType == PlayerActionType.Movement => SFix.kZero,
            _ => SFix.kOne,
        };
    }
}
