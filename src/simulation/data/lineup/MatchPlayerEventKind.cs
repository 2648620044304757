namespace Simulation;

/// <summary>What happened to a player that the score board tells.</summary>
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
