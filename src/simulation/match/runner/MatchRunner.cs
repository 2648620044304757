namespace Simulation;

/// <summary>Source of both teams' inputs: a user, a network, a recording or a test. Each input covers 30 ms of match
/// time.</summary>
public interface IMatchInput
{
    /// <summary>Number of inputs available. Without any, an online match predicts a few, and then the match waits.</summary>
    int AvailableInputs { get; }

    /// <summary>Fills in the next input of both teams. The records are blank; that of a team without a user stays
    /// blank.</summary>
    void Take(FrameInput side0, FrameInput side1);

    /// <summary>State of the screen, which affects the meaning of the user's input.</summary>
    InputContext Context => default;

    /// <summary>Discards incoming inputs during an online replay or time-out. Returns whether both users have finished
    /// it.</summary>
    bool TryContinue() => true;

    /// <summary>Tells the other machine that the user has finished watching the replay.</summary>
    void EndReplay() { }
}

/// <summary>No input: the player whom a user would control does nothing, and the AI plays all others.</summary>
public sealed class NoMatchInput : IMatchInput
{
    public int AvailableInputs => 1;
    public void Take(FrameInput side0, FrameInput side1) { }
}

/// <summary>Runs a match. In each tick, call `BeginTick` on the main thread and then `RunSteps`, which may run on another thread
/// while the frame is drawn. Nothing else may access the match during `RunSteps`.</summary>
public sealed partial class MatchRunner
{
    /// <summary>Steps of 10 ms that share one input.</summary>
    internal const int kStepsPerInput = 3;

    enum FrameMode { Normal, Predict, Mispredicted, Wait }

    readonly IMatchInput input;
    readonly IMatchView? view;
    /// <summary>Queued operations. Those with a match time run before the first step from then on, the others when the next tick
    /// begins.</summary>
    readonly List<(ulong? Time, Action<MatchSimulation> Run)> operations = new();
    readonly FrameInput[] inputs = [new(), new()];

    FrameMode mode;
    /// <summary>Index of the next step among those that share an input.</summary>
    int frameStep;

    public MatchSimulation Match { get; }

    /// <summary>Attempts per tick to run a step; `MatchPace` decides which of them succeed. 0 pauses the match.</summary>
    public int StepsPerTick { get; set; } = kStepsPerInput;

    /// <summary>Keeps the match at its normal speed, however many inputs a network has available.</summary>
    internal bool HasFixedPace { get; set; }

    /// <summary>Whether replays, time-outs and the end are displayed. The match then waits until they are closed.</summary>
    public bool HasPanels { get; init; }

    /// <summary>Whether all steps so far are final and can no longer be rolled back.</summary>
    public bool IsConfirmed => predictedInputCount == 0 && mode != FrameMode.Mispredicted;

    /// <summary>Without a `view`, replays are skipped, and time-outs and the match end by themselves.</summary>
    public MatchRunner(MatchSimulation match, IMatchInput? input = null, IMatchView? view = null)
    {
        Match = match;
        this.input = input ?? new NoMatchInput();
        this.view = view;
        HasPanels = view != null;
        networkPace = new NetworkPace(match.Tables);
    }

    /// <summary>Queues an operation on the match, such as a substitution, to run between two steps. Thread-safe.</summary>
    public void Queue(Action<MatchSimulation> operation) => Queue(null, operation);

    /// <summary>Queues an operation for a match time, so that both machines of an online match run it at the same step.</summary>
    public void Queue(ulong? matchTime, Action<MatchSimulation> operation)
    {
        lock (operations) operations.Add((matchTime, operation));
    }

    /// <summary>Ends the replay of the goal. Online, play resumes when both users have watched it.</summary>
    public void CloseReplay()
    {
        if (Match.IsNetplay) input.EndReplay();
        else Queue(match => match.CloseReplay());
    }

    public void Tick()
    {
        BeginTick();
        RunSteps();
    }

    /// <summary>Whether the next step takes a new input. Only then can another runner continue the match.</summary>
    public bool NeedsInput => frameStep == 0;

    /// <summary>Runs the match without rendering until it is over or reaches `matchTime`.</summary>
    public void RunUntil(ulong matchTime)
    {
        while (!Match.IsGameOver() && Match.GetMatchTimeMs() < matchTime) Tick();
    }

    public void BeginTick()
    {
        ReconcileInputs();
        RunOperations(hasTime: false);
        if (!Match.IsGameOver())
        {
            EndSlowMotion();
            Match.CheckMatchEnd();
            if (!HasPanels) SkipPanels();
        }
        Match.Signals.DispatchQueued(view ?? noView);
    }

    static readonly NoMatchView noView = new();

    /// <summary>Runs the queued operations that are due, either those with a match time or those without. Returns false if they
    /// have to wait, because there are steps that may still be rolled back.</summary>
    bool RunOperations(bool hasTime)
    {
        for (int i = 0; ;)
        {
            Action<MatchSimulation> run;
            lock (operations)
            {
                if (i == operations.Count) return true;
                ulong? time = operations[i].Time;
                if (time.HasValue != hasTime || time > Match.GetMatchTimeMs())
                {
                    i++;
                    continue;
                }
                if (predictedInputCount > 0) return false;
                run = operations[i].Run;
                operations.RemoveAt(i);
            }
            run(Match);
        }
    }

    void EndSlowMotion()
    {
        if (Match.Pace.IsSlowMotionOver && (Match.Pace.IsSlowMotionAutoEnd || view == null)) Match.Pace.StopSlowMotion();
    }

    void SkipPanels()
    {
        if (!Match.IsNetplay)
        {
            if (Match.IsPlayback()) Match.CloseReplay();
            if (Match.IsSetting()) Match.ContinueAfterPause();
        }
        if (Match.AnnouncedEnd != MatchEndType.None) End(Match.AnnouncedEnd);
    }

    /// <summary>Records the results and stops the match. Call between two ticks.</summary>
    public void End(MatchEndType reason) => Match.GameOver(reason);

    public void RunSteps()
    {
        if (Match.IsNetplay) CatchUp();
        for (int i = 0; i < StepsPerTick * networkPace.StepsPerInput / kStepsPerInput; i++)
            if (!TryStep()) return;
    }

    /// <summary>Tries to run the next step. Returns false if no further step can run in this tick.</summary>
    bool TryStep()
    {
        if (Match.IsNetplay && (Match.IsPlayback() || Match.IsSetting())) TryContinueTogether();
        if (Match.IsSetting() || Match.IsGameOver()) return false;
        // The machines display the end at different times, but must have played the same steps by then.
        if (Match.IsNetplay && Match.AnnouncedEnd != MatchEndType.None) return false;
        if (frameStep == 0 && mode != FrameMode.Mispredicted && !RunOperations(hasTime: true)) return false;
        if (!Match.Pace.AdvanceTimeBudget()) return true;
        if (Match.IsPlayback())
        {
            Match.Step();
            return true;
        }
        if (frameStep == 0 && mode != FrameMode.Mispredicted)
        {
            mode = PaceFrame();
            if (mode == FrameMode.Wait) return false;
            if (mode == FrameMode.Normal && UndoCheck?.Check(Match) == true) mode = FrameMode.Mispredicted;
        }

        Match.SetPredicting(mode == FrameMode.Predict);
        if (mode == FrameMode.Predict)
        {
            if (!BeginPredictedStep()) return false;
        }
        else if (mode != FrameMode.Mispredicted)
        {
            // Skipped after a rollback, because the first half of the step has already run.
            Match.ApplyFrameInput();
        }
        if (frameStep == 0 && Match.IsNetplay) ApplyInputs();
        frameStep = (frameStep + 1) % kStepsPerInput;
        Match.Step();
        if (mode == FrameMode.Mispredicted) mode = FrameMode.Normal;
        return true;
    }

    /// <summary>Fetches the input for the next steps, or returns `Wait` if there is none yet.</summary>
    FrameMode PaceFrame()
    {
        if (Match.IsNetplay) return NextNetworkInput();
        if (input.AvailableInputs == 0) return FrameMode.Wait;
        TakeInput(inputs);
        int side = Match.GetUserSide();
        if (side < 0 || !Match.IsInputEnabled()) return FrameMode.Normal;

        var controller = Match.DeviceController;
        controller.SetInput(inputs[side]);
        controller.Sample(input.Context);
        SwitchControl(controller, side);
        return FrameMode.Normal;
    }

    /// <summary>Replaces the contents of `sides` by the next input of both teams.</summary>
    void TakeInput(FrameInput[] sides)
    {
        sides[0].Reset();
        sides[1].Reset();
        input.Take(sides[0], sides[1]);
    }

    /// <summary>Gives the team to the user or to the AI, as the controller requests.</summary>
    void SwitchControl(InputController controller, int side)
    {
        bool manual = controller.IsManualControl();
        if (manual == controller.AppliedManualControl || !Match.GetReferee().AllowChangeControl) return;
        if (manual) Match.BindInputController(side, controller);
        else Match.ReleaseTeamControl(side);
        controller.AppliedManualControl = manual;
    }

    /// <summary>If set, rolls steps back during the match to check that the snapshots are complete.</summary>
    public UndoCheck? UndoCheck { get; set; }
}
