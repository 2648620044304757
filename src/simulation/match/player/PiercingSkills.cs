namespace Simulation;

/// <summary>Effects of skills with which this player runs right through opponents, and his touch level: he can only stop
/// opponents or balls with such an effect if his level is high enough. Times in ms.</summary>
sealed class PiercingSkills
{
    [Scratch] readonly MatchPlayer player;
    [Scratch] readonly MatchSimulation match;
    ulong touchLevelEnd;
    SFix piercePower;
    ulong piercePowerEnd;
    ulong pierceGuardEnd;

    internal PiercingSkills(MatchPlayer player)
    {
        this.player = player;
        match = player.GetMatch();
    }

    short touchLevel;
    internal short GetTouchLevel() => touchLevel;

    internal void SetTouchLevel(int level, int ms)
    {
        touchLevel = (short)level;
        touchLevelEnd = match.GetMatchTimeMs() + (ulong)ms;
    }

    /// <summary>Makes the first opponent in the player's way within `ms` lose the stamina `power`. If this exhausts the opponent,
    /// the player runs right through him.</summary>
    internal void SetPiercePower(SFix power, ulong ms)
    {
        piercePower = power;
        piercePowerEnd = match.GetMatchTimeMs() + ms;
    }

    internal void ClearPiercePower()
    {
        piercePower = default;
        piercePowerEnd = 0;
    }

    /// <summary>Lets the player run right through all opponents, except the goalkeeper, for `ms`.</summary>
    internal void SetPierceGuard(int ms) => pierceGuardEnd = match.GetMatchTimeMs() + (ulong)ms;

    /// <summary>Returns the player's touch level, to be compared with the `level` of a ball or a run by `other`; -1: `other` runs
    /// right through him.</summary>
    internal short ResolveTouchLevel(int level, MatchPlayer? other)
    {
        bool isOpponent = other == null || other.GetTeam() != player.GetTeam();
        if (other != null && isOpponent && !player.IsGoalkeeper() && other.Piercing.GoesThrough(player)) return -1;
        if (touchLevel < level && isOpponent) match.Events.Raise(MatchEventKind.PiercedEvent, player);
        return touchLevel;
    }

    bool GoesThrough(MatchPlayer opponent)
    {
        const int passMs = 500;
        if (match.GetMatchTimeMs() < pierceGuardEnd) return true;
        if (piercePower <= default(SFix)) return false;
        bool pierced = SkillUtil.ApplyFatigueHit(match, player, -SFix.Abs(piercePower), opponent);
        match.GetBall().TryResetModelPower(player);
        if (pierced)
        {
            match.GetBall().SetSpecialTouchLevel(player, passMs);
            SetPierceGuard(passMs);
        }
        ClearPiercePower();
        if (pierced) match.Events.Raise(MatchEventKind.PiercedEvent, opponent);
        return pierced;
    }

    public void Step()
    {
        ulong now = match.GetMatchTimeMs();
        if (touchLevel >= 1 && now > touchLevelEnd) touchLevel = 0;
        if (now > pierceGuardEnd) pierceGuardEnd = 0;
        if (piercePower > default(SFix) && now > piercePowerEnd) ClearPiercePower();
    }

    /// <summary>Ends all effects when the match clock starts again: their end times would never be reached.</summary>
    public void Reset()
    {
        touchLevel = 0;
        touchLevelEnd = pierceGuardEnd = 0;
        ClearPiercePower();
    }
}
