using Simulation;

namespace Game;

/// <summary>An input device of the local user. Up on the stick means away from the user.</summary>
public abstract class LocalController
{
    public abstract ControllerKind Kind { get; }

    /// <summary>Adds to `record` the controls that are held. `mode` says which buttons are available in the current
    /// situation.</summary>
    public abstract void Sample(FrameInput record, ControlMode mode);

    public static bool Attacks(ControlMode mode) =>
        mode is ControlMode.AttackFromOwnHalf or ControlMode.Attack or ControlMode.OwnRestart;

    /// <summary>Bit mask of the buttons that depend on the situation, see `IsAvailable`: 4 to 8 with the ball, 9 to 12 without
    /// it.</summary>
    public const int SharedButtons = KickButtons | 0b1_1110_0000_0000;
    public const int KickButtons = 0b1_1111_0000;

    /// <summary>Whether a button counts in this situation. The same key may pass with the ball and press without it.</summary>
    protected static bool IsAvailable(ButtonFunction button, ControlMode mode) => button switch
    {
        >= ButtonFunction.e_ButtonFunction_LongPass and <= ButtonFunction.e_ButtonFunction_Shot => Attacks(mode),
        ButtonFunction.e_ButtonFunction_Dribble => Attacks(mode),
        >= ButtonFunction.e_ButtonFunction_KeeperRush and <= ButtonFunction.e_ButtonFunction_TeamPressure => !Attacks(mode),
        _ => true,
    };

    protected static void Press(FrameInput record, ButtonFunction button, bool held)
    {
        if (held) record.Press(button);
    }

    /// <summary>Sets the direction of the stick, unless another device has already set one.</summary>
    protected static void SetStick(FrameInput record, float x, float y)
    {
        if (record.joystickX != 0 || record.joystickY != 0) return;
        (record.joystickX, record.joystickY) = ((int)(x * 10000), (int)(y * 10000));
    }
}
