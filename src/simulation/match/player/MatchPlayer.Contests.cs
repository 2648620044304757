namespace Simulation;

// Cards, injuries, and who wins when two want the same ball.
public sealed partial class MatchPlayer
{
    static readonly SFix kUndecided = -1;

    ulong sendOffTime;
    ulong injuryExitTime;

    short touchLevel;
    ulong touchLevelEnd;
    ulong pierceGuardEnd;
    SFix piercePower;
    ulong piercePowerEnd;
    SFix timedFactor = SFix.kOne;
    ulong timedFactorEnd;

    /// 0 to 1, lower is better for him; below 0: nothing decided.
    SFix aerialDuelFactor = kUndecided;

    // Cards

    public void GiveYellowCard(ulong leaveTime)
    {
        playerData.GiveYellowCard();
        team.GetTeamData().AddCards();
        sendOffTime = leaveTime;
        NotifyScripts(4);
        match.View.Show(new MatchSignal(MatchSignalKind.YellowCard, GetTeamIndex(), playerIndex, A: playerData.DatabaseID));
    }

    public void GiveRedCard(ulong leaveTime)
    {
        playerData.GiveRedCard();
        team.GetTeamData().AddCards();
        sendOffTime = leaveTime;
        NotifyScripts(5);
        match.View.Show(new MatchSignal(MatchSignalKind.RedCard, GetTeamIndex(), playerIndex, A: playerData.DatabaseID));
    }

    /// 2: injury, 4: yellow card, 5: red card.
    void NotifyScripts(int code) => match.NotifyMatchEvent(code, playerData.DatabaseID, GetTeamIndex(), 1);

    /// A red card or a serious injury takes him off now. Such a step is never predicted: nobody comes back from the tunnel.
    public bool LeavesNow()
    {
        ulong now = match.GetMatchTimeMs();
        return active && (IsSentOffBy(now) || playerData.InjuryState == 2 && injuryExitTime <= now);
    }

    bool IsSentOffBy(ulong now) => playerData.RedCards > 0 && sendOffTime <= now;

    void Leave()
    {
        if (IsSentOffBy(match.GetMatchTimeMs()))
        {
            SendOff();
            return;
        }
        team.RequestPause(1);
        LeaveMatch();
    }

    public void SendOff()
    {
        // Once chose between two wordings; it stays a part of the sequence of chances.
        match.Random.RandomFixRange(0, 3);
        LeaveMatch();
        playerData.SendOffPlayer();
    }

    // Injuries

    /// `level`: how hard it was. True when he is hurt.
    public bool OnBodyCollision(FixVector3 direction, int level, MatchPlayer other)
    {
        const uint pause = 2000;
        RequestTrip(direction, level);
        ulong now = match.GetMatchTimeMs();
        if (level <= 1 || other == lastCollision.player || now - lastCollision.time <= pause || other.team == team) return false;
        lastCollision.player = other;
        lastCollision.time = now;
        return RollInjury(other);
    }

    bool RollInjury(MatchPlayer other)
    {
        SFix chance = new SFix(4, 100);
        if (other.GetCurrentActionType() == PlayerActionType.Sliding) chance += new SFix(3, 100);
        chance += other.ConsumeHurtBuffs();
        chance = SFix.Max(chance - GetStat(PlayerProperty.PhyInvaliding) / 10, default);
        if (match.Random.Random(default, SFix.kOne) > chance) return false;
        // Once decided how long he is out; it stays a part of the sequence of chances.
        match.Random.Random(default, 10);

        playerData.SetInjuryState(1);
        injuryExitTime = match.GetMatchTimeMs() + 500;
        NotifyScripts(2);
        match.View.Show(new MatchSignal(MatchSignalKind.Injury, GetTeamIndex(), playerIndex, other.playerIndex, A: playerData.DatabaseID));
        ShowEvent(MatchPlayerEventKind.MinorInjury);
        return true;
    }

    SFix ConsumeHurtBuffs()
    {
        SFix sum = default;
        for (int i = buffStates.Count - 1; i >= 0; i--)
        {
            if (buffStates[i].technique != TechniqueKind.hurt) continue;
            sum += SFix.kDotThree;
            buffStates.RemoveAt(i);
        }
        return sum;
    }

    // Touches against touches

    public short GetTouchLevel() => touchLevel;

    public void SetTouchLevel(int level, int ms)
    {
        touchLevel = (short)level;
        touchLevelEnd = match.GetMatchTimeMs() + (ulong)ms;
    }

    public void SetPiercePower(SFix power, ulong ms)
    {
        piercePower = power;
        piercePowerEnd = match.GetMatchTimeMs() + ms;
    }

    public void ClearPiercePower()
    {
        piercePower = default;
        piercePowerEnd = 0;
    }

    /// For so long nobody pierces him again.
    public void SetPierceGuard(int ms) => pierceGuardEnd = match.GetMatchTimeMs() + (ulong)ms;

    public void SetTimedFactor(SFix value, ulong ms)
    {
        timedFactor = value;
        timedFactorEnd = match.GetMatchTimeMs() + ms;
    }

    /// His touch against one of `level` by `other`: how strong it is; -1 when the other goes right through him.
    public short ResolveTouchLevel(int level, MatchPlayer? other)
    {
        const int pierceMs = 500;
        if (other != null && other.team != team && !IsGoalkeeper())
        {
            if (match.GetMatchTimeMs() < other.pierceGuardEnd) return -1;
            if (other.piercePower > default(SFix))
            {
                bool pierced = SkillUtil.ApplyFatigueHit(match, other, -SFix.Abs(other.piercePower), this);
                match.GetBall().TryResetModelPower(other);
                if (pierced)
                {
                    match.GetBall().SetSpecialTouchLevel(other, pierceMs);
                    other.SetPierceGuard(pierceMs);
                }
                other.ClearPiercePower();
                if (pierced)
                {
                    match.Events.Raise(MatchEventKind.PiercedEvent, this);
                    return -1;
                }
            }
        }
        if (touchLevel < level && (other == null || other.team != team))
            match.Events.Raise(MatchEventKind.PiercedEvent, this);
        return touchLevel;
    }

    void ExpireContestTimers()
    {
        ulong now = match.GetMatchTimeMs();
        if (touchLevel >= 1 && now > touchLevelEnd) touchLevel = 0;
        if (now > pierceGuardEnd) pierceGuardEnd = 0;
        if (piercePower > default(SFix) && now > piercePowerEnd) ClearPiercePower();
    }

    // High balls

    public SFix GetAerialDuelFactor() => aerialDuelFactor;
    public void SetAerialDuelFactor(SFix value) => aerialDuelFactor = value;
    public bool IsPlayingHeaderClip() => GetPlayback().anim?.Is(ClipWords.Header) == true;

    MatchPlayer? FindNearestOpponent() => DribbleEvaluator.FindNearestTeamPlayer(team.GetOpponent(), GetPosition(), false, null);

    /// Above 0: he is the better one in the air against the nearest opponent.
    public SFix GetAerialRating(bool requireHeader)
    {
        const long duelRange = 20000;
        var other = FindNearestOpponent();
        if (other == null || FixVector3.Distance(GetPosition(), other.GetPosition()) > duelRange
            || requireHeader && !other.IsPlayingHeaderClip())
            return SFix.kOne;

        SFix strength = GetStat(PlayerProperty.Phystrength) - other.GetStat(PlayerProperty.Phystrength);
        bool unequal = strength < -SFix.kDotTwo || strength >= SFix.kDotTwo;
        SFix ownJump = unequal ? SFix.kDotSix : SFix.kDotEight;
        SFix otherJump = unequal ? SFix.kOne : SFix.kDotEight;

        SFix rating = SFix.Clamp((playerData.Height - other.playerData.Height) / 200, -SFix.kDotOne, SFix.kDotOne);
        SFix skill = GetStat(PlayerProperty.TechHeader) + GetStat(PlayerProperty.PhyJump) * ownJump
            - other.GetStat(PlayerProperty.TechHeader) - other.GetStat(PlayerProperty.PhyJump) * otherJump;
        rating += SFix.Clamp(skill, -SFix.kDotTwo, SFix.kDotTwo) / 2;

        var opponents = team.GetOpponent();
        if (match.GetPossessionTeamIndex() == GetTeamIndex())
            rating += team.GetContestBias() - GetSupportInTheAir(opponents, other.GetPosition());
        else
            rating += GetSupportInTheAir(team, GetPosition()) - opponents.GetContestBias();

        bool late = IsPlayingHeaderClip() && other.IsPlayingHeaderClip() && other.GetClipFrameIndex() > GetClipFrameIndex();
        return rating + (late ? -SFix.kDotOne : SFix.kDotOne);
    }

    SFix GetSupportInTheAir(MatchTeam side, FixVector3 point)
    {
        const int helpers = 2;
        const long range = 50000;
        nearbyScratch.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(side, point, false, nearbyScratch, helpers, range, PlayerRole.GK);
        SFix sum = default;
        foreach (var player in nearbyScratch)
            sum += (player.GetStat(PlayerProperty.TechHeader) + player.GetStat(PlayerProperty.PhyJump)) / 12;
        return SFix.Min(sum, SFix.kDotFour);
    }

    [Scratch] readonly List<MatchPlayer> nearbyScratch = new(2);

    /// One draw decides for both: the second of the two takes what the first left him.
    public SFix DecideAerialDuel()
    {
        const long duelRange = 20000, clearlyHigher = 2000;
        var other = FindNearestOpponent();
        if (other == null || FixVector3.Distance(GetPosition(), other.GetPosition()) > duelRange || !other.IsPlayingHeaderClip())
            return aerialDuelFactor;
        if (aerialDuelFactor > kUndecided) return aerialDuelFactor;
        if (other.aerialDuelFactor > kUndecided) return aerialDuelFactor = SFix.kOne - other.aerialDuelFactor;

        SFix rating = GetAerialRating(true);
        SFix chance = match.Random.Random(default, SFix.kOne) + GetPenaltyAreaBias();
        SFix factor = SFix.Clamp(chance - SFix.Clamp(rating, -SFix.kDotThree, SFix.kDotThree) / 2, default, SFix.kOne);

        long height = GetPlayback().fitTarget.z, otherHeight = other.GetPlayback().fitTarget.z;
        if (height < otherHeight - clearlyHigher && factor < SFix.kHalf) factor = SFix.kDotSix;
        else if (otherHeight + clearlyHigher < height && factor > SFix.kHalf) factor = SFix.kDotFour;

        aerialDuelFactor = factor;
        other.aerialDuelFactor = SFix.kOne - factor;
        return factor;
    }

    /// Defenders win more of the balls in front of their goal.
    SFix GetPenaltyAreaBias()
    {
        var defines = match.Defines;
        var position = GetPosition();
        if (Math.Abs(position.y) >= defines.boxHalfHL - GameDefines.kLineHalfWL) return default;
        long forward = position.x * team.GetAttackDirection();
        long edge = defines.pitchHalfWL - defines.boxWidthL + GameDefines.kLineHalfWL;
        return forward > edge ? SFix.kOneFourth : -forward > edge ? -SFix.kOneFourth : default;
    }
}
