namespace Simulation;

/// When a step is due. Time that is granted here decides how fast a match runs, never what happens in it.
public sealed class MatchPace : Undoable
{
    [Scratch] readonly MatchSimulation match;

    /// A step runs only while this is ahead of the match's time.
    [ByHand] SFix budget;
    ulong slowMotionEnd;

    public MatchPace(MatchSimulation match)
    {
        this.match = match;
        Rate = NormalRate;
    }

    /// Granted for each attempt, in steps.
    public SFix Rate { get; private set; }

    /// 0: the match runs as fast as ever.
    public ulong SlowMotionEnd => slowMotionEnd;
    /// Otherwise the match stands still at the end until somebody stops it.
    public bool EndsByItself { get; private set; }

    /// What a picture shows: it lies between the last two steps.
    public SFix PresentTime => budget;
    public bool IsStepDue => budget > match.GetMatchTimeMs();

    /// A second of match takes a second: of three attempts a tick at 60 ticks, five in nine bring a step. Over a network both
    /// machines keep to the 30 pieces of input a second that they exchange.
    SFix NormalRate => match.Options.IsOnline ? new(30, match.Options.TickRate) : new(100, 3 * match.Options.TickRate);

    /// Whether the next step is due in this attempt.
    public bool Advance()
    {
        ulong now = match.GetMatchTimeMs();
        if (match.IsPlayback()) return true;
        if (slowMotionEnd != 0 && slowMotionEnd < now) return false;
        if (IsStepDue) return true;
        budget += Rate * GameDefines.kLogicFrameTime;
        return IsStepDue;
    }

    /// Where nobody watches: the next step is due at once, and slow motions end by themselves.
    public void AdvanceUnwatched()
    {
        while (!Advance())
            if (slowMotionEnd != 0 && slowMotionEnd < match.GetMatchTimeMs()) StopSlowMotion();
    }

    /// No step is due by itself: whoever goes on grants its time.
    public void StartFrom(ulong time) => budget = time;

    public void StartSlowMotion(ulong end, SFix scale, bool endsByItself)
    {
        ulong now = match.GetMatchTimeMs();
        if (match.RecorderState == MatchRecorderState.Recording || slowMotionEnd >= now && slowMotionEnd != 0) return;
        slowMotionEnd = end;
        budget = now;
        Rate = NormalRate * scale;
        EndsByItself = endsByItself;
    }

    public void StopSlowMotion()
    {
        slowMotionEnd = 0;
        Rate = NormalRate;
    }
}
