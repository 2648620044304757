namespace Simulation;

// Fouls, advantage and cards.
public sealed partial class MatchReferee
{
    /// <summary>What the match calls a contact between two players; below it are stumbles and charges.</summary>
    const int kSlidingTackle = 3;

    /// <summary>A tackle is fair up to 1. In the box a light one is let go; harder ones bring cards.</summary>
    static readonly SFix kPenaltyTackle = new(14, 10);
    static readonly SFix kYellowTackle = new(19, 10);
    static readonly SFix kRedTackle = new(23, 10);
    static readonly SFix kChargeRatio = new(11, 10);
    /// <summary>Whoever has just played the ball may bring somebody down, with a slide for longer.</summary>
    const ulong kBallPlayed = 200;
    const ulong kBallPlayedSliding = 600;
    /// <summary>So long after his last touch a player still is the one who had the ball.</summary>
    const ulong kHadBall = 1000;

    /// <summary>So long the referee lets play go on after a foul, and shows it.</summary>
    const ulong kAdvantage = 3000;

    public MatchPlayer? GetFoulOffender() => foul.offender;
    /// <summary>Who sees a card before play goes on.</summary>
    public MatchPlayer? Booked =>
        foul.severity > 1 && !match.IsHoldFlagSet() && match.GetMatchTimeMs() < restart.startTime ? foul.offender : null;

    /// <summary>Who waits for the free kick that he has earned.</summary>
    public MatchPlayer? Fouled =>
        foul.severity > 0 && !match.IsHoldFlagSet() && match.GetMatchTimeMs() < restart.startTime ? foul.victim : null;

    /// <summary>0: no foul, 1: foul, 2: yellow card, 3: red card.</summary>
    public int GetFoulSeverity() => foul.severity;

    /// <summary>Two players have met.</summary>
    public void JudgeContactFoul(MatchPlayer victim, MatchPlayer offender, int contactKind)
    {
        if (restart.active) return;
        if (contactKind == kSlidingTackle) JudgeSlidingTackle(victim, offender);
        else JudgeCharge(victim, offender, contactKind);
        if (foul.severity > 0 && IsFoulInOwnBox()) foul.advantage = false;
    }

    void JudgeSlidingTackle(MatchPlayer victim, MatchPlayer offender)
    {
        if (IsJudged(offender) || HasWonBall(offender) || !IsSliding(offender)
            || victim.GetTeamIndex() == offender.GetTeamIndex())
            return;

        SVector3 way = (victim.GetPositionSVector() - offender.GetPositionSVector()).GetNormalized(SVector3.zero);
        SFix score = GetTackleBase(offender) + way.Dot(victim.GetFacingSVector()) / 2 + SFix.kHalf;
        if (score <= SFix.kOne) return;

        Record(victim, offender);
        foul.advantage = victim != victim.GetTeam().GetControlledPlayer();
        foul.advantageShown = false;
        foul.severity = score < kPenaltyTackle && IsInAttackedBox(victim) ? 0 : GetSeverity(victim, offender, score);
        if (score > kRedTackle) foul.advantage = false;
        if (victim != match.GetPossessionPlayer()) foul.advantage = true;
    }

    /// <summary>Worse the further the ball is from where he slides, and the further his clip is from its touch.</summary>
    SFix GetTackleBase(MatchPlayer offender)
    {
        if (!offender.HasPlannedTouch()) return SFix.kOne;
        int touch = offender.GetClipTouchIndex();
        int frame = offender.GetClipFrameIndex();
        SFix early = SFix.Clamp(new SFix(Math.Abs(touch - frame), touch), SFix.kHalf, SFix.kOne);
        long distance = FixVector3.Distance(match.GetBall().PredictL(0), offender.GetCurrentActionVector());
        return SFix.Pow(early, SFix.kDotSeven) / 2 + SFixMath.InverseLerpLong(distance, 0, 5000);
    }

    /// <summary>Bodies touch for several steps: all of them are one foul. So they are when two go in together, whose fouls take
    /// turns.</summary>
    bool IsJudged(MatchPlayer offender)
    {
        const ulong together = 2000;
        if (offender == foul.offender && foul.severity > 0) return true;
        foreach (FoulRecord card in pendingCards)
            if (card.offender == offender && match.GetMatchTimeMs() - card.time <= together) return true;
        return false;
    }

    bool HasPlayedBall(MatchPlayer player, ulong within) => match.GetMatchTimeMs() - player.GetBallTakenTime() <= within;

    static bool IsSliding(MatchPlayer player) => player.GetPlaybackActionKind() == PlayerActionType.Sliding;

    bool HasWonBall(MatchPlayer offender) => HasPlayedBall(offender, IsSliding(offender) ? kBallPlayedSliding : kBallPlayed);

    /// <summary>The man on the ball, or one of a side that has it, is fouled by whoever hits him and not the ball.</summary>
    void JudgeCharge(MatchPlayer victim, MatchPlayer offender, int contactKind)
    {
        if (victim.GetTeam().GetSmoothedControlRatio() <= kChargeRatio && !HasPlayedBall(victim, kHadBall)) return;
        // Whoever slides is judged by what his leg meets.
        if (IsJudged(offender) || HasWonBall(offender) || IsSliding(offender)) return;
        if (GoesForBall(victim) || RunsInto(victim, offender)) return;
        const long atHisFeet = 14000, underHim = 5000;
        long distance = FixVector3.Distance(victim.GetPosition(), match.GetBall().PredictL(0).FlattenZ());
        if (distance > 19999 || victim.GetTeamIndex() == offender.GetTeamIndex()) return;
        // In the box only what everybody has seen: the man on the ball is brought down, or pushed off it while it is under him.
        bool isClear = contactKind > 1 && distance <= atHisFeet && match.GetPossessionPlayer() == victim
            || distance <= underHim && HasPlayedBall(victim, kHadBall);
        if (IsInAttackedBox(victim) && !isClear) return;
        Record(victim, offender);
        foul.severity = GetSeverity(victim, offender, SFix.kZero);
        foul.advantage = victim.GetPlaybackActionKind() != PlayerActionType.BallControl;
        if (foul.advantage) foul.advantageShown = false;
    }

    /// <summary>`score`: how bad a slide it was.</summary>
    int GetSeverity(MatchPlayer victim, MatchPlayer offender, SFix score)
    {
        if (!match.Options.HasRule(MatchRuleFlags.FoulCard)) return 1;
        if (score > kRedTackle && HitsHard(victim, offender)) return 3;
        bool stopsAttack = StopsAttack(victim);
        if (stopsAttack && TakesGoalAway(victim, offender)) return 3;
        return stopsAttack || score > kYellowTackle ? 2 : 1;
    }

    /// <summary>Whoever slides after a man who runs away brings him down; at full pace into one who stands he hurts
    /// him.</summary>
    static bool HitsHard(MatchPlayer victim, MatchPlayer offender)
    {
        const long hard = 40000;
        FixVector3 way = (victim.GetPosition() - offender.GetPosition()).NormalizedOr(default);
        return FixVector3.Dot(offender.GetVelocity(), way) - FixVector3.Dot(victim.GetVelocity(), way) > hard;
    }

    /// <summary>He was running at the goal with the ball, in the half of the others.</summary>
    bool StopsAttack(MatchPlayer victim)
    {
        const long run = 18000, atHisFeet = 35000;
        long ahead = victim.GetTeam().GetAttackDirection();
        return victim.GetPosition().x * ahead > 0 && victim.GetVelocity().x * ahead > run
            && FixVector3.Distance(victim.GetPosition(), match.GetBall().PredictL(0).FlattenZ()) < atHisFeet;
    }

    /// <summary>Only the keeper was left between him and the goal he ran at. In the box the penalty is punishment
    /// enough.</summary>
    bool TakesGoalAway(MatchPlayer victim, MatchPlayer offender)
    {
        // Where few men play, only the keeper is soon left.
        if (match.Options.IsSmallPitch || IsInAttackedBox(victim)) return false;
        // Whoever has just hit him may be nearer to the ball by now.
        if (match.GetPossessionPlayer() != victim && !HasPlayedBall(victim, kHadBall)) return false;
        // Whoever is so much further from the goal comes too late, and so does who is so far beside his way there.
        const long behind = 20000, beside = 200000;
        FixVector3 from = victim.GetPosition(), goal = offender.GetTeam().OwnGoal, way = (goal - from).NormalizedOr(default);
        foreach (var other in offender.GetTeam().GetPlayers())
        {
            if (other == offender || !other.IsOnPitch() || other.IsGoalkeeper()) continue;
            FixVector3 place = other.GetPosition(), between = place - from;
            if (FixVector3.Distance(place, goal) < FixVector3.Distance(from, goal) + behind
                && (between - way * FixVector3.Dot(between, way) / 10000).Magnitude() < beside) return false;
        }
        return true;
    }

    /// <summary>Who runs into somebody standing in his way has not been fouled.</summary>
    static bool RunsInto(MatchPlayer player, MatchPlayer other)
    {
        const long faster = 25000;
        FixVector3 way = (other.GetPosition() - player.GetPosition()).NormalizedOr(default);
        return FixVector3.Dot(player.GetVelocity(), way) + FixVector3.Dot(other.GetVelocity(), way) > faster;
    }

    /// <summary>Who stumbles then has only himself to blame.</summary>
    static bool GoesForBall(MatchPlayer player) =>
        player.GetPlaybackActionKind() is PlayerActionType.Interfere or PlayerActionType.Sliding;

    void Record(MatchPlayer victim, MatchPlayer offender)
    {
        // Somebody else may have earned a card while play went on.
        FileFoul();
        foul.severity = 1;
        foul.offender = offender;
        foul.victim = victim;
        foul.time = match.GetMatchTimeMs();
        foul.position = victim.GetPosition();
        foul.handled = false;
    }

    bool IsFoulInAttackedBox() =>
        foul.victim != null && defines.IsInBox(foul.position, foul.victim.GetTeam().GetAttackDirection());
    bool IsFoulInOwnBox() => foul.victim != null && defines.IsInBox(foul.position, foul.victim.GetTeam().GetDefendedSide());
    bool IsInAttackedBox(MatchPlayer player) => defines.IsInBox(player.GetPosition(), player.GetTeam().GetAttackDirection());

    /// <summary>True when play stops for the recorded foul.</summary>
    bool TryAwardFoulRestart()
    {
        bool penalty = foul.severity > 0 && IsFoulInAttackedBox() && match.Options.HasRule(MatchRuleFlags.Penalty);
        UpdateAdvantage(penalty);
        if (foul.severity <= 0 || foul.advantage || foul.handled) return false;
        if (MustWait()) return true;

        MatchPlayer offender = foul.offender!;
        Show(MatchSignalKind.Whistle, penalty ? 0 : 1);
        match.ClearHoldFlag();
        Show(MatchSignalKind.PassRouteHidden);
        AwardRestart(penalty ? SetPieceType.Penalty : SetPieceType.FreeKick, false);
        restart.takerSide = foul.victim!.GetTeamIndex();
        restart.active = true;
        CountFoul(offender);
        match.View.Show(new MatchSignal(MatchSignalKind.Foul, offender.GetTeamIndex(), offender.GetPlayerIndex(),
            foul.victim.GetPlayerIndex(), A: penalty ? 1 : 0, B: (long)(match.GetMatchTimeMs() - foul.time)));
        ShowFoulCard(penalty ? "Game7" : "Game6");
        foul.handled = true;
        return true;
    }

    void UpdateAdvantage(bool penaltyPending)
    {
        if (!foul.advantage) return;
        if (match.GetRestartFlag())
        {
            FileFoul();
            return;
        }
        ulong age = match.GetMatchTimeMs() - foul.time;
        if (penaltyPending)
        {
            if (age > 800) foul.advantage = false;
            else match.DisableInput();
        }
        else if (age > kAdvantage)
        {
            FileFoul();
        }
        else if (age > 600 && foul.victim != null && !HasClearLead(foul.victim.GetTeam()))
        {
            foul.advantage = false;
        }
        if (!foul.advantage || foul.advantageShown || IsFoulInAttackedBox()) return;
        Notify("MatchAdvantageEvent", (long)kAdvantage);
        foul.advantageShown = true;
    }

    static bool HasClearLead(MatchTeam team) => team.GetSmoothedControlRatio() >= kChargeRatio;

    /// <summary>The foul is forgotten, its card is not.</summary>
    void FileFoul()
    {
        if (foul.severity > 1)
            pendingCards.Add(new FoulRecord { offender = foul.offender, severity = foul.severity, time = foul.time });
        foul.offender = null;
        foul.severity = 0;
    }

    void ShowFoulCard(string key)
    {
        if (foul.severity > 1)
        {
            MatchPlayer offender = foul.offender!;
            Notify("PlayerEvent", record: new List<MatchPlayerEventRecord> { GiveCard(offender, foul.severity, 1000) });
        }
        Announce(key, 2, 1, false);
    }

    MatchPlayerEventRecord GiveCard(MatchPlayer offender, int severity, ulong delay)
    {
        ulong time = match.GetMatchTimeMs() + delay;
        MatchPlayerEventKind kind = MatchPlayerEventKind.RedCard;
        if (severity == 2)
        {
            offender.GiveYellowCard(time);
            kind = offender.GetPlayerData().RedCards < 1 ? MatchPlayerEventKind.YellowCard : MatchPlayerEventKind.YellowToRed;
        }
        else
        {
            offender.GiveRedCard(time);
        }
        return new MatchPlayerEventRecord(offender.GetPlayerData(), offender.GetTeamData(), kind, match.GetPeriodStartTime());
    }

    void CountFoul(MatchPlayer offender)
    {
        match.GetStatistics().AddFoul(offender.GetTeamIndex());
        offender.GetPlayerData().AddFoul(1);
    }

    /// <summary>Goalkeepers get away with it.</summary>
    void ShowPendingCards()
    {
        if (pendingCards.Count == 0) return;
        var records = new List<MatchPlayerEventRecord>(pendingCards.Count);
        foreach (FoulRecord card in pendingCards)
            if (card.offender is { } offender && !offender.IsGoalkeeper())
            {
                CountFoul(offender);
                records.Add(GiveCard(offender, card.severity, CallsOver(offender, card.severity) ? kPerCard : 40));
            }
        Notify("PlayerEvent", record: records);
        pendingCards.Clear();
    }

    /// <summary>Play waits a second more while the referee shows somebody his card, unless all look at another one or at a
    /// goal.</summary>
    bool CallsOver(MatchPlayer offender, int severity)
    {
        if (restart.kind == SetPieceType.KickOff || foul.severity > 1) return false;
        (foul.offender, foul.severity, foul.handled) = (offender, severity, true);
        if (restart.pauseCheckTime != 0) restart.pauseCheckTime += kPerCard;
        restart.startTime += kPerCard;
        restart.beginTime += kPerCard;
        return true;
    }
}
