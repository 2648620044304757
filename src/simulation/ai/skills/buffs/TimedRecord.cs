namespace Simulation;

/// <summary>Something that affects a player until its time, its period or its turns are over. Times in ms of live play.</summary>
public class TimedRecord : ResettableItem
{
    public ulong startTime;

    /// <summary>When the closing phase of an effect starts. 0: not used.</summary>
    public ulong stopTime;
    public ulong endTime;

    /// <summary>Duration. 0: not limited by time.</summary>
    public int duration = -1;

    /// <summary>The record ends with this period. `PreMatch`: not limited to a period.</summary>
    public MatchPeriod periodLimit;

    /// <summary>Limit in turns of possession: whose turns count (1: both teams', 2: his team's, 3: the opponents', 0 and below:
    /// no limit), and how many.</summary>
    public readonly int[] turnLimit = [-1, 0];

    /// <summary>Number of turns of the player's team and of the opponents when the record began.</summary>
    public readonly int[] turnStart = [0, 0];

    /// <summary>How the scene object of an effect is scaled. 0: not at all, 1: by `scaleValue`, 2: width and length become a
    /// tenth of `scaleValue`.</summary>
    public int scaleMode;
    public int scaleValue;

    public override void Reset()
    {
        startTime = stopTime = endTime = 0;
        duration = -1;
        periodLimit = MatchPeriod.PreMatch;
        turnLimit[0] = -1;
        turnLimit[1] = turnStart[0] = turnStart[1] = 0;
        scaleMode = scaleValue = 0;
        base.Reset();
    }

    public void CopyFrom(TimedRecord source) => CopyPlan.CopyAll(source, this);
}
