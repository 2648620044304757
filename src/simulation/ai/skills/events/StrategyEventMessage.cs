namespace Simulation;

public enum StrategyEventKind { None, ResumeFatigue, StrategyEvent, StrategyActive, StrategyEnd }

/// <summary>A message on the match panel: a player has recovered, or a strategy has become active.</summary>
public sealed class StrategyEventMessage : ResettableItem
{
    public StrategyEventKind kind;
    public int teamIndex;
    public string headIcon = "";
    public string skillName = "";

    /// <summary>Stamina before and after the recovery, in percent.</summary>
    public int barFrom;
    public int barTo;

    /// <summary>Not used: the match panel goes by `kind`.</summary>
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
