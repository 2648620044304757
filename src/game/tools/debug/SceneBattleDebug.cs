using System.Globalization;
using Simulation;

namespace Game;

/// <summary>Developer panel that sets the result of the running match, ends the match on request, and kicks the ball. Shows the
/// real result until another one is entered, which then counts however the match ends.</summary>
public sealed class SceneBattleDebug() : LuaFramework.UIBase("DebugUI", "SceneBattleDebug", "DebugUI")
{
    /// <summary>Rating of the user's own player if 0 is entered.</summary>
    const int defaultRating = 9;

    readonly Text[] scores = new Text[2];
    readonly bool[] isEntered = new bool[2];
    /// <summary>The user's own player in a story match. The rest of the episode can depend on his goals.</summary>
    PlayerData? own;
    Text ownRating = null!, ownGoals = null!;
    bool areOwnGoalsEntered;
    /// <summary>Input fields for the tasks of the match; 1: completed.</summary>
    Text[] tasks = [];
    /// <summary>Velocity in m/s: towards the goal that the user attacks, to the left, and up.</summary>
    Text kick = null!;

    public static SceneBattleDebug Make()
    {
        Node canvas = new("SceneBattleDebug", App.Scene);
        canvas.Add<Canvas>().Sorting = 2500;
        return canvas.Add<SceneBattleDebug>();
    }

    protected override void OnCreate()
    {
        Node panel = BaseOpen().Node;
        MatchSimulation? match = Launch.Instance.Alive()?.Match;
        int mine = match?.GetLocalTeam().GetIndex() ?? 0;
        for (int side = 0; side < 2; side++)
        {
            int typedSide = side;
            scores[side] = panel.Require<Text>($"Socre{side}");
            scores[side].Changed = () => isEntered[typedSide] = true;
            panel.Require<Text>($"Side{side}").Value = side == mine ? "我方" : "敌方"; // own team, opponents
        }
        ShowOwn(panel.Require<Widget>("own"), match);
        ShowTasks(panel.Require<Widget>("GoalTask"), match?.GetStoryDirector()?.GetTasks() ?? []);
        panel.Require<Widget>("MatchFinish").Clicked = OnClickMatchFinish;
        panel.Require<Widget>("MatchResult").Clicked = OnClickMatchResult;
        kick = panel.Require<Text>("Kick/Velocity");
        panel.Require<Widget>("Kick/BallTouch").Clicked = OnClickBallTouch;
        MessageList = [NotiConst.Match_End, NotiConst.Match_End_MainThread];
        Init(PanelGroup.SceneBattle);
        GameSettings.Instance.OverrideResult = GetReport;
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        if (GameSettings.Instance.OverrideResult == GetReport) GameSettings.Instance.OverrideResult = null;
    }

    void ShowOwn(Widget row, MatchSimulation? match)
    {
        own = match?.GetLocalTeam().GetPlayerByDatabaseId(StoryMatchDirector.OwnPlayerId)?.GetPlayerData();
        (ownRating, ownGoals) = (row.Node.Require<Text>("Socre2"), row.Node.Require<Text>("Socre3"));
        ownGoals.Changed = () => areOwnGoalsEntered = true;
        row.Visible = own != null;
        row.Node.Require<Text>("title").Value = own?.LastName ?? "";
    }

    void ShowTasks(Widget row, IReadOnlyList<StoryTaskEntry> entries)
    {
        row.Visible = entries.Count > 0;
        Text[] fields = [.. Enumerable.Range(1, 3).Select(task => row.Node.Require<Text>($"Task{task}"))];
        for (int i = entries.Count; i < fields.Length; i++) fields[i].Visible = false;
        tasks = fields[..Math.Min(entries.Count, fields.Length)];
    }

    protected override void OnUpdate()
    {
        if (Launch.Instance.Alive()?.Match is not { } match) return;
        for (int side = 0; side < 2; side++)
            if (!isEntered[side])
                scores[side].Value = match.GetStatistics().GetGoalCount(side).ToString(CultureInfo.InvariantCulture);
        if (own != null && !areOwnGoalsEntered) ownGoals.Value = own.GoalCount.ToString(CultureInfo.InvariantCulture);
    }

    /// <summary>Handles the end of the match. May be called on the match thread.</summary>
    public override void OnMessage(IMessage message)
    {
        if (App.IsMainThread) OnMatchEnd();
        else App.Post(OnMatchEnd);
    }

    /// <summary>Replaces the score by the one that was entered, before the result is recorded.</summary>
    void OnMatchEnd()
    {
        if (!IsAlive) return;
        if ((isEntered[0] || isEntered[1]) && ReadScores(out int home, out int away)
            && Launch.Instance.Alive()?.Match is { Options.IsOnline: false } match)
        {
            match.GetStatistics().SetGoalCount(0, home);
            match.GetStatistics().SetGoalCount(1, away);
        }
        Node.Active = false;
    }

    /// <summary>Returns the result that scripts receive. Empty fields keep the real values.</summary>
    MatchResultReport GetReport(MatchResultReport played)
    {
        if (own != null && Read(ownRating, out int mark)) played = played with { AvatarScore = mark < 1 ? defaultRating : mark };
        if (own != null && areOwnGoalsEntered && Read(ownGoals, out int his)) played = played with { AvatarGoals = his };
        bool Done(int task, bool was) => task < tasks.Length && Read(tasks[task], out int done) ? done > 0 : was;
        return played with { Task1 = Done(0, played.Task1), Task2 = Done(1, played.Task2), Task3 = Done(2, played.Task3) };
    }

    /// <summary>Reads both scores. Returns false unless they are valid.</summary>
    internal bool ReadScores(out int home, out int away)
    {
        away = 0;
        return Read(scores[0], out home) && Read(scores[1], out away);
    }

    static bool Read(Text from, out int goals) =>
        int.TryParse(from.Value, NumberStyles.Integer, CultureInfo.InvariantCulture, out goals) && goals >= 0;

    /// <summary>Sets the result and continues the match.</summary>
    public void OnClickMatchResult() => SetEnteredScore(out _, out _);

    /// <summary>Sets the entered result, and returns the match. `null`: the result cannot be set; the log says why.</summary>
    MatchSimulation? SetEnteredScore(out int home, out int away)
    {
        (home, away) = (0, 0);
        if (Launch.Instance.Alive() is not { Match: { } match } launch) return null;
        if (match.Options.IsOnline)
        {
            Log.Warn("The result of an online match cannot be changed.");
            return null;
        }
        if (!ReadScores(out home, out away))
        {
            Log.Warn($"\"{scores[0].Value}\" and \"{scores[1].Value}\" are not valid scores.");
            return null;
        }
        (int first, int second) = (home, away);
        launch.Queue(match =>
        {
            match.GetStatistics().SetGoalCount(0, first);
            match.GetStatistics().SetGoalCount(1, second);
            facade.SendMessageCommand(NotiConst.Goal_Scored);
            if (own == null || !Read(ownGoals, out int his)) return;
            while (own.GoalCount < his) own.AddGoalCount(match.GetMatchClock());
        });
        return match;
    }

    /// <summary>Kicks the ball, to test how it flies, rolls and bounces off the goal frame or into the net.</summary>
    public void OnClickBallTouch()
    {
        if (Launch.Instance.Alive() is not { Match: { } match } launch) return;
        FixVector3 speed = FixVector3.FromSVector3(StringParseUtil.VectorFromString(kick.Value));
        if (match.Options.IsOnline || speed == default || speed.Magnitude() > GameDefines.kMaxBallVelocityL)
        {
            Log.Warn(match.Options.IsOnline ? "The ball cannot be kicked in an online match."
                : $"\"{kick.Value}\" is not a valid velocity: enter three numbers in m/s.");
            return;
        }
        int ahead = match.GetLocalTeam().GetAttackDirection();
        launch.Queue(match => match.GetBall().DebugTouch(new(speed.x * ahead, speed.y * ahead, speed.z)));
    }

    public void OnClickMatchFinish()
    {
        if (SetEnteredScore(out int home, out int away) is not { } match) return;
        if (GameSettings.Instance.IsChampionShip()) ReportGoals(match, [home, away]);
        Run(End(match.GetStatistics(), home, away));
    }

    /// <summary>Ends the match once the entered score has been set. The match panel then reports the end as after a final
    /// whistle.</summary>
    static IEnumerator<Wait> End(MatchStatistics score, int home, int away)
    {
        yield return Wait.Until(() => score.GetGoalCount(0) == home && score.GetGoalCount(1) == away);
        facade.SendMessageCommand(NotiConst.Match_End, (int)MatchEndType.MatchEnd);
    }

    /// <summary>Reports all goals as scored by the first player of their team.</summary>
    static void ReportGoals(MatchSimulation match, int[] goals)
    {
        for (int side = 0; side < 2; side++)
        {
            int scorer = match.GetStatistics().GetTeamData(side).playerData[0].DatabaseID;
            for (int goal = 1; goal <= goals[side]; goal++)
                Util.CallMethod("Network", "MatchGoalNotify", side, scorer, side, 10000 * goal);
        }
        Util.CallMethod("Network", "MatchEventNotify", (int)MatchEventCode.MatchEnds, 0, 0, 300000u, 0);
    }
}
