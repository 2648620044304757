using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>Key and button bindings. Defaults are in "controls.txt" for gamepads and in `kDefaultKeyIDs` for the
/// keyboard.</summary>
public static class KeyChoice
{
    const string key = "key:", pad = "pad:", settingPrefix = AppConst.AppPrefix + "Control ";

    /// <summary>When a control is used. Two controls used in the same situation need different keys.</summary>
    [Flags]
    enum Situation { WithBall = 1, WithoutBall = 2, Always = WithBall | WithoutBall }

    sealed record Control(string Name, Situation Moment, ButtonFunction Button = e_ButtonFunction_Size)
    {
        public readonly Dictionary<string, string> Defaults = [], Current = [];
    }

    static readonly Control[] controls =
    [
        new("Up", Situation.Always, e_ButtonFunction_Up), new("Right", Situation.Always, e_ButtonFunction_Right),
        new("Down", Situation.Always, e_ButtonFunction_Down), new("Left", Situation.Always, e_ButtonFunction_Left),
        // Without the ball, the same key is for pressing the ball carrier.
        new("Pass", Situation.Always, e_ButtonFunction_ShortPass),
        new("Through", Situation.WithBall, e_ButtonFunction_LongPass),
        new("LongPass", Situation.WithBall, e_ButtonFunction_HighPass),
        new("Shoot", Situation.WithBall, e_ButtonFunction_Shot), new("Dribble", Situation.WithBall, e_ButtonFunction_Dribble),
        new("Keeper", Situation.WithoutBall, e_ButtonFunction_KeeperRush),
        new("Sliding", Situation.WithoutBall, e_ButtonFunction_Sliding),
        new("TeamPressure", Situation.WithoutBall, e_ButtonFunction_TeamPressure),
        new("Sprint", Situation.Always, e_ButtonFunction_Sprint), new("Switch", Situation.Always, e_ButtonFunction_Switch),
        new("Skill", Situation.Always, e_ButtonFunction_Skill), new("AutoPlay", Situation.Always), new("Pause", Situation.Always),
    ];

    /// <summary>Incremented with each change, so that devices know when to reload their bindings.</summary>
    public static int Version { get; private set; }

    /// <summary>Loads the saved bindings. The defaults in the file are read once, before anything is changed.</summary>
    internal static void Restore()
    {
        foreach (Control control in controls)
        {
            foreach (string source in Input.Sources(control.Name).Split(' '))
                foreach (string device in (ReadOnlySpan<string>)[key, pad])
                    if (!control.Defaults.ContainsKey(device) && source.StartsWith(device, StringComparison.Ordinal))
                        control.Defaults[device] = source;
            if (GetDefaultKey(control.Button) is { } part) control.Defaults[key] = part;
            foreach (var (device, first) in control.Defaults)
            {
                string saved = Settings.Get(settingPrefix + device + control.Name, "");
                control.Current[device] = saved.StartsWith(device, StringComparison.Ordinal) && IsAssignable(saved)
                    ? saved : first;
            }
        }
        Bind();
    }

    /// <summary>Returns the default key for a button of the match, or `null` if it has none.</summary>
    internal static string? GetDefaultKey(ButtonFunction button) => button >= e_ButtonFunction_Size ? null
        : GameDefines.kDefaultKeyIDs[(int)button] switch
        {
            273 => "key:Up",
            274 => "key:Down",
            275 => "key:Right",
            276 => "key:Left",
            ' ' => "key:Space",
            >= '0' and <= '9' and var digit => key + digits[digit - '0'],
            >= 'a' and <= 'z' and var letter => key + (char)(letter - 'a' + 'A'),
            _ => null,
        };

    static readonly string[] digits = ["Zero", "One", "Two", "Three", "Four", "Five", "Six", "Seven", "Eight", "Nine"];

    /// <summary>Whether this key or button may be assigned. Those that pause or continue the game are reserved, as are those used
    /// by the window and the system.</summary>
    public static bool IsAssignable(string part) => Input.IsKnownSource(part) && (part.StartsWith(key, StringComparison.Ordinal)
        ? part[key.Length..] is not ("Null" or "Escape" or "Enter" or "KpEnter" or "LeftAlt" or "RightAlt" or "LeftSuper"
            or "RightSuper" or "Menu" or "PrintScreen") && !(part.Length > 5 && part[4] == 'F' && char.IsAsciiDigit(part[5]))
        : part.StartsWith(pad, StringComparison.Ordinal)
            && part[pad.Length..] is "A" or "B" or "X" or "Y" or "LB" or "RB" or "LT" or "RT" or "LS" or "RS" or "Back");

    static Control? Find(string name) => Array.Find(controls, control => control.Name == name);

    /// <summary>Returns the current binding of a control: "key:" or "pad:" and a name, such as "key:S". Empty: none.</summary>
    public static string Of(string device, string name) => Find(name)?.Current.GetValueOrDefault(device) ?? "";

    /// <summary>Returns the text that is printed on the key or button of a control.</summary>
    public static string Label(string device, string name) => GetLabel(Of(device, name));

    /// <summary>Returns the text that is printed on a key or button, such as "key:S".</summary>
    public static string GetLabel(string part)
    {
        string name = part[(part.IndexOf(':') + 1)..];
        return name switch
        {
            "Up" => "↑",
            "Right" => "→",
            "Down" => "↓",
            "Left" => "←",
            "Escape" => "Esc",
            "LeftShift" => "Shift",
            "RightShift" => "Shift →",
            "LeftControl" => "Ctrl",
            "RightControl" => "Ctrl →",
            "Backspace" => "⌫",
            _ => Input.FindCharacter(part) ?? (name.StartsWith("Kp", StringComparison.Ordinal) ? "Num " + name[2..] : name),
        };
    }

    /// <summary>Assigns a key or button. Returns false if this control cannot be changed. If another control uses the key in the
    /// same situation, the two keys are swapped everywhere.</summary>
    public static bool Choose(string name, string part)
    {
        string device = part[..(part.IndexOf(':') + 1)];
        if (name == "Pause" || Find(name) is not { } chosen || !chosen.Current.TryGetValue(device, out string? old)
            || !IsAssignable(part))
            return false;
        bool Clashes(Control control) =>
            control != chosen && (control.Moment & chosen.Moment) != 0 && control.Current.GetValueOrDefault(device) == part;
        if (Array.Exists(controls, Clashes))
        {
            foreach (Control control in controls)
                if (control.Current.GetValueOrDefault(device) is { } now)
                    control.Current[device] = now == part ? old : now == old ? part : now;
        }
        else chosen.Current[device] = part;
        Save();
        return true;
    }

    public static void ResetToDefaults()
    {
        foreach (Control control in controls)
            foreach (var (device, first) in control.Defaults) control.Current[device] = first;
        Save();
    }

    static void Save()
    {
        foreach (Control control in controls)
            foreach (var (device, now) in control.Current)
                if (now != control.Defaults[device] || Settings.Has(settingPrefix + device + control.Name))
                    Settings.Set(settingPrefix + device + control.Name, now == control.Defaults[device] ? "" : now);
        Bind();
    }

    static void Bind()
    {
        Version++;
        foreach (Control control in controls)
            if (control.Button > e_ButtonFunction_Left) Input.Bind(control.Name, string.Join(' ', control.Current.Values));
        Input.Bind("Pressure", Input.Sources("Pass"));
        Input.Bind("Horizontal", $"-{Of(key, "Left")} {Of(key, "Right")} pad:LeftX -pad:Left pad:Right");
        Input.Bind("Vertical", $"-{Of(key, "Down")} {Of(key, "Up")} pad:LeftY -pad:Down pad:Up");
    }
}
