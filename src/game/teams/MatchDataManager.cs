using System.Globalization;
using Simulation;

namespace LuaFramework;

/// <summary>The two teams of the next match or, during a match, of the current one. For scripts and for the panels around a
/// match.</summary>
public sealed class MatchDataManager : Manager
{
    const string crests = "ui://CrestAtlasAl/", unknownCrest = "club_2113";

    MatchStatistics? matchData;
    int mySideID;

    static Config.Table Tables => GameContent.Instance.Tables;

    /// <summary>Teams and statistics. `null` before the scripts have set both teams.</summary>
    public MatchStatistics? MatchData => matchData == null ? null : Launch.Instance?.Match?.GetStatistics() ?? matchData;

    MatchStatistics Data =>
        matchData ?? throw new InvalidOperationException("There are no teams yet. Call InitMatchTeamData first.");

    /// <summary>Sets both teams of the next match. `Side` in their tables: 0 for the home team, 1 for the away team. Without it,
    /// `myTeam` plays at home.</summary>
    public void InitMatchTeamData(ScriptTable myTeam, ScriptTable oppoTeam)
    {
        int mySide = myTeam.Get<int?>("Side") ?? 0, otherSide = oppoTeam.Get<int?>("Side") ?? 1;
        if (mySide + otherSide != 1 || mySide is not (0 or 1))
            throw new ArgumentException($"The sides of the teams must be 0 and 1, not {mySide} and {otherSide}.");
        (myTeam["Side"], oppoTeam["Side"]) = (mySide, otherSide);
        TeamData[] teams = [LineUpScripts.ForTeamData.New(myTeam), LineUpScripts.ForTeamData.New(oppoTeam)];
        (matchData, mySideID) = (new(teams[mySide], teams[otherSide]), mySide);
        CoachMoves.Apply(teams[mySide], teams[otherSide]);
        for (int side = 0; side < 2; side++) GameSettings.Instance.SetTeamShirtID(side, 0);
        InitTeamColor();
    }

    /// <summary>Returns both teams for the match that begins now, in the shirts that were chosen for them. `null`: the scripts
    /// have set no teams.</summary>
    internal TeamData[]? PrepareTeams()
    {
        if (matchData == null) return null;
        if (GetLessonClub() is not 0 and var club) BorrowPlayers(club);
        TeamData[] teams = [matchData.GetTeamData(0), matchData.GetTeamData(1)];
        for (int side = 0; side < 2; side++)
            if (GameSettings.Instance.GetTeamShirtID(side) is not 0 and var shirt) teams[side].SetTeamShirtData(shirt);
        return teams;
    }

    /// <summary>Returns the club whose players take part in the lesson of the next match. 0: the user's own players do.</summary>
    int GetLessonClub()
    {
        GameSettings settings = GameSettings.Instance;
        List<PlayerData> own = GetTeamData(mySideID).playerData;
        string name = LessonScript.GetLessonName(settings.RecorderProcess, settings.IsQualify(), Tables, own);
        if (name == "" || MatchRecorder.ReadFile(name) is not { } file) return 0;
        try { return LessonScript.Parse(file).TeamID; }
        // The match will report this error, and is then played without the lesson.
        catch (System.Xml.XmlException) { return 0; }
    }

    /// <summary>Replaces the players of the user's team by those of another club. Name, crest and shirts stay the same.</summary>
    internal void BorrowPlayers(int club)
    {
        TeamData own = GetTeamData(mySideID);
        ChangeTeamID(club, mySideID);
        TeamData lent = GetTeamData(mySideID);
        if (lent == own) return;
        lent.SetTeamName(own.Name);
        lent.Icon = own.Icon;
        ChangeTeamShirt(own.ShirtIDPool, mySideID);
    }

    public void InitMatchData()
    {
        GameSettings.Instance.ClearTeamBuff();
        UnloadData();
    }

    public void UnloadData() => (matchData, mySideID) = (null, 0);

    public void ChangeTeamData(ScriptTable table)
    {
        Log.Info("队伍数据开始初始化！"); // the line-ups are being created
        Util.CallMethod("Game", "ChangeTeamData", table);
        Log.Info("队伍数据初始化成功！"); // the line-ups have been created
    }

    /// <summary>Replaces a team by that of club `tid`, which the scripts create. If they don't know the club, the team stays as
    /// it is.</summary>
    public void ChangeTeamID(int tid, int side)
    {
        if (tid != GetTeamData(side).DatabaseID)
        {
            object? result = Util.CallMethod("Game", "CreateNPCTeamData", tid, side) is [var first, ..] ? first : null;
            TeamData? team = result as TeamData ?? (result is ScriptTable table ? LineUpScripts.ForTeamData.New(table) : null);
            if (team == null)
            {
                Log.Error($"The scripts have no team {tid}; keeping {GetTeamData(side).Name}.");
                return;
            }
            Data.SetTeamData(side, team);
        }
        GetTeamData(side).IsDirty = true;
        if (side == 1) Settings.Set(AppConst.Holdbox_AITeamID, tid);
        InitTeamColor();
    }

    public void CheckTeamData()
    {
        if (mySideID != 0 || GetTeamData(0).IsDirty) Util.CallMethod("Network", "OnCSGetTeamData");
    }

    /// <summary>Makes the user's team the home team, and removes the opponents.</summary>
    public void ResetMatchData()
    {
        if (mySideID == 1) Data.SetTeamData(0, GetTeamData(1));
        mySideID = 0;
        Data.Reset(true);
    }

    /// <summary>Replaces both teams by empty ones with the same ID and name.</summary>
    public void ResetDefaultTeamData()
    {
        for (int side = 0; side < 2; side++)
        {
            TeamData old = GetTeamData(side), fresh = new(Tables, old.DatabaseID);
            fresh.SetTeamName(old.Name);
            Data.SetTeamData(side, fresh);
        }
    }

    public TeamData GetTeamData(int side) => Data.GetTeamData(side);
    /// <summary>Returns the side of the team that the user controls, which can change in some practice matches.</summary>
    public void GetMySideID(out int side) => side = Launch.Instance?.Match?.GetLocalTeam().GetIndex() ?? mySideID;
    public void GetTeamID(int side, out int id) => id = GetTeamData(side).DatabaseID;
    public PlayerData GetPlayerData(int side, int index, int playerType = 0) => GetTeamData(side).GetPlayerData(index);
    public List<PlayerData> GetAllLineUpPlayerData(int side, bool myTeam = false)
    {
        List<PlayerData> players = [];
        GetTeamData(side).GetAllLineUpPlayerData(players, myTeam);
        return players;
    }

    public string GetUserTeamName()
    {
        GetMySideID(out int side);
        return matchData?.GetTeamData(side)?.Name ?? "NoName";
    }

    public void SwitchPlayers(int side, int databaseID1, int databaseID2)
    {
        List<PlayerData> players = GetTeamData(side).playerData;
        int first = players.FindLastIndex(player => player.DatabaseID == databaseID1),
            second = players.FindLastIndex(player => player.DatabaseID == databaseID2);
        if (first >= 0 && second >= 0) GetTeamData(side).SwitchPlayers(first, 1, second, 1);
        // one of the two players is not in the squad of 18
        else MatchDebugLog.Log("队伍{0} 18人大名单不包含{1} 和{2}", side, databaseID1, databaseID2);
    }

    // Shirts

    public void ChangeTeamShirt(List<int>? shirts, int side)
    {
        GetTeamData(side).SetTeamShirtPool(shirts);
        InitTeamColor();
    }

    /// <summary>Chooses the shirts of both teams for the next match, so that they can be told apart.</summary>
    public void InitTeamColor()
    {
        TeamData mine = GetTeamData(mySideID), other = GetTeamData(1 - mySideID);
        if (mine.DatabaseID == 0 || other.DatabaseID == 0)
        {
            // both teams need a valid ID before shirts can be chosen
            MatchDebugLog.Log("初始化球队颜色需要两支队伍都有合法ID");
            return;
        }
        var (my, oppo) = CalculateTeamShirtType(mine.ShirtIDPool, other.ShirtIDPool);
        GameSettings.Instance.SetTeamShirtID(mySideID, my);
        GameSettings.Instance.SetTeamShirtID(1 - mySideID, oppo);
    }

    /// <summary>Returns a shirt for each team, from those that it owns: the first one, unless both look alike.</summary>
    internal static (int Mine, int Other) CalculateTeamShirtType(IReadOnlyList<int>? myPool, IReadOnlyList<int>? oppoPool)
    {
        if (myPool is not { Count: >= 2 } || oppoPool is not { Count: >= 2 })
        {
            MatchDebugLog.Log("队伍队伍数据错误！"); // invalid team data
            return (1, 3);
        }
        int[] myShirtType = [GetColorType(myPool[0]), GetColorType(myPool[1])],
            oppoShirtType = [GetColorType(oppoPool[0]), GetColorType(oppoPool[1])];
        if (!IsAmbiguous(myShirtType[0])) return (myPool[0], oppoPool[myShirtType[0] == oppoShirtType[0] ? 1 : 0]);
        if (!IsAmbiguous(oppoShirtType[0])) return (myPool[0], oppoPool[0]);
        if (!IsAmbiguous(oppoShirtType[1])) return (myPool[0], oppoPool[1]);
        return (myPool[IsAmbiguous(myShirtType[1]) && myPool.Count > 2 ? 2 : 1], oppoPool[0]);

        static int GetColorType(int shirt) => Tables.GetTeamShirtByID(shirt)?.ShirtColorType ?? 0;
        // These two colour types are hard to tell apart from a distance.
        static bool IsAmbiguous(int type) => type is 2 or 3;
    }

    // For panels

    /// <summary>Returns the statistics after a match as twelve texts: possession, shots, fouls, corners, free kicks and passes,
    /// each for the home team and then for the away team.</summary>
    public List<string> GetMatchEndTeamStatistical() => GetStatisticsTexts(Launch.Instance?.Match?.GetStatistics() ?? Data);

    internal static List<string> GetStatisticsTexts(MatchStatistics match)
    {
        // In the first match, half of the time was a lesson, so show prepared statistics instead, if they fit the score. If the
        // user left the lesson early, show the real ones.
        if (GameSettings.Instance.IsFirstMatch() && (Launch.Instance == null || Launch.Instance.Lesson is { IsComplete: true })
            && Tables.FirstMatchStatistics is [var home, var away, ..] && FitsScore(home.Shot, 0) && FitsScore(away.Shot, 1))
            return [.. new object[]
            {
                home.Possession, away.Possession, home.Shot, away.Shot, home.Foul, away.Foul,
                home.Corner, away.Corner, home.Freekick, away.Freekick, home.PassPercent, away.PassPercent,
            }.Select(number => Convert.ToString(number, CultureInfo.InvariantCulture)!)];
        int[] possession = match.FakeTeamPossessionPercent[0] != 0 ? match.FakeTeamPossessionPercent
            : ToPercentages(match.GetPossessionTime_ms(0), match.GetPossessionTime_ms(1));
        int[] passes = match.FakeTeamPassPercent[0] != 0 ? match.FakeTeamPassPercent : [GetPassRate(0), GetPassRate(1)];
        List<string> texts = [$"{possession[0]}%", $"{possession[1]}%"];
        for (int side = 0; side < 2; side++) texts.Add($"{match.GetShots(side)}({match.GetShotForGoal(side)})");
        for (int side = 0; side < 2; side++) texts.Add($"{match.GetFoul(side)}({match.GetOffSide(side)})");
        for (int side = 0; side < 2; side++) texts.Add($"{match.GetCorners(side)}");
        for (int side = 0; side < 2; side++) texts.Add($"{match.GetFreekicks(side)}");
        texts.AddRange([$"{passes[0]}%", $"{passes[1]}%"]);
        return texts;

        // In the prepared statistics, "9(6)" means nine shots, six of them on target.
        bool FitsScore(string shots, int side) =>
            !int.TryParse(shots.Split('(')[^1].TrimEnd(')'), out int onTarget) || match.GetGoalCount(side) <= onTarget;
        int GetPassRate(int side) => match.GetPass(side) < 1 ? match.FakeTeamPassPercent[side]
            : (int)MathF.Round(match.GetPassSuccess(side) * 100f / match.GetPass(side));
    }

    /// <summary>Converts two values to percentages of their sum. Returns 50 and 50 if both are 0.</summary>
    internal static int[] ToPercentages(ulong a, ulong b)
    {
        int first = a + b == 0 ? 50 : (int)Math.Round(100.0 * a / (a + b));
        return [first, 100 - first];
    }

    /// <summary>Returns for how long the match clock has run, in ms.</summary>
    public uint GetMatchActualTimeMs() => (uint)(Launch.Instance?.Match?.GetMatchClock() ?? 0);

    public bool HadExtraTime() => Launch.Instance?.Match?.GetPeriod() > MatchPeriod.FirstExtraTime;

    /// <summary>Returns the match time as shown at the end. An abandoned match counts as 90 minutes.</summary>
    public string GetFormatMatchTimeMs() => GameSettings.Instance.MatchEndType >= MatchEndType.MatchForceEnd ? "90:00"
        : Util.FormatMatchTime(Launch.Instance?.Match?.GetPeriodStartTime() ?? 0);

    public string GetTeamLogoUrl(int iconID)
    {
        string? picture = Tables.GetUserPicByID(iconID)?.Pic;
        if (picture == null) MatchDebugLog.Log("球队ICon{0}不存在", iconID); // there is no such crest
        return crests + (picture ?? unknownCrest);
    }

    /// <summary>Returns the packages with the portraits of both teams, and their bundles. `headAtlasAB`: the bundle of each
    /// package.</summary>
    public Dictionary<string, string> GetBattleHeadAtlas(Dictionary<string, string> headAtlasAB)
    {
        Dictionary<string, string> found = [];
        for (int side = 0; side < 2 && matchData != null; side++)
            foreach (PlayerData player in matchData.GetTeamData(side)?.playerData ?? [])
                if (headAtlasAB.TryGetValue(player.HeadIconAtlas, out string? bundle)) found.TryAdd(player.HeadIconAtlas, bundle);
        return found;
    }
}
