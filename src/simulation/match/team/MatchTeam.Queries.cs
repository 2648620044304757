namespace Simulation;

public sealed partial class MatchTeam
{
    public int GetIndex() => teamIndex;
    public MatchSimulation GetMatch() => match;
    public TeamData GetTeamData() => teamData;
    internal TeamPositioning GetPositioning() => positioning;
    internal TeamTacticRoutineManager TacticRoutines => tacticRoutines;
    public List<MatchPlayer> GetPlayers() => players;
    /// <summary>The player at this position in the line-up.</summary>
    public MatchPlayer GetPlayerAt(int index) => players[index];
    internal int GetPlayersPerSide() => GameDefines.kPlayerNum;
    public MatchTeam GetOpponent() => match.GetTeam(1 - teamIndex)!;

    /// <summary>Zone for crosses in which the controlled player is: 1 for `CrossZoneA1` or 2 for `CrossZoneA2` of the table
    /// `AIConfig`; 0: neither.</summary>
    [Scratch] public int CrossZone { get; set; }

    /// <summary>The player of this team who took the ball last, even if the team has lost it since.</summary>
    public MatchPlayer? GetBallHolder() => ballHolder;
    /// <summary>Receiver of the next short pass.</summary>
    internal MatchPlayer? GetFocusPlayer() => focusPlayer;
    internal int GetMinReachTime() => contest.MinReachTime;
    /// <summary>How well the team does in the contest for the ball (see `BallContest.ControlRatio`): above 1 if it is
    /// ahead.</summary>
    internal SFix GetSmoothedControlRatio() => contest.ControlRatio;
    internal void SetControlRatio(SFix value) => contest.SetControlRatio(value);
    internal SFix GetRawControlRatio() => contest.RawControlRatio;
    public bool IsAttacking() => contest.IsInControl;
    public bool CanPlayBall() => contest.CanPlayBall;
    public bool CanPlayBallAlone() => CanPlayBall() && !GetOpponent().CanPlayBall();
    /// <summary>Bonus in the aerial duel after a cross.</summary>
    internal SFix GetContestBias() => contestBias;
    internal void SetContestBias(SFix value) => contestBias = value;

    public MatchPlayer? FindGoalkeeper()
    {
        foreach (var player in players)
            if (player.IsOnPitch() && player.IsGoalkeeper()) return player;
        return null;
    }

    public ulong GetBallHolderTime() => ballHolder?.GetBallTakenTime() ?? 0;

    /// <summary>Returns 1 if a player of this team has just taken the ball (with `sinceControl`: brought it under control),
    /// falling to 0 over `duration` ms.</summary>
    internal SFix GetBallHolderTimeDecay(int duration, bool sinceControl = false, ulong now = 0) =>
        ballHolder?.GetTimerRemainingFraction(duration, sinceControl, now) ?? default;

    /// <summary>Whether a user plays this team: the one at this machine or, in an online match, the one at the other.</summary>
    internal bool IsUserTeam() => match.IsNetplay || match.GetUserSide() == teamIndex;

    /// <summary>Returns the intended receiver of the ball; with `player`, his teammate who has the ball or is its intended
    /// receiver. `null`: none.</summary>
    internal MatchPlayer? GetSameGroupPartner(MatchPlayer? player = null)
    {
        if (player == null) return firstToBallOverride;
        var carrier = match.GetPossessionPlayer();
        if (carrier != null && carrier != player && carrier.GetTeam() == player.GetTeam()) return carrier;
        return firstToBallOverride != player && firstToBallOverride?.GetTeam() == player.GetTeam() ? firstToBallOverride : null;
    }

    public MatchPlayer? GetPlayerByIndex(int index)
    {
        foreach (var player in players)
            if (player.GetPlayerIndex() == index) return player;
        return null;
    }

    public MatchPlayer? GetPlayerByDatabaseId(int id)
    {
        foreach (var player in players)
            if (player.GetPlayerData().DatabaseID == id) return player;
        return null;
    }

    internal void AddActivePlayers(List<MatchPlayer> list)
    {
        foreach (var player in players)
            if (player.IsOnPitch()) list.Add(player);
    }

    internal void AddAllPlayers(List<MatchPlayer> list) => list.AddRange(players);

    internal void AddActivePlayersByRole(List<MatchPlayer> list, PlayerRole role)
    {
        foreach (var player in players)
            if (player.IsOnPitch() && player.GetFormationEntry().role == role) list.Add(player);
    }

    internal void AddActivePlayersByLeague(List<MatchPlayer> list, int league)
    {
        foreach (var player in players)
            if (player.IsOnPitch() && player.GetPlayerData().GetLeagueID() == league) list.Add(player);
    }

    /// <summary>Appends the players of one line: defence, midfield or attack.</summary>
    internal void AddRolePlayers(List<MatchPlayer> list, PlayerRoleDefine line)
    {
        foreach (var player in players)
            if (player.IsOnPitch() && player.GetFormationEntry().roleDefine == line) list.Add(player);
    }

    // Skills of all players, on the pitch or not, so that their effects can be loaded before the match

    public void CollectTechIds(HashSet<int> ids)
    {
        foreach (var player in players) player.Skills.GetTechIds(ids);
    }

    /// <summary>Adds the IDs of the players' personal skills to `ids`.</summary>
    public void CollectPlayerKeys(HashSet<int> ids)
    {
        foreach (var player in players)
            if (player.Skills.GetSkillId() is var id and not 0) ids.Add(id);
    }

    internal void SetFocusPlayer(MatchPlayer? player)
    {
        if (focusPlayer != player) focusPlayer?.SetAuxState(false);
        focusPlayer = player;
    }
}
