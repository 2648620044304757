namespace Simulation;

/// A match over a network never waits for a late message: it guesses that everybody goes on as before, keeps every guessed
/// step, and when the real inputs come confirms the steps, mends what the steered players ordered, or plays them again.
public sealed partial class MatchRunner
{
    const int kMostPredicted = 3;

    readonly List<FrameInput> predictedInputs = new();
    readonly List<int> mismatchSides = new(2);
    int predictedFrames;
    bool mismatchSeen;
    /// Pieces that lay ready when the tick began; what comes in during its steps waits for the next one.
    int ready;

    // How much lies ready, watched for 5 seconds at a time
    int[]? stepsByReady;
    int bufferBias;
    int windowTicks;
    int windowLeast = -1;
    int windowHits;

    InputController RemoteController(int side) => Match.GetInputController(side + 1);

    FrameMode NextNetworkInput()
    {
        SFix speed = Match.GetTimeRate() * Match.Options.TickRate / 30;
        if (!KeepsPace) SetPace(speed);
        int pieces = Math.Max(1, (int)(SFix.kOne / speed));
        if (ready >= pieces)
        {
            // In slow motion more comes in than is needed: the first of them counts.
            TakeInput();
            RemoteController(0).SetInput(inputs[0]);
            RemoteController(1).SetInput(inputs[1]);
            for (int i = 1; i < pieces; i++) TakeInput();
            ready -= pieces;
            return FrameMode.Normal;
        }
        if (Match.GetSlowMotionEndTime() != 0 || predictedFrames >= kMostPredicted || !Match.IsPredictionAllowed()) return FrameMode.Limit;

        for (int side = 0; side < 2; side++)
        {
            RemoteController(side).TakeSnapshot();
            GuessInput(side, predictedFrames);
        }
        predictedFrames++;
        return FrameMode.Predict;
    }

    /// The more lies ready, the more steps a tick runs.
    void SetPace(SFix speed)
    {
        stepsByReady ??= Array.ConvertAll((Match.Tables.GetCByVariable("FrameIndexStrategy")?.Value ?? "3").Split('|'), int.Parse);
        if (++windowTicks > 5 * 30)
        {
            if (windowLeast == 0 && windowHits >= 11) bufferBias++;
            else if (windowLeast >= 2) bufferBias = SFixMath.ClampInt(bufferBias - windowLeast, 0, 5);
            windowTicks = windowHits = 0;
            windowLeast = -1;
        }
        else
        {
            if (windowLeast < 0 || ready < windowLeast)
            {
                windowLeast = ready;
                windowHits = 0;
            }
            if (ready == windowLeast) windowHits++;
        }
        int index = (int)(speed * ready - SFix.FromInt(bufferBias));
        StepsPerTick = stepsByReady[SFixMath.ClampInt(index, 0, stepsByReady.Length - 1)];
    }

    /// First half of a step on guessed inputs. False when it leads to something that must not be guessed: then it never was.
    bool BeginPredictedStep()
    {
        Match.TakeSnapshot();
        Match.ApplyFrameInput();
        if (!Match.IsPredictionAllowed())
        {
            Match.RestoreSnapshot(false);
            Match.DiscardSnapshot(false);
            if (frameStep != 0) return false;
            predictedFrames--;
            for (int side = 0; side < 2; side++)
            {
                RemoteController(side).RestoreSnapshot(false);
                RemoteController(side).DiscardSnapshot(false);
            }
            return false;
        }
        Match.DiscardSnapshot(false);
        Match.TakeSnapshot();
        return true;
    }

    bool UpdateRemoteControlModes()
    {
        bool changed = false;
        for (int side = 0; side < 2; side++)
        {
            RemoteController(side).Sample(default);
            changed |= ApplyControlMode(RemoteController(side), side, side + 1);
        }
        return changed;
    }

    void ReconcileInputs()
    {
        ready = input.Ready;
        if (predictedFrames == 0 || ready == 0) return;
        mismatchSides.Clear();
        bool corrected = false;
        Match.TakeSnapshot();
        RemoteController(0).TakeSnapshot();
        RemoteController(1).TakeSnapshot();
        while (predictedFrames > 0 && ready > 0)
        {
            RemoteController(0).RestoreSnapshot(true);
            RemoteController(1).RestoreSnapshot(true);
            TakeInput();
            ready--;
            bool replay = CompareWithGuess();
            if (replay || mismatchSides.Count > 0)
            {
                RemoteController(0).SetInput(inputs[0]);
                RemoteController(1).SetInput(inputs[1]);
            }
            if (replay)
            {
                frameStep = 0;
                Match.RestoreSnapshot(true);
                UpdateRemoteControlModes();
                PlayAgain();
                return;
            }
            bool partial = predictedFrames == 1 && frameStep > 0;
            int steps = partial ? frameStep : kStepsPerInput;
            if (mismatchSides.Count == 0)
            {
                for (int i = 0; i < steps; i++) Match.DiscardSnapshot(true);
            }
            else
            {
                if (!MendSteps(steps)) return;
                corrected = true;
            }
            predictedFrames--;
            if (partial) mode = FrameMode.Normal;
            RemoteController(0).DiscardSnapshot(true);
            RemoteController(1).DiscardSnapshot(true);
        }
        if (corrected) CarryOrdersOn();
        Match.RestoreSnapshot(false);
        Match.DiscardSnapshot(false);
        for (int side = 0; side < 2; side++)
        {
            RemoteController(side).RestoreSnapshot(false);
            RemoteController(side).DiscardSnapshot(false);
        }
    }

    /// True when the difference changes who is steered: then nothing can be mended.
    bool CompareWithGuess()
    {
        bool replay = false;
        for (int side = 0; side < 2; side++)
        {
            var guess = predictedInputs[0];
            predictedInputs.RemoveAt(0);
            predictedInputs.Add(guess);
            var real = inputs[side];
            if (real.SameAs(guess) && !mismatchSeen) continue;
            if (RemoteController(side).IsManualControl())
                replay |= real.modeSwitch >= 0 || Differs(ButtonFunction.e_ButtonFunction_Switch) || Differs(ButtonFunction.e_ButtonFunction_TeamPressure);
            if (!mismatchSides.Contains(side)) mismatchSides.Add(side);
            mismatchSeen = true;

            bool Differs(ButtonFunction button) => real.IsDown(button) != guess.IsDown(button);
        }
        return replay;
    }

    /// Looks at each step again with the real inputs. False when the steered players would have done something else.
    bool MendSteps(int steps)
    {
        const int soonAutomatic = 2;
        for (int i = 0; i < steps; i++)
        {
            Match.RestoreSnapshot(true);
            if (i == 0)
            {
                bool changed = UpdateRemoteControlModes();
                foreach (int side in mismatchSides) changed |= RemoteController(side).GetAutoCountdown() < soonAutomatic;
                if (changed)
                {
                    frameStep = 0;
                    PlayAgain();
                    return false;
                }
            }
            bool same = Match.PredictSlotPlayers(mismatchSides);
            Match.ReturnParkedEvaluators();
            if (!same)
            {
                frameStep = i;
                Match.RestoreSnapshot(true);
                PlayAgain();
                return false;
            }
            Match.DiscardSnapshot(true);
        }
        RemoteController(0).RewriteSnapshot(1);
        RemoteController(1).RewriteSnapshot(1);
        return true;
    }

    /// What is guessed further on builds on the mended orders: everybody goes on with them.
    void CarryOrdersOn()
    {
        RemoteController(0).RestoreSnapshot(true);
        RemoteController(1).RestoreSnapshot(true);
        for (int frame = 0; frame < predictedFrames; frame++)
        {
            for (int side = 0; side < 2; side++)
            {
                GuessInput(side, frame);
                RemoteController(side).Sample(default);
            }
            bool partial = frame == predictedFrames - 1 && frameStep > 0;
            int steps = partial ? frameStep : kStepsPerInput;
            for (int i = 1; i <= steps; i++) Match.CheckSlotInputRecords(frame * kStepsPerInput + i);
            RemoteController(0).RewriteSnapshot(frame + 1);
            RemoteController(1).RewriteSnapshot(frame + 1);
        }
    }

    /// A side keeps doing what it does.
    void GuessInput(int side, int frame)
    {
        int place = 2 * frame + side;
        if (place == predictedInputs.Count) predictedInputs.Add(new FrameInput());
        RemoteController(side).GetInput(predictedInputs[place], false);
        RemoteController(side).SetInput(predictedInputs[place]);
    }

    /// The match stands where the real inputs begin to matter and goes on from there.
    void PlayAgain()
    {
        Match.ClearSnapshots();
        RemoteController(0).ClearSnapshots();
        RemoteController(1).ClearSnapshots();
        predictedFrames = 0;
        predictedInputs.Clear();
        mode = FrameMode.Miss;
    }
}
