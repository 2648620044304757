namespace Game;

/// <summary>Passes a widget's pointer and focus events to callbacks, with its node as the argument.</summary>
public sealed class EventTriggerListener : Component
{
    public Action<Node>? onClick { get; set; }
    public Action<Node>? onDown { get; set; }
    public Action<Node>? onEnter { get; set; }
    public Action<Node>? onExit { get; set; }
    public Action<Node>? onUp { get; set; }
    /// <summary>`onSelect`: called when the widget receives the focus. `onUpdateSelect`: called in every tick while it has the
    /// focus.</summary>
    public Action<Node>? onSelect { get; set; }
    public Action<Node>? onUpdateSelect { get; set; }

    Widget? widget;

    /// <summary>Returns the node's listener, and adds one if it has none.</summary>
    public static EventTriggerListener Get(Node node) => node.Find<EventTriggerListener>() ?? node.Add<EventTriggerListener>();

    protected override void OnCreate()
    {
        Node.Touched += Touched;
        widget = Node.Find<Widget>();
        if (widget == null) return;
        widget.Clicked += () => onClick?.Invoke(Node);
        widget.Entered += () => onSelect?.Invoke(Node);
    }

    protected override void OnUpdate()
    {
        if (widget is { Focused: true }) onUpdateSelect?.Invoke(Node);
    }

    protected override void OnDestroy() => Node.Touched -= Touched;

    void Touched(Pointer pointer) => (pointer.Step switch
    {
        PointerStep.Down => onDown,
        PointerStep.Up => onUp,
        PointerStep.Enter => onEnter,
        PointerStep.Leave => onExit,
        _ => null,
    })?.Invoke(Node);
}
