namespace Simulation;

public sealed partial class MatchPlayer
{
    static readonly SFix staminaReference = new(12, 10);

    ulong fatigueReportTime;
    SFix fatigueReportSum;

    /// The order matters: each line reads what those before it left.
    public override void Step(int phase, int index)
    {
        if (!active) return;
        ReportFatigue();

        if (pendingController != null && (ControlSwitchUntil <= match.GetMatchTimeMs() || team.IsAttacking()))
        {
            base.SetOverrideController(pendingController);
            pendingController = null;
        }
        Reach.StepHoldOff();
        sightErrorMsLeft -= GameDefines.kLogicFrameTime;
        if (sightErrorMsLeft < 1 || team.GetSameGroupPartner() == this)
        {
            sightErrorMsLeft = 0;
            sightError = default;
        }

        StepController();
        if (match.IsBallInPlay()) StepBallTimers();
        var before = body.GetPosition();
        if (match.IsClockRunning()) StepSkills();
        else if (!match.IsBallInPlay()) skillHub?.ClearEffects();
        ExpireStampsOutOfPossession();
        body.Process(phase, index);
        var after = body.GetPosition();
        PitchAreaId = match.Areas.GetAreaIdAt(after);
        PayForRunning(FixVector3.Distance(before, after));

        if (LeavesNow())
        {
            if (!match.IsPredicting)
            {
                Leave();
                return;
            }
            match.IsPredictionAllowed = false;
        }
        ExpireContestTimers();
    }

    void StepController()
    {
        if (overrideController != null)
        {
            overrideController.ProcessInput();
            return;
        }
        var controller = GetAiController();
        if (controller == null) return;
        controller.InputController = GetSideInput();
        controller.ProcessInput();
    }

    /// The buttons of a side that lets the computer play still reach its controlled player.
    InputController? GetSideInput()
    {
        if (team.GetControlledPlayer() != this || IsGoalkeeper()) return null;
        if (match.HasExtraLocalController()) return match.GetInputController(team.GetIndex() + 1);
        return team.GetControlSlotCount() > 0 ? match.GetInputController(0) : null;
    }

    void StepBallTimers()
    {
        ulong now = match.GetMatchTimeMs();
        if (now % 1000 == 0) positionTrail.Add(body.GetPosition());
        Reach.CountTimeAtBall();
        if ((now + 10 * (ulong)playerIndex) % 100 == 0) UpdateMoveLimits();
    }

    /// How crowded it is around him, and how near the goal he attacks.
    void UpdateMoveLimits()
    {
        const long ahead = 40000, nearGoal = 160000, farFromGoal = 320000, spotDepth = 60000;
        SFix radius = 5;
        var evaluator = match.Memory.At(10);
        var position = FixVector3.FromSVector3(GetPositionSVector());
        long side = team.GetAttackDirection();
        moveLimits.pressureAhead = DribbleEvaluator.ComputeOpenness(evaluator, team.GetIndex(),
            position + new FixVector3(side * ahead, 0, 0), radius, SFix.kHalf, true);
        moveLimits.pressureNext = DribbleEvaluator.ComputeOpenness(evaluator, team.GetIndex(),
            position + GetVelocity() * SFix.kDotOne, radius, SFix.kDotOne, true);

        long goalLine = match.Options.PitchWidth / 2;
        SFix farness = SFixMath.InverseLerpLong(Math.Abs(side * goalLine - position.x), nearGoal, farFromGoal);
        var seen = position.WithY((long)(SFix.FromInt(position.y) / (SFix.kOne + farness)));
        var spot = new FixVector3(side * (goalLine - spotDepth), 0, 0);
        SFix distance = SFix.FromInt(FixVector3.Distance(spot, seen)) / (2 * goalLine);
        moveLimits.goalCloseness = SFix.Pow(SFix.kOne - SFix.Clamp(distance, default, SFix.kOne), SFix.kOneAndHalf);
    }

    void ExpireStampsOutOfPossession()
    {
        if (team.IsAttacking()) return;
        ulong now = match.GetMatchTimeMs();
        lockUntil = Math.Min(lockUntil, now);
        stampTime = Math.Min(stampTime, now);
    }

    // Stamina

    /// Changes that come within 30 ms are booked and shown as one.
    public void AddFatigueReport(SFix amount)
    {
        const uint window = 30;
        if (fatigueReportTime < match.GetMatchTimeMs())
        {
            fatigueReportSum = default;
            fatigueReportTime = match.GetMatchTimeMs() + window;
        }
        fatigueReportSum += amount;
    }

    void ReportFatigue()
    {
        if (fatigueReportTime == 0 || fatigueReportTime != match.GetMatchTimeMs()) return;
        int before = StaminaShare();
        AddFatigueFactorInv((SFix)(long)fatigueReportSum / 100);
        match.View.Show(new MatchSignal(MatchSignalKind.Strategy, GetTeamIndex(), playerIndex, Record: new StrategyEventMessage
        {
            kind = StrategyEventKind.ResumeFatigue,
            teamIndex = GetTeamIndex(),
            headIcon = playerData.HeadIcon,
            barFrom = before,
            barTo = StaminaShare(),
            stateIndex = 2,
        }));

        int StaminaShare() => (int)(playerData.FatigueFactorInv * 100 / playerData.FatigueFactorInvMax);
    }

    public SFix GetStaminaCostFactor() =>
        SFix.Clamp(staminaReference - playerData.GetStat(PlayerProperty.PhyStamina), default, SFix.kOne) + SFix.kHalf;

    void PayForRunning(long distance)
    {
        if (!match.IsClockRunning() || IsGoalkeeper()) return;
        var defines = match.Defines;
        SFix bias = defines.FatigueTimeBias;
        if (GetMoveState() == Gait.Sprint) bias *= defines.FatigueSprintBias;
        if (Reach.CanPlayBall) bias *= defines.FatigueHasPossessionBias;
        SFix max = playerData.FatigueFactorInvMax;
        SFix cost = (defines.FatigueFV.movement * distance + defines.FatigueFP.movement * distance * max) / bias;
        cost = cost * GetStaminaCostFactor() / 10000;

        SFix recovery = max * defines.FatigueRecovery / 10000;
        SFix share = playerData.FatigueFactorInv / max;
        if (share < SFix.kDotThree && share > defines.FatigueBias.severe.threshold) recovery *= new SFix(16, 10);

        cost *= playerData.GetStat(PlayerProperty.SpecialRageExpend);
        AddFatigueFactorInv(recovery - (cost + playerData.GetStat(PlayerProperty.SpecialRageChange)));
    }

    /// What a skill gives (or takes, below 0), in hundredths of full stamina. This is the only place that books it.
    public void AddStrengthChange(SFix value, HeadBarTextType type)
    {
        long factor = IsGoalkeeper() ? 1
            : (long)(value < default(SFix) ? match.Defines.FatigueSkillDamBias : match.Defines.FatigueSkillRecBias);
        int points = (int)(value * factor);
        SFix applied = AddFatigueFactorInv((SFix)points / 100);
        match.View.Show(new MatchSignal(MatchSignalKind.StaminaChange, GetTeamIndex(), playerIndex, A: (long)(applied * 100), B: (int)type));
    }

    /// A text that rises over his head; `value` is a change of stamina that goes with it.
    public void ShowText(HeadBarTextType type, string text, SFix value = default, string skillName = "") =>
        match.View.Show(new MatchSignal(MatchSignalKind.HeadBarText, GetTeamIndex(), playerIndex, A: (int)type, B: (long)value,
            Text: text, Text2: skillName));
}
