namespace Simulation;

/// <summary>What a body can be asked to do.</summary>
public enum PlayerActionType
{
    None, Movement, BallControl, Trap, ShortPass, ThroughPass, ChipPass, HighPass, CrossPass, Header, Shot, ChipShot,
    Deflect, Catch, Interfere, Trip, Sliding, Special, Dash, Charge, FakeShot, SkillActive,
}

public static class PlayerActionTypes
{
    /// <summary>What statistics count as a pass; a chip is none.</summary>
    public static bool IsPass(this PlayerActionType action) => action is PlayerActionType.ShortPass
        or PlayerActionType.ThroughPass or PlayerActionType.HighPass or PlayerActionType.CrossPass;

    public static bool IsKick(this PlayerActionType action) => action is PlayerActionType.ShortPass
        or PlayerActionType.ThroughPass or PlayerActionType.ChipPass or PlayerActionType.HighPass or PlayerActionType.CrossPass
        or PlayerActionType.Shot or PlayerActionType.ChipShot;
}

/// <summary>Special moves that ride on a request.</summary>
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

public static class SpecialMoves
{
    const SpecialMoveCommand Shots = SpecialMoveCommand.PowerShot | SpecialMoveCommand.Shot | SpecialMoveCommand.SwervingShot,
        Crosses = SpecialMoveCommand.CrossPass | SpecialMoveCommand.CrossGroudPass,
        Passes = SpecialMoveCommand.ThroughPass | SpecialMoveCommand.DiagonalHighPass | SpecialMoveCommand.HighPass
            | SpecialMoveCommand.HighPassCounterAttack | Crosses;

    public static bool IsShot(this SpecialMoveCommand move) => (move & Shots) != 0;
    public static bool IsCross(this SpecialMoveCommand move) => (move & Crosses) != 0;

    /// <summary>What of it makes another kick of a shot, or of a pass. Everything else happens without one.</summary>
    public static SpecialMoveCommand ForKick(this SpecialMoveCommand move, bool shot) => move & (shot ? Shots : Passes);
}

public enum TriState { False, True, Dynamic }

/// <summary>How a touch of the ball is meant to turn out.</summary>
public enum BallTouchOutcome { Normal, Touch, BadTouch, Miss, HoldBall }

/// <summary>Why the running clip is replaced.</summary>
public enum InterruptionReason { None, Switch, Sliding, Bump, Trip, Cheat, Cancel, Interruption }
