namespace Simulation;

/// <summary>Player events that the scoreboard shows.</summary>
public enum MatchPlayerEventKind
{
    none,
    RedCard,
    YellowCard,
    YellowToRed,
    SwitchPlayer,
    MinorInjury,
    SeriousInjury,
    Excited,
    Goal,
}
