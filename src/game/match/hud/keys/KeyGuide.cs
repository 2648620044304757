using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>Key hints for keyboard and gamepad: a row that follows play, and a list of all keys in the pause menu.</summary>
public sealed class KeyGuide(Widget row)
{
    const float gap = 18, space = 8;

    /// <summary>Whether the user plays with touch controls, which have their labels on the buttons.</summary>
    public bool UsesTouch { get; set; }

    readonly KeyboardInputController keyboardInput = new();
    readonly DeviceInputController pad = new();
    public Widget Row => row;
    /// <summary>Width of the row's content.</summary>
    public float Width { get; private set; }
    (ButtonFunction Button, string Text)[] shown = [];
    bool shownForPad;
    int shownVersion;
    string shownSkill = "";

    /// <summary>Whether the row already shows these keys, whatever their labels.</summary>
    internal bool IsShowing((ButtonFunction Button, string Text)[] keys, string skill) =>
        shownForPad == Input.UsesPad && shownVersion == KeyChoice.Version && shownSkill == skill
        && (skill != "" || shown == keys || shown.AsSpan().SequenceEqual(keys, sameButton));

    static readonly IEqualityComparer<(ButtonFunction Button, string Text)> sameButton =
        EqualityComparer<(ButtonFunction Button, string Text)>.Create((a, b) => a.Button == b.Button);

    /// <summary>Rebuilds the row if its content changes.</summary>
    public void Show((ButtonFunction Button, string Text)[] keys)
    {
        if (keys == shown && shownForPad == Input.UsesPad && shownVersion == KeyChoice.Version) return;
        (shown, shownForPad, shownVersion, shownSkill) = (keys, Input.UsesPad, KeyChoice.Version, "");
        foreach (Node child in row.Node.Children.ToArray()) child.Destroy();
        float x = 0;
        for (int i = keys.Length - 1; i >= 0; i--)
        {
            Widget key = MakeKey(row.Node, KeyFor(keys[i].Button), keys[i].Text, out float width);
            key.At = new(x - width, 0);
            x -= width + gap;
        }
        Width = -x - gap;
    }

    Image? skillBack;

    /// <summary>Shows the player's skill with its icon, which fills up while the skill recharges.</summary>
    internal void ShowSkill(SkillState skill, Color colour)
    {
        string name = skill.Name;
        if (shownSkill == name && shownForPad == Input.UsesPad && shownVersion == KeyChoice.Version)
        {
            if (skillBack.Alive() is { } back) back.Fill = skill.Recharge;
            return;
        }
        Show([(e_ButtonFunction_Skill, "")]);
        shownSkill = name;
        Node key = row.Node.Children[0];
        Text label = key.Require<Text>("label");
        label.Value = name;
        label.Bold = true;
        key.Require<Image>("cap").Color = colour;
        const float iconSize = 24;
        label.At += new Vector2(iconSize + space, 0);
        Vector2 at = new(key.Require<Widget>().Size.X + space, 2);
        for (int i = 0; i < 2; i++)
            skillBack = new Node("Icon", key).Add<Image>(image =>
                (image.Source, image.At, image.Size, image.Color, image.FillWay) =
                    (skill.Icon, at, new(iconSize), i == 0 ? new(1, 1, 1, 0.35f) : Color.One, FillWay.Up));
        skillBack!.Fill = skill.Recharge;
        Width = key.Require<Widget>().Size.X + iconSize + 2 * space + Measure(label);
        key.Require<Widget>().At = new(-Width, 0);
    }

    /// <summary>Adds a single key with its label in this font size. Returns the width of both.</summary>
    public float AddKey(Node parent, ButtonFunction button, string text, float size = 16)
    {
        Widget made = MakeKey(parent, TipFor(button), text, out float width);
        made.At = default;
        Text label = made.Node.Require<Text>("label");
        float before = Measure(label);
        (label.FontSize, label.Bold) = (size, size > 16);
        return width + Measure(label) - before;
    }

    /// <summary>Adds a key that belongs to no button of the match. Returns the width. On a touchscreen, only the label is
    /// shown.</summary>
    public float AddKey(Node parent, string key, string text)
    {
        MakeKey(parent, UsesTouch ? "" : key, text, out float width).At = default;
        return width;
    }

    /// <summary>Shows all keys, in three columns.</summary>
    public void ShowAll(Widget panel)
    {
        Column(0, "Always", [.. MatchKeys.Always[..2].Select(ToRow), ToRow((e_ButtonFunction_Skill, "KeySkill")),
            ToRow(MatchKeys.Always[2]), (AutoKey, "Coach1")]);
        Column(1, "WithBall", [ToRow((e_ButtonFunction_ShortPass, "Pass")), ToRow((e_ButtonFunction_LongPass, "KeyThrough")),
            ToRow((e_ButtonFunction_HighPass, "KeyHigh")), ToRow((e_ButtonFunction_Shot, "Shoot")),
            ToRow((e_ButtonFunction_Dribble, "KeyClose"))]);
        Column(2, "WithoutBall", [.. MatchKeys.AllDefence.Select(ToRow), ToRow((e_ButtonFunction_KeeperRush, "KeyKeeper"))]);

        (string, string) ToRow((ButtonFunction Button, string Text) entry) => (KeyFor(entry.Button), entry.Text);
        void Column(int index, string title, (string Key, string Text)[] keys)
        {
            const float width = 230, top = 76, line = 42;
            Text head = new Node(title, panel.Node).Add<Text>();
            (head.FontSize, head.Value) = (16, LTLocalization.GetText(title));
            (head.At, head.Color) = (new(index * width, top), new(0.68f, 0.72f, 0.78f, 1));
            for (int i = 0; i < keys.Length; i++)
                MakeKey(panel.Node, keys[i].Key, keys[i].Text, out _).At = new(index * width, top + 36 + i * line);
        }
    }

    /// <summary>Returns the label of the key or gamepad button.</summary>
    public string KeyFor(ButtonFunction button) => button switch
    {
        MatchKeys.Sideways => Input.UsesPad ? "L" : JoinLabels("Left", "Right"),
        MatchKeys.Stick => Input.UsesPad ? "L" : JoinLabels("Up", "Left", "Down", "Right"),
        MatchKeys.Pause => Input.UsesPad ? "Start" : "Esc",
        _ => Input.UsesPad ? pad.KeyFor(button) : keyboardInput.KeyFor(button),
    };

    static string JoinLabels(params string[] names) =>
        string.Join(' ', names.Select(static name => KeyChoice.Label("key:", name)));

    /// <summary>Label of the key that hands control to the computer, and back to the user.</summary>
    public static string AutoKey => KeyChoice.Label(Input.UsesPad ? "pad:" : "key:", "AutoPlay");

    /// <summary>Returns the label of the key, to be shown beside a text that asks the user to press it. Empty on a touchscreen,
    /// where the text alone is clear.</summary>
    public string TipFor(ButtonFunction button) => !UsesTouch ? KeyFor(button)
        // There is no touch button for high passes: the user pushes the sprint stick to the right.
        : button == e_ButtonFunction_HighPass ? LTLocalization.GetText("Speed") + " →" : "";

    static Widget MakeKey(Node parent, string key, string text, out float width)
    {
        const float cap = 28;
        Widget made = Assets.Make("ui://Match/Key", parent)!.Require<Widget>();
        Text letter = made.Node.Require<Text>("letter"), label = made.Node.Require<Text>("label");
        letter.Value = key;
        made.Size = new(key == "" ? 0 : Math.Max(cap, Measure(letter) + 16), cap);
        if (key == "") label.At = default;
        label.Value = text == "" ? "" : LTLocalization.GetText(text);
        width = label.At.X + Measure(label);
        return made;
    }

    /// <summary>Returns the width of the text on a single line, whatever its current size.</summary>
    internal static float Measure(Text text)
    {
        Vector2 originalSize = text.Size;
        text.Size = default;
        float width = text.Extent.X;
        text.Size = originalSize;
        return width;
    }
}
