namespace Simulation;

/// <summary>A match over a network never waits for a late message: it guesses that everybody goes on as before, keeps every
/// guessed step, and when the real inputs come confirms the steps or plays them again.</summary>
public sealed partial class MatchRunner
{
    const int maxPredictedFrames = 3;
    /// <summary>Pieces that make a gap: after it the match is not played faster, but at once.</summary>
    const int kGap = 30;
    /// <summary>Pieces that are caught up with in one tick, so that the window stays alive.</summary>
    const int kCatchUp = 300;

    /// <summary>Two for each guessed piece, the oldest first.</summary>
    readonly List<FrameInput> predictedInputs = new();
    readonly FrameInputPool inputPool = new();
    /// <summary>What came in and does not count.</summary>
    readonly FrameInput unused = new();
    int predictedFrames;
    /// <summary>Pieces that lay ready when the tick began; what comes in during its steps waits for the next one.</summary>
    int ready;

    // How much lies ready, watched for 2 seconds at a time
    const int kWindow = 60, kTooOftenEmpty = 8, kAlwaysSpare = 54;
    int[]? stepsByReady;
    int windowTicks, emptyTicks, spareTicks;
    /// <summary>Steps by which the match is to run ahead or fall back, one in a piece: nobody sees it.</summary>
    int shift;
    /// <summary>Steps for a piece. More or fewer than three: the match runs a little faster or slower.</summary>
    int pace = kStepsPerInput;

    /// <summary>Since the start, for whoever measures a line: pieces of 30 ms that were guessed, and guesses that were
    /// wrong.</summary>
    public int Guesses { get; private set; }
    public int TakenBack { get; private set; }

    bool IsOnline => Match.HasExtraLocalController();

    /// <summary>The line was gone for a while: what was missed runs in a moment, and nobody should look or listen.</summary>
    public bool IsCatchingUp => IsOnline && Math.Max(ready, input.Ready) > kGap;

    /// <summary>What this machine says of its own person, 30 times a second: his buttons, and those that the match presses for
    /// him when he lets everybody wait.</summary>
    public void SampleOwnInput(FrameInput held, FrameInput upload)
    {
        InputController own = Match.GetInputController(0);
        own.SetInput(held);
        own.Sample(input.Context);
        own.GetInput(upload, GameDefines.kQuantizeDirection);
        upload.frameIndex = Match.GetStepCount();
        upload.modeSwitch = held.modeSwitch;
    }

    /// <summary>Replays and time-outs end for both at one place in what they receive.</summary>
    bool GoOnTogether()
    {
        if (predictedFrames > 0 || !input.GoesOn()) return false;
        if (Match.IsPlayback()) Match.CloseReplay();
        else Match.ContinueAfterPause();
        ready = input.Ready;
        return true;
    }

    /// <summary>Between two ticks: from here on this machine plays its own match, with what it had guessed last.</summary>
    public void GoOnAlone()
    {
        Match.ClearSnapshots();
        for (int side = 0; side < 2; side++) RemoteController(side).ClearSnapshots();
        predictedFrames = ready = shift = 0;
        inputPool.Release(predictedInputs);
        mode = FrameMode.Normal;
        pace = kStepsPerInput;
        Match.SetOnlineMode(false);
        Match.BindInputControllers();
    }

    void CatchUp()
    {
        if (ready <= kGap || KeepsPace) return;
        int until = Math.Max(1, ready - kCatchUp);
        // A slow motion needs several attempts for a step.
        for (int i = 0; i < 10 * kStepsPerInput * kCatchUp && ready > until; i++)
        {
            EndSlowMotion();
            if (!TryStep() || Match.IsPlayback() && !GoOnTogether()) return;
        }
    }

    InputController RemoteController(int side) => Match.GetInputController(side + 1);

    FrameMode NextNetworkInput()
    {
        SFix speed = Match.Pace.GetTimeRate() * Match.Options.TickRate / 30;
        if (!KeepsPace) SetPace(speed);
        int pieces = Math.Max(1, (int)(SFix.kOne / speed));
        if (ready >= pieces)
        {
            // In slow motion more comes in than is needed: the first of them counts.
            TakeInput();
            for (int i = 1; i < pieces; i++) input.Take(unused, unused);
            ready -= pieces;
            return FrameMode.Normal;
        }
        return Match.Pace.GetSlowMotionEndTime() != 0 || predictedFrames >= maxPredictedFrames || !Match.IsPredictionAllowed()
            ? FrameMode.Limit : FrameMode.Predict;
    }

    /// <summary>The more lies ready, the more steps a tick runs. One piece should lie there when a tick begins: with more of them
    /// the person sees his orders later than he has to, with fewer the match guesses too often.</summary>
    void SetPace(SFix speed)
    {
        stepsByReady ??= Array.ConvertAll((Match.Tables.GetCByVariable("FrameIndexStrategy")?.Value ?? "3").Split('|'),
            int.Parse);
        if (ready == 0) emptyTicks++;
        else if (ready > 1) spareTicks++;
        if (++windowTicks == kWindow)
        {
            if (emptyTicks >= kTooOftenEmpty) shift = -kStepsPerInput;
            else if (spareTicks >= kAlwaysSpare) shift = kStepsPerInput;
            windowTicks = emptyTicks = spareTicks = 0;
        }
        pace = stepsByReady[SFixMath.ClampInt((int)(speed * ready), 0, stepsByReady.Length - 1)] + Math.Sign(shift);
        shift -= Math.Sign(shift);
    }

    /// <summary>First half of a step on guessed inputs. False when it leads to something that must not be guessed: then it never
    /// was.</summary>
    bool BeginPredictedStep()
    {
        Match.TakeSnapshot();
        Match.ApplyFrameInput();
        if (!Match.IsPredictionAllowed())
        {
            Match.RestoreSnapshot(false);
            Match.DiscardSnapshot(false);
            return false;
        }
        Match.DiscardSnapshot(false);
        Match.TakeSnapshot();
        return true;
    }

    /// <summary>New orders come between the halves of a step. A wrong guess is taken back to there, and the first half stays as
    /// it was played: it must not know them.</summary>
    void GiveOrders()
    {
        for (int side = 0; side < 2; side++)
        {
            if (mode == FrameMode.Predict) GuessInput(side);
            else RemoteController(side).SetInput(inputs[side]);
        }
        if (mode == FrameMode.Predict)
        {
            predictedFrames++;
            Guesses++;
        }
        UpdateRemoteControlModes();
    }

    void UpdateRemoteControlModes()
    {
        for (int side = 0; side < 2; side++)
        {
            RemoteController(side).Sample(default);
            ApplyControlMode(RemoteController(side), side, side + 1);
        }
    }

    void ReconcileInputs()
    {
        ready = input.Ready;
        while (predictedFrames > 0 && ready > 0)
        {
            TakeInput();
            ready--;
            if (!inputs[0].SameAs(predictedInputs[0]) || !inputs[1].SameAs(predictedInputs[1]))
            {
                PlayAgain();
                return;
            }
            ConfirmFrame();
        }
    }

    void ConfirmFrame()
    {
        bool partial = predictedFrames == 1 && frameStep > 0;
        int steps = partial ? frameStep : kStepsPerInput;
        for (int i = 0; i < steps; i++) Match.DiscardSnapshot(true);
        RemoteController(0).DiscardSnapshot(true);
        RemoteController(1).DiscardSnapshot(true);
        for (int i = 0; i < 2; i++)
        {
            inputPool.Release(predictedInputs[0]);
            predictedInputs.RemoveAt(0);
        }
        predictedFrames--;
        if (partial) mode = FrameMode.Normal;
    }

    /// <summary>A side keeps doing what it does.</summary>
    void GuessInput(int side)
    {
        FrameInput guess = inputPool.Acquire();
        predictedInputs.Add(guess);
        RemoteController(side).TakeSnapshot();
        RemoteController(side).GetInput(guess, false);
        RemoteController(side).SetInput(guess);
    }

    /// <summary>From where the guess was wrong, and at once up to where the match was: the picture must not jump back.</summary>
    void PlayAgain()
    {
        TakenBack++;
        ulong reached = Match.GetMatchTimeMs();
        Match.RestoreSnapshot(true);
        Match.ClearSnapshots();
        for (int side = 0; side < 2; side++)
        {
            RemoteController(side).RestoreSnapshot(true);
            RemoteController(side).ClearSnapshots();
        }
        predictedFrames = frameStep = 0;
        inputPool.Release(predictedInputs);
        mode = FrameMode.Miss;

        int steps = (int)(reached - Match.GetMatchTimeMs()) / GameDefines.kLogicFrameTime;
        for (int i = steps * Match.Options.TickRate / 30; i > 0; i--)
            if (!TryStep()) return;
    }
}
