namespace Game;

public enum AxisState
{
    None, Down, Press, Up, DownUp, DownDown, DownLeft, DownRight, PressUp, PressDown, PressLeft, PressRight,
}

public enum AxisTrigger { Down, Press }

/// <summary>One of the two ways that a stick can be pushed.</summary>
public sealed class ETCAxis(string name)
{
    /// <summary>Of the way to where the thumb is, in a second.</summary>
    const float follows = 8;
    const float rests = 0.02f;

    /// <summary>What it sets.</summary>
    public string name { get; set; } = name;
    /// <summary>What moves it while no finger is on the stick, where keys stand in for one.</summary>
    public string inputAxis { get; set; } = name;
    public bool enable { get; set; } = true;
    public bool invertedAxis { get; set; }
    /// <summary>It runs on for a moment.</summary>
    public bool isEnertia { get; set; }
    /// <summary>Beyond it the stick counts as pushed that way.</summary>
    public float axisThreshold { get; set; } = 0.5f;
    public AxisTrigger actionOn { get; set; } = AxisTrigger.Press;
    /// <summary>In a second, at full stick.</summary>
    public float speed { get; set; } = 1;
    /// <summary>How its value grows on the way out.</summary>
    public Ease axisCurve { get; private set; }
    /// <summary>Who is turned and walked by the stick.</summary>
    public Node? directTransform { get; set; }
    /// <summary>Whatever it moves by itself.</summary>
    public Action<float>? directAction { get; set; }

    public float axisValue { get; private set; }
    public float axisSpeedValue { get; private set; }
    public AxisState axisState { get; internal set; }

    internal void InitCurve() => axisCurve = Ease.Linear;

    internal void Update(float raw)
    {
        raw = Math.Sign(raw) * Tween.At(axisCurve, Math.Abs(raw));
        float wanted = !enable ? 0 : invertedAxis ? -raw : raw;
        axisValue = isEnertia ? Maths.Lerp(axisValue, wanted, Math.Min(1, follows * App.Delta)) : wanted;
        if (isEnertia && wanted == 0 && Math.Abs(axisValue) < rests) axisValue = 0;
        axisSpeedValue = axisValue * speed * App.Delta;
    }

    internal void Reset() => (axisValue, axisSpeedValue, axisState) = (0, 0, AxisState.None);

    /// <summary>-1 and 1 on the step over the threshold, -2 and 2 as long as it stays beyond it, else 0.</summary>
    internal int Push(float before)
    {
        float pushed = invertedAxis ? -axisValue : axisValue;
        bool crosses = axisThreshold > Math.Abs(before) && axisThreshold <= Math.Abs(axisValue);
        return pushed == 0 ? 0 : crosses ? Math.Sign(pushed) : axisState != AxisState.None ? 2 * Math.Sign(pushed) : 0;
    }

    internal void Act()
    {
        if (actionOn == AxisTrigger.Press
            || axisState is AxisState.DownUp or AxisState.DownDown or AxisState.DownLeft or AxisState.DownRight)
            directAction?.Invoke(axisSpeedValue);
    }
}
