namespace Simulation;

/// <summary>Decides when a step is due. This affects how fast a match runs, but never what happens in it.</summary>
public sealed class MatchPace : Undoable
{
    [Scratch] readonly MatchSimulation match;

    /// <summary>Match time that may be played: a step is due while this is ahead of the match.</summary>
    [NoSnapshot] SFix timeBudget;
    ulong slowMotionEndTime;
    SFix timeRate;

    public MatchPace(MatchSimulation match)
    {
        this.match = match;
        ResetTimeRate();
    }

    /// <summary>Match time granted per attempt, in steps.</summary>
    public SFix GetTimeRate() => timeRate;

    /// <summary>0: there is no slow motion.</summary>
    public ulong GetSlowMotionEndTime() => slowMotionEndTime;
    public bool IsSlowMotionOver => slowMotionEndTime != 0 && slowMotionEndTime < match.GetMatchTimeMs();
    /// <summary>Whether the match then returns to its normal speed. Otherwise it stands still until `StopSlowMotion`.</summary>
    public bool IsSlowMotionAutoEnd { get; private set; }

    /// <summary>The time to display, which lies between the last two steps.</summary>
    public SFix GetPresentTime() => timeBudget;
    public bool IsStepDue => timeBudget > match.GetMatchTimeMs();

    /// <summary>Real time, also online: at 60 ticks per second, with three attempts each, five out of nine attempts run a
    /// step.</summary>
    SFix NormalRate => new(100, 3 * match.Options.TickRate);

    /// <summary>Whether the next step is due in this attempt.</summary>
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

    /// <summary>Sets the time budget. No step is due at `time` until `AdvanceTimeBudget` grants more.</summary>
    public void StartFrom(ulong time) => timeBudget = time;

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
