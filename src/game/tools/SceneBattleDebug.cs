using System.Globalization;
using Simulation;

namespace Game;

/// <summary>Ends the running match with a typed result. Until somebody types, it shows the real one.</summary>
public sealed class SceneBattleDebug : View
{
    readonly Text[] scores = new Text[2];
    readonly bool[] typed = new bool[2];
    /// <summary>The man of a story, on whose goals its end depends.</summary>
    PlayerData? own;
    Text ownGoals = null!;

    public static SceneBattleDebug Make()
    {
        Node canvas = new("SceneBattleDebug", App.Scene);
        canvas.Add<Canvas>().Sorting = 2500;
        return canvas.Add<SceneBattleDebug>();
    }

    protected override void OnCreate()
    {
        Node panel = Assets.Make("ui://DebugUI/SceneBattleDebug", Node)!;
        UIPanel = panel.Need<Widget>();
        int mine = Launch.Instance?.Match?.GetLocalTeam().GetIndex() ?? 0;
        for (int side = 0; side < 2; side++)
        {
            int typedSide = side;
            scores[side] = panel.Need<Text>($"Socre{side}");
            scores[side].Changed = () => typed[typedSide] = true;
            panel.Need<Text>($"Side{side}").Value = side == mine ? "我方" : "敌方"; // ours, theirs
        }
        own = Launch.Instance?.Match?.GetLocalTeam().GetPlayerByDatabaseId(StoryMatchDirector.OwnPlayerId)?.GetPlayerData();
        ownGoals = panel.Need<Text>("own/Socre3");
        panel.Need<Widget>("own").Visible = own != null;
        panel.Need<Text>("own/title").Value = own?.LastName ?? "";
        panel.Need<Widget>("MatchFinish").Clicked = OnClickMatchFinish;
        MessageList = [NotiConst.Match_End];
        Init(PanelGroup.SceneBattle);
    }

    protected override void OnUpdate()
    {
        if (Launch.Instance.Alive()?.Match is not { } match) return;
        for (int side = 0; side < 2; side++)
            if (!typed[side])
                scores[side].Value = match.GetStatistics().GetGoalCount(side).ToString(CultureInfo.InvariantCulture);
    }

    /// <summary>The match may send this from its own thread.</summary>
    public override void OnMessage(IMessage message)
    {
        if (message.Name != NotiConst.Match_End) return;
        if (App.IsMainThread) OnMatchEnd();
        else App.Post(OnMatchEnd);
    }

    /// <summary>Before the result is booked: what was typed is it.</summary>
    void OnMatchEnd()
    {
        if (!IsAlive) return;
        if ((typed[0] || typed[1]) && ReadScores(out int home, out int away)
            && Launch.Instance.Alive()?.Match is { Options.IsOnline: false } match)
        {
            match.GetStatistics().SetGoalCount(0, home);
            match.GetStatistics().SetGoalCount(1, away);
        }
        Node.Active = false;
    }

    /// <summary>Both or neither.</summary>
    internal bool ReadScores(out int home, out int away)
    {
        away = 0;
        return Read(scores[0], out home) && Read(scores[1], out away);
    }

    static bool Read(Text from, out int goals) =>
        int.TryParse(from.Value, NumberStyles.Integer, CultureInfo.InvariantCulture, out goals) && goals >= 0;

    public void OnClickMatchFinish()
    {
        if (Launch.Instance.Alive() is not { Match: { Options.IsOnline: false } match } launch) return;
        if (!ReadScores(out int home, out int away))
        {
            Log.Warn($"\"{scores[0].Value}\" and \"{scores[1].Value}\" are no result.");
            return;
        }
        launch.Queue(match =>
        {
            match.GetStatistics().SetGoalCount(0, home);
            match.GetStatistics().SetGoalCount(1, away);
            if (own == null || !Read(ownGoals, out int his)) return;
            while (own.GoalCount < his) own.AddGoalCount(match.GetMatchClock());
        });
        if (GameSettings.Instance.IsChampionShip()) Tell(match, [home, away]);
        Run(End(match.GetStatistics(), home, away));
    }

    /// <summary>The panel of the match shows and reports the end as if it had been whistled.</summary>
    static IEnumerator<Wait> End(MatchStatistics score, int home, int away)
    {
        yield return Wait.Until(() => score.GetGoalCount(0) == home && score.GetGoalCount(1) == away);
        facade.SendMessageCommand(NotiConst.Match_End, (int)MatchEndType.MatchEnd);
    }

    /// <summary>Every goal is booked to the first player of the side that scored it.</summary>
    static void Tell(MatchSimulation match, int[] goals)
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
