using System.Globalization;

namespace Game;

/// For developers: radius and reach of the stick on the screen, and how far a finger moves before it strokes. Every letter counts
/// at once; what is no number is 0.
public sealed class InputOPTTool : Component
{
    ETCJoystick? joystick;

    public void Init(ETCJoystick joystick) => this.joystick = joystick;

    protected override void OnCreate()
    {
        Node panel = Assets.Make("ui://DebugUI/InputOPT", Node)!;
        Listen("JoyStickInput", value => joystick?.SetInputRadius(value));
        Listen("JoyStickDrag", value => joystick?.SetDragRadius(value));
        Listen("SwipeInput", value => Input.SwipeLength = value);

        void Listen(string name, Action<float> apply)
        {
            Text input = panel.Need<Text>(name);
            input.Changed = () => apply(float.TryParse(input.Value, CultureInfo.InvariantCulture, out float value) ? value : 0);
        }
    }
}
