namespace Simulation;

/// <summary>What a match tells the world around it. The match never waits for an answer.</summary>
public interface IMatchView
{
    void Show(in MatchSignal signal);
}

/// <summary>Nobody watches.</summary>
public sealed class NoMatchView : IMatchView
{
    public void Show(in MatchSignal signal) { }
}

/// <summary>One thing that happened: sounds, notices, effects, camera changes and script calls all leave a match this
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
    /// <summary>Match time in ms of the step that sent it; the match fills it in.</summary>
    public ulong Time { get; init; }
}

public enum MatchSignalKind
{
    None,

    // Sound
    Whistle,            // A: times blown, 0: once and long
    PassSound,          // A: volume in percent
    ShotSound,          // A: volume in percent
    AttackFailedSound,
    CrowdPhase,         // A: phase
    KickSound,          // any touch of the ball, A: volume in percent, B: PlayerActionType, C: 1 with the head
    BallSound,          // the ball meets something else, A: volume in percent, B: BallObstacle

    // Camera, light and panels
    CameraView,         // A: view
    PlaybackLight,      // A: 1 on, 0 off
    PauseWindow,
    ReplayBegins,
    ReplayEnds,
    PeriodEnds,
    MatchEnds,          // A: end type
    RestartBegins,      // A: kind of restart
    PlayResumes,
    SituationBegins,    // everybody stands somewhere else, and the clocks may be earlier than before

    // Notices
    Notice,             // Text: key of the text
    Notification,       // Text: name, Record: what belongs to it
    ScriptCall,         // Text: module, Text2: function
    Goal,
    YellowCard,
    RedCard,
    Substitution,
    ShootOutKick,       // A: 1 it was in
    Foul,               // offender and victim, A: 1 a penalty follows, B: ms since it happened
    RoutineChain,       // A: level of the routines that may start now, Record: KeyStepInfo[], oldest first
    RoutineActivated,   // Record: TacticRoutineInfo

    // Players
    PassRoute,          // A: PlayerActionType, B, C: where a cross comes down
    PassRouteHidden,
    PlayerEffect,       // Text: name of the effect, A: EffectAction, B: 1 not in replays, C, D: how and by how much it is scaled,
                        // Record: EffectLook
    PlayerChain,        // from the player to the other, Text: name of the effect, A: 1 appears, 0 goes
    BallEffect,         // Text: name of the effect, A: duration in ms
    HeadBarText,        // A: kind of text
    StaminaChange,      // A: change in hundredths
    SkillTip,           // Text: name, A: 1 appears, 0 goes, B: duration in ms, C: size in tenths
}

/// <summary>What the ball can meet beside players.</summary>
public enum BallObstacle { Grass, GoalFrame, Net, Boards }
