using Simulation;

namespace Game;

/// <summary>A gamepad.</summary>
public sealed class DeviceInputController() : NamedController("pad:")
{
    public override ControllerKind Kind => ControllerKind.Joystick;
}
