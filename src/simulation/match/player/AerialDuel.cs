namespace Simulation;

/// <summary>Decides who wins a high ball: a player or the nearest opponent. Distances: 10000 = 1 m.</summary>
sealed class AerialDuel
{
    const long kRange = 20000;
    static readonly SFix undecided = -1;

    [Scratch] readonly MatchPlayer player;
    [Scratch] readonly MatchSimulation match;
    [Scratch] readonly List<MatchPlayer> nearbyScratch = new(2);
    /// <summary>Result of the duel, from 0 (won) to 1 (lost); negative: not decided.</summary>
    SFix aerialDuelFactor = undecided;

    internal AerialDuel(MatchPlayer player)
    {
        this.player = player;
        match = player.GetMatch();
    }

    public void Reset() => aerialDuelFactor = undecided;

    /// <summary>Returns how good the player is in the air compared with his opponent: above 0 if he is better.</summary>
    internal SFix GetAerialRating(bool againstHeader)
    {
        var other = player.FindNearestOpponent();
        if (other == null || !IsNear(other) || againstHeader && !other.IsPlayingHeaderClip()) return SFix.kOne;

        SFix strength = player.GetStat(PlayerProperty.Phystrength) - other.GetStat(PlayerProperty.Phystrength);
        bool unequal = strength < -SFix.kDotTwo || strength >= SFix.kDotTwo;
        SFix ownJump = unequal ? SFix.kDotSix : SFix.kDotEight;
        SFix otherJump = unequal ? SFix.kOne : SFix.kDotEight;

        SFix taller = (player.GetPlayerData().Height - other.GetPlayerData().Height) / 200;
        SFix skill = player.GetStat(PlayerProperty.TechHeader) + player.GetStat(PlayerProperty.PhyJump) * ownJump
            - other.GetStat(PlayerProperty.TechHeader) - other.GetStat(PlayerProperty.PhyJump) * otherJump;
        SFix rating = SFix.Clamp(taller, -SFix.kDotOne, SFix.kDotOne) + SFix.Clamp(skill, -SFix.kDotTwo, SFix.kDotTwo) / 2;

        var team = player.GetTeam();
        var opponents = team.GetOpponent();
        if (match.GetPossessionTeamIndex() == team.GetIndex())
            rating += team.GetContestBias() - GetSupport(opponents, other.GetPosition());
        else
            rating += GetSupport(team, player.GetPosition()) - opponents.GetContestBias();

        bool late = player.IsPlayingHeaderClip() && other.IsPlayingHeaderClip()
            && other.GetClipFrameIndex() > player.GetClipFrameIndex();
        return rating + (late ? -SFix.kDotOne : SFix.kDotOne);
    }

    bool IsNear(MatchPlayer other) => FixVector3.Distance(player.GetPosition(), other.GetPosition()) <= kRange;

    SFix GetSupport(MatchTeam side, FixVector3 point)
    {
        const int maxHelpers = 2;
        const long range = 50000;
        nearbyScratch.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(side, point, false, nearbyScratch, maxHelpers, range, PlayerRole.GK);
        SFix sum = default;
        foreach (var helper in nearbyScratch)
            sum += (helper.GetStat(PlayerProperty.TechHeader) + helper.GetStat(PlayerProperty.PhyJump)) / 12;
        return SFix.Min(sum, SFix.kDotFour);
    }

    /// <summary>Decides the duel. Returns the result, from 0 (won) to 1 (lost); negative: there is no duel. One random draw
    /// decides for both players: the second one gets the complement of the first one's result.</summary>
    internal SFix DecideAerialDuel()
    {
        const long clearlyHigher = 2000;
        var other = player.FindNearestOpponent();
        if (other == null || !IsNear(other) || !other.IsPlayingHeaderClip() || aerialDuelFactor > undecided)
            return aerialDuelFactor;
        SFix opponentResult = other.AerialDuel.aerialDuelFactor;
        if (opponentResult > undecided) return aerialDuelFactor = SFix.kOne - opponentResult;

        SFix rating = GetAerialRating(true);
        SFix chance = match.Random.Random(default, SFix.kOne) + GetPenaltyAreaBias();
        SFix factor = SFix.Clamp(chance - SFix.Clamp(rating, -SFix.kDotThree, SFix.kDotThree) / 2, default, SFix.kOne);

        long height = player.GetPlayback().fitTarget.z, otherHeight = other.GetPlayback().fitTarget.z;
        if (height < otherHeight - clearlyHigher && factor < SFix.kHalf) factor = SFix.kDotSix;
        else if (otherHeight + clearlyHigher < height && factor > SFix.kHalf) factor = SFix.kDotFour;

        other.AerialDuel.aerialDuelFactor = SFix.kOne - factor;
        return aerialDuelFactor = factor;
    }

    /// <summary>Whether the player misses the ball because an opponent who has also jumped wins the duel and touches it within
    /// the next 150 ms.</summary>
    internal bool LosesDuel()
    {
        const ulong maxDelay = 150;
        if (DecideAerialDuel() <= SFix.kHalf || player.FindNearestOpponent() is not { } other || !other.IsPlannedTouchAhead())
            return false;
        return other.GetPlayback().clockMark <= match.GetMatchTimeMs() + maxDelay;
    }

    /// <summary>Returns a handicap for the duel: above 0 in the attacked penalty area, below 0 in the own one, because defenders
    /// win more high balls in front of their goal.</summary>
    SFix GetPenaltyAreaBias()
    {
        var position = player.GetPosition();
        int attack = player.GetTeam().GetAttackDirection();
        SFix bias = new(35, 100);
        return match.Defines.IsInBox(position, attack) ? bias : match.Defines.IsInBox(position, -attack) ? -bias : default;
    }
}
