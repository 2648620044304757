using Simulation;

namespace Game;

/// A gamepad, through the names that "controls.txt" gives to its parts.
public sealed class DeviceInputController : LocalController
{
    static readonly (string Name, ButtonFunction Button)[] buttons =
    [
        ("Pass", ButtonFunction.e_ButtonFunction_ShortPass),
        ("LongPass", ButtonFunction.e_ButtonFunction_HighPass),
        ("Through", ButtonFunction.e_ButtonFunction_LongPass),
        ("Shoot", ButtonFunction.e_ButtonFunction_Shot),
        ("Switch", ButtonFunction.e_ButtonFunction_Switch),
        ("Sliding", ButtonFunction.e_ButtonFunction_Sliding),
        ("Sprint", ButtonFunction.e_ButtonFunction_Sprint),
        ("Keeper", ButtonFunction.e_ButtonFunction_KeeperRush),
        ("Pressure", ButtonFunction.e_ButtonFunction_Pressure),
        ("Pressure", ButtonFunction.e_ButtonFunction_TeamPressure),
        ("Skill", ButtonFunction.e_ButtonFunction_Skill),
    ];

    /// What is written on the pad.
    public static string KeyFor(ButtonFunction button)
    {
        string source = Input.Sources(Array.Find(buttons, one => one.Button == button).Name ?? "").Split(' ')[0];
        return source[(source.IndexOf(':') + 1)..];
    }

    public override void Sample(FrameInput record, ControlMode mode)
    {
        foreach ((string name, ButtonFunction button) in buttons)
            Press(record, button, Counts(button, mode) && Input.Held(name));
        Vector2 stick = new(Input.Axis("Horizontal"), Input.Axis("Vertical"));
        if (stick == default) return;
        stick = Vector2.Normalize(stick);
        // Less than 30 degrees off an axis is meant to be that axis.
        if (Math.Abs(stick.Y) < 0.5f) stick.Y = 0;
        else if (Math.Abs(stick.X) < 0.5f) stick.X = 0;
        SetStick(record, stick.X, stick.Y);
    }
}
