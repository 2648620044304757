namespace Simulation;

public enum StrategyEventKind { None, ResumeFatigue, StrategyEvent, StrategyActive, StrategyEnd }

/// <summary>A message on the match panel: a player has recovered, or a strategy has become active.</summary>
public sealed class StrategyEventMessage : ResettableItem
{
    public StrategyEventKind kind;
    public int teamIndex;
    public string headIcon = "";
    public string skillName = "";

    /// <summary>Percentages between which the bar moves.</summary>
    public int barFrom;
    public int barTo;

    /// <summary>The state that the scoreboard switches to, minus 1.</summary>
    public int stateIndex;

    /// <summary>Clears only some of the fields: each message sets those that its kind needs.</summary>
    public override void Reset()
    {
        base.Reset();
        kind = StrategyEventKind.None;
        teamIndex = 0;
        headIcon = "";
    }
}
