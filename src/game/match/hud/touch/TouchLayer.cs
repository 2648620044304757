using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>Joystick and buttons for users with a touchscreen. They appear with the first touch, and disappear as soon as a key
/// or the gamepad is used.</summary>
public sealed class TouchLayer
{
    const float idleSeconds = 4, fadeSpeed = 8;

    /// <summary>In the order of `ControlButtonSlot`.</summary>
    static readonly (string Name, ButtonFunction Function)[] slots =
    [
        ("SprintJoy", e_ButtonFunction_Sprint),
        ("Offense/Pass2", e_ButtonFunction_ShortPass), ("Offense/Shot2", e_ButtonFunction_Shot),
        ("Offense/Through2", e_ButtonFunction_LongPass), ("Defense/Pressure", e_ButtonFunction_Pressure),
        ("Defense/Switch3", e_ButtonFunction_Switch), ("Defense/Sliding", e_ButtonFunction_Sliding),
    ];
    /// <summary>All keys, gamepad buttons and sticks that the match uses.</summary>
    readonly string[] keys =
    [
        .. Input.Names.SelectMany(name => Input.Sources(name).Split(' ')).Select(source => source.TrimStart('-'))
            .Where(source => source.StartsWith("key:") || source.StartsWith("pad:")).Distinct(),
    ];
    readonly Widget root;
    readonly ETCJoystick stick;
    readonly Widget[] buttons = new Widget[slots.Length];
    readonly Text[] labels = new Text[slots.Length];
    readonly Text skillLabel, modeButtonText;
    readonly Widget skill, stickArea, highlight;
    readonly Image skillIcon, skillRecharge;
    readonly SprintJoyMgr sprint;
    (ButtonFunction, string)[]? shownKeys;
    bool wasManual;
    int mask = -1, radiusType = -1;
    float sinceTouch = float.MaxValue;

    internal TouchLayer(Node parent, Color colour, Action onPause, Action<bool> onModeSwitch)
    {
        root = MatchPart.MakePreloadedFullScreen(SceneBattleResManager.TouchCanvasName, parent);
        stickArea = root.Node.Require<Widget>("New Joystick");
        stick = stickArea.Node.Add<ETCJoystick>(joystick => (joystick.thumb, joystick.thumbArrow) =
            (stickArea.Node.Require<Widget>("Thumb"), stickArea.Node.Require<Widget>("Rotate")));
        root.Node.Require<Node>("touchPad").Add<CustomTouchPad>(pad => pad.joyStick = stickArea.Node);
        Node sprintNode = root.Node.Require<Node>("ControlBtn/SprintJoy");
        sprintNode.Add<ETCJoystick>(joystick => (joystick.axisX.name, joystick.axisY.name) = ("SprintX", "SprintY"));
        sprint = sprintNode.Add<SprintJoyMgr>();
        skill = root.Node.Require<Widget>("ControlBtn/Skill");
        skillLabel = skill.Node.Require<Text>("title");
        (skillIcon, skillRecharge) = (skill.Node.Require<Image>("Icon"), skill.Node.Require<Image>("Slider"));
        highlight = root.Node.Require<Widget>("GuideBtn");
        modeButtonText = root.Node.Require<Text>("ControlBtn/AutoPlay/Text");
        root.Node.Require<Widget>("ControlBtn/AutoPlay").Clicked = () => onModeSwitch(!wasManual);
        root.Node.Require<Image>("New Joystick/Rotate/arrow").Color = colour;
        root.Node.Require<Widget>("ControlBtn/pause").Clicked = onPause;
        for (int i = 0; i < slots.Length; i++)
        {
            Node button = root.Node.Require<Node>("ControlBtn/" + slots[i].Name);
            (buttons[i], labels[i]) = (button.Require<Widget>(), button.Require<Text>("title"));
            if (button != sprintNode) button.Add<TouchButton>(touchButton => touchButton.control = button.Name);
        }
        root.Node.Require<Image>("GuideBtn/ring").Color = colour;
        InitSkillBtn(colour);
        foreach (Node more in root.Node.All<Node>().Where(node => node.Name == "more").ToArray()) more.Add<ETCBtnExtend>();
    }

    public bool IsShown => root.Visible;
    /// <summary>Whether the screen has been touched since the last key press.</summary>
    public bool IsUsed => sinceTouch < float.MaxValue;

    /// <summary>Sets which buttons may be shown, one bit per `ControlButtonSlot`. Lessons hide those that they don't ask
    /// for.</summary>
    public void ShowCtrlBtn(int mask) => (this.mask, shownKeys) = (mask, null);

    /// <summary>Shows only the buttons that are useful in this situation, with the labels of the key hints.</summary>
    void UpdateBtnState((ButtonFunction Button, string Text)[] keys, bool manual)
    {
        if (shownKeys == keys && wasManual == manual) return;
        (shownKeys, wasManual) = (keys, manual);
        ShowJoyStickAuto(!manual);
        bool attacks = Array.Exists(keys, key => key.Button == e_ButtonFunction_ShortPass);
        // With the ball, the sprint stick also kicks, in four directions.
        sprint.UpdateSprintBtn(attacks);
        for (int i = 0; i < slots.Length; i++)
        {
            int key = Array.FindIndex(keys, entry => entry.Button == slots[i].Function);
            buttons[i].Visible = key >= 0 && (mask >> i & 1) != 0;
            if (key < 0) continue;
            string? request = manual ? null : GetRequestText(slots[i].Function, attacks);
            // The label for corners is too long.
            string text = keys[key].Text == "CornerKick" ? "Pass" : keys[key].Text;
            labels[i].Value = request == null ? LTLocalization.GetText(text)
                : $"{LTLocalization.GetText(request + "1")}\n{LTLocalization.GetText(request + "2")}";
        }
    }

    /// <summary>Shows whether the computer plays, on the joystick and on the button that switches.</summary>
    void ShowJoyStickAuto(bool isAuto)
    {
        if (isAuto) stick.ChangeJoyToAuto();
        else stick.ChangeJoyToNormal();
        modeButtonText.Value = LTLocalization.GetText(isAuto ? "TakeOver" : "LetThemPlay");
    }

    /// <summary>Returns the text key of the request that a button makes while the computer plays for the user. `null`: none. The
    /// text has two lines, whose keys end in 1 and 2.</summary>
    static string? GetRequestText(ButtonFunction button, bool attacks) => button switch
    {
        e_ButtonFunction_ShortPass => "Pass",
        e_ButtonFunction_LongPass => "Through",
        e_ButtonFunction_Shot => "Shoot",
        e_ButtonFunction_Sprint when attacks => "Dribble",
        e_ButtonFunction_Pressure => "Defense",
        e_ButtonFunction_Sliding => "Slide",
        _ => null,
    };

    internal void Update((ButtonFunction Button, string Text)[] keys, bool manual, SkillState? skillState, bool isAiming)
    {
        if (radiusType != GameSettings.Instance.JoystickRadiusType)
        {
            radiusType = GameSettings.Instance.JoystickRadiusType;
            stick.UpdateSetting();
        }
        // Aiming a corner requires a joystick that stays in place.
        JoystickType wanted = isAiming ? JoystickType.Static : (JoystickType)Math.Clamp(GameSettings.Instance.JoystickType, 0, 1);
        if (stick.joystickType != wanted && !stick.isOnTouch) stick.SetJoystickType(wanted);
        sinceTouch += App.Delta;
        foreach (Pointer pointer in Input.Pointers)
            // Once the layer is visible, the mouse counts as a finger.
            if (pointer.Held && (pointer.IsFinger || root.Visible)) sinceTouch = 0;
        if (UsesKeys()) sinceTouch = float.MaxValue;
        root.Alpha = Math.Clamp(root.Alpha + (sinceTouch < idleSeconds ? fadeSpeed : -fadeSpeed) * App.Delta, 0, 1);
        bool wasAway = !root.Visible;
        root.Visible = root.Alpha > 0;
        if (!root.Visible) return;
        // The finger that has brought up the layer already controls the joystick.
        if (wasAway && FindTouchInJoystickArea() is { } finger) stick.CapturePointer(finger);
        if (wasAway && Array.Exists([.. Input.Pointers], pointer => pointer.IsFinger)) GameSettings.Instance.SetHasTouched();
        UpdateBtnState(keys, manual);
        // While a thumb is on the sprint stick, fade the other buttons, to make room for the labels of its four kicks.
        float otherAlpha = sprint is { OnTouch: true, CanKick: true } ? 0.2f : 1;
        for (int i = 1; i < buttons.Length; i++) buttons[i].Alpha = otherAlpha;
        UpdateSkillBtn(skillState);
    }

    void InitSkillBtn(Color colour)
    {
        skillRecharge.Color = colour;
        skill.Node.Add<TouchButton>(touchButton => touchButton.control = "Skill");
    }

    void UpdateSkillBtn(SkillState? skillState)
    {
        skill.Visible = skillState != null;
        if (skillState is not { } shown) return;
        if (shown.Name != skillLabel.Value) InitTechBtn(shown);
        skillRecharge.Fill = shown.Recharge;
        skillLabel.Alpha = skillIcon.Alpha = shown.IsReady ? 1 : 0.5f;
    }

    /// <summary>Puts another skill on the skill button, because the user controls another player.</summary>
    void InitTechBtn(SkillState shown) => (skillLabel.Value, skillIcon.Source) = (shown.Name, shown.Icon);

    /// <summary>Pulses a ring around the button that a lesson asks for. `e_ButtonFunction_Up` stands for the joystick.</summary>
    internal void HighLight(ButtonFunction? button)
    {
        int slot = button == e_ButtonFunction_Skill
            ? slots.Length + 1 : Array.FindIndex(slots, entry => entry.Function == button);
        highlight.Visible = slot >= 0 ? ButtonAt(slot).Visible : button == e_ButtonFunction_Up;
        if (!highlight.Visible) return;
        highlight.At = slot >= 0 ? ControlBtnLocalPoint(slot, root) : JoystickLocalPoint(root);
        float size = (slot >= 0 ? ButtonAt(slot).Size.X : stickArea.Size.X * 0.75f) / 100;
        highlight.Node.Scale = new(size * (1.12f + 0.08f * MathF.Sin((float)(App.Now % 1) * MathF.Tau)));
    }

    /// <summary>Returns the button for a `ControlButtonSlot`. The last one is the skill's.</summary>
    Widget ButtonAt(int slot) =>
        slot < buttons.Length ? buttons[slot] : slot == buttons.Length ? buttons[0] : skill;

    /// <summary>Returns the centre of a button, in the coordinates of another widget.</summary>
    public Vector2 ControlBtnLocalPoint(int slot, Widget rectangle) => CentreOf(ButtonAt(slot), rectangle);
    public Vector2 JoystickLocalPoint(Widget rectangle) => CentreOf(stickArea, rectangle);

    static Vector2 CentreOf(Widget widget, Widget rectangle) => rectangle.ToLocal(widget.ToScreen(widget.Size / 2));

    static Pointer? FindTouchInJoystickArea() =>
        Input.Pointers.FirstOrDefault(pointer => pointer.Held && pointer.IsFinger && pointer.Screen.X < App.Width * 2 / 3f);

    internal void Hide() => (root.Visible, root.Alpha) = (false, 0);

    /// <summary>Shows the layer at once, for tests and for touchscreens that don't report fingers.</summary>
    internal void Show() => sinceTouch = 0;

    bool UsesKeys()
    {
        foreach (string name in keys)
            if (Input.Held(name)) return true;
        return false;
    }
}
