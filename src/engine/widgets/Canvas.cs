namespace Engine;

/// <summary>Covers the screen with its widgets. It is 1280 x 720 design pixels large, or more on screens of another
/// shape.</summary>
public class Canvas : Widget
{
    internal static readonly Vector2 MinSize = new(1280, 720);

    static Canvas[]? inOrder;
    int sorting;

    /// <summary>Canvases with higher values are drawn over those with lower ones.</summary>
    public int Sorting
    {
        get => sorting;
        set => (sorting, inOrder) = (value, null);
    }

    public Canvas() => Size = MinSize;

    /// <summary>Pixels of the window per design pixel.</summary>
    public static float PixelScale => MathF.Min(App.Width / MinSize.X, App.Height / MinSize.Y) * Zoom;

    /// <summary>Scale of all widgets. Above 1, they are larger and closer together.</summary>
    public static float Zoom { get; set; } = 1;

    internal static Canvas[] InOrder =>
        inOrder ??= [.. All.OfType<Canvas>().OrderBy(canvas => canvas.Sorting).ThenBy(canvas => canvas.CreationIndex)];

    internal void FitToWindow() => Size = new Vector2(App.Width, App.Height) / PixelScale;

    protected override void OnCreate()
    {
        Node.IgnoresParentTransform = true;
        base.OnCreate();
        FitToWindow();
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        inOrder = null;
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        inOrder = null;
    }
}
