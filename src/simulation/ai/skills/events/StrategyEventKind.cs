namespace Simulation;

public enum StrategyEventKind
{
    None,
    ResumeFatigue,
    StrategyEvent,
    StrategyActive,
    StrategyEnd,
}
