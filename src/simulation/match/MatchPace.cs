namespace Simulation;

/// <summary>When a step is due. Time that is granted here decides how fast a match runs, never what happens in it.</summary>
public sealed class MatchPace : Undoable
{
    [Scratch] readonly MatchSimulation match;

    /// <summary>A step runs only while this is ahead of the match's time.</summary>
    [ByHand] SFix timeBudget;
    ulong slowMotionEndTime;
    SFix timeRate;

    public MatchPace(MatchSimulation match)
    {
        this.match = match;
        ResetTimeRate();
    }

    /// <summary>Granted for each attempt, in steps.</summary>
    public SFix GetTimeRate() => timeRate;

    /// <summary>0: the match runs as fast as ever.</summary>
    public ulong GetSlowMotionEndTime() => slowMotionEndTime;
    public bool IsSlowMotionOver => slowMotionEndTime != 0 && slowMotionEndTime < match.GetMatchTimeMs();
    /// <summary>Otherwise the match stands still at the end until somebody stops it.</summary>
    public bool IsSlowMotionAutoEnd { get; private set; }

    /// <summary>What a picture shows: it lies between the last two steps.</summary>
    public SFix GetPresentTime() => timeBudget;
    public bool IsStepDue => timeBudget > match.GetMatchTimeMs();

    /// <summary>A second of match takes a second, also over a network: of three attempts a tick at 60 ticks, five in nine bring a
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

    /// <summary>Where nobody watches: the next step is due at once, and slow motions end by themselves.</summary>
    public void AdvanceUnwatched()
    {
        while (!AdvanceTimeBudget())
            if (IsSlowMotionOver) StopSlowMotion();
    }

    /// <summary>No step is due by itself: whoever goes on grants its time.</summary>
    public void StartFrom(ulong time) => timeBudget = time;

    public void StartSlowMotion(ulong end, SFix scale, bool autoEnd)
    {
        ulong now = match.GetMatchTimeMs();
        if (match.RecorderState == MatchRecorderState.Recording || slowMotionEndTime >= now && slowMotionEndTime != 0) return;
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
