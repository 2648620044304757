namespace Game;

/// <summary>An on-screen button. It holds its control as long as the finger is down, wherever the finger slides.</summary>
public sealed class TouchButton : Component
{
    public string control { get; set; } = "";
    public bool IsHeld { get; private set; }

    protected override void OnCreate() => Node.Touched += pointer =>
    {
        if (pointer.Step == PointerStep.Down) Hold(true);
        else if (pointer.Step == PointerStep.Up) Hold(false);
    };

    protected override void OnDisable()
    {
        if (IsHeld) Hold(false);
    }

    void Hold(bool held)
    {
        IsHeld = held;
        Input.Set(control, held ? 1 : 0);
        // The button may be removed while a finger is on it.
        if (Node.Find<Widget>("plate") is not { } plate) return;
        plate.Visible = held;
        Node.Require<Text>("title").Color = held ? HudStyle.Ink : Color.One;
    }
}
