using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>A device whose parts have names in "controls.txt".</summary>
public abstract class NamedController : LocalController
{
    static readonly (string Name, ButtonFunction Button)[] names =
    [
        ("Pass", e_ButtonFunction_ShortPass), ("LongPass", e_ButtonFunction_HighPass), ("Through", e_ButtonFunction_LongPass),
        ("Shoot", e_ButtonFunction_Shot), ("Switch", e_ButtonFunction_Switch), ("Sliding", e_ButtonFunction_Sliding),
        ("Sprint", e_ButtonFunction_Sprint), ("Keeper", e_ButtonFunction_KeeperRush), ("Pressure", e_ButtonFunction_Pressure),
        ("TeamPressure", e_ButtonFunction_TeamPressure), ("Skill", e_ButtonFunction_Skill), ("Dribble", e_ButtonFunction_Dribble),
    ];

    protected readonly List<(string Part, ButtonFunction Button)> parts = [];

    /// <summary>`device`: how its parts begin, "key:".</summary>
    protected NamedController(string device)
    {
        foreach (var (name, button) in names)
            foreach (string source in Input.Sources(name).Split(' '))
                if (source.StartsWith(device, StringComparison.Ordinal)) parts.Add((source, button));
    }

    /// <summary>What is written on the part; nothing when it has none for this button.</summary>
    public string KeyFor(ButtonFunction button)
    {
        string part = parts.Find(one => one.Button == button).Part ?? "";
        return part[(part.IndexOf(':') + 1)..];
    }

    public override void Sample(FrameInput record, ControlMode mode)
    {
        foreach (var (part, button) in parts) Press(record, button, Counts(button, mode) && Input.Held(part));
        Vector2 stick = new(Input.Axis("Horizontal"), Input.Axis("Vertical"));
        if (stick == default) return;
        stick = Vector2.Normalize(stick);
        // Less than 30 degrees off an axis is meant to be that axis.
        if (Math.Abs(stick.Y) < 0.5f) stick.Y = 0;
        else if (Math.Abs(stick.X) < 0.5f) stick.X = 0;
        SetStick(record, stick.X, stick.Y);
    }
}

public sealed class KeyboardInputController : NamedController
{
    static readonly string[] digits = ["Zero", "One", "Two", "Three", "Four", "Five", "Six", "Seven", "Eight", "Nine"];

    /// <summary>Buttons without a name have the key that they have always had: techniques lie on the digits.</summary>
    public KeyboardInputController() : base("key:")
    {
        for (ButtonFunction button = e_ButtonFunction_Tech0; button < e_ButtonFunction_Size; button++)
            if (GameDefines.kDefaultKeyIDs[(int)button] is >= '0' and <= '9' and var key)
                parts.Add(("key:" + digits[key - '0'], button));
    }
}

/// <summary>A gamepad.</summary>
public sealed class DeviceInputController() : NamedController("pad:");
