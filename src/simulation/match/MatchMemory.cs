namespace Simulation;

/// <summary>What players have seen in the last steps: nobody reacts to what is happening now.</summary>
public sealed class MatchMemory
{
    [Scratch] readonly MatchSimulation match;
    /// <summary>Newest first.</summary>
    [ByHand] readonly List<MatchThreadedEvaluator> evaluatorHistory = new(64);
    [Scratch] readonly List<MatchThreadedEvaluator> evaluatorSpares = new(64);

    public MatchMemory(MatchSimulation match) => this.match = match;

    /// <summary>While steps may be taken back, older ones are kept for the time after that.</summary>
    public void Capture()
    {
        if (evaluatorHistory.Count >= GameDefines.kAvailableImageNum && !match.IsPredicting()) Spare(evaluatorHistory.Count - 1);
        MatchThreadedEvaluator step;
        if (evaluatorSpares.Count > 0)
        {
            step = evaluatorSpares[^1];
            evaluatorSpares.RemoveAt(evaluatorSpares.Count - 1);
        }
        else
        {
            step = new MatchThreadedEvaluator(match);
        }
        step.Capture();
        evaluatorHistory.Insert(0, step);
    }

    /// <summary>What they saw `msAgo` ms ago, but nothing from before the last restart.</summary>
    public MatchThreadedEvaluator GetEvaluatorAtTime(int msAgo)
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

    /// <summary>Steps were taken back: nobody knows yet what came after `time`.</summary>
    public void ForgetAfter(ulong time)
    {
        while (evaluatorHistory.Count > 0 && evaluatorHistory[0].CaptureTime > time) Spare(0);
    }

    /// <summary>One more step can't be taken back: what was kept for that goes.</summary>
    public void Confirm()
    {
        if (evaluatorHistory.Count > GameDefines.kAvailableImageNum) Spare(evaluatorHistory.Count - 1);
    }

    public void ConfirmAll()
    {
        while (evaluatorHistory.Count > GameDefines.kAvailableImageNum) Spare(evaluatorHistory.Count - 1);
    }

    public void Clear()
    {
        while (evaluatorHistory.Count > 0) Spare(evaluatorHistory.Count - 1);
    }

    void Spare(int index)
    {
        evaluatorSpares.Add(evaluatorHistory[index]);
        evaluatorHistory.RemoveAt(index);
    }
}
