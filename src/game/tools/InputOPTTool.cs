using System.Globalization;

namespace Game;

/// <summary>For developers: stick and buttons for fingers stay on the screen, with the stick's radius and reach, and how far a
/// finger moves before it strokes. Every letter counts at once; what is no number is 0.</summary>
public sealed class InputOPTTool : Component
{
    Node panel = null!;
    ETCJoystick? joystick;

    /// <summary>Null where nobody plays.</summary>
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

        void Show(string name, float value) => panel.Need<Text>(name).Value = value.ToString(CultureInfo.InvariantCulture);
    }

    protected override void OnCreate()
    {
        panel = Assets.Make("ui://DebugUI/InputOPT", Node)!;
        Listen("JoyStickInput", value => joystick?.SetInputRadius(value));
        Listen("JoyStickDrag", value => joystick?.SetDragRadius(value));
        Listen("SwipeInput", value => Input.SwipeLength = value);

        void Listen(string name, Action<float> apply)
        {
            Text input = panel.Need<Text>(name);
            input.Changed = () => apply(float.TryParse(input.Value, CultureInfo.InvariantCulture, out float value) ? value : 0);
        }
    }

    protected override void OnUpdate() => MatchPanelView.Instance?.ShowTouchLayer();
}
