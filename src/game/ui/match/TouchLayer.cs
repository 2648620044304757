/*
 * Builds the touch controls once in the constructor, wiring sticks and buttons to named nodes of
 * the prefab, and then lives from Update, which is to be called for each picture. Touches and keys
 * only move the timer sinceTouch; Update turns it into a fade and picks the buttons that fit the
 * control mode. Show and Hide step in from outside, and ShowCtrlBtn narrows the set of buttons.
 */
using Simulation;

namespace Game;

/// Stick and buttons for who plays with fingers. It comes with the first touch, and goes at once with a key or the pad.
public sealed class TouchLayer
{
    const float stays = 4, comes = 8;

    readonly Widget root;
    readonly ETCJoystick stick;
    readonly Widget offense, defense, pause;
    readonly Text skillName;
    readonly Widget skill;
    /// <summary>
    /// Seconds since the last touch. The largest float means none counts: adding the time of a
    /// picture leaves it as it is.
    /// </summary>
    float sinceTouch = float.MaxValue;

    internal TouchLayer(Node parent, Color colour, Action pauses)
    {
        root = Assets.Make("ui://Match/Touch", parent)!.Need<Widget>();
        Node left = root.Node.Need<Node>("New Joystick");
        stick = left.Add<ETCJoystick>(one => (one.thumb, one.arrow) = (left.Need<Widget>("Thumb"), left.Need<Widget>("Rotate")));
        root.Node.Need<Node>("touchPad").Add<CustomTouchPad>(pad => pad.joyStick = left);
        Node right = root.Node.Need<Node>("ControlBtn/SprintJoy");
        right.Add<ETCJoystick>(one => (one.joystickType, one.horizontal, one.vertical) = (JoystickType.Static, "SprintX", "SprintY"));
        right.Add<SprintJoyMgr>();
        (offense, defense) = (root.Node.Need<Widget>("ControlBtn/Offense"), root.Node.Need<Widget>("ControlBtn/Defense"));
        skill = root.Node.Need<Widget>("ControlBtn/Skill");
        skillName = skill.Node.Need<Text>("title");
        skill.Node.Need<Image>("ring").Color = colour;
        root.Node.Need<Image>("New Joystick/Rotate/arrow").Color = colour;
        pause = root.Node.Need<Widget>("ControlBtn/pause");
        pause.Clicked = pauses;
        foreach (var (name, text) in new[]
        {
            ("Offense/Pass2", "Pass"), ("Offense/Shot2", "Shoot"), ("Offense/Through2", "Through"), ("Defense/Pressure", "Defense"),
            ("Defense/Sliding", "Slide"), ("Defense/Switch3", "Switch"),
        })
        {
            Node button = root.Node.Need<Node>("ControlBtn/" + name);
            button.Need<Text>("title").Value = LTLocalization.GetText(text);
            // The node's own name becomes the control, so renaming a node in the prefab changes
            // what its button does.
            button.Add<TouchButton>(one => one.control = button.Name);
        }
        skill.Node.Add<TouchButton>(one => one.control = "Skill");
        right.Need<Text>("title").Value = LTLocalization.GetText("Speed");
        stick.UpdateSetting();
    }

    public bool IsShown => root.Visible;

    /// By ControlButtonSlot; lessons leave out what is not asked for.
    public void ShowCtrlBtn(int mask)
    {
        // The place in this list is the bit in the mask: 3 shows SprintJoy and Pass2 and hides the
        // rest. Reordering it changes what callers get.
        string[] slots = ["SprintJoy", "Offense/Pass2", "Offense/Shot2", "Offense/Through2", "Defense/Pressure", "Defense/Switch3", "Defense/Sliding"];
        for (int i = 0; i < slots.Length; i++) root.Node.Need<Widget>("ControlBtn/" + slots[i]).Visible = (mask >> i & 1) != 0;
    }

    internal void Update(ControlMode mode, string skillReady, bool aims)
    {
        // Who aims a corner needs a stick that stays.
        JoystickType wanted = aims ? JoystickType.Static : (JoystickType)Math.Clamp(GameSettings.Instance.JoystickType, 0, 1);
        // A held stick keeps its type; as this is compared each time, the change follows once it
        // is let go.
        if (stick.joystickType != wanted && !stick.IsHeld) stick.SetJoystickType(wanted);
        sinceTouch += App.Delta;
        foreach (Pointer pointer in Input.Pointers)
            // Once it is there the mouse is a finger, too.
            if (pointer.Held && (pointer.IsFinger || root.Visible)) sinceTouch = 0;
        // Comes after the touches so that a held key wins over a finger in the same picture.
        if (UsesKeys()) sinceTouch = float.MaxValue;
        // At 8 per second a full fade takes an eighth of a second, either way; it goes after four
        // seconds without a touch.
        root.Alpha = Math.Clamp(root.Alpha + (sinceTouch < stays ? comes : -comes) * App.Delta, 0, 1);
        root.Visible = root.Alpha > 0;
        if (!root.Visible) return;
        offense.Visible = LocalController.Attacks(mode);
        defense.Visible = mode == ControlMode.Defence;
        skill.Visible = skillReady != "";
        skillName.Value = skillReady;
    }

    /// <summary>
    /// Leaves the timer alone, so an Update within four seconds of the last touch fades the
    /// controls in again.
    /// </summary>
    internal void Hide() => (root.Visible, root.Alpha) = (false, 0);

    /// At once, for tests and for screens that say nothing of fingers.
    internal void Show() => sinceTouch = 0;

    static bool UsesKeys()
    {
        foreach (string name in (string[])["key:Up", "key:Down", "key:Left", "key:Right", "key:S", "key:D", "key:A", "key:W", "pad:A", "pad:B", "pad:X", "pad:Y"])
            if (Input.Held(name)) return true;
        return false;
    }
}
