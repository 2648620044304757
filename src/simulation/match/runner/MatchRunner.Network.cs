namespace Simulation;

// Rollback netcode. An online match does not wait for a late input: it predicts that both users keep doing what they do, and
// takes a snapshot in every predicted step. When the real inputs arrive, it confirms these steps or plays them again. By design,
// this includes the user's own buttons: they act only when the server has sent them back, so users feel a delay of their ping
// plus up to 30 ms.
public sealed partial class MatchRunner
{
    const int maxPredictedInputs = 3;
    /// <summary>Number of waiting inputs from which the match catches up at once instead of running a little faster.</summary>
    const int kMaxBacklog = 30;
    /// <summary>Maximum number of inputs to catch up on per tick, so that the window stays responsive.</summary>
    const int kMaxCatchUp = 300;

    /// <summary>Predicted inputs, the oldest first: two records for each, one per team.</summary>
    readonly List<FrameInput> predictedInputs = new();
    readonly FrameInputPool inputPool = new();
    /// <summary>Receives both teams' inputs that are skipped in slow motion.</summary>
    readonly FrameInput[] skippedInputs = [new(), new()];
    int predictedInputCount;
    /// <summary>Inputs that were available when the tick began. Later ones wait for the next tick.</summary>
    int availableInputs;

    readonly NetworkPace networkPace;

    /// <summary>Number of predicted inputs since the start, and of predictions that were wrong. For measuring
    /// connections.</summary>
    public int PredictionCount { get; private set; }
    public int RollbackCount { get; private set; }

    /// <summary>Whether the match runs many steps at once after an interruption of the connection. Rendering and sound should
    /// skip them.</summary>
    public bool IsCatchingUp => Match.IsNetplay && Math.Max(availableInputs, input.AvailableInputs) > kMaxBacklog;

    /// <summary>Fills `upload` with the input that this machine sends: the user's buttons, and those that the match presses when
    /// the user delays play. Called 30 times a second.</summary>
    public void SampleOwnInput(FrameInput held, FrameInput upload)
    {
        InputController own = Match.DeviceController;
        own.SetInput(held);
        own.Sample(input.Context);
        own.GetInput(upload, GameDefines.kQuantizeDirection);
        upload.frameIndex = Match.GetStepCount();
        upload.modeSwitch = held.modeSwitch;
    }

    /// <summary>Ends a replay or a time-out at the same step on both machines. Returns false if it has to go on.</summary>
    bool TryContinueTogether()
    {
        if (predictedInputCount > 0 || !input.TryContinue()) return false;
        if (Match.IsPlayback()) Match.CloseReplay();
        else Match.ContinueAfterPause();
        availableInputs = input.AvailableInputs;
        return true;
    }

    /// <summary>Continues the match on this machine alone, from its last predicted state. Call between two ticks.</summary>
    public void ContinueAlone()
    {
        Match.ClearSnapshots();
        for (int side = 0; side < 2; side++) Match.GetTeamController(side).ClearSnapshots();
        predictedInputCount = availableInputs = 0;
        inputPool.Release(predictedInputs);
        mode = FrameMode.Normal;
        networkPace.Reset();
        Match.SetOnlineMode(false);
        Match.BindInputControllers();
    }

    void CatchUp()
    {
        if (availableInputs <= kMaxBacklog || HasFixedPace) return;
        int targetBacklog = Math.Max(1, availableInputs - kMaxCatchUp);
        // In slow motion, a step takes several attempts.
        for (int i = 0; i < 10 * kStepsPerInput * kMaxCatchUp && availableInputs > targetBacklog; i++)
        {
            EndSlowMotion();
            if (!TryStep() || Match.IsPlayback() && !TryContinueTogether()) return;
        }
    }

    FrameMode NextNetworkInput()
    {
        SFix speed = Match.Pace.GetTimeRate() * Match.Options.TickRate / 30;
        if (!HasFixedPace) networkPace.Update(availableInputs, speed);
        int inputsPerStep = Math.Max(1, (int)(SFix.kOne / speed));
        if (availableInputs >= inputsPerStep)
        {
            // In slow motion more inputs arrive than are needed. The first one counts.
            TakeInput(inputs);
            for (int i = 1; i < inputsPerStep; i++) SkipInput();
            availableInputs -= inputsPerStep;
            return FrameMode.Normal;
        }
        return Match.Pace.GetSlowMotionEndTime() != 0 || predictedInputCount >= maxPredictedInputs || !Match.IsPredictionAllowed()
            ? FrameMode.Wait : FrameMode.Predict;
    }

    /// <summary>Skips an input, except for changes of control: the server reports only once that a user has left or is
    /// back.</summary>
    void SkipInput()
    {
        TakeInput(skippedInputs);
        for (int side = 0; side < 2; side++)
            if (skippedInputs[side].modeSwitch >= 0) inputs[side].modeSwitch = skippedInputs[side].modeSwitch;
    }

    /// <summary>Runs the first half of a step on predicted inputs. If it leads to a decision that must not be based on them,
    /// undoes it and returns false.</summary>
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

    /// <summary>Applies both teams' inputs, between the halves of a step. A wrong prediction is rolled back to this point. The
    /// first half is not repeated, since it does not depend on the inputs.</summary>
    void ApplyInputs()
    {
        for (int side = 0; side < 2; side++)
        {
            if (mode == FrameMode.Predict) PredictInput(side);
            else Match.GetTeamController(side).SetInput(inputs[side]);
        }
        if (mode == FrameMode.Predict)
        {
            predictedInputCount++;
            PredictionCount++;
        }
        UpdateRemoteControlModes();
    }

    /// <summary>Reads both controllers' inputs, and gives each team to its user or to the AI, as the controller asks.</summary>
    void UpdateRemoteControlModes()
    {
        for (int side = 0; side < 2; side++)
        {
            Match.GetTeamController(side).Sample(default);
            SwitchControl(Match.GetTeamController(side), side);
        }
    }

    void ReconcileInputs()
    {
        availableInputs = input.AvailableInputs;
        while (predictedInputCount > 0 && availableInputs > 0)
        {
            TakeInput(inputs);
            availableInputs--;
            if (!inputs[0].SameAs(predictedInputs[0]) || !inputs[1].SameAs(predictedInputs[1]))
            {
                Resimulate();
                return;
            }
            ConfirmInput();
        }
    }

    void ConfirmInput()
    {
        bool partial = predictedInputCount == 1 && frameStep > 0;
        int steps = partial ? frameStep : kStepsPerInput;
        for (int i = 0; i < steps; i++) Match.DiscardSnapshot(true);
        Match.GetTeamController(0).DiscardSnapshot(true);
        Match.GetTeamController(1).DiscardSnapshot(true);
        for (int i = 0; i < 2; i++)
        {
            inputPool.Release(predictedInputs[0]);
            predictedInputs.RemoveAt(0);
        }
        predictedInputCount--;
        if (partial) mode = FrameMode.Normal;
    }

    /// <summary>Predicts that a team's input does not change.</summary>
    void PredictInput(int side)
    {
        FrameInput guess = inputPool.Acquire();
        predictedInputs.Add(guess);
        Match.GetTeamController(side).TakeSnapshot();
        Match.GetTeamController(side).GetInput(guess, false);
        Match.GetTeamController(side).SetInput(guess);
    }

    /// <summary>Undoes all steps since a wrong prediction and immediately repeats them, so that the display does not jump
    /// back.</summary>
    void Resimulate()
    {
        RollbackCount++;
        ulong reached = Match.GetMatchTimeMs();
        Match.RestoreSnapshot(true);
        Match.ClearSnapshots();
        for (int side = 0; side < 2; side++)
        {
            Match.GetTeamController(side).RestoreSnapshot(true);
            Match.GetTeamController(side).ClearSnapshots();
        }
        predictedInputCount = frameStep = 0;
        inputPool.Release(predictedInputs);
        mode = FrameMode.Mispredicted;

        int steps = (int)(reached - Match.GetMatchTimeMs()) / GameDefines.kLogicFrameTime;
        for (int i = steps * Match.Options.TickRate / 30; i > 0; i--)
            if (!TryStep()) return;
    }
}
