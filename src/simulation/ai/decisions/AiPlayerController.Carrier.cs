namespace Simulation;

// Decisions of the player who has the ball or is about to get it: pass, clear, shoot or dribble.
public sealed partial class AiPlayerController
{
    /// <summary>Players head at goal from within this distance.</summary>
    const long kHeaderRange = 150000;

    /// <summary>Control ratio (see `BallContest.ControlRatio`) from which the team also plays the ball backwards.</summary>
    static readonly SFix kBackPassControl = new(14, 10);

    // Opponents and teammates in this step, for the choice of a pass
    [Scratch] readonly List<PlayerImage> opponentImages = new(22);
    [Scratch] readonly List<MatchPlayer> teammates = new(11);
    /// <summary>The path of the kick that is being evaluated.</summary>
    [Scratch] readonly FixSegment kickPath = new();

    bool IsInArea(MatchPlayer player, PitchAreaGroup group) => match.Areas.GetPlayerAreaValue(player, (int)group);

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
        else if (IsTrappedAtGoalLine(position)) ClearOverGoalLine(commands, position);
        // From further out, he only heads at goal when a user asks for a shot.
        if (!headerChance || shotCommanded && !headsAtGoal)
        {
            if (outlook.shotChance > SFix.kDotOne)
                ConsiderShot(commands, goal, speed, Me.GetStat(PlayerProperty.SpecialShotBias));
            else if (RollLongShot(position, goal, Me.GetMoveLimits())) IssueShot(commands, goal, 0, speed);
        }
        DribbleEvaluator.EvaluateDribble(Me, evaluator, out direction, out speed);
    }

    /// <summary>Assesses the ball carrier's situation. A user's button presses count: for a pass, the player gives the ball to
    /// any teammate; for a shot, he also tries from further away; with sprint, he keeps the ball.</summary>
    CarrierOutlook JudgeSituation(bool headerChance)
    {
        const long requestedShotRange = 260000;
        SFix centreBacksMargin = new(6, 100);
        long shotRange = ShotHabits.Of(match).Range;
        SFix keepMargin = centreBacksMargin * (SFix.kOne - AttackWeight);
        if (shortPassCommanded || longPassCommanded || highPassCommanded) keepMargin = SFix.kZero;
        else if (shotCommanded) (keepMargin, shotRange) = (SFix.kDotOne, requestedShotRange);
        else if (sprintHeld) keepMargin = SFix.kOne;
        return new(Me, evaluator, headerChance, keepMargin, shotRange);
    }

    /// <summary>Adds commands with which a defender near his own goal gets rid of the ball, if he is about to lose it.</summary>
    void ReleaseUnderThreat(PlayerCommandList commands, bool hasPass, SFix safety)
    {
        SFix danger = GetDangerNearGoal(AttackWeight, 160000);
        bool isThreatened = Me.GetAssignedFormationEntry().role == PlayerRole.GK ? reachAdvantage < 3
            : (!hasPass || safety < danger) && reachAdvantage < SFix.kDotNine + danger * 8 / 10;
        if (isThreatened) SafeRelease(commands);
    }

    /// <summary>Whether the player is in his own half and near a touchline, with an opponent close to him.</summary>
    bool IsTrappedAtTouchLine(FixVector3 position)
    {
        const long close = 30000;
        return position.x * ownTeam.GetDefendedSide() > 0
            && Math.Abs(position.y) > match.Defines.pitchHalfHL * 3 / 5 && Me.GetDistanceToNearestOpponent() < close;
    }

    /// <summary>Whether the player faces his own goal line with an opponent close to him. Conceding a corner is then better than
    /// losing the ball.</summary>
    bool IsTrappedAtGoalLine(FixVector3 position)
    {
        const long near = 220000, close = 60000, besidePost = 15000;
        long side = ownTeam.GetDefendedSide();
        return position.x * side > match.Defines.pitchHalfWL - near && Me.GetFacing().x * side > 2000
            && Math.Abs(position.y) > match.Defines.goalHalfWidthL + besidePost && Me.GetDistanceToNearestOpponent() < close;
    }

    void ClearOverGoalLine(PlayerCommandList commands, FixVector3 position) =>
        Clear(commands, new(ownTeam.GetDefendedSide() * 10000, SFixMath.SignLong(position.y) * 5000, 0), SFix.kDotFour);

    void ClearIntoTouch(PlayerCommandList commands, FixVector3 position) =>
        Clear(commands, new(ownTeam.GetAttackDirection() * 5000, SFixMath.SignLong(position.y) * 10000, 0), SFix.kDotFour);

    /// <summary>Heads a high ball to a teammate, or clears it if the opponents are stronger in the air.</summary>
    void SafeRelease(PlayerCommandList commands)
    {
        if (evaluator.GetPredictedPosition(Me.Reach.GetReachTime(), null).z <= CarrierOutlook.kHighBall) return;
        if (Me.AerialDuel.GetAerialRating(false) > SFix.kDotFour && FindNearestAhead() is { } receiver)
            IssuePass(commands, receiver, PlayerActionType.ShortPass);
        else if (IsTrappedAtGoalLine(Me.GetPosition()))
            ClearOverGoalLine(commands, Me.GetPosition());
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
