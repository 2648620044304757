namespace Simulation;

public sealed partial class MatchHumanoid
{
    /// <summary>Advances the body by one step of 10 ms. Both parameters are ignored.</summary>
    internal override void Process(int phase, int index)
    {
        FadeImpulse(48);
        FadeExertion();
        perceived = isPerceptionDelayed ? null : match.Perception.GetEvaluatorAtTime(0);
        isPerceptionDelayed = true;
        UpdateMotionFromClip();
        ProcessClip();
        AfterProcess();
    }

    /// <summary>Returns the delay in ms with which the player sees the ball and the other players. Only outfield players of the
    /// defending team have one.</summary>
    int GetPerceptionDelay() =>
        match.GetPossessionTeamIndex() == team.GetIndex() || footballer.IsGoalkeeper()
            ? 0
            : player.GetActiveController().GetReactionDelay();

    void ProcessClip()
    {
        ulong now = match.GetMatchTimeMs();
        motion.pushVelocity = default;
        bool ownPace = !currentAnim.timeScaled;
        if (currentAnim.actionType == PlayerActionType.Sliding) SlideAfterBall(now);
        currentAnim.Advance(now, footballer.GetAgilityFactor());

        if (currentAnim.frame >= currentAnim.anim.GetFrameCount() && interruption == InterruptionReason.None)
            interruption = InterruptionReason.Switch;
        // Players waiting for the kick-off stop waiting once the clock runs.
        if (currentAnim.anim.Info.idleLevel == IdleLevel.BeforeKickOff && match.GetPeriodStartTime() != 0)
            interruption = InterruptionReason.Switch;
        if (ShouldInterrupt(now)) interruption = InterruptionReason.Interruption;
        if (interruption != InterruptionReason.None) SelectNextClip();
        interruptCooldown = Math.Max(interruptCooldown - 1, 0);
        interruption = InterruptionReason.None;

        striker.ResolveControlledCollision();
        if (currentAnim.TouchesBallAt(now))
        {
            if (currentAnim.anim.Info.steps == 1) (lastSameFootTouchTime, lastTouchFoot) = (now, currentAnim.anim.Foot);
            striker.StrikeBall();
            // `Advance` skipped this step so that the touch falls on its clip frame. Add the step now, or the body would visibly
            // stop.
            if (ownPace) currentAnim.time += currentAnim.rate * GameDefines.kAnimIntervalMS;
        }
        if (match.GetHolder() == footballer) CarryHeldBall();
        UpdateContactCorrections();
        if (match.GetHolder() == footballer && footballer.IsGoalkeeper() && match.IsClockRunning()) KeepKeeperInBox();
        PublishPlayback();
    }

    void SelectNextClip()
    {
        const int interruptionCooldownSteps = 12;
        // Determines what the player sees before he acts, because his actions can change it.
        _ = Perceived;
        FillCommands();
        if (StartFirstPossibleClip())
        {
            SetClipStart(interruptionCooldownSteps);
        }
        else if (interruption == InterruptionReason.Switch)
        {
            LogRefusedCommands();
            SetPositionAndDirection(motion.position, match.GetBall().CurrentPos().FlattenZ());
        }
    }

    bool StartFirstPossibleClip()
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
            SelectionHeading = command.actionType == PlayerActionType.Deflect && motion.gait == Gait.Dribble
                ? motion.FacingAngle
                : motion.heading;
            bool started = SelectAnim(command, interruption, kickRequested);
            if (!started && ballHigh && motion.gait != Gait.Idle)
            {
                SelectionHeading = motion.FacingAngle;
                started = SelectAnim(command, interruption, kickRequested);
            }
            if (!started) continue;
            footballer.OnActionStarted(command);
            UseGrantedShot();
            return true;
        }
        return false;
    }

    /// <summary>Turns the shot of a computer player into the special shot that a skill has granted him, even if that skill only
    /// became active during the swing. He never shoots just to use it.</summary>
    void UseGrantedShot()
    {
        var move = footballer.Skills.GetTimedMoveCommand().ForKick(true);
        if (currentAnim.actionType != PlayerActionType.Shot || move == SpecialMoveCommand.None || footballer.HeldBySlot)
            return;
        currentAnim.command.specialMoves |= move;
        currentAnim.command.kickMotion.kickPower = footballer.Skills.GrantedKickPower;
    }
}
