namespace Simulation;

/// <summary>Where the orders of both sides come from, 30 ms of match time after 30 ms: a person, a network, a recording, a
/// test.</summary>
public interface IMatchInput
{
    /// <summary>How many pieces of 30 ms lie ready. With none the match guesses for a moment, then it waits.</summary>
    int Ready { get; }

    /// <summary>Takes the next piece. Both records come empty; a side that nobody steers stays so.</summary>
    void Take(FrameInput side0, FrameInput side1);

    /// <summary>What the person in front of the screen sees while he steers.</summary>
    InputContext Context => default;

    /// <summary>Online, while play stands for a replay or a time-out: drops what comes in meanwhile, and says whether both sides
    /// are through with it.</summary>
    bool GoesOn() => true;

    /// <summary>Online: the person here has seen the goal again.</summary>
    void EndReplay() { }
}

/// <summary>Nobody steers.</summary>
public sealed class NoMatchInput : IMatchInput
{
    public int Ready => 1;
    public void Take(FrameInput side0, FrameInput side1) { }
}

/// <summary>Drives one match: once for each picture `BeginTick` on the main thread, then `RunSteps`, which may run elsewhere
/// while the picture is drawn. Nobody else may touch the match during `RunSteps`.</summary>
public sealed partial class MatchRunner
{
    /// <summary>Steps of 10 ms that share one input.</summary>
    const int kStepsPerInput = 3;

    enum FrameMode { Normal, Predict, Miss, Limit }

    readonly IMatchInput input;
    readonly IMatchView? view;
    readonly Queue<Action<MatchSimulation>> operations = new();
    readonly List<(ulong Time, Action<MatchSimulation> Operation)> appointments = new();
    readonly FrameInput[] inputs = [new(), new()];

    FrameMode mode;
    /// <summary>Place of the next step among those that share an input.</summary>
    int frameStep;

    public MatchSimulation Match { get; }

    /// <summary>Steps that a tick tries; at 60 ticks a second every second one is due. 0 holds the match.</summary>
    public int StepsPerTick { get; set; } = kStepsPerInput;

    /// <summary>The match runs at its own speed, however much a network has ready.</summary>
    public bool KeepsPace { get; set; }

    /// <summary>Somebody shows replays, pauses and the end, and says when he is through with them.</summary>
    public bool HasPanels { get; init; }

    /// <summary>No step up to here can be taken back any more.</summary>
    public bool IsCertain => predictedFrames == 0 && mode != FrameMode.Miss;

    /// <summary>Without a view nobody answers for the panels: replays are skipped, pauses and the match end by
    /// themselves.</summary>
    public MatchRunner(MatchSimulation match, IMatchInput? input = null, IMatchView? view = null)
    {
        Match = match;
        this.input = input ?? new NoMatchInput();
        this.view = view;
        HasPanels = view != null;
    }

    /// <summary>Something that is to happen to the match between two steps: a pause ends, a player is swapped. From any
    /// thread.</summary>
    public void Queue(Action<MatchSimulation> operation)
    {
        lock (operations) operations.Enqueue(operation);
    }

    /// <summary>The same, at a time of the match: two machines that play one match do it at the same step.</summary>
    public void Queue(ulong matchTime, Action<MatchSimulation> operation)
    {
        lock (operations) appointments.Add((matchTime, operation));
    }

    /// <summary>The goal has been shown again.</summary>
    public void CloseReplay()
    {
        if (IsOnline) input.EndReplay();
        else Queue(match => match.CloseReplay());
    }

    public void Tick()
    {
        BeginTick();
        RunSteps();
    }

    /// <summary>The next step takes a new piece of input: only then may another runner go on with the match.</summary>
    public bool WantsInput => frameStep == 0;

    /// <summary>Plays on without a picture until the match is over or its time has come.</summary>
    public void RunUntil(ulong matchTime)
    {
        while (!Match.IsGameOver() && Match.GetMatchTimeMs() < matchTime) Tick();
    }

    public void BeginTick()
    {
        ReconcileInputs();
        if (predictedFrames == 0) CarryOutOperations();
        if (!Match.IsGameOver())
        {
            EndSlowMotion();
            Match.CheckMatchEnd();
            if (!HasPanels) AnswerForPanels();
        }
        Match.View.DispatchQueued(view ?? nobody);
    }

    static readonly NoMatchView nobody = new();

    void CarryOutOperations()
    {
        while (true)
        {
            Action<MatchSimulation>? operation;
            lock (operations)
                if (!operations.TryDequeue(out operation)) return;
            operation(Match);
        }
    }

    /// <summary>False: the step is still a guess, and what happens here must not be.</summary>
    bool KeepAppointments()
    {
        lock (operations)
        {
            for (int i = 0; i < appointments.Count; i++)
            {
                if (appointments[i].Time > Match.GetMatchTimeMs()) continue;
                if (predictedFrames > 0) return false;
                appointments[i].Operation(Match);
                appointments.RemoveAt(i--);
            }
        }
        return true;
    }

    void EndSlowMotion()
    {
        if (Match.Pace.IsSlowMotionOver && (Match.Pace.IsSlowMotionAutoEnd || view == null)) Match.Pace.StopSlowMotion();
    }

    void AnswerForPanels()
    {
        if (!IsOnline)
        {
            if (Match.IsPlayback()) Match.CloseReplay();
            if (Match.IsSetting()) Match.ContinueAfterPause();
        }
        if (Match.AnnouncedEnd != MatchEndType.None) End(Match.AnnouncedEnd);
    }

    /// <summary>Between two ticks: results are booked, and no step runs any more.</summary>
    public void End(MatchEndType reason) => Match.GameOver(reason);

    public void RunSteps()
    {
        if (IsOnline) CatchUp();
        for (int i = 0; i < StepsPerTick * pace / kStepsPerInput; i++)
            if (!TryStep()) return;
    }

    /// <summary>False when no further step can run in this tick.</summary>
    bool TryStep()
    {
        if (IsOnline && (Match.IsPlayback() || Match.IsSetting())) GoOnTogether();
        if (Match.IsSetting() || Match.IsGameOver()) return false;
        // Each machine shows the end at its own pace; both must have played the same steps by then.
        if (IsOnline && Match.AnnouncedEnd != MatchEndType.None) return false;
        if (frameStep == 0 && mode != FrameMode.Miss && appointments.Count > 0 && !KeepAppointments()) return false;
        if (!Match.Pace.AdvanceTimeBudget()) return true;
        if (Match.IsPlayback())
        {
            Match.Step();
            return true;
        }
        if (frameStep == 0 && mode != FrameMode.Miss)
        {
            mode = PaceFrame();
            if (mode == FrameMode.Limit) return false;
            if (mode == FrameMode.Normal && Undo?.TakeBack(Match) == true) mode = FrameMode.Miss;
        }

        Match.SetPredicting(mode == FrameMode.Predict);
        if (mode == FrameMode.Predict)
        {
            if (!BeginPredictedStep()) return false;
        }
        else if (mode != FrameMode.Miss)
        {
            // A step that was taken back has its first half behind it.
            Match.ApplyFrameInput();
        }
        if (frameStep == 0 && IsOnline) GiveOrders();
        frameStep = (frameStep + 1) % kStepsPerInput;
        Match.Step();
        if (mode == FrameMode.Miss) mode = FrameMode.Normal;
        return true;
    }

    FrameMode PaceFrame()
    {
        if (IsOnline) return NextNetworkInput();
        if (input.Ready == 0) return FrameMode.Limit;
        TakeInput();
        int side = Match.GetUserSide();
        if (side < 0 || !Match.IsInputEnabled()) return FrameMode.Normal;

        var controller = Match.GetInputController(0);
        controller.SetInput(inputs[side]);
        controller.Sample(input.Context);
        ApplyControlMode(controller, side, 0);
        return FrameMode.Normal;
    }

    void TakeInput()
    {
        inputs[0].Reset();
        inputs[1].Reset();
        input.Take(inputs[0], inputs[1]);
    }

    /// <summary>The person takes over from the computer, or leaves it to him.</summary>
    void ApplyControlMode(InputController controller, int side, int index)
    {
        bool manual = controller.IsManualControl();
        if (manual == controller.AppliedManualControl || !Match.GetReferee().AllowChangeControl) return;
        if (manual) Match.BindInputController(side, index);
        else Match.ReleaseTeamControl(side);
        controller.AppliedManualControl = manual;
    }

    /// <summary>Takes steps back while the match is played, to prove that nothing is forgotten.</summary>
    public UndoCheck? Undo { get; set; }
}
