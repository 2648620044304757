namespace Simulation;

/// When a step is due. Time that is granted here decides how fast a match runs, never what happens in it.
public sealed partial class MatchSimulation
{
    /// A step runs only while this is ahead of `stepClock`.
    [Scratch] SFix timeBudget;
    /// Granted for each attempt, in steps.
    [Scratch] SFix timeRate;
    [Scratch] ulong slowMotionEndTime;
    [Scratch] bool slowMotionKind;

    /// The first half of a step has run. Then the second follows, even if a slow motion has begun in between.
    [Scratch] bool stepBegan;

    [Scratch] bool predicting;
    [Scratch] bool predictionAllowed;
    [Scratch] bool exitStoppedPrediction;

    /// A second of match takes a second: of three attempts a tick at 60 ticks, five in nine bring a step. Over a network both
    /// machines keep to the 30 pieces of input a second that they exchange.
    SFix NormalTimeRate => Options.IsOnline ? new(30, Options.TickRate) : new(100, 3 * Options.TickRate);

    /// Whether the next step is due in this attempt.
    public bool AdvanceTimeBudget()
    {
        if (isPlayback) return true;
        if (slowMotionEndTime != 0 && slowMotionEndTime < stepClock) return false;
        if (timeBudget > stepClock) return true;
        timeBudget += timeRate * GameDefines.kLogicFrameTime;
        return timeBudget > stepClock;
    }

    /// `autoEnd`: it ends by itself; otherwise the match stands still at the end until somebody stops it.
    public void StartSlowMotion(ulong end, SFix scale, bool autoEnd)
    {
        if (RecorderState == RecorderState.Recording || slowMotionEndTime >= stepClock && slowMotionEndTime != 0) return;
        slowMotionEndTime = end;
        timeBudget = stepClock;
        timeRate = NormalTimeRate * scale;
        slowMotionKind = autoEnd;
    }

    public void StopSlowMotion()
    {
        slowMotionEndTime = 0;
        ResetTimeRate();
    }

    public void ResetTimeRate() => timeRate = NormalTimeRate;
    /// What a picture shows: it lies between the last two steps.
    public SFix GetPresentTime() => timeBudget;
    public ulong GetSlowMotionEndTime() => slowMotionEndTime;
    public SFix GetTimeRate() => timeRate;
    public bool IsSlowMotionAutoEnd() => slowMotionKind;

    /// The step that comes runs on inputs that were guessed.
    public bool IsPredicting() => predicting;
    public void SetPredicting(bool value) => predicting = value;
    /// Off while play stands still: a guess must not decide a restart.
    public bool IsPredictionAllowed() => predictionAllowed;
    public void SetPredictionAllowed(bool value) => predictionAllowed = value;

    /// Set by whoever runs a lesson, between steps.
    public RecorderState RecorderState { get; set; }
    /// The same: the computer's players keep the ball for themselves, and no side starts a move that its coach taught it.
    public bool NoPass { get; set; }
    public bool NoPerk { get; set; }
}
