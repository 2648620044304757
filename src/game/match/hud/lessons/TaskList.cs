using Simulation;

namespace Game;

/// <summary>The tasks that the story sets for this match.</summary>
public sealed class TaskList : MatchPart
{
    /// <summary>Seconds that the tasks are shown: at the start, when one is completed, and before the end.</summary>
    const float tasksAtStart = 6, taskDone = 3, tasksAtEnd = 30;
    static readonly Color gold = new(1, 0.8f, 0.3f, 1);
    /// <summary>Maximum number of attempts at a scene. After that, the story goes on without it.</summary>
    const int maxAttempts = 3;

    Widget tasksShade = null!;
    readonly Widget[] taskWidgets = new Widget[3];
    float tasksAlpha, tasksShownFor;
    int taskCount = -1;
    int attempts;

    protected override void OnCreate()
    {
        tasksShade = main.Node.Require<Widget>("MatchItem/tasks");
        for (int i = 0; i < taskWidgets.Length; i++) taskWidgets[i] = main.Node.Require<Widget>($"MatchItem/n{21 + i}");
    }

    IReadOnlyList<StoryTaskEntry> tasks => match.GetStoryDirector()?.GetTasks() ?? [];

    /// <summary>Shows the tasks for the first time.</summary>
    void InitRolePlay()
    {
        taskCount = Math.Min(tasks.Count, taskWidgets.Length);
        for (int i = 0; i < taskCount; i++) ShowTask(i, tasks[i].text, tasks[i].completed);
        tasksShownFor = tasksAtStart;
    }

    internal override void UpdateWidgets(bool live)
    {
        if (taskCount < 0) InitRolePlay();
        if (taskCount == 0) return;
        UpdateRolePlayTaskState();
        if (match.IsClockRunning()) tasksShownFor -= App.Delta;
        float left = (match.Defines.kSecondHalfTime - (float)match.GetPeriodStartTime()) / 1000;
        FadeTasks(taskCount, MoveTowards(tasksAlpha, tasksShownFor > 0 || left < tasksAtEnd ? 1 : 0, 3));
    }

    /// <summary>Marks completed tasks, and shows the tasks for a while when that happens.</summary>
    void UpdateRolePlayTaskState()
    {
        for (int i = 0; i < taskCount; i++)
        {
            int before = taskWidgets[i].Pages("c1").Index, now = tasks[i].completed ? 1 : 0;
            if (now == before) continue;
            if (now > before) tasksShownFor = Math.Max(tasksShownFor, taskDone);
            ShowTask(i, tasks[i].text, tasks[i].completed);
        }
    }

    internal void ShowTask(int index, string text, bool done)
    {
        Widget task = taskWidgets[index];
        // A task may be for the user's own player and mention his name.
        string own = match.GetLocalTeam().GetPlayerByDatabaseId(StoryMatchDirector.OwnPlayerId)?.GetLastName() ?? "";
        task.Node.Require<Text>("title").Value = string.Format(LTLocalization.GetText(text), LTLocalization.Say(own));
        Color lit = match.Options.MatchBG is { GoldTaskIcon: > 0 } ? gold : style.Colour;
        task.Node.Require<Image>("lamp").Color = done ? lit : Color.One;
        task.Pages("c1").Index = done ? 1 : 0;
    }

    internal void FadeTasks(int count, float alpha)
    {
        tasksAlpha = alpha;
        (tasksShade.Alpha, tasksShade.Visible) = (alpha, alpha > 0);
        for (int i = 0; i < count; i++) (taskWidgets[i].Alpha, taskWidgets[i].Visible) = (alpha, alpha > 0);
    }

    /// <summary>Repeats the scene, when its tasks can no longer be completed. After the last attempt, ends it.</summary>
    internal void RolePlayFail()
    {
        if (launch.HasEnded) return;
        if (!match.Options.IsRolePlay)
        {
            After(0, ReStartGame);
            return;
        }
        attempts++;
        ShowRolePlayFail(true);
        After(RoutineBar.CaptionSeconds, IsLastAttempt ? EndScene : ReStartGame);
    }

    bool IsLastAttempt => attempts >= maxAttempts;

    /// <summary>Shows or hides the caption that a scene has failed.</summary>
    void ShowRolePlayFail(bool show)
    {
        if (show)
            hud.Captions.ShowText(CaptionRank.Goal, RoutineBar.CaptionSeconds, "", LTLocalization.GetText("NotThisTime"),
                IsLastAttempt ? "" : LTLocalization.GetText("OnceMore"), style.Colour);
        else hud.Captions.Hide(CaptionRank.Goal);
    }

    void EndScene() => launch.EndMatch(MatchEndType.MatchEnd);

    void ReStartGame()
    {
        ShowRolePlayFail(false);
        launch.Queue(match => match.RestartMatch());
    }
}
