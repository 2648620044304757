using System.Globalization;

namespace Game;

/// <summary>Developer settings for touch input: keeps the on-screen stick and buttons visible, and changes the stick's radius and
/// range and the length of a swipe. Changes apply while typing; invalid numbers count as 0.</summary>
public sealed class InputOPTTool : Component
{
    Node panel = null!;
    ETCJoystick? joystick;

    /// <summary>Creates the tool. `null` if there is no on-screen stick, as outside a match.</summary>
    public static InputOPTTool? Make()
    {
        if (App.Find("New Joystick")?.Find<ETCJoystick>() is not { } stick) return null;
        Node canvas = new("InputOPTTool", App.Scene);
        canvas.Add<Canvas>().Sorting = 2500;
        new Node("lines", canvas).Add<FGUIEmoji>().Show();
        InputOPTTool tool = canvas.Add<InputOPTTool>();
        tool.Init(stick);
        return tool;
    }

    public void Init(ETCJoystick joystick)
    {
        this.joystick = joystick;
        Show("JoyStickInput", joystick.inputRadius);
        Show("JoyStickDrag", joystick.dragRadius);
        Show("SwipeInput", Input.SwipeLength);

        void Show(string name, float value) => panel.Require<Text>(name).Value = value.ToString(CultureInfo.InvariantCulture);
    }

    protected override void OnCreate()
    {
        panel = Assets.Make("ui://DebugUI/InputOPT", Node)!;
        Listen("JoyStickInput", value => joystick?.SetInputRadius(value));
        Listen("JoyStickDrag", value => joystick?.SetDragRadius(value));
        Listen("SwipeInput", value => Input.SwipeLength = value);

        void Listen(string name, Action<float> apply)
        {
            Text input = panel.Require<Text>(name);
            input.Changed = () => apply(float.TryParse(input.Value, CultureInfo.InvariantCulture, out float value) ? value : 0);
        }
    }

    protected override void OnUpdate() => MatchPanelView.Instance?.TouchControls.Layer?.Show();
}
