namespace Engine;

/// <summary>A slider, or a progress bar if it is not touchable. It fills its child "bar" and moves its child "grip".</summary>
public class Slider : Widget
{
    float value, max = 100;

    public float Value
    {
        get => value;
        set
        {
            this.value = Math.Clamp(value, 0, max);
            UpdateChildren();
        }
    }

    public float Max
    {
        get => max;
        set
        {
            max = MathF.Max(value, 0.0001f);
            UpdateChildren();
        }
    }

    internal override bool BlocksPointer => true;

    protected override void OnCreate()
    {
        base.OnCreate();
        Node.Touched += Drag;
        UpdateChildren();
    }

    /// <summary>Moves the slider by a twentieth of its range, to the left (-1) or right (1).</summary>
    internal override bool HandleSideKey(int direction)
    {
        if (Turned != null || !Touchable) return base.HandleSideKey(direction);
        Move(value + direction * max / 20);
        return true;
    }

    void UpdateChildren()
    {
        if (Node.Find<Image>("bar") is { } bar) bar.Fill = value / max;
        if (Node.Find<Widget>("grip") is { } grip)
            grip.At = new(Size.X * value / max + (grip.Pivot.X - 0.5f) * grip.Size.X, grip.At.Y);
    }

    void Drag(Pointer pointer)
    {
        if (pointer.Step is not (PointerStep.Down or PointerStep.Drag) || Size.X <= 0) return;
        pointer.Target = Node;
        Move(ToLocal(pointer.Screen).X / Size.X * max);
    }

    void Move(float to)
    {
        float old = value;
        Value = to;
        if (old != value) PointerEvents.Invoke(this, Changed, "changed");
    }
}
