namespace Simulation;

/// What happened to a player that the score board tells.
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
