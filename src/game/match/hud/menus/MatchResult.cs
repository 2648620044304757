/*
 * Fills the finish panel when a match that was not started from the menus ends. `End` opens the
 * panel and hands it to `ShowResult`, which takes one set of statistics for the title, scores and
 * goal lists. Unless the `EndUI` option is 0, it then has `AddRow` build a row with two bars per
 * entry of `titles`.
 */
using System.Globalization;
using Simulation;

namespace Game;

/// <summary>The result, with the statistics of both teams. Matches started from the menus leave it to scripts.</summary>
public sealed class MatchResult : MatchPart
{
    internal override void End()
    {
        base.End();
        if (Launch.IsFromMenus) return;
        Node finishPanel = Open("ui://Finish/Main");
        ShowResult(finishPanel.Require<Node>("panel"));
        // Keys still pressed for play must not restart the match at once, so "PlayAgain" does
        // nothing while keys are ignored.
        hud.IgnoreKeysBriefly();
        ConnectButtons(finishPanel, ("PlayAgain", () => { if (!hud.IgnoresKeys) hud.Menu.Restart(); }), ("Quit", App.Quit));
    }

    void ShowResult(Node panel)
    {
        MatchStatistics statistics = match.GetStatistics();
        panel.Require<Text>("what").Value = MatchNews.GetResultTitle(statistics);
        for (int side = 0; side < 2; side++)
        {
            TeamLook look = looks[side];
            // Some node names count the sides from 0, others from 1: side 0 uses `team0` but
            // `Team1`.
            panel.Require<Image>($"team{side}").Color = look.Color;
            ShowCrest(panel.Require<Image>($"crest{side}"), look);
            panel.Require<Text>($"Team{side + 1}").Value = look.Name;
            panel.Require<Text>($"Score{side + 1}").Value = statistics.GetGoalCount(side).ToString();
            panel.Require<Text>($"GoalList{side + 1}").Value =
                MatchNews.FormatGoals(match.GetTeam(side)!.GetTeamData(), LTLocalization.GetText("Comma"));
        }
        if (match.Options.EndUI == 0) return;
        List<string> figures = LuaFramework.MatchDataManager.GetStatisticsTexts(statistics);
        // The figures alternate between the sides: row 2 reads entries 4 and 5. Six titles
        // therefore need at least 12 entries, in the order of `titles`.
        for (int i = 0; i < titles.Length; i++) AddRow(panel.Require<Node>("rows"), i, figures[2 * i], figures[2 * i + 1]);
    }

    static readonly string[] titles = ["Possession", "ShotsAtGoal", "FoulsAndOffsides", "Corners", "FreeKicks", "PassPercent"];

    void AddRow(Node rows, int index, params string[] figures)
    {
        const float height = 54;
        Widget row = Assets.Make("ui://Finish/Row", rows)!.Require<Widget>();
        row.At = new(0, height * index);
        row.Title = LTLocalization.GetText(titles[index]);
        // At least 1, so that 0 against 0 gives empty bars instead of a division by zero. "12(5)"
        // against "4(1)" gives 16, hence shares of 0.75 and 0.25.
        float sum = Math.Max(1, LeadingNumber(figures[0]) + LeadingNumber(figures[1]));
        for (int side = 0; side < 2; side++)
        {
            row.Node.Require<Text>($"Value{side + 1}").Value = figures[side].Replace("(", " (");
            Image bar = row.Node.Require<Image>($"bar{side + 1}");
            (bar.Color, bar.Fill) = (looks[side].Color, 0);
            float share = LeadingNumber(figures[side]) / sum;
            // Lower rows start later: the delay grows from 0.25 for the first to 0.5 for the
            // sixth.
            Tween.Run(bar, 0.8f, t => bar.Fill = share * t, Ease.OutCubic).Delay(0.25f + 0.05f * index);
        }
    }

    /// <summary>Parses the leading number of figures such as "12(5)" and "54%".</summary>
    static int LeadingNumber(string figure)
    {
        // -1 means digits only, so the whole text is parsed. For "54%" it is 2. Text without a
        // leading digit makes `int.Parse` throw.
        int end = figure.AsSpan().IndexOfAnyExceptInRange('0', '9');
        return int.Parse(end < 0 ? figure : figure.AsSpan(0, end), CultureInfo.InvariantCulture);
    }
}
