namespace Simulation;

// Decisions of the player who has the ball or is about to get it: pass, clear, shoot or dribble.
public sealed partial class AiPlayerController
{
    /// <summary>Above this height, the ball cannot be played along the ground.</summary>
    const long kHighBall = 15000;
    /// <summary>Players head at goal from within this distance.</summary>
    const long kHeaderRange = 150000;

    /// <summary>How much better placed than a centre back a teammate has to be to get the ball. Falls to 0 for
    /// forwards.</summary>
    static readonly SFix kMaxKeepMargin = new(6, 100);
    /// <summary>From this control ratio on, the team also plays the ball backwards.</summary>
    static readonly SFix kBackPassControl = new(14, 10);

    // Working lists and lines
    [Scratch] readonly List<PlayerImage> opponentImages = new(22);
    [Scratch] readonly List<MatchPlayer> teammates = new(11);
    /// <summary>The path of the kick that is being evaluated.</summary>
    [Scratch] readonly FixSegment kickPath = new();

    /// <summary>Weights of the factors in a player's situation.</summary>
    readonly record struct SituationWeights(SFix ahead, SFix around, SFix goal)
    {
        public SFix Sum => ahead + around + goal;

        public SFix Rate(PlayerSituationFactors factors) =>
            factors.pressureAhead * ahead + factors.pressureNext * around + factors.goalCloseness * goal;
    }

    bool IsInArea(MatchPlayer player, PitchAreaGroup group) => match.Areas.GetPlayerAreaValue(player, (int)group);

    /// <summary>The ball carrier's assessment of his situation, before he considers each teammate.</summary>
    struct Outlook
    {
        public SituationWeights weights;
        /// <summary>How much he wants to get rid of the ball, from 0 to 1. Grows while he has it.</summary>
        public SFix urge;
        /// <summary>How much a pass suffers because the ball is not under control yet.</summary>
        public SFix risk;
        public SFix ownRating;
        /// <summary>How much better placed than himself a teammate has to be.</summary>
        public SFix keepMargin;
        // Minimum values for the best pass
        public SFix minSafety;
        public SFix minScore;
        /// <summary>0 when out of range.</summary>
        public SFix shotChance;
    }

    /// <summary>Chooses passes and shots, then the direction and speed for dribbling on. `headerChance`: the ball comes at head
    /// height.</summary>
    void ChooseCarrierAction(PlayerCommandList commands, ref FixVector3 direction, ref long speed, bool headerChance)
    {
        var position = Me.GetPosition();
        var goal = ownTeam.AttackedGoal;
        opponentImages.Clear();
        evaluator.FillPlayerImages(opponentTeam.GetIndex(), opponentImages);

        var outlook = JudgeSituation(headerChance);
        if (outlook.shotChance <= SFix.kDotOne) shotCommanded = false;
        var best = FindBestPass(outlook, headerChance);
        if (AttackWeight < SFix.kOneFourth) ReleaseUnderThreat(commands, best.receiver != null, best.safety);

        PlayGrantedPass(commands, headerChance);
        bool headsAtGoal = headerChance && FixVector3.Distance(position, goal) < kHeaderRange;
        if (headsAtGoal || !headerChance && RollImmediateShot(outlook)) ConsiderShot(commands, goal, speed, SFix.kOne);
        if (best.receiver != null) IssuePass(commands, best.receiver, best.kind);
        else if (IsTrappedAtTouchLine(position)) ClearIntoTouch(commands, position);
        else if (IsTrappedAtGoalLine(position)) Clear(commands, GetDirectionOverGoalLine(position), SFix.kDotFour);
        // From further out, he only heads at goal when a user asks for a shot.
        if (!headerChance || shotCommanded && !headsAtGoal)
        {
            if (outlook.shotChance > SFix.kDotOne)
                ConsiderShot(commands, goal, speed, Me.GetStat(PlayerProperty.SpecialShotBias));
            else if (RollLongShot(position, goal, Me.GetMoveLimits())) IssueShot(commands, goal, 0, speed);
        }
        DribbleEvaluator.EvaluateDribble(match, Me.GetPlayerIndex(), evaluator, out direction, out speed,
            ownTeam.GetTeamData().GetTactics());
    }

    Outlook JudgeSituation(bool headerChance)
    {
        var situation = Me.GetMoveLimits();
        SFix attack = AttackWeight;
        bool isInBox = IsInArea(Me, PitchAreaGroup.Forbidden);
        var outlook = new Outlook { risk = JudgeRisk(isInBox) };

        // Defenders lose patience sooner than forwards.
        long patience = (long)(3000 - 2000 * (SFix.kOne - attack));
        SFix impatience = SFixMath.InverseLerpLong(Me.Reach.GetFlagHeldTime(), patience, patience + 3000);
        outlook.urge = impatience * impatience;
        SFix calmWeight = (SFix.kOne - impatience) * (SFix.kOne - impatience);
        SFix minWeight = SFix.kDotOne * (SFix.kOne - calmWeight);
        SFix straight = SFix.kOne + 5 * ownTeam.GetPositioning().GetTacticBias(TeamTacticParam.DribbleOffensiveness);
        outlook.weights = new(SFix.kHalf * calmWeight + minWeight, SFix.kDotThree * calmWeight + minWeight,
            (SFix.kOne + (2 + attack) * (SFix.kOne - impatience)) * straight);

        JudgeShot(ref outlook, situation, attack);
        if (evaluator.GetPredictedPosition((uint)Me.Reach.GetClampedReachTime(), null).z > kHighBall)
            JudgeHighBall(ref outlook, isInBox);

        outlook.ownRating = outlook.weights.Rate(situation) / outlook.weights.Sum;
        outlook.minSafety = (SFix.kOneAndHalf - attack) / 4 - outlook.urge / 10;
        outlook.minScore = SFix.kDotOne - SFix.kDot01 * 5 * outlook.urge;
        if (attack < SFix.kOneFourth)
        {
            outlook.minScore *= SFix.kHalf;
            outlook.minSafety += SFix.kDotOne;
            outlook.ownRating *= SFix.kDotNine;
            if (isInBox) outlook.risk = SFix.kZero;
        }
        // Any pass is better than a lost header.
        if (headerChance && opponentTeam.GetMinReachTime() < ownTeam.GetMinReachTime() + 200)
            outlook.minScore = outlook.ownRating = outlook.minSafety = SFix.kZero;
        return outlook;
    }

    SFix JudgeRisk(bool isInBox)
    {
        long difference = FixVector3.Distance(match.GetBall().GetMovementL(), Me.GetVelocity());
        SFix mismatch = SFixMath.InverseLerpLong(difference, 30000, 200000);
        SFix risk = mismatch - (Me.GetStat(PlayerProperty.TechShortPass) - SFix.kDotTwo) * mismatch * SFix.kDotSeven;
        bool isInOwnHalf = Me.GetPosition().x * ownTeam.GetAttackDirection() < 0;
        return isInOwnHalf && !isInBox ? risk * 3 : risk;
    }

    /// <summary>Rates the shooting position, and how strongly he prefers keeping the ball to passing. A user's button presses
    /// count.</summary>
    void JudgeShot(ref Outlook outlook, PlayerSituationFactors situation, SFix attack)
    {
        const long distanceFromGoalLine = 70000;
        SFix shotBias = Me.GetStat(PlayerProperty.SpecialShotBias);
        outlook.keepMargin = kMaxKeepMargin * (SFix.kOne - attack);
        long range = ShotHabits.Of(match).Range;
        if (shortPassCommanded || longPassCommanded || highPassCommanded) outlook.keepMargin = SFix.kZero;
        else if (shotCommanded) (outlook.keepMargin, range) = (SFix.kDotOne, 260000);
        else if (sprintHeld) outlook.keepMargin = SFix.kOne;
        outlook.keepMargin += Me.GetStat(PlayerProperty.SpecialDribbleBias) / 5 + shotBias / 5;

        if (situation.pressureAhead > SFix.kHalf && situation.pressureNext > SFix.kDotThree) range -= 20000;
        long maxDistance = range + (long)(shotBias * 100000);
        FixVector3 spot = new(ownTeam.GetAttackDirection() * (match.Options.PitchWidth / 2 - distanceFromGoalLine), 0, 0);
        outlook.shotChance = SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(spot, Me.GetPosition()), 0, maxDistance);
    }

    /// <summary>High balls are played first time, or headed at goal.</summary>
    void JudgeHighBall(ref Outlook outlook, bool isInBox)
    {
        const long near = 20000;
        var position = Me.GetPosition();
        outlook.risk = SFix.kZero;
        if (position.x * ownTeam.GetAttackDirection() > 0 && isInBox)
        {
            outlook.keepMargin -= SFix.kDotTwo;
            if (Me.AerialDuel.GetAerialRating(false) < SFix.kDotSix) outlook.keepMargin -= SFix.kDotTwo;
            else outlook.shotChance += SFix.kDotOne;
        }
        else if (FixVector3.Distance(evaluator.GetPredictedPosition(10, null), position) < near)
        {
            outlook.keepMargin -= SFix.kDotTwo;
        }
    }

    /// <summary>A defender near his own goal gets rid of the ball before he loses it.</summary>
    void ReleaseUnderThreat(PlayerCommandList commands, bool hasPass, SFix safety)
    {
        SFix danger = GetDangerNearGoal(AttackWeight, 160000);
        if (Me.GetAssignedFormationEntry().role == PlayerRole.GK)
        {
            if (reachAdvantage < 3) PlayHighBallAway(commands);
        }
        else if ((!hasPass || safety < danger) && reachAdvantage < SFix.kDotNine + danger * 8 / 10)
        {
            PlayHighBallAway(commands);
        }
    }

    /// <summary>Whether he is in his own half and near a touchline, with an opponent close to him.</summary>
    bool IsTrappedAtTouchLine(FixVector3 position)
    {
        const long close = 30000;
        return position.x * ownTeam.GetDefendedSide() > 0
            && Math.Abs(position.y) > match.Defines.pitchHalfHL * 3 / 5 && Me.GetDistanceToNearestOpponent() < close;
    }

    /// <summary>Whether he faces his own goal line with an opponent close to him. Conceding a corner is better than losing the
    /// ball there.</summary>
    bool IsTrappedAtGoalLine(FixVector3 position)
    {
        const long near = 220000, close = 60000, besidePost = 15000;
        long side = ownTeam.GetDefendedSide();
        return position.x * side > match.Defines.pitchHalfWL - near && Me.GetFacing().x * side > 2000
            && Math.Abs(position.y) > match.Defines.goalHalfWidthL + besidePost && Me.GetDistanceToNearestOpponent() < close;
    }

    FixVector3 GetDirectionOverGoalLine(FixVector3 position) =>
        new(ownTeam.GetDefendedSide() * 10000, SFixMath.SignLong(position.y) * 5000, 0);

    void ClearIntoTouch(PlayerCommandList commands, FixVector3 position) =>
        Clear(commands, new(ownTeam.GetAttackDirection() * 5000, SFixMath.SignLong(position.y) * 10000, 0), SFix.kDotFour);

    /// <summary>Heads a high ball to a teammate, or clears it when his opponents are stronger in the air.</summary>
    void PlayHighBallAway(PlayerCommandList commands)
    {
        if (evaluator.GetPredictedPosition(Me.Reach.GetReachTime(), null).z <= kHighBall) return;
        if (Me.AerialDuel.GetAerialRating(false) > SFix.kDotFour && FindNearestAhead() is { } receiver)
            IssuePass(commands, receiver, PlayerActionType.ShortPass);
        else if (IsTrappedAtGoalLine(Me.GetPosition()))
            Clear(commands, GetDirectionOverGoalLine(Me.GetPosition()), SFix.kDotFour);
        else
            BuildClearance(commands, SFix.kDotSeven);
    }

    MatchPlayer? FindNearestAhead()
    {
        var position = Me.GetPosition();
        var heading = Me.GetStateVectorC();
        MatchPlayer? best = null;
        long bestDistance = long.MaxValue;
        foreach (var teammate in ownTeam.GetPlayers())
        {
            if (teammate == owner || !teammate.IsOnPitch()) continue;
            var at = teammate.GetPosition();
            bool isInBox = match.Defines.IsInBox(at, 1) || match.Defines.IsInBox(at, -1);
            if (isInBox || SFix.Abs((at - position).AngleTo(heading)) > SFix.kPiOver2) continue;
            long distance = (at - position).SqrMagnitude();
            if (distance >= bestDistance) continue;
            best = teammate;
            bestDistance = distance;
        }
        return best;
    }
}
