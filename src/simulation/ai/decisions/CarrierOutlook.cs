namespace Simulation;

/// <summary>The ball carrier's assessment of his situation, before he considers each teammate.</summary>
struct CarrierOutlook
{
    /// <summary>Above this height, the ball cannot be played along the ground.</summary>
    public const long kHighBall = 15000;

    /// <summary>How much the ball carrier wants to get rid of the ball, from 0 to 1. Grows while he has it.</summary>
    public SFix passUrge;
    /// <summary>How much less a pass is worth because the ball is not under control yet.</summary>
    public SFix controlRisk;
    public SFix ownRating;
    /// <summary>How much better placed than the ball carrier a teammate has to be to get a pass.</summary>
    public SFix keepMargin;
    // Minimum values for the best pass
    public SFix minSafety;
    public SFix minScore;
    /// <summary>How good the position for a shot is: from 0, out of range, to 1.</summary>
    public SFix shotChance;
    // Weights of `pressureAhead`, `pressureNext` and `goalCloseness` in `Rate`
    SFix aheadWeight, aroundWeight, goalWeight;

    /// <summary>Assesses the situation of `me`, who has the ball. `headerChance`: the ball comes at head height. `keepMargin` and
    /// `shotRange`: values for a player without special habits.</summary>
    public CarrierOutlook(MatchPlayer me, MatchThreadedEvaluator evaluator, bool headerChance, SFix keepMargin, long shotRange)
    {
        var team = me.GetTeam();
        var situation = me.GetMoveLimits();
        SFix attack = DribbleEvaluator.GetRoleAttackWeight(me.GetAssignedFormationEntry().role);
        bool isInBox = me.GetMatch().Areas.GetPlayerAreaValue(me, (int)PitchAreaGroup.Forbidden);

        // Defenders lose patience sooner than forwards.
        long patience = (long)(3000 - 2000 * (SFix.kOne - attack));
        SFix impatience = SFixMath.InverseLerpLong(me.Reach.GetFlagHeldTime(), patience, patience + 3000);
        passUrge = impatience * impatience;
        SFix calmWeight = (SFix.kOne - impatience) * (SFix.kOne - impatience);
        SFix minWeight = SFix.kDotOne * (SFix.kOne - calmWeight);
        SFix straight = SFix.kOne + 5 * team.GetPositioning().GetTacticBias(TeamTacticParam.DribbleOffensiveness);
        aheadWeight = SFix.kHalf * calmWeight + minWeight;
        aroundWeight = SFix.kDotThree * calmWeight + minWeight;
        goalWeight = (SFix.kOne + (2 + attack) * (SFix.kOne - impatience)) * straight;

        SFix shotBias = me.GetStat(PlayerProperty.SpecialShotBias);
        this.keepMargin = keepMargin + me.GetStat(PlayerProperty.SpecialDribbleBias) / 5 + shotBias / 5;
        shotChance = RateShootingPosition(me, situation, shotRange + (long)(shotBias * 100000));
        controlRisk = RateControl(me, isInBox);
        if (evaluator.GetPredictedPosition((uint)me.Reach.GetClampedReachTime(), null).z > kHighBall)
            JudgeHighBall(me, evaluator, isInBox);

        ownRating = Rate(situation);
        minSafety = (SFix.kOneAndHalf - attack) / 4 - passUrge / 10;
        minScore = SFix.kDotOne - SFix.kDot01 * 5 * passUrge;
        if (attack < SFix.kOneFourth)
        {
            minScore *= SFix.kHalf;
            minSafety += SFix.kDotOne;
            ownRating *= SFix.kDotNine;
            if (isInBox) controlRisk = SFix.kZero;
        }
        // Any pass is better than a lost header.
        if (headerChance && team.GetOpponent().GetMinReachTime() < team.GetMinReachTime() + 200)
            minScore = ownRating = minSafety = SFix.kZero;
    }

    /// <summary>Returns how well placed a player is, as a weighted mean. `extra`, `extraWeight`: another factor and its
    /// weight.</summary>
    public readonly SFix Rate(PlayerSituationFactors factors, SFix extra = default, SFix extraWeight = default) =>
        (factors.pressureAhead * aheadWeight + factors.pressureNext * aroundWeight + factors.goalCloseness * goalWeight
            + extra * extraWeight) / (aheadWeight + aroundWeight + goalWeight + extraWeight);

    static SFix RateShootingPosition(MatchPlayer me, PlayerSituationFactors situation, long range)
    {
        const long distanceFromGoalLine = 70000;
        if (situation.pressureAhead > SFix.kHalf && situation.pressureNext > SFix.kDotThree) range -= 20000;
        FixVector3 spot = new(
            me.GetTeam().GetAttackDirection() * (me.GetMatch().Options.PitchWidth / 2 - distanceFromGoalLine), 0, 0);
        return SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(spot, me.GetPosition()), 0, range);
    }

    /// <summary>Returns the risk of playing a ball that moves differently from the player. It is lower for good
    /// passers.</summary>
    static SFix RateControl(MatchPlayer me, bool isInBox)
    {
        long difference = FixVector3.Distance(me.GetMatch().GetBall().GetMovementL(), me.GetVelocity());
        SFix mismatch = SFixMath.InverseLerpLong(difference, 30000, 200000);
        SFix risk = mismatch - (me.GetStat(PlayerProperty.TechShortPass) - SFix.kDotTwo) * mismatch * SFix.kDotSeven;
        bool isInOwnHalf = me.GetPosition().x * me.GetTeam().GetAttackDirection() < 0;
        return isInOwnHalf && !isInBox ? risk * 3 : risk;
    }

    /// <summary>Adapts the assessment to a high ball, which the player passes first time or heads at goal.</summary>
    void JudgeHighBall(MatchPlayer me, MatchThreadedEvaluator evaluator, bool isInBox)
    {
        const long near = 20000;
        var position = me.GetPosition();
        controlRisk = SFix.kZero;
        if (position.x * me.GetTeam().GetAttackDirection() > 0 && isInBox)
        {
            keepMargin -= SFix.kDotTwo;
            if (me.AerialDuel.GetAerialRating(false) < SFix.kDotSix) keepMargin -= SFix.kDotTwo;
            else shotChance += SFix.kDotOne;
        }
        else if (FixVector3.Distance(evaluator.GetPredictedPosition(10, null), position) < near)
        {
            keepMargin -= SFix.kDotTwo;
        }
    }
}
