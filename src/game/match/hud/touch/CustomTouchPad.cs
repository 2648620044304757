namespace Game;

/// <summary>An area of the screen whose touches are forwarded to the stick.</summary>
public sealed class CustomTouchPad : Component
{
    public Node? joyStick { get; set; }

    protected override void OnCreate() => Node.Touched += pointer =>
    {
        if (joyStick == null) return;
        if (pointer.Step == PointerStep.Down) pointer.Target = joyStick;
        if (pointer.Step is PointerStep.Down or PointerStep.Drag or PointerStep.Up) joyStick.Touched?.Invoke(pointer);
    };
}
