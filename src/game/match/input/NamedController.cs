using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>An input device whose controls are named in "controls.txt".</summary>
public abstract class NamedController : LocalController
{
    static readonly (string Name, ButtonFunction Button)[] names =
    [
        ("Pass", e_ButtonFunction_ShortPass), ("LongPass", e_ButtonFunction_HighPass), ("Through", e_ButtonFunction_LongPass),
        ("Shoot", e_ButtonFunction_Shot), ("Switch", e_ButtonFunction_Switch), ("Sliding", e_ButtonFunction_Sliding),
        ("Sprint", e_ButtonFunction_Sprint), ("Keeper", e_ButtonFunction_KeeperRush), ("Pressure", e_ButtonFunction_Pressure),
        ("TeamPressure", e_ButtonFunction_TeamPressure), ("Skill", e_ButtonFunction_Skill), ("Dribble", e_ButtonFunction_Dribble),
    ];

    protected readonly List<(string Part, ButtonFunction Button)> controls = [];
    readonly string device;
    int version = -1;

    /// <summary>Loads the bindings of a device. `device`: prefix of its controls, such as "key:".</summary>
    protected NamedController(string device)
    {
        this.device = device;
        UpdateBindings();
    }

    /// <summary>Reloads the bindings if they have changed, also during a match.</summary>
    void UpdateBindings()
    {
        if (version == KeyChoice.Version) return;
        version = KeyChoice.Version;
        controls.Clear();
        foreach (var (name, button) in names)
            foreach (string source in Input.Sources(name).Split(' '))
                if (source.StartsWith(device, StringComparison.Ordinal)) controls.Add((source, button));
        AddFixedKeys();
    }

    /// <summary>Adds buttons that have no name in "controls.txt".</summary>
    protected virtual void AddFixedKeys() { }

    /// <summary>Returns the label of the key for this button, or "" if there is none.</summary>
    public string KeyFor(ButtonFunction button)
    {
        UpdateBindings();
        return KeyChoice.GetLabel(controls.Find(control => control.Button == button).Part ?? "");
    }

    public override void Sample(FrameInput record, ControlMode mode)
    {
        UpdateBindings();
        foreach (var (part, button) in controls) Press(record, button, IsAvailable(button, mode) && Input.Held(part));
        Vector2 stick = new(Input.Axis("Horizontal"), Input.Axis("Vertical"));
        if (stick == default) return;
        stick = Vector2.Normalize(stick);
        // Snap to an axis that is less than 30 degrees away.
        if (Math.Abs(stick.Y) < 0.5f) stick.Y = 0;
        else if (Math.Abs(stick.X) < 0.5f) stick.X = 0;
        SetStick(record, stick.X, stick.Y);
    }
}
