namespace Simulation;

/// <summary>Actions that a body can be asked to perform.</summary>
public enum PlayerActionType
{
    None, Movement, BallControl, Trap, ShortPass, ThroughPass, ChipPass, HighPass, CrossPass, Header, Shot, ChipShot,
    Deflect, Catch, Interfere, Trip, Sliding, Special, Dash, Charge, FakeShot, SkillActive,
}

static class PlayerActionTypes
{
    /// <summary>Whether the action counts as a pass in the statistics. Chips do not.</summary>
    public static bool IsPass(this PlayerActionType action) => action is PlayerActionType.ShortPass
        or PlayerActionType.ThroughPass or PlayerActionType.HighPass or PlayerActionType.CrossPass;

    public static bool IsKick(this PlayerActionType action) => action is PlayerActionType.ShortPass
        or PlayerActionType.ThroughPass or PlayerActionType.ChipPass or PlayerActionType.HighPass or PlayerActionType.CrossPass
        or PlayerActionType.Shot or PlayerActionType.ChipShot;
}

/// <summary>Special moves that can be added to a command.</summary>
[Flags]
public enum SpecialMoveCommand
{
    None = 0,
    KnockOn = 1,
    Dash = 2,
    Charge = 4,
    PowerShot = 8,
    PowerSliding = 16,
    Pressure = 32,
    PowerDash = 64,
    CrossOver = 128,
    ChargePower = 256,
    PowerDribble = 512,
    Shot = 1024,
    ThroughPass = 2048,
    DiagonalHighPass = 4096,
    CrossPass = 8192,
    CrossGroudPass = 16384,
    SwervingShot = 32768,
    BackShot = 65536,
    HeadShot = 131072,
    HighPass = 262144,
    HighPassCounterAttack = 524288,
    IgnoreInput = 1048576,
}

static class SpecialMoves
{
    const SpecialMoveCommand Shots = SpecialMoveCommand.PowerShot | SpecialMoveCommand.Shot | SpecialMoveCommand.SwervingShot,
        Crosses = SpecialMoveCommand.CrossPass | SpecialMoveCommand.CrossGroudPass,
        Passes = SpecialMoveCommand.ThroughPass | SpecialMoveCommand.DiagonalHighPass | SpecialMoveCommand.HighPass
            | SpecialMoveCommand.HighPassCounterAttack | Crosses;

    public static bool IsShot(this SpecialMoveCommand move) => (move & Shots) != 0;
    public static bool IsCross(this SpecialMoveCommand move) => (move & Crosses) != 0;

    /// <summary>Returns the moves that change a shot or, if `shot` is false, a pass. The others need no kick.</summary>
    public static SpecialMoveCommand ForKick(this SpecialMoveCommand move, bool shot) => move & (shot ? Shots : Passes);
}

enum TriState { False, True, Dynamic }

/// <summary>The intended result of touching the ball.</summary>
public enum BallTouchOutcome { Normal, Touch, BadTouch, Miss, HoldBall }

/// <summary>Why the current clip is being replaced.</summary>
enum InterruptionReason { None, Switch, Sliding, Bump, Trip, Cheat, Cancel, Interruption }
