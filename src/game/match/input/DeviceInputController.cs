using Simulation;

namespace Game;

/// <summary>A gamepad. Its kind is called `Joystick`.</summary>
public sealed class DeviceInputController() : NamedController("pad:")
{
    public override ControllerKind Kind => ControllerKind.Joystick;
}
