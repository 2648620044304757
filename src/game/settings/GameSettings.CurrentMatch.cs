using Simulation;

namespace Game;

/// <summary>Where the user is: `Normal` in the menus, `Gameing` in a match, `Stats` after full time, `QuiteBattle` on the way
/// back to the menus.</summary>
public enum GameFlowState { None, Normal, PreGameing, Gameing, Stats, Result, QuiteBattle }

// State and result of the current match, for scripts.
partial class GameSettings
{
    /// <summary>The values of `GameFlowState`, for scripts.</summary>
    public const int MatchTag_Normal = 1, MatchTag_PreGameing = 2, MatchTag_Gameing = 3, MatchTag_Stats = 4, MatchTag_Result = 5,
        MatchTag_QuiteBattle = 6;

    public GameFlowState MatchTag { get; private set; }
    public void SetMatchTag(int state) => MatchTag = (GameFlowState)state;
    public int GetMatchTag() => (int)MatchTag;
    public bool IsMatchTagNormal() => MatchTag == GameFlowState.Normal;
    public bool IsPreGameing() => MatchTag == GameFlowState.PreGameing;
    public bool IsGameing() => MatchTag == GameFlowState.Gameing;
    public bool IsStatistics() => MatchTag == GameFlowState.Stats;

    /// <summary>Whether the match clock runs. Setting it has no effect in online matches, where both machines would have to stop
    /// the clock at the same step.</summary>
    public bool IsTimeEclipse
    {
        get => Launch.Instance.Alive()?.Match is not { IsClockPaused: true };
        set
        {
            if (Launch.Instance.Alive() is { Online: null } launch) launch.Queue(match => match.IsClockPaused = !value);
        }
    }

    /// <summary>Starts the match clock again.</summary>
    public void SetMatchSetting() => IsTimeEclipse = true;

    // Result

    /// <summary>How the last match ended.</summary>
    public MatchEndType MatchEndType { get; private set; }
    public void SetMatchEndType(int type) => MatchEndType = (MatchEndType)type;

    /// <summary>Number of drills that ended with a goal, in the last lesson.</summary>
    public int DrillGoals { get; internal set; }

    /// <summary>Script function that receives the result. For its parameters, see `ReportResult`.</summary>
    public ScriptFunction? Callback { get; private set; }
    public void SetCallback(ScriptFunction? callback) => Callback = callback;

    /// <summary>Returns the result to report instead of the real one. Set while a developer enters results by hand.</summary>
    internal Func<MatchResultReport, MatchResultReport>? OverrideResult { get; set; }

    /// <summary>Passes the result to `Callback`: goals of both teams, rating and goals of the user's own footballer (-1: did not
    /// play), and three tasks (1: completed).</summary>
    internal void ReportResult(MatchSimulation match)
    {
        if (Callback == null) return;
        IReadOnlyList<StoryTaskEntry> tasks = match.GetStoryDirector()?.GetTasks() ?? [];
        bool IsDone(int task) => task < tasks.Count && tasks[task].completed;
        MatchResultReport report =
            match.GetStatistics().GetResultReport(match.GetLocalTeam().GetIndex(), IsDone(0), IsDone(1), IsDone(2));
        if (OverrideResult is { } overrideResult) report = overrideResult(report);
        CallBack(report.Goals0, report.Goals1, report.AvatarScore, report.AvatarGoals, report.Task1 ? 1 : 0, report.Task2 ? 1 : 0,
            report.Task3 ? 1 : 0);
    }

    /// <summary>Calls `Callback`, and logs its errors.</summary>
    internal void CallBack(params object[] values)
    {
        try { Callback?.Invoke(values); }
        catch (ScriptException fault) { Log.Error(fault.Message); }
    }
}
