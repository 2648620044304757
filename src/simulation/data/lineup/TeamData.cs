using System.Globalization;

namespace Simulation;

/// <summary>The line-up of one side: eleven players in the order of their slots, shirts, coaches and takers,
/// and what the match writes down about the side.</summary>
public partial class TeamData : TeamDataSnapshot, ISnapshots
{
    public const int SlotCount = 11;

    /// <summary>So many pauses are granted without asking for a reason.</summary>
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

    /// <summary>The server has a newer line-up.</summary>
    public bool IsDirty = true;
    public string Name = "";
    public int DatabaseID;

    /// <summary>A row of `UserPic`.</summary>
    public int Icon;

    /// <summary>Groups of tactic routines that the side has learnt.</summary>
    public readonly short[] perks = new short[6];

    /// <summary>Coaches; the special tactic of the first counts.</summary>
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

    /// <summary>How an own goal is marked behind the scorer's name, in the player's language.</summary>
    [Scratch] public string OwnGoalText = "OwnGoal";

    public TeamData(Config.Table tables, int teamDatabaseID = 0)
    {
        this.tables = tables;
        DatabaseID = teamDatabaseID;
        for (int i = 0; i < SlotCount; i++) formation[i] = new FormationEntry();
    }

    public TeamData CreateEmpty() => new(tables);

    /// <summary>Set by the match that takes the line-up; null again when it is over.</summary>
    public ILineUpMatch? Match
    {
        get => match;
        set
        {
            match = value;
            foreach (PlayerData player in playerData) player.Match = value;
            // They would run into each other all match.
            if (value != null && StandOnOneSpot()) ChangePos();
        }
    }

    /// <summary>Back to the start of a match, with the same eleven, shirts, coaches and titles.</summary>
    public void Reset()
    {
        CopyFrom(new TeamDataSnapshot());
        TeamPowerServerInGame = -1;
        showEffectID = -1;
        foreach (PlayerData player in playerData) player.Reset();
    }

    // The eleven

    public TeamExtraData GetTactics() => tactics;
    public PlayerData GetPlayerData(int num) => playerData[num];
    public int GetPlayerNum() => playerData.Count;
    public CoachData? GetCoachData(int coachID) => coachData.Find(coach => coach.DatabaseID == coachID);
    public void GetAllLineUpPlayerData(List<PlayerData> players, bool myTeam) => players.AddRange(playerData);

    public PlayerData? GetPlayerDataByDatabaseID(int id, bool logError = true)
    {
        foreach (PlayerData player in playerData)
            if (player.DatabaseID == id) return player;
        if (logError) MatchDebugLog.Log("没有找到球员{0}", id); // no such player
        return null;
    }

    public FormationEntry GetFormationEntry(int num)
    {
        if ((uint)num >= SlotCount) MatchDebugLog.Log("teamData GetFormationEntry id{0}不存在", num); // no such place
        return formation[num];
    }

    public void SetFormationEntry(int num, FormationEntry entry) => formation[num] = new FormationEntry(entry);

    /// <summary>The slots of one line of the team, from 0 to 10.</summary>
    public List<int> GetRoleDefineIds(PlayerRoleDefine roleDefine)
    {
        List<int> slots = [];
        for (int i = 0; i < SlotCount; i++)
            if (formation[i].roleDefine == roleDefine) slots.Add(i);
        return slots;
    }

    /// <summary>The strongest who is still on the pitch and plays another role; the first of the line-up when there is
    /// none.</summary>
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

    /// <summary>The id of the strongest who is still on the pitch, apart from one; 0 when there is none.</summary>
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

    /// <summary>Two players of the line-up (type 1) change places. One who changes with the bench leaves the line-up;
    /// the bench itself lives with the scripts.</summary>
    public void SwitchPlayers(int index1, int type1, int index2, int type2)
    {
        const int LineUp = 1, Out = 2;
        if (type1 == LineUp && type2 == LineUp)
        {
            (playerData[index1], playerData[index2]) = (playerData[index2], playerData[index1]);
            playerData[index1].CleanTeamBuff();
            playerData[index2].CleanTeamBuff();
        }
        else if (match != null)
        {
            if (type1 == LineUp) playerData[index1].SetSwitchState(Out);
            if (type2 == LineUp) playerData[index2].SetSwitchState(Out);
        }
    }

    /// <summary>Substitutions are counted by nobody.</summary>
    public int GetSwitchTimes(int index, int playerType, int swIndex, int swPlayerType) => 0;

    public void GetSwtichPlayerMessage(Queue<MatchPlayerEventRecord> messages) { }

    bool StandOnOneSpot()
    {
        for (int a = 0; a < SlotCount - 1; a++)
            for (int b = a + 1; b < SlotCount; b++)
                if (formation[a].role != PlayerRole.None && formation[a].position == formation[b].position) return true;
        return false;
    }

    /// <summary>Pushes slots apart that stand closer than half the length of a side.</summary>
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

    // What the match writes down

    public void AddCards() => Cards++;

    /// <summary>An own goal is marked behind the name.</summary>
    public void AddGoal(string goalPlayerName, int timeMin, bool isOwnGoal = false)
    {
        GoalPlayName.Add(isOwnGoal ? $"{goalPlayerName}({OwnGoalText})" : goalPlayerName);
        GoalTime.Add(timeMin.ToString(CultureInfo.InvariantCulture) + '"');
    }

    /// <summary>Only the first ones count.</summary>
    public void ForgetGoals(int after)
    {
        GoalPlayName.RemoveRange(after, GoalPlayName.Count - after);
        GoalTime.RemoveRange(after, GoalTime.Count - after);
    }

    /// <summary>Defenders and the keeper share a goal against.</summary>
    public void AddLoseGoal()
    {
        for (int i = 0; i < playerData.Count; i++)
        {
            if (formation[i].roleDefine is PlayerRoleDefine.Back or PlayerRoleDefine.GK) playerData[i].AddLoseGoal();
            if (formation[i].roleDefine is PlayerRoleDefine.GK) playerData[i].AddSaveFails();
        }
    }

    /// <summary>Credits the taker with a free kick or corner that the side's counts hold and nobody has yet.</summary>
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

    /// <summary>2: a pause is asked for; 1: one would be granted; 0: none is left.</summary>
    public int GetPauseApplyType(bool special = false) =>
        pauseApply > 0 ? 2 : pauseApplysHistory < maxPauseApplys || special ? 1 : 0;

    public void SetPauseApplyCount(int count) => pauseApply = count;

    /// <summary>Grants what was asked for: 1, or 0 when nothing was.</summary>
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

    /// <summary>Minutes and ratings of all who played, and the best of them: of two equal ones the stronger, then the
    /// first.</summary>
    public void GameOver(int wintype, ulong matchEndTime)
    {
        winType = wintype;
        MvpType = MvpIndex = MvpPower = 0;
        MvpScore = 0;
        // Few men do many deeds each, as in a longer match.
        int men = Math.Clamp(playerData.Count(player => player.HasPlayed), 1, SlotCount);
        int matchSeconds = (match?.MatchSeconds ?? 300) * SlotCount / men;
        RatingWeights weights = GameplayTuning.LoadRatingWeights(tables);
        for (int i = 0; i < playerData.Count; i++)
        {
            PlayerData player = playerData[i];
            // Where three or five play, the others only watch.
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
