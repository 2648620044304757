namespace Simulation;

// He has the ball, or will have it in a moment: pass, clear, shoot or run on.
public sealed partial class AiPlayerController
{
    /// Higher than this a ball is not played along the ground.
    const long kHighBall = 15000;
    /// From here a header goes at the goal.
    const long headerRange = 150000;

    // Lists and lines to work with
    [Scratch] readonly List<PlayerImage> opponentImages = new(22);
    [Scratch] readonly List<MatchPlayer> teammates = new(11);
    [Scratch] readonly FixSegment lane = new();

    /// How much each part of a player's situation counts.
    readonly record struct SituationWeights(SFix ahead, SFix around, SFix goal)
    {
        public SFix Sum => ahead + around + goal;

        public SFix Rate(PlayerSituationFactors factors) =>
            factors.pressureAhead * ahead + factors.pressureNext * around + factors.goalCloseness * goal;
    }

    bool IsInArea(MatchPlayer player, PitchAreaGroup group) => match.Areas.GetPlayerAreaValue(player, (int)group);

    /// What he makes of his situation before he looks at each team-mate.
    struct Outlook
    {
        public SituationWeights weights;
        /// The longer he has the ball, the more he wants to be rid of it: from 0 to 1.
        public SFix urge;
        /// A ball that he has not tamed yet spoils passes.
        public SFix risk;
        public SFix ownRating;
        /// How much better off than he a team-mate has to be.
        public SFix keepMargin;
        // What the best pass has to reach
        public SFix leastSafety;
        public SFix leastScore;
        /// 0: out of range.
        public SFix shotChance;
    }

    /// Chooses passes and shots, then the direction and speed in which he dribbles on. `headerChance`:
    /// the ball comes to his head.
    void ChooseCarrierAction(PlayerCommandList commands, ref FixVector3 direction, ref long speed, bool headerChance)
    {
        var position = Me.GetPosition();
        var goal = Team.AttackedGoal;
        opponentImages.Clear();
        evaluator.FillPlayerImages(Opponents.GetIndex(), opponentImages);

        var outlook = JudgeSituation(headerChance);
        if (outlook.shotChance <= SFix.kDotOne) shotCommanded = false;
        var best = FindBestPass(outlook, headerChance);
        if (AttackWeight < SFix.kOneFourth) ReleaseUnderThreat(commands, best.receiver != null, best.safety);

        bool headsAtGoal = headerChance && FixVector3.Distance(position, goal) < headerRange;
        if (headsAtGoal) ConsiderShot(commands, goal, speed, SFix.kOne);
        if (best.receiver != null) IssuePass(commands, best.receiver, best.kind);
        else if (IsTrappedAtTouchLine(position)) ClearIntoTouch(commands, position);
        // From further out nobody heads at the goal unless he is told to.
        if (!headerChance || shotCommanded && !headsAtGoal)
        {
            if (outlook.shotChance > SFix.kDotOne)
                ConsiderShot(commands, goal, speed, Me.GetStat(PlayerProperty.SpecialShotBias));
            else if (TriesFromFar(position, goal, Me.GetMoveLimits())) IssueShot(commands, goal, 0, speed);
        }
        DribbleEvaluator.EvaluateDribble(match, Me.GetPlayerIndex(), evaluator, out direction, out speed,
            Team.GetTeamData().GetTactics());
    }

    Outlook JudgeSituation(bool headerChance)
    {
        var situation = Me.GetMoveLimits();
        SFix attack = AttackWeight;
        bool isInBox = IsInArea(Me, PitchAreaGroup.Forbidden);
        var outlook = new Outlook { risk = JudgeRisk(isInBox) };

        // Defenders lose patience sooner than forwards.
        long patience = (long)(3000 - 2000 * (SFix.kOne - attack));
        SFix held = SFixMath.InverseLerpLong(Me.Reach.CanPlayHeldMs, patience, patience + 3000);
        outlook.urge = held * held;
        SFix fresh = (SFix.kOne - held) * (SFix.kOne - held), rest = SFix.kDotOne * (SFix.kOne - fresh);
        outlook.weights = new(SFix.kHalf * fresh + rest, SFix.kDotThree * fresh + rest,
            SFix.kOne + (2 + attack) * (SFix.kOne - held));

        JudgeShot(ref outlook, situation, attack);
        if (evaluator.GetPredictedPosition((uint)Me.Reach.TimeAfterHoldOff, null).z > kHighBall)
            JudgeHighBall(ref outlook, isInBox);

        outlook.ownRating = outlook.weights.Rate(situation) / outlook.weights.Sum;
        outlook.leastSafety = (SFix.kOneAndHalf - attack) / 4 - outlook.urge / 10;
        outlook.leastScore = SFix.kDotOne - SFix.kDot01 * 5 * outlook.urge;
        if (attack < SFix.kOneFourth)
        {
            outlook.leastScore *= SFix.kHalf;
            outlook.leastSafety += SFix.kDotOne;
            outlook.ownRating *= SFix.kDotNine;
            if (isInBox) outlook.risk = SFix.kZero;
        }
        // Any pass is better than a header lost.
        if (headerChance && Opponents.GetMinReachTime() < Team.GetMinReachTime() + 200)
            outlook.leastScore = outlook.ownRating = outlook.leastSafety = SFix.kZero;
        return outlook;
    }

    SFix JudgeRisk(bool isInBox)
    {
        long difference = FixVector3.Distance(match.GetBall().GetMovementL(), Me.GetVelocity());
        SFix rush = SFixMath.InverseLerpLong(difference, 30000, 200000);
        SFix risk = rush - (Me.GetStat(PlayerProperty.TechShortPass) - SFix.kDotTwo) * rush * SFix.kDotSeven;
        bool isInOwnHalf = Me.GetPosition().x * Team.GetAttackDirection() < 0;
        return isInOwnHalf && !isInBox ? risk * 3 : risk;
    }

    /// Whether he is near enough to shoot, and how much he would rather keep the ball than pass it. A person's wishes count.
    void JudgeShot(ref Outlook outlook, PlayerSituationFactors situation, SFix attack)
    {
        const long spotDepth = 70000;
        SFix shotBias = Me.GetStat(PlayerProperty.SpecialShotBias);
        outlook.keepMargin = new SFix(6, 100) * (SFix.kOne - attack);
        long range = ShotHabits.Of(match).Range;
        if (shortPassCommanded || longPassCommanded) outlook.keepMargin = SFix.kZero;
        else if (shotCommanded) (outlook.keepMargin, range) = (SFix.kDotOne, 260000);
        else if (sprintHeld) outlook.keepMargin = SFix.kOne;
        outlook.keepMargin += Me.GetStat(PlayerProperty.SpecialDribbleBias) / 5 + shotBias / 5;

        if (situation.pressureAhead > SFix.kHalf && situation.pressureNext > SFix.kDotThree) range -= 20000;
        long reach = range + (long)(shotBias * 100000);
        FixVector3 spot = new(Team.GetAttackDirection() * (match.Options.PitchWidth / 2 - spotDepth), 0, 0);
        outlook.shotChance = SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(spot, Me.GetPosition()), 0, reach);
    }

    /// It is played on at once, or headed at the goal.
    void JudgeHighBall(ref Outlook outlook, bool isInBox)
    {
        const long near = 20000;
        var position = Me.GetPosition();
        outlook.risk = SFix.kZero;
        if (position.x * Team.GetAttackDirection() > 0 && isInBox)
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

    /// A defender near his goal does not wait until he loses the ball.
    void ReleaseUnderThreat(PlayerCommandList commands, bool hasPass, SFix safety)
    {
        SFix danger = GetDangerNearGoal(AttackWeight, 160000);
        if (Me.GetAssignedFormationEntry().role == PlayerRole.GK)
        {
            if (reachAdvantage < 3) SafeRelease(commands);
        }
        else if ((!hasPass || safety < danger) && reachAdvantage < SFix.kDotNine + danger * 8 / 10)
        {
            SafeRelease(commands);
        }
    }

    /// In his own third and near a touch line, with an opponent upon him.
    bool IsTrappedAtTouchLine(FixVector3 position)
    {
        const long upon = 30000;
        return position.x * Team.GetDefendedSide() > match.Defines.pitchHalfWL / 3
            && Math.Abs(position.y) > match.Defines.pitchHalfHL * 3 / 5 && Me.GetDistanceToNearestOpponent() < upon;
    }

    void ClearIntoTouch(PlayerCommandList commands, FixVector3 position) =>
        Clear(commands, new(Team.GetAttackDirection() * 5000, SFixMath.SignLong(position.y) * 10000, 0), SFix.kDotFour);

    /// 20 to 30 m out, with room ahead but a whole defence before the goal, somebody has a go now and then.
    bool TriesFromFar(FixVector3 position, FixVector3 goal, PlayerSituationFactors situation)
    {
        const long nearest = 200000, farthest = 300000;
        SFix chance = ShotHabits.Of(match).FromFar;
        long distance = FixVector3.Distance(position, goal);
        return distance is > nearest and < farthest && situation.pressureAhead > SFix.kHalf && Team.CanPlayBallAlone()
            && match.Random.Random(SFix.kZero, SFix.kOne) < chance;
    }

    /// The team-mate who gains most by the ball and gets it most safely.
    (MatchPlayer? receiver, PlayerActionType kind, SFix safety) FindBestPass(in Outlook outlook, bool headerChance)
    {
        const long offsideTolerance = 15000;
        SFix openPlay = new(14, 10), gainWeight = 1 + 10 * AttackWeight * AttackWeight;
        var position = Me.GetPosition();
        var facing = Me.GetRunDirection();
        long ahead = Team.GetAttackDirection();
        long offsideX = DribbleEvaluator.ComputeOffsideLineX(match, evaluator, Opponents.GetIndex(), 0);
        bool mayTurn = Team.GetSmoothedControlRatio() >= openPlay;
        bool isWide = IsInArea(Me, PitchAreaGroup.CrossPass);

        (MatchPlayer? receiver, PlayerActionType kind, SFix safety) best = default;
        SFix bestScore = SFix.kZero;
        teammates.Clear();
        Team.AddActivePlayers(teammates);
        foreach (var mate in teammates)
        {
            if (mate == owner) continue;
            var at = mate.GetPosition();
            if ((at.x - offsideX) * ahead > offsideTolerance) continue;
            long cosine = FixVector3.Dot((at - position).NormalizedOr(default), facing);
            if (cosine < -5000 && !mayTurn || cosine < 0 && headerChance) continue;

            // Who waits in the box for a cross counts more, most of all in front of the goal.
            SFix cross = isWide && IsInArea(mate, PitchAreaGroup.Forbidden) ? SFix.kDotTwo : SFix.kZero;
            SFix central = SFix.kOne - SFixMath.InverseLerpLong(Math.Abs(at.y), 0, match.Defines.pitchHalfHL);
            var factors = mate.GetMoveLimits();
            SFix rating = (outlook.weights.Rate(factors) + cross * central) / (outlook.weights.Sum + cross);
            var role = mate.GetFormationEntry().role;
            if (role == PlayerRole.GK) rating *= SFix.kHalf;
            else if (role == PlayerRole.CB) rating *= SFix.kDotNine;
            if (rating <= outlook.ownRating + outlook.keepMargin) continue;

            var (kind, safety) = ChoosePassKind(mate, cross, outlook.urge);
            SFix score = ((rating - outlook.ownRating) * gainWeight + safety - outlook.risk) / (gainWeight + 1);
            bool isGoodEnough = safety > outlook.leastSafety && score > outlook.leastScore;
            if (score <= bestScore || !isGoodEnough && !shortPassCommanded) continue;
            best = (mate, kind, safety);
            bestScore = score;
        }
        return best;
    }

    (PlayerActionType kind, SFix safety) ChoosePassKind(MatchPlayer mate, SFix cross, SFix urge)
    {
        const long shortest = 250000, farthest = 300000, deep = 150000;
        SFix wish = SFix.kDot01;
        var at = mate.GetPosition();
        long distance = FixVector3.Distance(Me.GetPosition(), at);
        SFix plain = ScorePassToPlayer(mate, PlayerActionType.ShortPass) + urge;
        SFix through = ScorePassToPlayer(mate, PlayerActionType.ThroughPass) + urge;
        SFix high = distance > shortest ? ScorePassToPlayer(mate, PlayerActionType.HighPass) + urge : SFix.kZero;
        if (shortPassCommanded)
        {
            plain = 2 * plain + wish;
            (cross, through, high) = (cross / 2, through / 2, high / 2);
        }
        else if (longPassCommanded)
        {
            through = 2 * through + wish;
            (cross, plain, high) = (cross / 2, plain / 2, high / 2);
        }
        else if (at.x * Team.GetAttackDirection() > deep && mate.GetMoveLimits().pressureAhead > SFix.kHalf && distance < shortest
            && through != SFix.kZero)
        {
            through = 2 * through + wish;
        }
        if (distance > farthest) (plain, through) = (plain / 2, through / 2);

        if (cross > plain) return (PlayerActionType.CrossPass, cross + mate.GetStat(PlayerProperty.SpecialCrossingTargetBias));
        if (plain >= through && plain >= high && plain != SFix.kZero)
            return (PlayerActionType.ShortPass, plain + mate.GetStat(PlayerProperty.SpecialShortPassTargetBias));
        if (through >= high && through != SFix.kZero)
            return (PlayerActionType.ThroughPass, through + mate.GetStat(PlayerProperty.SpecialThroughPassTargetBias));
        return high != SFix.kZero
            ? (PlayerActionType.HighPass, high + mate.GetStat(PlayerProperty.SpecialHighPassTargetBias)) : default;
    }

    /// Looks at the middle of the goal and at both corners, and shoots where the way is clear enough.
    void ConsiderShot(PlayerCommandList commands, FixVector3 goal, long speed, SFix shotBias)
    {
        const long behindLine = 10000, insidePost = 1000, farOut = 200000;
        var position = Me.GetPosition();
        long ahead = Team.GetAttackDirection(), halfGoal = match.Options.GoalWidth / 2, goalX = goal.x + ahead * behindLine;
        SFix right = ScoreKickToPoint(new(goalX, insidePost - halfGoal, 0), PlayerActionType.Shot, 3);
        SFix best = ScoreKickToPoint(new(goalX, 0, 0), PlayerActionType.Shot, 3);
        SFix left = ScoreKickToPoint(new(goalX, halfGoal - insidePost, 0), PlayerActionType.Shot, 3);
        long y = 0;
        if (right > best) (best, y) = (right, 2 * insidePost - halfGoal);
        if (left > best) (best, y) = (left, halfGoal - 2 * insidePost);

        SFix courage = match.Random.Random(SFix.kDotOne, SFix.kHalf) + shotBias * SFix.kHalf;
        if (sprintHeld) courage = SFix.kZero;
        else if (shotCommanded) courage = SFix.kDotSix;
        SFix needed = FixVector3.Distance(position, goal) > farOut ? SFix.kDotSix : SFix.kHalf;
        if (SFix.Sqrt(best) + courage <= needed) return;

        IssueShot(commands, goal, y, speed);
    }

    /// y: where between the posts he aims.
    void IssueShot(PlayerCommandList commands, FixVector3 goal, long y, long speed)
    {
        const long behindLine = 10000;
        var position = Me.GetPosition();
        long ahead = Team.GetAttackDirection(), goalX = goal.x + ahead * behindLine;
        SFix flaw = SFix.kOne - Me.GetStat(PlayerProperty.TechShot);
        if (flaw > SFix.kZero) y += (long)(match.Random.Random(-flaw, flaw) * 10000);
        var toGoal = (new FixVector3(goalX, y, 0) - (position + Me.GetVelocity() / 5)).NormalizedOr(new(ahead * 10000, 0, 0));
        // His own run carries the ball along; he aims against it.
        var run = Me.GetRunDirection() * (Me.GetMoveStateVelocity() / Me.GetSprintSpeed());

        var command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Shot;
        command.desiredVelocity = ToSpeed(speed);
        var kick = command.kickMotion;
        kick.Reset();
        kick.kickDirection = kick.aimDirection = (toGoal * 7 / 10 - run * 3 / 10).Normalized();
        kick.autoDirection = SFix.kOne;
        kick.kickPower = GetShotPower(FixVector3.Distance(goal, position));
        command.isFree = false;
    }

    /// The further away, the harder. Some are hit too hard and fly over the bar, most of all from outside the box.
    SFix GetShotPower(long distance)
    {
        // On a small pitch all that is hit harder flies over the low bar.
        if (match.Options.IsSmallPitch) return match.Random.Random(SFix.kDotOne, SFix.kDotThree);
        var habits = ShotHabits.Of(match);
        SFix coolness = Team.IsUserTeam() ? SFix.kZero : match.Difficulty.Coolness;
        SFix wild = (habits.WildInBox * SFixMath.InverseLerpLong(distance, 40000, 120000)
            + habits.WildOutside * SFixMath.InverseLerpLong(distance, 150000, 190000)) * (SFix.kOne - coolness);
        SFix power = SFix.kDotOne + SFixMath.InverseLerpLong(distance, 0, 320000) * 6 / 10;
        return match.Random.Random(power * SFix.kDotEight, power * (SFix.kOne + wild));
    }

    /// How safe a kick to a point is: 1 when no opponent threatens it. The tolerance makes light of their threat.
    SFix ScoreKickToPoint(FixVector3 target, PlayerActionType kind, int tolerance)
    {
        const long runSpeed = 80000, metre = 10000;
        var start = Me.GetPosition() + Me.GetVelocity() * 12 / 100;
        lane.SetPoint(0, start);
        lane.SetPoint(1, target);
        bool onGround = kind is PlayerActionType.ShortPass or PlayerActionType.ThroughPass;
        SFix lengthThreat = onGround
            ? SFix.kDotFour * SFixMath.InverseLerpLong(lane.GetLength(), 15 * metre, 25 * metre) : SFix.kZero;
        SFix tolerated = SFix.kOne / tolerance, sum = kind == PlayerActionType.HighPass ? SFix.kDotThree : SFix.kZero;
        foreach (var opponent in opponentImages)
        {
            var at = opponent.Position + opponent.Velocity / 5;
            long aside = lane.DistanceToPoint(at, out SFix t);
            if (!IsInInterceptRange(kind, t)) continue;
            SFix part = SFix.Clamp(t, SFix.kZero, SFix.kOne);
            long along = FixVector3.Distance(start * (SFix.kOne - part) + target * part, start);
            SFix time = SFix.FromInt(aside + metre) / runSpeed;
            if (aside > 25000) time += SFix.kHalf * (SFix.kOne - SFixMath.InverseLerpLong(along, 5 * metre, 15 * metre));
            SFix extra = kind == PlayerActionType.HighPass && t > SFix.kHalf ? SFix.kHalf : lengthThreat;
            SFix threat = SFix.kDotSeven + SFix.FromInt(along) / metre * t * 4 / 100 + extra;
            sum += SFix.Clamp(threat * tolerated - time + SFix.kDotTwo, SFix.kZero, SFix.kOne);
        }
        return SFix.kOne - SFix.Clamp(sum, SFix.kZero, SFix.kOne);
    }

    /// In between, a high ball flies over everybody.
    static bool IsInInterceptRange(PlayerActionType kind, SFix t) =>
        t >= SFix.kZero && t <= (kind == PlayerActionType.ThroughPass ? SFix.kOneAndHalf : new SFix(12, 10))
        && (kind != PlayerActionType.HighPass || t < SFix.kDotOne || t > new SFix(65, 100));

    SFix ScorePassToPlayer(MatchPlayer receiver, PlayerActionType kind)
    {
        const long tooNear = 99999;
        long distance = FixVector3.Distance(receiver.GetPosition(), Me.GetPosition());
        if (kind == PlayerActionType.HighPass && distance <= tooNear) return SFix.kZero;
        var target = receiver.GetPosition() + receiver.GetVelocity() * SFix.kHalf;
        if (kind == PlayerActionType.ThroughPass) target += new FixVector3(distance * Team.GetAttackDirection() / 5, 0, 0);
        return ScoreKickToPoint(target, kind, 1);
    }

    /// A high ball is headed on to a team-mate, or cleared if an opponent is stronger in the air.
    void SafeRelease(PlayerCommandList commands)
    {
        if (evaluator.GetPredictedPosition(Me.Reach.Time, null).z <= kHighBall) return;
        if (Me.AerialDuel.GetAerialRating(false) > SFix.kDotFour && FindNearestAhead() is { } receiver)
            IssuePass(commands, receiver, PlayerActionType.ShortPass);
        else
            BuildClearance(commands, SFix.kDotSeven);
    }

    MatchPlayer? FindNearestAhead()
    {
        var position = Me.GetPosition();
        var looks = Me.GetLookDirection();
        MatchPlayer? nearest = null;
        long best = long.MaxValue;
        foreach (var mate in Team.GetPlayers())
        {
            if (mate == owner || !mate.IsOnPitch()) continue;
            var at = mate.GetPosition();
            bool isInBox = match.Defines.IsInBox(at, 1) || match.Defines.IsInBox(at, -1);
            if (isInBox || SFix.Abs((at - position).AngleTo(looks)) > SFix.kPiOver2) continue;
            long distance = (at - position).SqrMagnitude();
            if (distance >= best) continue;
            nearest = mate;
            best = distance;
        }
        return nearest;
    }

    void IssuePass(PlayerCommandList commands, MatchPlayer receiver, PlayerActionType kind)
    {
        if (match.NoPass) return;
        var command = commands.AcquireCommand();
        command.actionType = kind;
        var kick = command.kickMotion;
        kick.Reset();
        kick.requestedReceiver = receiver;
        kick.autoDirection = kick.autoPower = SFix.kOne;
        DribbleEvaluator.EvaluatePassTarget(Me, SpecialMoveCommand.None, kind, kick, receiver, false);
        command.isFree = false;
    }
}
