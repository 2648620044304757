namespace Simulation;

/// <summary>The clocks of a match, in ms.</summary>
[PartOfOwner]
sealed class MatchClock
{
    /// <summary>Time on the scoreboard. Each period starts at a fixed time, however long the previous one lasted.</summary>
    internal ulong DisplayedTime { get; set; }
    /// <summary>Time during which the match clock was running, over all periods.</summary>
    internal ulong RunningTime { get; private set; }
    /// <summary>Time since the match began. Advances with every step, also while play is stopped.</summary>
    internal ulong StepClock { get; private set; }
    internal ulong StoppedTime { get; private set; }

    public void Set(ulong time) => DisplayedTime = RunningTime = StepClock = time;

    /// <summary>Advances the clocks by one step. `isRunning`: whether the match clock runs.</summary>
    public void Advance(bool isRunning)
    {
        StepClock += GameDefines.kLogicFrameTime;
        if (isRunning)
        {
            DisplayedTime += GameDefines.kLogicFrameTime;
            RunningTime += GameDefines.kLogicFrameTime;
        }
        else
        {
            StoppedTime += GameDefines.kLogicFrameTime;
        }
    }
}
