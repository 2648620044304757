using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

public sealed class KeyboardInputController() : NamedController("key:")
{
    public override ControllerKind Kind => ControllerKind.Keyboard;

    /// <summary>Lets digit keys trigger techniques, unless they are assigned to something else.</summary>
    protected override void AddFixedKeys()
    {
        for (ButtonFunction button = e_ButtonFunction_Tech0; button < e_ButtonFunction_Size; button++)
            if (KeyChoice.GetDefaultKey(button) is { } part && !controls.Exists(control => control.Part == part))
                controls.Add((part, button));
    }
}
