namespace Simulation;

/// <summary>Selects the targets of skills, and calculates how much skills change. Missing parameters count as 0. Targets are
/// added to the caller's list, which keeps its previous entries. Lengths: 10000 = 1 m.</summary>
public static partial class SkillUtil
{
    static int GetOrZero(ReadOnlySpan<int> parameters, int index) => index < parameters.Length ? parameters[index] : 0;

    /// <summary>Adds the targets that a skill file specifies. `side`: a `SkillTargetSide`. `kind`: which players of this side,
    /// with `parameters` that depend on it.</summary>
    public static void SelectTargets(MatchPlayer player, List<MatchPlayer> targets, int side, int kind,
        ReadOnlySpan<int> parameters)
    {
        switch ((SkillTargetSide)side)
        {
            case SkillTargetSide.own: targets.Add(player); break;
            case SkillTargetSide.teamMate: SelectTeammates(player, targets, kind, parameters); break;
            case SkillTargetSide.Opponent: SelectOpponents(player, targets, kind, parameters); break;
        }
    }

    static void SelectTeammates(MatchPlayer player, List<MatchPlayer> targets, int kind, ReadOnlySpan<int> parameters)
    {
        var team = player.GetTeam();
        switch (kind)
        {
            case 1:
                if (team.GetSameGroupPartner(player) is { } partner) targets.Add(partner);
                else if (player.GetPlayback().command.kickMotion.receiver is { } receiver) targets.Add(receiver);
                break;
            case 9:
                if (team.FindGoalkeeper() is { } keeper) targets.Add(keeper);
                break;
            case 10:
                if (DribbleEvaluator.FindNearestTeamPlayer(team, player.GetPosition(), false, player) is { } nearest)
                    targets.Add(nearest);
                else MatchDebugLog.Log("没有找到最近的队友"); // no teammate nearby
                break;
            case 11:
                foreach (var other in team.GetPlayers())
                    if (other.IsOnPitch() && other != player) targets.Add(other);
                break;
            default:
                SelectFromTeam(player, team, targets, kind, parameters);
                break;
        }
    }

    static void SelectOpponents(MatchPlayer player, List<MatchPlayer> targets, int kind, ReadOnlySpan<int> parameters)
    {
        var team = player.GetTeam().GetOpponent();
        switch (kind)
        {
            case 1:
                if (GetBallCarrier(team) is { } carrier) targets.Add(carrier);
                else MatchDebugLog.Log("没有找到对方持球者"); // no opponent on the ball
                break;
            case 9:
                if (team.FindGoalkeeper() is { } keeper) targets.Add(keeper);
                else MatchDebugLog.Log("没有找到对方守门员"); // no opposing goalkeeper
                break;
            case 10:
                DribbleEvaluator.CollectNearestTeamPlayers(team, player.GetPosition(), false, targets, 1);
                break;
            case 11:
                GetPlayersInFrontOrBehind(player, targets, (int)SkillTargetSide.Opponent, GetOrZero(parameters, 0),
                    GetOrZero(parameters, 1), GetOrZero(parameters, 2));
                break;
            default:
                SelectFromTeam(player, team, targets, kind, parameters);
                break;
        }
    }

    /// <summary>Adds the players selected by the target kinds that work the same for both teams.</summary>
    static void SelectFromTeam(MatchPlayer player, MatchTeam team, List<MatchPlayer> targets, int kind,
        ReadOnlySpan<int> parameters)
    {
        int first = GetOrZero(parameters, 0);
        switch (kind)
        {
            case 2:
                CollectWithin(targets, team, player, first);
                break;
            case 3:
                team.AddActivePlayers(targets);
                break;
            case 4:
                foreach (int role in parameters)
                    if (role != 0) team.AddActivePlayersByRole(targets, (PlayerRole)role);
                break;
            case 5:
                team.AddRolePlayers(targets, PlayerRoleDefine.Mid);
                break;
            case 6:
                team.AddRolePlayers(targets, PlayerRoleDefine.Back);
                break;
            case 7:
                if (player.GetTeam().GetSameGroupPartner(player) is { } receiver) CollectWithin(targets, team, receiver, first);
                break;
            case 8:
                SelectLane(team, targets, GetLane(player));
                break;
            case 12:
                SelectInRectangle(player, team, targets, parameters);
                break;
            case 13:
                if (player.GetTeam().GetSameGroupPartner(player) is { } other) SelectLane(team, targets, GetLane(other));
                else MatchDebugLog.Log("没有找到接球者"); // no receiver found
                break;
            case 14:
                if (team.GetBallHolder() is { } holder) targets.Add(holder);
                break;
            case 15 or 16:
                player.GetTeam().AddActivePlayersByLeague(targets, first);
                break;
            case 17:
                SelectByStamina(player, team, targets, parameters);
                break;
        }
    }

    static void CollectWithin(List<MatchPlayer> targets, MatchTeam team, MatchPlayer player, int metres) =>
        DribbleEvaluator.CollectTeamPlayersInRange(targets, team, player.GetPosition(), metres * 10000L);

    /// <summary>Returns in which of three lanes along the pitch a player is: -1, 0 or 1, the same for both teams.</summary>
    static int GetLane(MatchPlayer player)
    {
        long across = player.GetMatch().Defines.pitchHalfHL - player.GetPosition().y;
        return across < GameDefines.LMRRoadLine[0] ? -1 : across > GameDefines.LMRRoadLine[1] ? 1 : 0;
    }

    static void SelectLane(MatchTeam team, List<MatchPlayer> targets, int lane)
    {
        foreach (var player in team.GetPlayers())
            if (player.IsOnPitch() && GetLane(player) == lane) targets.Add(player);
    }

    /// <summary>Returns the player on the ball, if he is also his team's controlled player.</summary>
    static MatchPlayer? GetBallCarrier(MatchTeam team) =>
        team.GetMatch().GetPossessionPlayer() is { } player && player == team.GetControlledPlayer() ? player : null;

    readonly struct StaminaRatioComparer(int sign) : IComparer<MatchPlayer>
    {
        public int Compare(MatchPlayer? a, MatchPlayer? b) => sign * b!.Stamina.Fraction.CompareTo(a!.Stamina.Fraction);
    }

    /// <summary>Adds the freshest or the most tired players near `player`. `parameters`: [radius in m, number of players, 1:
    /// freshest first].</summary>
    static void SelectByStamina(MatchPlayer player, MatchTeam team, List<MatchPlayer> targets, ReadOnlySpan<int> parameters)
    {
        var candidates = player.GetMatch().Scratch.candidatePlayers;
        candidates.Clear();
        CollectWithin(candidates, team, player, GetOrZero(parameters, 0));
        StableSort.Sort(candidates, new StaminaRatioComparer(GetOrZero(parameters, 2) == 1 ? 1 : -1));
        for (int i = 0; i < Math.Min(GetOrZero(parameters, 1), candidates.Count); i++) targets.Add(candidates[i]);
    }

    /// <summary>Adds the players whom a buff affects, as its table row says.</summary>
    public static void GetEffectedPlayers(MatchPlayer player, List<MatchPlayer> targets, int buffId, int skillId)
    {
        var row = player.GetMatch().Tables.GetPlayerBuffByID(buffId);
        if (row == null || row.TargetType.Count == 0 || row.TargetVal.Count == 0)
        {
            // No row with this id.
            MatchDebugLog.Log("GetEffectedPlayers  PlayerBuff 表不包含id{0}。 来自技能 ID = {1}", buffId, skillId);
            return;
        }
        SelectTargets(player, targets, row.TargetType[0], row.TargetVal[0],
            System.Runtime.InteropServices.CollectionsMarshal.AsSpan(row.TargetBuffZone));
    }

    /// <summary>Finds a teammate for `SkillBehaviourKind.FindTeammate`. `mode` 1: the one best placed to help against the
    /// opponent who gets to the ball first. 2: the one who covers behind the ball.</summary>
    public static MatchPlayer? FindTeammate(MatchPlayer player, int mode)
    {
        var team = player.GetTeam();
        if (mode == 1)
        {
            if (team.GetOpponent().GetFirstToBall() is not { } first) return null;
            var point = first.GetPosition() + first.GetVelocity() * 24 / 100 + team.GetOwnGoalDirection();
            return FindNearestTeammate(player, point);
        }
        return mode == 2 ? FindCover(player, team) : null;
    }

    /// <summary>Returns the teammate nearest to `point`, but not the goalkeeper or a player whom a user controls.</summary>
    static MatchPlayer? FindNearestTeammate(MatchPlayer player, FixVector3 point)
    {
        var nearest = player.GetMatch().Scratch.candidatePlayers;
        nearest.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(player.GetTeam(), point, true, nearest, 2, skipRole: PlayerRole.GK);
        nearest.Remove(player);
        return nearest.Count > 0 ? nearest[0] : null;
    }

    static MatchPlayer? FindCover(MatchPlayer player, MatchTeam team)
    {
        const long near = 200000;
        var match = player.GetMatch();
        var candidates = match.Scratch.candidatePlayers;
        var behind = match.Scratch.behindPlayers;
        var across = match.Scratch.acrossPlayers;
        candidates.Clear();
        behind.Clear();
        across.Clear();
        DribbleEvaluator.CollectTeamPlayersInRange(candidates, team, player.GetPosition(), near);
        for (int i = candidates.Count - 1; i >= 0; i--)
            if (candidates[i] == player || candidates[i].IsGoalkeeper()) candidates.RemoveAt(i);
        if (candidates.Count == 0) return FindNearestTeammate(player, player.GetPosition());

        var ball = match.GetPossessionPlayer()?.GetPosition() ?? match.GetBall().PredictL(0);
        int side = team.GetDefendedSide();
        foreach (var other in candidates)
            if (side * other.GetPosition().x > side * ball.x) behind.Add(other);
        if (behind.Count == 0) return FindNearestToPoint(candidates, ball);

        long playerOffset = ball.y - player.GetPosition().y;
        foreach (var other in behind)
            if (playerOffset * (ball.y - other.GetPosition().y) < 0) across.Add(other);
        return across.Count == 0 ? FindNearestToPoint(behind, ball) : FindNearestToPoint(across, ball);
    }

    static MatchPlayer FindNearestToPoint(List<MatchPlayer> players, FixVector3 point)
    {
        MatchPlayer nearest = players[0];
        long best = long.MaxValue;
        foreach (var player in players)
        {
            long distance = (player.GetPosition() - point).SqrMagnitude();
            if (distance >= best) continue;
            nearest = player;
            best = distance;
        }
        return nearest;
    }
}
