namespace Simulation;

public sealed partial class MatchPlayer
{
    /// <summary>Advances the player by one step. The order matters, since each part reads the results of the previous
    /// ones.</summary>
    public override void Step(int phase, int index)
    {
        if (!active) return;
        Stamina.ApplyFatigueReport();

        Reach.StepCountdown();
        moveTargetMsLeft -= GameDefines.kLogicFrameTime;
        if (moveTargetMsLeft < 1 || team.GetSameGroupPartner() == this)
        {
            moveTargetMsLeft = 0;
            moveTarget = default;
        }

        StepController();
        if (match.IsHoldFlagSet()) StepBallTimers();
        var before = body.GetPosition();
        if (match.IsClockRunning()) Skills.Step();
        else if (!match.IsHoldFlagSet()) Skills.SkillHub?.ClearEffects();
        ExpireStampsOutOfPossession();
        body.Process(phase, index);
        var after = body.GetPosition();
        PitchAreaId = match.Areas.GetAreaIdAt(after, PitchAreaId);
        Stamina.PayForRunning(FixVector3.Distance(before, after));

        if (MustLeaveNow())
        {
            if (!match.IsPredicting())
            {
                Leave();
                return;
            }
            match.SetPredictionAllowed(false);
        }
        Piercing.Step();
    }

    void StepController()
    {
        overrideController?.ProcessInput();
        if (overrideController != null && !ClearsCrossByHimself || GetAiController() is not { } controller) return;
        controller.InputController = overrideController == null ? GetTeamInput() : null;
        controller.ProcessInput();
    }

    /// <summary>Whether the AI makes the player head a cross away in front of his own goal, because users have no time to react
    /// to one. Not if the user has already requested a kick.</summary>
    bool ClearsCrossByHimself
    {
        get
        {
            const long maxGoalDistance = 200000;
            return overrideController is { IsAboutToKick: false } && match.IsClockRunning()
                && match.GetPossessionTeamIndex() != team.GetIndex() && !IsGoalkeeper()
                && FixVector3.Distance(GetPosition(), team.OwnGoal) < maxGoalDistance && Reach.IsBallHighAtReach();
        }
    }

    public override void PassCommandsToController(PlayerCommandList commands)
    {
        if (ClearsCrossByHimself) defaultController!.Step(commands);
        else base.PassCommandsToController(commands);
    }

    /// <summary>Returns the controller whose buttons this player receives; `null`: none. The controlled player receives them even
    /// while the AI plays for the user.</summary>
    InputController? GetTeamInput()
    {
        if (team.GetControlledPlayer() != this || IsGoalkeeper()) return null;
        if (match.IsNetplay) return match.GetTeamController(team.GetIndex());
        return team.GetControlSlotCount() > 0 ? match.DeviceController : null;
    }

    void StepBallTimers()
    {
        ulong now = match.GetMatchTimeMs();
        if (now % 1000 == 0) positionTrail.Add(body.GetPosition());
        Reach.CountTimeAtBall();
        if ((now + 10 * (ulong)playerIndex) % 100 == 0) UpdateMoveLimits();
    }

    /// <summary>Updates how much space the player has, and how close he is to the attacked goal.</summary>
    void UpdateMoveLimits()
    {
        const long ahead = 40000, nearGoal = 160000, farFromGoal = 320000, spotDepth = 60000;
        SFix radius = 5;
        var evaluator = match.Perception.GetEvaluatorAtTime(10);
        var position = FixVector3.FromSVector3(GetPositionSVector());
        long side = team.GetAttackDirection();
        situation.pressureAhead = DribbleEvaluator.ComputeOpenness(evaluator, team.GetIndex(),
            position + new FixVector3(side * ahead, 0, 0), radius, SFix.kHalf, true);
        situation.pressureNext = DribbleEvaluator.ComputeOpenness(evaluator, team.GetIndex(),
            position + GetVelocity() * SFix.kDotOne, radius, SFix.kDotOne, true);

        long goalLine = match.Options.PitchWidth / 2;
        SFix farness = SFixMath.InverseLerpLong(Math.Abs(side * goalLine - position.x), nearGoal, farFromGoal);
        var scaledPosition = position.WithY((long)(SFix.FromInt(position.y) / (SFix.kOne + farness)));
        var spot = new FixVector3(side * (goalLine - spotDepth), 0, 0);
        SFix distance = SFix.FromInt(FixVector3.Distance(spot, scaledPosition)) / (2 * goalLine);
        situation.goalCloseness = SFix.Pow(SFix.kOne - SFix.Clamp(distance, default, SFix.kOne), SFix.kOneAndHalf);
    }

    /// <summary>Ends the player's runs when his team loses the ball.</summary>
    void ExpireStampsOutOfPossession()
    {
        if (team.IsAttacking()) return;
        ulong now = match.GetMatchTimeMs();
        lockUntil = Math.Min(lockUntil, now);
        stampTime = Math.Min(stampTime, now);
    }

    /// <summary>Shows a text that rises above the player's head. `value`: the change in stamina that it reports.</summary>
    public void ShowText(HeadBarTextType type, string text, SFix value = default, string skillName = "") =>
        match.Signals.Send(new MatchSignal(MatchSignalKind.HeadBarText, GetTeamIndex(), playerIndex, A: (int)type, B: (long)value,
            Text: text, Text2: skillName));
}
