namespace Simulation;

/// <summary>Decides when a step is due. This affects how fast a match runs, but never what happens in it.</summary>
public sealed class MatchPace : Undoable
{
    [Scratch] readonly MatchSimulation match;

    /// <summary>Match time in ms up to which steps may run.</summary>
    [NoSnapshot] SFix timeBudget;
    ulong slowMotionEndTime;
    SFix timeRate;

    internal MatchPace(MatchSimulation match)
    {
        this.match = match;
        ResetTimeRate();
    }

    /// <summary>How much each attempt to run a step adds to the time budget, in steps.</summary>
    internal SFix GetTimeRate() => timeRate;

    /// <summary>Match time at which the slow motion ends; 0: there is none.</summary>
    public ulong GetSlowMotionEndTime() => slowMotionEndTime;
    internal bool IsSlowMotionOver => slowMotionEndTime != 0 && slowMotionEndTime < match.GetMatchTimeMs();
    /// <summary>Whether the match returns to its normal speed after the slow motion. Otherwise it stands still until
    /// `StopSlowMotion`.</summary>
    internal bool IsSlowMotionAutoEnd { get; private set; }

    /// <summary>Match time to display. It lies between the last two steps.</summary>
    public SFix GetPresentTime() => timeBudget;
    internal bool IsStepDue => timeBudget > match.GetMatchTimeMs();

    /// <summary>Value of `GetTimeRate` at which the match runs in real time. At 60 ticks per second, with three attempts each,
    /// five out of nine attempts run a step.</summary>
    SFix NormalRate => new(100, 3 * match.Options.TickRate);

    /// <summary>Adds one attempt to the time budget unless a step is already due, and returns whether one is due now.</summary>
    public bool AdvanceTimeBudget()
    {
        if (match.IsPlayback()) return true;
        if (IsSlowMotionOver) return false;
        if (IsStepDue) return true;
        timeBudget += timeRate * GameDefines.kLogicFrameTime;
        return IsStepDue;
    }

    /// <summary>Makes the next step due at once, and ends slow motion, for matches that nobody watches.</summary>
    public void SkipToNextStep()
    {
        while (!AdvanceTimeBudget())
            if (IsSlowMotionOver) StopSlowMotion();
    }

    /// <summary>Sets the time budget to `time`. No step is due until `AdvanceTimeBudget` adds more.</summary>
    internal void SetTimeBudget(ulong time) => timeBudget = time;

    public void StartSlowMotion(ulong end, SFix scale, bool autoEnd)
    {
        ulong now = match.GetMatchTimeMs();
        if (match.Lesson.RecorderState == MatchRecorderState.Recording) return;
        if (slowMotionEndTime >= now && slowMotionEndTime != 0) return;
        slowMotionEndTime = end;
        timeBudget = now;
        timeRate = NormalRate * scale;
        IsSlowMotionAutoEnd = autoEnd;
    }

    public void StopSlowMotion()
    {
        slowMotionEndTime = 0;
        ResetTimeRate();
    }

    void ResetTimeRate() => timeRate = NormalRate;
}
