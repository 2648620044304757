namespace Simulation;

// Choice of receiver and type of pass, and which opponents could intercept it.
public sealed partial class AiPlayerController
{
    /// <summary>Returns the teammate who is best placed and can be reached most safely, and how to pass to him. `safety`: from 0
    /// to 1.</summary>
    (MatchPlayer? receiver, PlayerActionType kind, SFix safety) FindBestPass(in CarrierOutlook outlook, bool headerChance)
    {
        const long offsideTolerance = 15000;
        SFix gainWeight = 1 + 10 * AttackWeight * AttackWeight;
        var position = Me.GetPosition();
        var facing = Me.GetFacing();
        long ahead = ownTeam.GetAttackDirection();
        long offsideX = DribbleEvaluator.ComputeOffsideLineX(match, evaluator, opponentTeam.GetIndex(), 0);
        bool mayTurn = ownTeam.GetSmoothedControlRatio() >= kBackPassControl;
        bool isWide = IsInArea(Me, PitchAreaGroup.CrossPass);
        // Teams that play with width look for their players on the wings.
        SFix wingBias = ownTeam.GetPositioning().GetTacticBias(TeamTacticParam.OffenseWidthFactor);

        (MatchPlayer? receiver, PlayerActionType kind, SFix safety) best = default;
        SFix bestScore = SFix.kZero;
        teammates.Clear();
        ownTeam.AddActivePlayers(teammates);
        foreach (var teammate in teammates)
        {
            if (teammate == owner) continue;
            var at = teammate.GetPosition();
            if ((at.x - offsideX) * ahead > offsideTolerance) continue;
            long cosine = FixVector3.Dot((at - position).NormalizedOr(default), facing);
            if (cosine < -5000 && !mayTurn || cosine < 0 && headerChance) continue;

            // Players who wait for a cross in the box are rated higher, especially in front of the goal.
            SFix cross = isWide && IsInArea(teammate, PitchAreaGroup.Forbidden) ? SFix.kDotTwo : SFix.kZero;
            SFix central = SFix.kOne - SFixMath.InverseLerpLong(Math.Abs(at.y), 0, match.Defines.pitchHalfHL);
            SFix rating = outlook.Rate(teammate.GetMoveLimits(), central, cross);
            long wider = Math.Abs(at.y) - Math.Abs(position.y);
            rating += wingBias * SFixMath.InverseLerpLong(wider, 0, match.Defines.pitchHalfHL);
            var role = teammate.GetFormationEntry().role;
            if (role == PlayerRole.GK) rating *= SFix.kHalf;
            else if (role == PlayerRole.CB) rating *= SFix.kDotNine;
            if (rating <= outlook.ownRating + outlook.keepMargin) continue;

            var (kind, safety) = ChoosePassKind(teammate, cross, outlook.passUrge);
            SFix score = ((rating - outlook.ownRating) * gainWeight + safety - outlook.controlRisk) / (gainWeight + 1);
            bool isGoodEnough = safety > outlook.minSafety && score > outlook.minScore;
            if (score <= bestScore || !isGoodEnough && !shortPassCommanded && !highPassCommanded) continue;
            best = (teammate, kind, safety);
            bestScore = score;
        }
        return best;
    }

    /// <summary>Factor for the rating of a through ball to a player near the goal with space ahead of him.</summary>
    static readonly SFix throughBallFactor = new(12, 10);

    (PlayerActionType kind, SFix safety) ChoosePassKind(MatchPlayer teammate, SFix cross, SFix urge)
    {
        const long longPass = 250000, veryLongPass = 300000, deep = 150000;
        SFix commandBonus = SFix.kDot01;
        var at = teammate.GetPosition();
        long distance = FixVector3.Distance(Me.GetPosition(), at);
        SFix plain = ScorePassToPlayer(teammate, PlayerActionType.ShortPass) + urge;
        SFix through = ScorePassToPlayer(teammate, PlayerActionType.ThroughPass) + urge;
        bool mayBeHigh = distance > longPass || highPassCommanded;
        SFix high = mayBeHigh ? ScorePassToPlayer(teammate, PlayerActionType.HighPass) + urge : SFix.kZero;
        // Teams whose lines stand far apart play more long balls.
        high *= SFix.kOne + 5 * ownTeam.GetPositioning().GetTacticBias(TeamTacticParam.OffenseDepthFactor);
        if (shortPassCommanded)
        {
            plain = 2 * plain + commandBonus;
            (cross, through, high) = (cross / 2, through / 2, high / 2);
        }
        else if (longPassCommanded)
        {
            through = 2 * through + commandBonus;
            (cross, plain, high) = (cross / 2, plain / 2, high / 2);
        }
        else if (highPassCommanded)
        {
            high = 2 * high + commandBonus;
            (plain, through) = (plain / 2, through / 2);
        }
        else if (at.x * ownTeam.GetAttackDirection() > deep && teammate.GetMoveLimits().pressureAhead > SFix.kHalf
            && distance < longPass && through != SFix.kZero)
        {
            through = throughBallFactor * through + commandBonus;
        }
        if (distance > veryLongPass) (plain, through) = (plain / 2, through / 2);

        if (cross > plain)
            return (PlayerActionType.CrossPass, cross + teammate.GetStat(PlayerProperty.SpecialCrossingTargetBias));
        if (plain >= through && plain >= high && plain != SFix.kZero)
            return (PlayerActionType.ShortPass, plain + teammate.GetStat(PlayerProperty.SpecialShortPassTargetBias));
        if (through >= high && through != SFix.kZero)
            return (PlayerActionType.ThroughPass, through + teammate.GetStat(PlayerProperty.SpecialThroughPassTargetBias));
        return high != SFix.kZero
            ? (PlayerActionType.HighPass, high + teammate.GetStat(PlayerProperty.SpecialHighPassTargetBias)) : default;
    }

    SFix ScorePassToPlayer(MatchPlayer receiver, PlayerActionType kind)
    {
        const long tooNear = 99999;
        long distance = FixVector3.Distance(receiver.GetPosition(), Me.GetPosition());
        if (kind == PlayerActionType.HighPass && distance <= tooNear) return SFix.kZero;
        var target = receiver.GetPosition() + receiver.GetVelocity() * SFix.kHalf;
        if (kind == PlayerActionType.ThroughPass) target += new FixVector3(distance * ownTeam.GetAttackDirection() / 5, 0, 0);
        return ScoreKickToPoint(target, kind, 1);
    }

    /// <summary>Returns how safe a kick to a point is, from 0 to 1. At 1, no opponent threatens it. The higher `tolerance`, the
    /// less weight opponents have.</summary>
    SFix ScoreKickToPoint(FixVector3 target, PlayerActionType kind, int tolerance)
    {
        const long runSpeed = 80000, metre = 10000;
        var start = Me.GetPosition() + Me.GetVelocity() * 12 / 100;
        kickPath.SetPoint(0, start);
        kickPath.SetPoint(1, target);
        bool onGround = kind is PlayerActionType.ShortPass or PlayerActionType.ThroughPass;
        SFix lengthThreat = onGround
            ? SFix.kDotFour * SFixMath.InverseLerpLong(kickPath.GetLength(), 15 * metre, 25 * metre) : SFix.kZero;
        SFix tolerated = SFix.kOne / tolerance, sum = kind == PlayerActionType.HighPass ? SFix.kDotThree : SFix.kZero;
        foreach (var opponent in opponentImages)
        {
            var at = opponent.Position + opponent.Velocity / 5;
            long aside = kickPath.DistanceToPoint(at, out SFix t);
            if (!IsInInterceptRange(kind, t)) continue;
            SFix fraction = SFix.Clamp(t, SFix.kZero, SFix.kOne);
            long along = FixVector3.Distance(start * (SFix.kOne - fraction) + target * fraction, start);
            SFix time = SFix.FromInt(aside + metre) / runSpeed;
            if (aside > 25000) time += SFix.kHalf * (SFix.kOne - SFixMath.InverseLerpLong(along, 5 * metre, 15 * metre));
            SFix extra = kind == PlayerActionType.HighPass && t > SFix.kHalf ? SFix.kHalf : lengthThreat;
            SFix threat = SFix.kDotSeven + SFix.FromInt(along) / metre * t * 4 / 100 + extra;
            sum += SFix.Clamp(threat * tolerated - time + SFix.kDotTwo, SFix.kZero, SFix.kOne);
        }
        return SFix.kOne - SFix.Clamp(sum, SFix.kZero, SFix.kOne);
    }

    /// <summary>Whether opponents can intercept a pass at the fraction `t` of its path. In the middle of its path, a high pass is
    /// out of everybody's reach.</summary>
    static bool IsInInterceptRange(PlayerActionType kind, SFix t) =>
        t >= SFix.kZero && t <= (kind == PlayerActionType.ThroughPass ? SFix.kOneAndHalf : new SFix(12, 10))
        && (kind != PlayerActionType.HighPass || t < SFix.kDotOne || t > new SFix(65, 100));

    void IssuePass(PlayerCommandList commands, MatchPlayer receiver, PlayerActionType kind)
    {
        if (match.Lesson.NoPass) return;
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
