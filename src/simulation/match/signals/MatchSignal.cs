namespace Simulation;

/// <summary>Receives everything that a match reports. The match never waits for a response.</summary>
public interface IMatchView
{
    void Show(in MatchSignal signal);
}

/// <summary>Ignores all signals.</summary>
sealed class NoMatchView : IMatchView
{
    public void Show(in MatchSignal signal) { }
}

/// <summary>An event of the match. Sounds, notices, effects, camera changes and script calls all leave a match this
/// way.</summary>
public readonly record struct MatchSignal(
    MatchSignalKind Kind,
    int Side = -1,
    int Player = -1,
    int OtherPlayer = -1,
    long A = 0,
    long B = 0,
    long C = 0,
    long D = 0,
    string Text = "",
    string Text2 = "",
    object? Record = null)
{
    /// <summary>Match time of the step that sent the signal, in ms. Set by the match.</summary>
    public ulong Time { get; init; }
}

public enum MatchSignalKind
{
    None,

    // Sound
    Whistle,            // A: number of blasts, 0: a single long one
    PassSound,          // A: volume in percent
    ShotSound,          // A: volume in percent
    AttackFailedSound,
    CrowdPhase,         // A: AudioPhase
    KickSound,          // any touch of the ball, A: volume in percent, B: PlayerActionType, C: 1 for a header
    BallSound,          // the ball hits something other than a player, A: volume in percent, B: BallObstacle

    // Camera, light and panels
    CameraView,         // A: ECameraMove, -1: the view that the user has chosen
    PlaybackLight,      // A: 1 on, 0 off
    PauseWindow,
    ReplayBegins,
    ReplayEnds,
    PeriodEnds,
    MatchEnds,          // A: MatchEndType
    RestartBegins,      // A: SetPieceType
    PlayResumes,
    SituationBegins,    // all players were moved, and the clocks may have gone back

    // Notices
    Notice,             // Text: key of the text, Text2: "1" shows the direction of play, A: seconds, B: icon
    Notification,       // Text: name, Record: its data
    ScriptCall,         // Text: module, Text2: function, Record: its arguments
    Goal,
    YellowCard,
    RedCard,
    Substitution,
    ShootOutKick,       // A: 1 scored
    Foul,               // Player: offender, OtherPlayer: victim, A: 1 for a penalty, B: ms since the foul
    RoutineChain,       // A: level of the routines that may start now, Record: KeyStepInfo[], oldest first
    RoutineActivated,   // Record: TacticRoutineInfo

    // Players
    PassRoute,          // A: PlayerActionType, B, C: where a cross lands
    PassRouteHidden,
    PlayerEffect,       // Text: name of the effect, A: EffectAction, B: 1 not in replays, C, D: kind and factor of scaling,
                        // Record: EffectLook
    PlayerChain,        // from Player to OtherPlayer, Text: name of the effect, A: 1 shown, 0 hidden
    BallEffect,         // Text: name of the effect, A: duration in ms
    HeadBarText,        // A: HeadBarTextType, B: change in stamina
    StaminaChange,      // A: change in hundredths of full stamina, B: HeadBarTextType
    SkillTip,           // Text: name, A: 1 shown, 0 hidden, B: duration in ms, C: size in tenths
}

/// <summary>Things that the ball can hit, apart from players.</summary>
public enum BallObstacle { Grass, GoalFrame, Net, Boards }

/// <summary>Kind of a text above a player's head. From `Yellow` on, a change of stamina also shows his stamina bar.</summary>
public enum HeadBarTextType
{
    None, Self, Yellow, YellowStrong, Green, GreenStrong, Special, Damage_Small,
    Perfect = 20, SkillText, TechText, MiniText, StrategyText,
}
