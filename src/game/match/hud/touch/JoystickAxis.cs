namespace Game;

public enum AxisState
{
    None, Down, Press, Up, DownUp, DownDown, DownLeft, DownRight, PressUp, PressDown, PressLeft, PressRight,
}

/// <summary>One of the two axes of an on-screen joystick.</summary>
public sealed class JoystickAxis(string name)
{
    /// <summary>With `hasInertia`: the fraction of the remaining difference that the value covers per second.</summary>
    const float inertiaSpeed = 8;
    const float restThreshold = 0.02f;

    /// <summary>Name of the input axis that the joystick sets.</summary>
    public string name { get; set; } = name;
    /// <summary>Name of the input axis that moves the joystick while no finger does, if it simulates keys.</summary>
    public string keyAxis { get; set; } = name;
    public bool isEnabled { get; set; } = true;
    public bool isInverted { get; set; }
    /// <summary>Whether the value has inertia: it follows the thumb smoothly and runs on for a moment.</summary>
    public bool hasInertia { get; set; }
    /// <summary>Value from which on the stick counts as pushed.</summary>
    public float pushThreshold { get; set; } = 0.5f;
    /// <summary>Factor for `axisSpeedValue`: units per second at full deflection.</summary>
    public float speed { get; set; } = 1;
    /// <summary>Response curve: how the value grows with the deflection.</summary>
    public Ease axisCurve { get; private set; }
    /// <summary>The node that the joystick turns and moves.</summary>
    public Node? movedNode { get; set; }

    public float axisValue { get; private set; }
    public float axisSpeedValue { get; private set; }
    public AxisState axisState { get; internal set; }

    internal void InitCurve() => axisCurve = Ease.Linear;

    internal void Update(float raw)
    {
        raw = Math.Sign(raw) * Tween.Evaluate(axisCurve, Math.Abs(raw));
        float target = !isEnabled ? 0 : isInverted ? -raw : raw;
        axisValue = hasInertia ? Maths.Lerp(axisValue, target, Math.Min(1, inertiaSpeed * App.Delta)) : target;
        if (hasInertia && target == 0 && Math.Abs(axisValue) < restThreshold) axisValue = 0;
        axisSpeedValue = axisValue * speed * App.Delta;
    }

    internal void Reset() => (axisValue, axisSpeedValue, axisState) = (0, 0, AxisState.None);

    /// <summary>Returns whether the stick is pushed: 1 in the tick in which the value crosses the threshold, 2 from then on until
    /// the stick is centred, else 0. Negative to the left and down.</summary>
    internal int GetPushPhase(float previous)
    {
        float pushed = isInverted ? -axisValue : axisValue;
        bool crosses = pushThreshold > Math.Abs(previous) && pushThreshold <= Math.Abs(axisValue);
        return pushed == 0 ? 0 : crosses ? Math.Sign(pushed) : axisState != AxisState.None ? 2 * Math.Sign(pushed) : 0;
    }
}
