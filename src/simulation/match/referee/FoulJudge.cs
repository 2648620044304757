namespace Simulation;

/// <summary>Judges whether a contact between two players is a foul, how severe it is, and whether to play advantage.</summary>
[PartOfOwner]
sealed class FoulJudge
{
    /// <summary>Contact kind of sliding tackles. Lower ones are stumbles and charges.</summary>
    const int kSlidingTackle = 3;

    /// <summary>Limits for the score of a sliding tackle, which is fair up to 1. Below `kPenaltyTackle` it is not punished in the
    /// penalty area; above the other two it brings a card.</summary>
    static readonly SFix kPenaltyTackle = new(14, 10);
    static readonly SFix kYellowTackle = new(19, 10);
    static readonly SFix kRedTackle = new(23, 10);
    /// <summary>Control ratio from which a team has a clear lead in the contest for the ball.</summary>
    static readonly SFix kClearLeadRatio = new(11, 10);
    /// <summary>Time in ms after playing the ball in which a player may bring down an opponent without committing a foul; longer
    /// if he was sliding.</summary>
    const ulong kFairContactTime = 200;
    const ulong kFairSlideTime = 600;
    /// <summary>Time in ms after his last touch for which a player still counts as the ball carrier.</summary>
    const ulong kBallCarrierTime = 1000;

    /// <summary>Duration of an advantage, and of the notice about it, in ms.</summary>
    const ulong kAdvantage = 3000;

    [Scratch] readonly MatchSimulation match;

    /// <summary>The last foul, on which play may not have stopped yet.</summary>
    public readonly FoulRecord Foul = new() { handled = true };
    /// <summary>Cards for fouls after which the referee has played advantage.</summary>
    public readonly List<FoulRecord> PendingCards = new(4);

    public FoulJudge(MatchSimulation match) => this.match = match;

    public void JudgeContact(MatchPlayer victim, MatchPlayer offender, int contactKind)
    {
        if (contactKind == kSlidingTackle) JudgeSlidingTackle(victim, offender);
        else JudgeCharge(victim, offender, contactKind);
        if (Foul.severity > 0 && IsFoulInOwnBox()) Foul.advantage = false;
    }

    void JudgeSlidingTackle(MatchPlayer victim, MatchPlayer offender)
    {
        if (IsRecorded(offender) || HasWonBall(offender) || !IsSliding(offender)
            || victim.GetTeamIndex() == offender.GetTeamIndex())
            return;

        SVector3 direction = (victim.GetPositionSVector() - offender.GetPositionSVector()).GetNormalized(SVector3.zero);
        SFix score = GetTackleBase(offender) + direction.Dot(victim.GetFacingSVector()) / 2 + SFix.kHalf;
        if (score <= SFix.kOne || score < kPenaltyTackle && IsInAttackedBox(victim)) return;

        Record(victim, offender);
        Foul.severity = GetSeverity(victim, offender, score);
        // If another player has the ball, play goes on even after the worst tackle: its card is shown later.
        Foul.advantage = victim != match.GetPossessionPlayer()
            || score <= kRedTackle && victim != victim.GetTeam().GetControlledPlayer();
        Foul.advantageShown = false;
    }

    /// <summary>Returns the base score of a slide. It rises with the distance between the ball and the point at which the slide
    /// aims, and with the time between now and the clip's touch of the ball.</summary>
    SFix GetTackleBase(MatchPlayer offender)
    {
        if (!offender.HasPlannedTouch()) return SFix.kOne;
        int touch = offender.GetClipTouchIndex();
        int frame = offender.GetClipFrameIndex();
        SFix early = SFix.Clamp(new SFix(Math.Abs(touch - frame), touch), SFix.kHalf, SFix.kOne);
        long distance = FixVector3.Distance(match.GetBall().PredictL(0), offender.GetCurrentActionVector());
        return SFix.Pow(early, SFix.kDotSeven) / 2 + SFixMath.InverseLerpLong(distance, 0, 5000);
    }

    /// <summary>Whether a foul by this player has been recorded already. Bodies touch for several steps, and when two opponents
    /// go in together, their contacts alternate.</summary>
    bool IsRecorded(MatchPlayer offender)
    {
        const ulong maxGap = 2000;
        if (offender == Foul.offender && Foul.severity > 0) return true;
        foreach (FoulRecord card in PendingCards)
            if (card.offender == offender && match.GetMatchTimeMs() - card.time <= maxGap) return true;
        return false;
    }

    bool HasPlayedBall(MatchPlayer player, ulong within) => match.GetMatchTimeMs() - player.GetBallTakenTime() <= within;

    static bool IsSliding(MatchPlayer player) => player.GetPlaybackActionKind() == PlayerActionType.Sliding;

    bool HasWonBall(MatchPlayer offender) => HasPlayedBall(offender, IsSliding(offender) ? kFairSlideTime : kFairContactTime);

    /// <summary>Judges a collision in which the offender does not slide. Running into the ball carrier, or into a player whose
    /// team has the ball, is a foul unless the offender plays the ball.</summary>
    void JudgeCharge(MatchPlayer victim, MatchPlayer offender, int contactKind)
    {
        if (victim.GetTeam().GetSmoothedControlRatio() <= kClearLeadRatio && !HasPlayedBall(victim, kBallCarrierTime)) return;
        // `JudgeSlidingTackle` judges slides, when the leg hits the opponent.
        if (IsRecorded(offender) || HasWonBall(offender) || IsSliding(offender)) return;
        if (IsTackling(victim) || RunsInto(victim, offender)) return;
        const long atHisFeet = 14000, underBody = 5000;
        long distance = FixVector3.Distance(victim.GetPosition(), match.GetBall().PredictL(0).FlattenZ());
        if (distance > 19999 || victim.GetTeamIndex() == offender.GetTeamIndex()) return;
        // In the penalty area only clear fouls count: the ball carrier is brought down, or pushed while the ball is under his
        // body.
        bool isClear = contactKind > 1 && distance <= atHisFeet && match.GetPossessionPlayer() == victim
            || distance <= underBody && HasPlayedBall(victim, kBallCarrierTime);
        if (IsInAttackedBox(victim) && !isClear) return;
        Record(victim, offender);
        Foul.severity = GetSeverity(victim, offender, SFix.kZero);
        Foul.advantage = victim.GetPlaybackActionKind() != PlayerActionType.BallControl;
        if (Foul.advantage) Foul.advantageShown = false;
    }

    /// <summary>Returns the severity of a foul, as in `FoulRecord.severity`. `score`: how unfair a sliding tackle was; 0 for
    /// other fouls.</summary>
    int GetSeverity(MatchPlayer victim, MatchPlayer offender, SFix score)
    {
        if (!match.Options.HasRule(MatchRuleFlags.FoulCard)) return 1;
        if (score > kRedTackle && HitsHard(victim, offender)) return 3;
        bool stopsAttack = StopsPromisingAttack(victim);
        if (stopsAttack && DeniesScoringChance(victim, offender)) return 3;
        return stopsAttack || score > kYellowTackle ? 2 : 1;
    }

    /// <summary>Whether the offender hit the victim at a high relative speed. A slide from behind at a player who is running away
    /// is not a hard hit.</summary>
    static bool HitsHard(MatchPlayer victim, MatchPlayer offender)
    {
        const long hardImpact = 40000;
        FixVector3 direction = (victim.GetPosition() - offender.GetPosition()).NormalizedOr(default);
        return FixVector3.Dot(offender.GetVelocity(), direction) - FixVector3.Dot(victim.GetVelocity(), direction) > hardImpact;
    }

    /// <summary>Whether the foul stopped a promising attack: the victim was running at the goal with the ball, in the opponents'
    /// half.</summary>
    bool StopsPromisingAttack(MatchPlayer victim)
    {
        const long run = 18000, atHisFeet = 35000;
        long ahead = victim.GetTeam().GetAttackDirection();
        return victim.GetPosition().x * ahead > 0 && victim.GetVelocity().x * ahead > run
            && FixVector3.Distance(victim.GetPosition(), match.GetBall().PredictL(0).FlattenZ()) < atHisFeet;
    }

    /// <summary>Whether the foul denied an obvious goal-scoring opportunity: only the goalkeeper was left between the victim and
    /// the goal. In the penalty area, the penalty is punishment enough.</summary>
    bool DeniesScoringChance(MatchPlayer victim, MatchPlayer offender)
    {
        // With few players on the pitch, the goalkeeper is often the last one left.
        if (match.Options.IsSmallPitch || IsInAttackedBox(victim)) return false;
        // The offender may be closer to the ball by now, so it is enough if the victim has just played it.
        if (match.GetPossessionPlayer() != victim && !HasPlayedBall(victim, kBallCarrierTime)) return false;
        // Defenders this much further from the goal than the victim, or this far to the side of his path, are too late to stop
        // him.
        const long maxBehind = 20000, maxBeside = 200000;
        FixVector3 from = victim.GetPosition(), goal = offender.GetTeam().OwnGoal;
        FixVector3 direction = (goal - from).NormalizedOr(default);
        foreach (var other in offender.GetTeam().GetPlayers())
        {
            if (other == offender || !other.IsOnPitch() || other.IsGoalkeeper()) continue;
            FixVector3 position = other.GetPosition(), offset = position - from;
            if (FixVector3.Distance(position, goal) < FixVector3.Distance(from, goal) + maxBehind
                && (offset - direction.WithLength(FixVector3.Dot(offset, direction))).Magnitude() < maxBeside) return false;
        }
        return true;
    }

    /// <summary>Whether the player ran into an opponent who was standing in his way, and therefore was not fouled.</summary>
    static bool RunsInto(MatchPlayer player, MatchPlayer other)
    {
        const long minSpeed = 25000;
        FixVector3 direction = (other.GetPosition() - player.GetPosition()).NormalizedOr(default);
        return FixVector3.Dot(player.GetVelocity(), direction) + FixVector3.Dot(other.GetVelocity(), direction) > minSpeed;
    }

    /// <summary>Whether the player is making a tackle himself. It is no foul if he stumbles.</summary>
    static bool IsTackling(MatchPlayer player) =>
        player.GetPlaybackActionKind() is PlayerActionType.Interfere or PlayerActionType.Sliding;

    void Record(MatchPlayer victim, MatchPlayer offender)
    {
        // Keep the card for an earlier foul after which the referee played advantage.
        FileFoul();
        Foul.severity = 1;
        Foul.offender = offender;
        Foul.victim = victim;
        Foul.time = match.GetMatchTimeMs();
        Foul.position = victim.GetPosition();
        Foul.handled = false;
    }

    public bool IsFoulInAttackedBox() =>
        Foul.victim != null && match.Defines.IsInBox(Foul.position, Foul.victim.GetTeam().GetAttackDirection());
    bool IsFoulInOwnBox() =>
        Foul.victim != null && match.Defines.IsInBox(Foul.position, Foul.victim.GetTeam().GetDefendedSide());
    bool IsInAttackedBox(MatchPlayer player) =>
        match.Defines.IsInBox(player.GetPosition(), player.GetTeam().GetAttackDirection());

    /// <summary>Ends the advantage when it has brought nothing, or has lasted long enough for the foul to be dropped.</summary>
    public void UpdateAdvantage(bool penaltyPending)
    {
        if (!Foul.advantage) return;
        if (match.GetRestartFlag())
        {
            FileFoul();
            return;
        }
        const ulong penaltyDelay = 800, minAdvantage = 600;
        ulong age = match.GetMatchTimeMs() - Foul.time;
        if (penaltyPending)
        {
            if (age > penaltyDelay) Foul.advantage = false;
            else match.DisableInput();
        }
        else if (age > kAdvantage)
        {
            FileFoul();
        }
        else if (age > minAdvantage && Foul.victim != null && !HasClearLead(Foul.victim.GetTeam()))
        {
            Foul.advantage = false;
        }
        if (!Foul.advantage || Foul.advantageShown || IsFoulInAttackedBox()) return;
        match.Signals.Send(new MatchSignal(MatchSignalKind.Notification, A: (long)kAdvantage, Text: "MatchAdvantageEvent"));
        Foul.advantageShown = true;
    }

    static bool HasClearLead(MatchTeam team) => team.GetSmoothedControlRatio() >= kClearLeadRatio;

    /// <summary>Drops the foul but keeps its card for the next stoppage.</summary>
    public void FileFoul()
    {
        if (Foul.severity > 1)
            PendingCards.Add(new FoulRecord { offender = Foul.offender, severity = Foul.severity, time = Foul.time });
        Foul.offender = null;
        Foul.severity = 0;
    }
}
