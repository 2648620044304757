namespace Simulation;

/// <summary>Which player and which team has the ball, had it last, or is about to get it. Teams are 0 and 1; -1 means
/// none.</summary>
[PartOfOwner]
public sealed class Possession
{
    [Scratch] readonly MatchSimulation match;

    /// <summary>Team of the last touch of each `BallTouchKind`.</summary>
    readonly int[] lastTouchSide = [-1, -1, -1, -1];

    public Possession(MatchSimulation match) => this.match = match;

    /// <summary>Team that touched the ball last.</summary>
    public int Side { get; private set; } = -1;
    /// <summary>Team that holds the ball in its hands or will reach it first; -1: both will reach it at the same time.</summary>
    internal int ControlSide { get; private set; } = -1;
    /// <summary>The player who had the ball before `LeadPlayer`, and is credited with an assist if `LeadPlayer` scores.</summary>
    internal MatchPlayer? LastPasser { get; set; }
    int previousOwnerId = -1;
    /// <summary>The player who has the ball. While it is loose: the one who had it last, until another player clearly gets to it
    /// first.</summary>
    public MatchPlayer? Owner { get; set; }
    /// <summary>The player with the ball in his hands.</summary>
    public MatchPlayer? Holder { get; set; }
    int attackingSide = -1;

    /// <summary>The team that touched the ball last; team 0 if nobody has since the restart.</summary>
    public MatchTeam Team => match.GetTeam(Math.Max(Side, 0))!;
    /// <summary>The player who took the ball last; `null`: nobody has since the restart.</summary>
    internal MatchPlayer? LeadPlayer => Team.GetBallHolder();
    internal MatchPlayer? GetPreviousOwner() => match.FindPlayerById(previousOwnerId);
    /// <summary>Index of the player who had the ball before the current step; -1: none.</summary>
    internal int GetPreviousOwnerId() => previousOwnerId;

    /// <summary>Returns 1 if the team in possession has just taken the ball, falling to 0 over `duration` ms.</summary>
    internal SFix GetPossessionHolderTimeDecay(int duration) => Team.GetBallHolderTimeDecay(duration);

    /// <summary>Forgets who has touched the ball, before a restart. The owner remains until the next step.</summary>
    public void Reset()
    {
        Array.Fill(lastTouchSide, -1);
        Side = ControlSide = previousOwnerId = attackingSide = -1;
        LastPasser = Holder = null;
    }

    /// <summary>Gives a player the ball as if he had just brought it under control. Otherwise he would challenge for it and might
    /// kick it away.</summary>
    public void GiveTo(MatchPlayer player)
    {
        Owner = player;
        ControlSide = player.GetTeamIndex();
        player.GetTeam().TakeBall(player, null, BallTouchKind.IntentionalKicked);
        match.UpdateReachTime();
    }

    // Touches

    internal int GetLastTouchSide(BallTouchKind kind) => lastTouchSide[(int)kind];

    /// <summary>Records which team has touched the ball, and checks for offside.</summary>
    internal void RecordTouch(int side, BallTouchKind kind)
    {
        lastTouchSide[(int)kind] = side;
        Side = side;
        match.GetReferee().CheckOffside();
    }

    /// <summary>Credits `receiver`, who has taken the ball, with a steal if an opponent had it. Stopping a shot is not a
    /// steal.</summary>
    internal void RecordPassIntercepted(MatchPlayer receiver)
    {
        var loser = LeadPlayer;
        if (loser == null || loser.GetTeamIndex() == receiver.GetTeamIndex()) return;
        if (match.PendingSave.IsBy(loser)) return;
        match.GetStatistics().AddSteals(receiver.GetTeamIndex(), receiver);
        match.GetStatistics().AddPassFails(loser.GetTeamIndex(), loser.GetPlayerData());
    }

    // Changes in each step

    internal void UpdateAttackingSide()
    {
        MatchTeam home = match.GetTeam(0)!, away = match.GetTeam(1)!;
        if (attackingSide < 0)
        {
            attackingSide = home.IsAttacking() ? 0 : 1;
            return;
        }
        // If both teams count as attacking, as under a high ball, or neither does, the attacking team stays the same.
        var (attackers, defenders) = attackingSide == 0 ? (home, away) : (away, home);
        if (attackers.IsAttacking() || !defenders.IsAttacking()) return;
        attackingSide = defenders.GetIndex();
        match.Events.Raise(MatchEventKind.BallOwnerTeamSwitch, defenders.GetControlledPlayer());
    }

    /// <summary>Decides who has the ball now. Call after the players have moved.</summary>
    public void Update()
    {
        UpdateControlSide();
        previousOwnerId = Owner?.GetPlayerIndex() ?? -1;
        if (Holder?.IsOnPitch() == false) Holder = null;
        Owner = ChooseOwner();
        if (Owner == null) return;
        match.Events.Raise(MatchEventKind.BallOwnerInDistance, Owner);
        if (Owner.GetPlayerIndex() != previousOwnerId) match.Events.Raise(MatchEventKind.BallOwnerSwitch, Owner);
    }

    void UpdateControlSide()
    {
        if (Holder != null)
        {
            ControlSide = Holder.GetTeamIndex();
            return;
        }
        int home = match.GetTeam(0)!.GetMinReachTime(), away = match.GetTeam(1)!.GetMinReachTime();
        ControlSide = home < away ? 0 : away < home ? 1 : -1;
    }

    MatchPlayer? ChooseOwner()
    {
        if (Holder != null) return Holder;
        if (Owner?.IsOnPitch() != true) return FindNearestPlayer(match.GetBall().PredictL(0));
        if (ControlSide < 0) return Owner.GetTeam().GetControlledPlayer();
        var candidate = match.GetTeam(ControlSide)!.GetControlledPlayer();
        return TakesOver(Owner, candidate) ? candidate : Owner;
    }

    /// <summary>Lead in ms that a teammate needs to take over a ball after its owner has pushed it too far ahead.</summary>
    const uint takeOverLead = 500;

    bool TakesOver(MatchPlayer owner, MatchPlayer candidate)
    {
        Ball ball = match.GetBall();
        bool isContested = owner != LeadPlayer || ball.GetBallTouchType() != PlayerActionType.BallControl
            || candidate.GetTeamIndex() != owner.GetTeamIndex() || owner.IsInDragClip()
            || candidate.Reach.GetReachTime() + takeOverLead < owner.Reach.GetReachTime();
        if (!isContested || candidate == owner) return false;

        SFix threshold = new SFix(85, 100);
        if (ControlSide != owner.GetTeamIndex() && !candidate.IsGoalkeeper() && !candidate.GetTeam().IsUserTeam())
            threshold = SFix.Clamp(threshold * match.Difficulty.GetAiLevel(), SFix.kDotThree, threshold);
        return SFix.FromInt(candidate.Reach.GetReachTime() + 10) / SFix.FromInt(owner.Reach.GetReachTime() + 10) < threshold;
    }

    internal MatchPlayer? FindNearestPlayer(FixVector3 point)
    {
        var players = match.Scratch.players;
        match.CollectPlayers(players);
        MatchPlayer? nearest = null;
        long minDistance = long.MaxValue;
        foreach (var player in players)
        {
            long distance = (player.GetPosition() - point).SqrMagnitude();
            if (distance >= minDistance) continue;
            minDistance = distance;
            nearest = player;
        }
        return nearest;
    }
}
