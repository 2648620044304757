namespace Simulation;

/// <summary>A line for the match panel: somebody has recovered, or a strategy has become active.</summary>
public sealed class StrategyEventMessage : ResettableItem
{
    public StrategyEventKind kind;
    public int teamIndex;
    public string headIcon = "";
    public string skillName = "";

    /// <summary>The bar moves from one percentage to the other.</summary>
    public int barFrom;
    public int barTo;

    /// <summary>The panel shows its state one above.</summary>
    public int stateIndex;

    /// <summary>The rest stays: whoever fills the message sets what its kind needs.</summary>
    public override void Reset()
    {
        base.Reset();
        kind = StrategyEventKind.None;
        teamIndex = 0;
        headIcon = "";
    }
}
