using System.Globalization;

namespace Simulation;

/// <summary>A team's line-up: eleven players in the order of their slots, shirts, coaches and set-piece takers, and the match's
/// records about the team.</summary>
public partial class TeamData : TeamDataSnapshot, ISnapshots
{
    public const int SlotCount = 11;

    /// <summary>Number of time-outs after which a team gets another one only for an injury.</summary>
    const int maxPauseApplys = 3;

    readonly SnapshotRing<TeamDataSnapshot> snaps = new();
    [Scratch] readonly Config.Table tables;
    readonly FormationEntry[] formation = new FormationEntry[SlotCount];
    readonly TeamExtraData tactics = new();
    [Scratch] int showEffectID = -1;
    [Scratch] string IconUrl = "";
    [Scratch] int IconUrlID = -100;
    [Scratch] ILineUpMatch? match;

    public List<CoachData> coachData = [];

    /// <summary>Player i fills slot i of the formation.</summary>
    public readonly List<PlayerData> playerData = [];

    /// <summary>Whether the server has a newer line-up.</summary>
    public bool IsDirty = true;
    public string Name = "";
    public int DatabaseID;

    /// <summary>ID of a `UserPic` row.</summary>
    public int Icon;

    /// <summary>IDs of the groups of tactic routines that the team has learnt.</summary>
    public readonly short[] perks = new short[6];

    /// <summary>IDs of coaches. Only the special tactic of the first one applies.</summary>
    public readonly int[] onlineCoach = new int[5];
    public int LeaderDatabaseID;
    public int PenaltyPlayerDatabaseID;
    public int FreeKickPlayerDatabaseID;
    public int LeftCornerPlayerDatabaseID;
    public int RightCornerPlayerDatabaseID;
    public string? Wings;
    public int TeamPower;
    public int TeamPowerServerInGame = -1;
    public List<int> ActivateClubTitle = [];
    public Dictionary<int, CoachTacticRoutineInfo> CoachTacticRoutine = [];
    public SFix teamChemistry;

    /// <summary>Text after a scorer's name that marks own goals, in the user's language.</summary>
    [Scratch] public string OwnGoalText = "OwnGoal";

    public TeamData(Config.Table tables, int teamDatabaseID = 0)
    {
        this.tables = tables;
        DatabaseID = teamDatabaseID;
        for (int i = 0; i < SlotCount; i++) formation[i] = new FormationEntry();
    }

    public TeamData CreateEmpty() => new(tables);

    /// <summary>The match that the line-up is playing, otherwise null.</summary>
    public ILineUpMatch? Match
    {
        get => match;
        set
        {
            match = value;
            foreach (PlayerData player in playerData) player.Match = value;
            // Moves slots with equal positions apart, or their players would run into each other all match.
            if (value != null && HasOverlappingSlots()) ChangePos();
        }
    }

    /// <summary>Resets everything that happened in the match. Players, shirts, coaches and titles stay.</summary>
    public void Reset()
    {
        CopyFrom(new TeamDataSnapshot());
        TeamPowerServerInGame = -1;
        showEffectID = -1;
        foreach (PlayerData player in playerData) player.Reset();
    }

    // Players and formation slots

    public TeamExtraData GetTactics() => tactics;
    public PlayerData GetPlayerData(int num) => playerData[num];
    public int GetPlayerNum() => playerData.Count;
    public CoachData? GetCoachData(int coachID) => coachData.Find(coach => coach.DatabaseID == coachID);
    public void GetAllLineUpPlayerData(List<PlayerData> players, bool myTeam) => players.AddRange(playerData);

    public PlayerData? GetPlayerDataByDatabaseID(int id, bool logError = true)
    {
        foreach (PlayerData player in playerData)
            if (player.DatabaseID == id) return player;
        if (logError) MatchDebugLog.Log("没有找到球员{0}", id); // player not found
        return null;
    }

    public FormationEntry GetFormationEntry(int num)
    {
        if ((uint)num >= SlotCount) MatchDebugLog.Log("teamData GetFormationEntry id{0}不存在", num); // no such slot
        return formation[num];
    }

    public void SetFormationEntry(int num, FormationEntry entry) => formation[num] = new FormationEntry(entry);

    /// <summary>Returns the indexes (0 to 10) of the slots in one line of the team.</summary>
    public List<int> GetRoleDefineIds(PlayerRoleDefine roleDefine)
    {
        List<int> slots = [];
        for (int i = 0; i < SlotCount; i++)
            if (formation[i].roleDefine == roleDefine) slots.Add(i);
        return slots;
    }

    /// <summary>Returns the strongest player who has not been sent off and plays a role other than `role`, or the first of the
    /// line-up if there is none.</summary>
    public PlayerData GetMaxPowerPlayer(int role)
    {
        PlayerData strongest = playerData[0];
        int power = 0;
        foreach (PlayerData player in playerData)
        {
            if (player.SendOff || player.Power <= power || player.Currole == role) continue;
            strongest = player;
            power = player.Power;
        }
        return strongest;
    }

    /// <summary>Returns the ID of the strongest player who has not been sent off, leaving out `discardPlayerID`; 0 if there is
    /// none. `role` has no effect: it only distinguishes this method from the other one.</summary>
    public int GetMaxPowerPlayer(PlayerRole role, int discardPlayerID = 0)
    {
        int strongest = 0, power = 0;
        foreach (PlayerData player in playerData)
        {
            if (player.SendOff || player.Power <= power || player.DatabaseID == discardPlayerID) continue;
            strongest = player.DatabaseID;
            power = player.Power;
        }
        return strongest;
    }

    /// <summary>Swaps two players. Type 1: in the line-up; other types: on the bench. If one of them is on the bench, only marks
    /// the other as substituted, because the scripts manage the bench.</summary>
    public void SwitchPlayers(int index1, int type1, int index2, int type2)
    {
        const int LineUp = 1, Substituted = 2;
        if (type1 == LineUp && type2 == LineUp)
        {
            (playerData[index1], playerData[index2]) = (playerData[index2], playerData[index1]);
            playerData[index1].CleanTeamBuff();
            playerData[index2].CleanTeamBuff();
        }
        else if (match != null)
        {
            if (type1 == LineUp) playerData[index1].SetSwitchState(Substituted);
            if (type2 == LineUp) playerData[index2].SetSwitchState(Substituted);
        }
    }

    /// <summary>Always returns 0: substitutions are not counted.</summary>
    public int GetSwitchTimes(int index, int playerType, int swIndex, int swPlayerType) => 0;

    public void GetSwtichPlayerMessage(Queue<MatchPlayerEventRecord> messages) { }

    bool HasOverlappingSlots()
    {
        for (int a = 0; a < SlotCount - 1; a++)
            for (int b = a + 1; b < SlotCount; b++)
                if (formation[a].role != PlayerRole.None && formation[a].position == formation[b].position) return true;
        return false;
    }

    /// <summary>Moves slots apart that are closer than 0.5, a quarter of the pitch's length.</summary>
    public void ChangePos()
    {
        const int maxIterations = 10;
        SFix minDistanceFraction = SFix.kHalf;
        Span<SVector3> offsets = stackalloc SVector3[SlotCount];
        for (int pass = 0; pass < maxIterations; pass++)
        {
            offsets.Clear();
            bool moved = false;
            for (int a = 0; a < SlotCount - 1; a++)
                for (int b = a + 1; b < SlotCount; b++)
                {
                    if (formation[a].role == PlayerRole.GK || formation[b].role == PlayerRole.GK) continue;
                    SVector3 distance = formation[a].position - formation[b].position;
                    SFix length = distance.GetLength();
                    if (length >= minDistanceFraction) continue;
                    SVector3 direction = distance == SVector3.zero ? SVector3.SV010 : distance / length;
                    SVector3 push = direction * minDistanceFraction * (SFix.kOne - length / minDistanceFraction) * SFix.kHalf;
                    offsets[a] += push;
                    offsets[b] -= push;
                    moved = true;
                }
            if (!moved) return;
            for (int i = 0; i < SlotCount; i++)
            {
                SVector3 position = formation[i].position + offsets[i];
                formation[i].position = new SVector3(SFix.Clamp(position.x, -1, 1), SFix.Clamp(position.y, -1, 1), position.z);
            }
        }
    }

    // Match records

    public void AddCards() => Cards++;

    /// <summary>Adds a goal to the list of scorers. Own goals are marked after the scorer's name.</summary>
    public void AddGoal(string goalPlayerName, int timeMin, bool isOwnGoal = false)
    {
        GoalPlayName.Add(isOwnGoal ? $"{goalPlayerName}({OwnGoalText})" : goalPlayerName);
        GoalTime.Add(timeMin.ToString(CultureInfo.InvariantCulture) + '"');
    }

    /// <summary>Keeps only the first `count` goals.</summary>
    public void KeepFirstGoals(int count)
    {
        GoalPlayName.RemoveRange(count, GoalPlayName.Count - count);
        GoalTime.RemoveRange(count, GoalTime.Count - count);
    }

    /// <summary>Counts a conceded goal for the defenders and the goalkeeper.</summary>
    public void AddLoseGoal()
    {
        for (int i = 0; i < playerData.Count; i++)
        {
            if (formation[i].roleDefine is PlayerRoleDefine.Back or PlayerRoleDefine.GK) playerData[i].AddLoseGoal();
            if (formation[i].roleDefine is PlayerRoleDefine.GK) playerData[i].AddSaveFails();
        }
    }

    /// <summary>Credits the player with the team's latest free kick or corner, unless it has already been credited.</summary>
    public void AddFreeKickOrCorner(PlayerData player, int matchFreeKick, int matchCorner)
    {
        if (freekicks < matchFreeKick)
        {
            player.AddFreekicks();
            freekicks = matchFreeKick;
        }
        else if (corners < matchCorner)
        {
            player.AddCorners();
            corners = matchCorner;
        }
    }

    /// <summary>Returns 2 if a time-out has been requested, 1 if a request would be granted, and 0 if no time-out is left.
    /// `special`: the request is about an injury.</summary>
    public int GetPauseApplyType(bool special = false) =>
        pauseApply > 0 ? 2 : pauseApplysHistory < maxPauseApplys || special ? 1 : 0;

    public void SetPauseApplyCount(int count) => pauseApply = count;

    /// <summary>Grants the requested time-out. Returns 1, or 0 if none was requested.</summary>
    public int GetPauseApplyCount()
    {
        if (pauseApply < 1) return 0;
        pauseApplysHistory++;
        pauseApply = 0;
        return 1;
    }

    public void SetPauseApplyData(ulong pauseTime, int type)
    {
        PauseApplyEffectTimems = pauseTime;
        PauseApplyType = type;
    }

    /// <summary>Calculates playing time and rating of all who played, and finds the best player. Ties go to the stronger one,
    /// then to the first.</summary>
    public void GameOver(int wintype, ulong matchEndTime)
    {
        winType = wintype;
        MvpType = MvpIndex = MvpPower = 0;
        MvpScore = 0;
        // In a smaller team each player has more to do. So each action counts for less, as in a longer match.
        int playerCount = Math.Clamp(playerData.Count(player => player.HasPlayed), 1, SlotCount);
        int matchSeconds = (match?.MatchSeconds ?? 300) * SlotCount / playerCount;
        RatingWeights weights = GameplayTuning.LoadRatingWeights(tables);
        for (int i = 0; i < playerData.Count; i++)
        {
            PlayerData player = playerData[i];
            // In matches with three or five players per team, the others only watch.
            if (!player.HasPlayed) continue;
            player.CalculatePlayerMinutes(matchEndTime);
            float score = GameplayTuning.ComputePlayerRating(weights, player, winType, formation[i].roleDefine, matchSeconds);
            if (score < MvpScore || score == MvpScore && player.Power <= MvpPower) continue;
            MvpScore = score;
            MvpType = 1;
            MvpIndex = i;
            MvpPower = player.Power;
        }
    }

    public void GiveMvp() => playerData[MvpIndex].SetMvp();

    public void TakeSnapshot() => snaps.Push().CopyFrom(this);
    public void RestoreSnapshot(bool oldest) => CopyFrom(snaps.Peek(oldest));
    public void DiscardSnapshot(bool oldest) => snaps.Drop(oldest);
    public void ClearSnapshots() => snaps.Clear();
}
