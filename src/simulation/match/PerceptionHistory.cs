namespace Simulation;

/// <summary>Past steps as the players have seen them. The AI bases its decisions on these, since nobody reacts
/// instantly.</summary>
public sealed class PerceptionHistory
{
    [Scratch] readonly MatchSimulation match;
    /// <summary>Newest first.</summary>
    [NoSnapshot] readonly List<MatchThreadedEvaluator> evaluatorHistory = new(64);
    [Scratch] readonly List<MatchThreadedEvaluator> evaluatorPool = new(64);

    internal PerceptionHistory(MatchSimulation match) => this.match = match;

    /// <summary>Records the current step. Older entries stay as long as steps may be rolled back, since they are needed again
    /// after a rollback.</summary>
    internal void Capture()
    {
        if (evaluatorHistory.Count >= GameDefines.kAvailableImageNum && !match.IsPredicting())
            Recycle(evaluatorHistory.Count - 1);
        MatchThreadedEvaluator step;
        if (evaluatorPool.Count > 0)
        {
            step = evaluatorPool[^1];
            evaluatorPool.RemoveAt(evaluatorPool.Count - 1);
        }
        else
        {
            step = new MatchThreadedEvaluator(match);
        }
        step.Capture();
        evaluatorHistory.Insert(0, step);
    }

    /// <summary>Returns the situation of `msAgo` ms ago as the players saw it, but none from before the last restart.</summary>
    internal MatchThreadedEvaluator GetEvaluatorAtTime(int msAgo)
    {
        if (evaluatorHistory.Count == 0) Capture();
        ulong now = match.GetMatchTimeMs(), restart = match.GetHistoryBaseTime();
        long ago = now - (ulong)msAgo < restart ? (long)(now - restart) : msAgo;
        int index = (int)SFixMath.DivRounded(ago, 10);
        index = SFixMath.ClampInt(index, 0, Math.Min(evaluatorHistory.Count, GameDefines.kAvailableImageNum) - 1);
        var step = evaluatorHistory[index];
        step.SetAge((uint)index * GameDefines.kLogicFrameTime);
        return step;
    }

    /// <summary>Removes all entries after `time`. Called after a rollback.</summary>
    public void ForgetAfter(ulong time)
    {
        while (evaluatorHistory.Count > 0 && evaluatorHistory[0].CaptureTime > time) Recycle(0);
    }

    /// <summary>Removes the oldest entry if it was only kept for a rollback. Called when a step can no longer be rolled
    /// back.</summary>
    public void Confirm()
    {
        if (evaluatorHistory.Count > GameDefines.kAvailableImageNum) Recycle(evaluatorHistory.Count - 1);
    }

    internal void ConfirmAll()
    {
        while (evaluatorHistory.Count > GameDefines.kAvailableImageNum) Recycle(evaluatorHistory.Count - 1);
    }

    public void Clear()
    {
        while (evaluatorHistory.Count > 0) Recycle(evaluatorHistory.Count - 1);
    }

    void Recycle(int index)
    {
        evaluatorPool.Add(evaluatorHistory[index]);
        evaluatorHistory.RemoveAt(index);
    }
}
