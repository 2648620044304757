namespace Simulation;

/// A line for the match panel: somebody has recovered, or a strategy has become active.
public sealed class StrategyEventMessage : ResettableItem
{
    public StrategyEventKind kind;
    public int teamIndex;
    public string headIcon = "";
    public string skillName = "";

    /// The bar moves from one percentage to the other.
    public int barFrom;
    public int barTo;

    /// The panel shows its state one above.
    public int stateIndex;

    /// The rest stays: whoever fills the message sets what its kind needs.
    public override void Reset()
    {
        base.Reset();
        kind = StrategyEventKind.None;
        teamIndex = 0;
        headIcon = "";
    }
}
