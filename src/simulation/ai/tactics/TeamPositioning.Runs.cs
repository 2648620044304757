namespace Simulation;

// Temporary tasks of single players: forward runs, runs for a cross, pressing.
public sealed partial class TeamPositioning
{
    const int kMaxRuns = 3;
    const int kMaxCrossRunners = 3;
    const int kRunRefillMs = 3000;

    /// <summary>How many forward runs may still start. Another one is added every 3 s.</summary>
    int runBudget = kMaxRuns;
    int runRefillTimer = 2000;
    int runCooldown = 1000;
    /// <summary>The last player who was sent on a forward run.</summary>
    MatchPlayer? specialRolePlayer;
    readonly List<MatchPlayer> crossRunners = new(kMaxCrossRunners);

    MatchPlayer? presser;
    ulong pressUntil;

    [Scratch] readonly List<MatchPlayer> candidates = new(22);
    [Scratch] readonly List<DribbleCandidate> runnerOrder = new(kMaxCrossRunners);

    void UpdateInducedRun()
    {
        const ulong period = 1000;
        const int pause = 1000;
        runCooldown = Math.Max(runCooldown - GameDefines.kLogicFrameTime, 0);
        runRefillTimer -= GameDefines.kLogicFrameTime;
        if (runRefillTimer < 0)
        {
            runRefillTimer = kRunRefillMs;
            runBudget = Math.Min(runBudget + 1, kMaxRuns);
        }
        if (match.GetMatchTimeMs() % period != 0 || runBudget < 1 || runCooldown > 0
            || team.GetControlSlotCount() > 1 || !inControl)
            return;

        var candidate = PickRunCandidate();
        if (candidate == null) return;
        if (RateRun(candidate) < (IsWinger(candidate.GetFormationEntry().role) ? new SFix(5, 100) : SFix.kHalf)) return;
        MatchDebugLog.LogTrace("!!! tactics induced run !!!");
        SetSpecialRolePlayer(candidate);
        runCooldown = pause;
        if (runBudget == kMaxRuns) runRefillTimer = kRunRefillMs;
        runBudget--;
    }

    internal static bool IsWinger(PlayerRole role) => role is PlayerRole.LM or PlayerRole.RM or PlayerRole.LWF or PlayerRole.RWF;

    /// <summary>Rates how promising a forward run of this player is. Highest for players near the ball with space ahead of
    /// them.</summary>
    SFix RateRun(MatchPlayer player)
    {
        const long ahead = 100000, crowded = 150000, farAway = 400000;
        var position = player.GetPosition();
        long distance = FixVector3.Distance(position, team.GetControlledPlayer().GetPosition());
        SFix near = SFix.Sqrt(SFix.kOne - SFixMath.InverseLerpLong(distance, 0, farAway));

        var point = FixVector3.Scale(position, new(10000, 8000, 0)) - new FixVector3(DefendedSide * ahead, 0, 0);
        candidates.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(team.GetOpponent(), point, false, candidates, 4);
        SFix free = SFix.kOne;
        foreach (var opponent in candidates)
        {
            SFix close = SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(opponent.GetPosition(), point), 0, crowded);
            free -= SFix.Sqrt(SFixMath.SineEaseBlend(close, SFix.kOne)) * 3 / 10;
        }
        return near * free;
    }

    /// <summary>Returns a player for a forward run: one close ahead of the ball, preferably a winger, otherwise one far up the
    /// pitch.</summary>
    MatchPlayer? PickRunCandidate()
    {
        const long ahead = 30000, farAhead = 260000;
        var controlled = team.GetControlledPlayer();
        var position = controlled.GetPosition();
        candidates.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(team, position - new FixVector3(DefendedSide * ahead, 0, 0), true,
            candidates, 4, skipRole: PlayerRole.GK);
        MatchPlayer? candidate = null;
        foreach (var player in candidates)
        {
            if (player == controlled || player.IsLockActive()) continue;
            candidate = player;
            if (IsWinger(player.GetFormationEntry().role)) return player;
        }
        if (candidate != null) return candidate;
        candidates.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(team, position - new FixVector3(DefendedSide * farAhead, 0, 0), true,
            candidates, 2, skipRole: PlayerRole.GK);
        foreach (var player in candidates)
            if (player != controlled) return player;
        return null;
    }

    /// <summary>Sends a player on a forward run for 5 s. `null`: the one who is best placed.</summary>
    public void SetSpecialRolePlayer(MatchPlayer? player)
    {
        const ulong duration = 5000;
        const long ahead = 150000;
        player ??= PickRunCandidate();
        if (player == null) return;
        specialRolePlayer = player;
        player.SetLockUntil(match.GetMatchTimeMs() + duration);
        player.SetIkTargetPoint(player.GetPosition() - new FixVector3(DefendedSide * ahead, 0, 0));
        match.Events.Raise(MatchEventKind.BecomeSpecialRole, player, (int)SpecialRoleType.ForwardRun);
    }

    /// <summary>Sends runners to the near post, the middle and the far post, once the ball is in a crossing zone or as close to
    /// the goal as one.</summary>
    void UpdateCrossRuns()
    {
        const ulong period = 500;
        const long lastThird = 220000;
        ulong now = match.GetMatchTimeMs();
        if (now % period != 0 || team.GetControlSlotCount() > 1 || !inControl) return;
        bool isNear = !match.Options.IsSmallPitch && team.GetControlledPlayer().GetPosition().x * -DefendedSide > lastThird;
        if (DribbleEvaluator.UpdateCrossZone(team) == 0 && !isNear) return;
        if (crossRunners.Count > 0 && now >= crossRunners[0].GetStampTime()) crossRunners.Clear();
        if (crossRunners.Count > 0) return;
        SelectCrossRunners();

        // Assigned from one side to the other, so that the runs do not cross.
        var points = match.Tables.GetAIConfigByID(1)!;
        FixVector3 first = GetCrossPoint(points.CrossPointM1), middle = GetCrossPoint(points.CrossPointM2),
            last = GetCrossPoint(points.CrossPointM3);
        if (middle.y < first.y) (first, middle) = (middle, first);
        if (last.y < middle.y) (middle, last) = (last, middle);
        if (middle.y < first.y) (first, middle) = (middle, first);
        runnerOrder.Clear();
        for (int i = 0; i < crossRunners.Count; i++) runnerOrder.Add(new(crossRunners[i].GetPosition().y, i));
        StableSort.Sort(runnerOrder);
        for (int i = 0; i < runnerOrder.Count; i++)
        {
            var runner = crossRunners[runnerOrder[i].index];
            runner.SetCrossRunTarget(i == 0 ? first : i == 1 ? middle : last);
            runner.SetIkTargetPoint(runner.GetCrossRunTarget());
        }
    }

    /// <summary>Converts a point from the table: metres from the centre spot, x towards the attacked goal.</summary>
    FixVector3 GetCrossPoint(List<int> point) => new(-DefendedSide * point[0] * 10000, point[1] * 10000, 0);

    /// <summary>Selects the players who run to meet a cross: two of those furthest forward, and a centre forward if one is
    /// left.</summary>
    void SelectCrossRunners()
    {
        const int line = 55, count = 5;
        scratchPlayers.Clear();
        DribbleEvaluator.CollectPlayersClosestToLineX(team, -DefendedSide * line, true, scratchPlayers, count);
        foreach (var player in scratchPlayers)
        {
            if (CannotMeetCross(player)) continue;
            AddCrossRunner(player);
            if (crossRunners.Count >= kMaxCrossRunners - 1) break;
        }
        foreach (var player in team.GetPlayers())
        {
            if (!player.IsOnPitch() || player.GetFormationEntry().role != PlayerRole.CF || CannotMeetCross(player)) continue;
            AddCrossRunner(player);
            break;
        }
    }

    /// <summary>Whether the player cannot run to meet a cross. Players do not meet their own crosses, and goalkeepers stay in
    /// goal, even in three-a-side matches.</summary>
    bool CannotMeetCross(MatchPlayer player)
    {
        ulong now = match.GetMatchTimeMs();
        return player == team.GetControlledPlayer() || player.IsGoalkeeper()
            || player.GetLockUntil() >= now || player.GetStampTime() >= now;
    }

    void AddCrossRunner(MatchPlayer player)
    {
        const ulong duration = 4000;
        player.SetStampTime(match.GetMatchTimeMs() + duration);
        crossRunners.Add(player);
        match.Events.Raise(MatchEventKind.BecomeSpecialRole, player, (int)SpecialRoleType.CrossRun);
    }

    /// <summary>Whether the team has to press, because an opponent has had the ball for too long. Fresh teams press sooner. All
    /// teams press sooner if the opponent is in a dangerous position.</summary>
    bool IsPressDue()
    {
        const long ownBox = 280000, halfway = -100000, central = 140000, deepInHisHalf = -50000;
        var opponent = team.GetOpponent().GetControlledPlayer();
        var position = opponent.GetPosition();
        long depth = position.x * DefendedSide;
        int patience = (int)((depth <= halfway ? 3000 : depth < ownBox ? 2000 : 1500) * Patience);
        SFix fitness = team.GetControlledPlayer().GetFatigueScaledAiLevel();
        patience = (int)(patience + 3000 * (SFix.kOne - fitness));
        if (Math.Abs(position.y) < central) patience = (int)(patience * SFix.kDotEight);
        return opponent.Reach.GetFlagHeldTime() > patience
            || match.GetStatistics().GetRoundPossessionTime_ms(opponent.GetTeamIndex()) > GameDefines.kTeamPossesionDuringMS
                && fitness >= SFix.kDotEight && depth < deepInHisHalf;
    }

    /// <summary>Makes the nearest outfield player close down the opponent who will be first to the ball, from the side of the own
    /// goal.</summary>
    public void AssignPresser()
    {
        const ulong duration = 500;
        pressUntil = match.GetMatchTimeMs() + duration;
        var opponent = team.GetOpponent().GetFirstToBall();
        if (opponent == null) return;
        var point = opponent.GetPosition() + opponent.GetVelocity() * 24 / 100 + new FixVector3(DefendedSide * 10000, 0, 0);
        presser = DribbleEvaluator.FindNearestTeamPlayer(team, point, true, team.FindGoalkeeper());
        presser?.SetAssignedPlayerId(opponent.GetPlayerIndex());
    }
}
