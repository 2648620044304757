namespace Game;

/// <summary>What the camera sees, out of focus, behind a panel. The scene is drawn an eighth as large meanwhile, which costs less
/// than the sharp picture did.</summary>
public sealed class ImageEffect_BlurBox : Component
{
    const int smaller = 8;

    Camera? camera;
    Texture? picture;
    readonly Blur blur = new();

    /// <summary>How far the samples lie apart, in points of the small picture; 0: it stays sharp.</summary>
    public float BlurSize { get; set; } = 0.5f;

    protected override void OnCreate()
    {
        if (BlurSize == 0 || Camera.Main is not { } main || Node.Find<Widget>() is not { } frame) return;
        camera = main;
        picture = new(Math.Max(1, App.Width / smaller), Math.Max(1, App.Height / smaller))
        {
            Repeats = false, Mips = false, Samples = 4,
        };
        blur.Fit(picture, BlurSize);
        // The panel takes another size when the window does, or the writing over the match.
        new Node("blur", Node).Add<Image>(image =>
            (image.Texture, image.Size, image.Stretch) = (picture, frame.Size, Vector2.One));
    }

    protected override void OnEnable()
    {
        if (camera.Alive() is { } seen) (seen.Target, seen.Effects) = (picture, blur.Effects);
    }

    /// <summary>Another panel may take the place of this one, with the sharp picture behind it.</summary>
    protected override void OnDisable()
    {
        if (camera.Alive() is { } seen) (seen.Target, seen.Effects) = (null, []);
    }
}
