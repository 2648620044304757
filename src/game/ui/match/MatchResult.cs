/*
 * When the match ends, End opens the result panel, unless the match came from the menus, and
 * ShowResult fills it from the match statistics. The local Row adds one line per figure, using a
 * shared counter for its height and its delay, and lets both bars grow.
 */
using Simulation;

namespace Game;

/// <summary>How it ended, with the figures of both sides; behind the menus the scripts show it.</summary>
public sealed class MatchResult : MatchPart
{
    internal Node? finishPanel;

    internal override void End()
    {
        base.End();
        if (Launch.IsFromMenus) return;
        finishPanel = Open("ui://Finish/Main");
        ShowResult(finishPanel.Need<Node>("panel"));
        // Starts the wait that OnceRead checks at the click, so a key still meant for the ball
        // restarts nothing; Quit does not wait.
        ComesUp();
        Offer(finishPanel, ("PlayAgain", OnceRead(PauseMenu.Restart)), ("Quit", App.Quit));
    }

    internal void ShowResult(Node panel)
    {
        MatchStatistics statistics = match.GetStatistics();
        for (int side = 0; side < 2; side++)
        {
            TeamLook look = looks[side];
            panel.Need<Image>($"team{side}").Color = look.Color;
            ShowCrest(panel.Need<Image>($"crest{side}"), look);
            panel.Need<Text>($"Team{side + 1}").Value = look.Name;
            panel.Need<Text>($"Score{side + 1}").Value = statistics.GetGoalCount(side).ToString();
            panel.Need<Text>($"GoalList{side + 1}").Value =
                MatchCaptions.GoalList(match.GetTeam(side)!.GetTeamData(), LTLocalization.GetText("Comma"));
        }
        int place = 0;
        int possession = statistics.GetTeamPossessionPercent(0);
        Row("Possession", side => side == 0 ? possession : 100 - possession, "%");
        Row("Shots", statistics.GetShots);
        Row("OnTarget", statistics.GetShotForGoal);
        // Without passes it is 0, not a division by zero; 7 good ones of 9 give 77, cut off.
        Row("PassPercent",
            side => statistics.GetPass(side) == 0 ? 0 : 100 * statistics.GetPassSuccess(side) / statistics.GetPass(side), "%");
        Row("Corners", statistics.GetCorners);
        Row("Fouls", statistics.GetFoul);
        Row("Offsides", statistics.GetOffSide);

        void Row(string title, Func<int, int> figure, string unit = "")
        {
            const float height = 46;
            Widget row = Assets.Make("ui://Finish/Row", panel.Need<Node>("rows"))!.Need<Widget>();
            row.At = new(0, height * place++);
            row.Title = LTLocalization.GetText(title);
            // At least 1, so 0:0 leaves both bars empty. Shots of 6 and 2 fill 0.75 and 0.25.
            float sum = Math.Max(1, figure(0) + figure(1));
            for (int side = 0; side < 2; side++)
            {
                row.Node.Need<Text>($"Value{side + 1}").Value = figure(side) + unit;
                Image bar = row.Node.Need<Image>($"bar{side + 1}");
                (bar.Color, bar.Fill) = (looks[side].Color, 0);
                float share = figure(side) / sum;
                // The counter has already moved on, so the first row starts after 0.25 seconds and
                // each later one 0.05 after it.
                Tween.Run(bar, 0.8f, t => bar.Fill = share * t, Ease.OutCubic).Delay(0.2f + 0.05f * place);
            }
        }
    }
}
