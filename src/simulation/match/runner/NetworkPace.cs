namespace Simulation;

/// <summary>Adapts the speed of an online match to the number of available inputs. Ideally one input is waiting when a tick
/// begins: more of them add latency, and fewer cause too many predictions.</summary>
sealed class NetworkPace
{
    /// <summary>Number of ticks over which the available inputs are counted (2 seconds).</summary>
    const int window = 60;
    /// <summary>If at least `emptyTicksLimit` ticks of a window have no input, the match falls back by one input; if at least
    /// `spareTicksLimit` ticks have more than one, it moves ahead by one.</summary>
    const int emptyTicksLimit = 8, spareTicksLimit = 54;

    /// <summary>Steps to run per input. The index is the number of available inputs.</summary>
    readonly int[] stepsByBacklog;
    int windowTicks, emptyTicks, spareTicks;
    /// <summary>Steps that the match still has to gain, or to lose if negative. It gains or loses one per input, so that nobody
    /// notices.</summary>
    int pendingShift;

    public NetworkPace(Config.Table tables) =>
        stepsByBacklog = Array.ConvertAll((tables.GetCByVariable("FrameIndexStrategy")?.Value ?? "3").Split('|'), int.Parse);

    /// <summary>Steps to run per input. With more or fewer than usual, the match runs slightly faster or slower.</summary>
    public int StepsPerInput { get; private set; } = MatchRunner.kStepsPerInput;

    public void Reset()
    {
        pendingShift = 0;
        StepsPerInput = MatchRunner.kStepsPerInput;
    }

    /// <summary>Adapts the number of steps per input to the backlog. Call for each input. `speed`: speed of the match; below 1 in
    /// slow motion.</summary>
    public void Update(int availableInputs, SFix speed)
    {
        if (availableInputs == 0) emptyTicks++;
        else if (availableInputs > 1) spareTicks++;
        if (++windowTicks == window)
        {
            if (emptyTicks >= emptyTicksLimit) pendingShift = -MatchRunner.kStepsPerInput;
            else if (spareTicks >= spareTicksLimit) pendingShift = MatchRunner.kStepsPerInput;
            windowTicks = emptyTicks = spareTicks = 0;
        }
        int backlog = SFixMath.ClampInt((int)(speed * availableInputs), 0, stepsByBacklog.Length - 1);
        StepsPerInput = stepsByBacklog[backlog] + Math.Sign(pendingShift);
        pendingShift -= Math.Sign(pendingShift);
    }
}
