namespace Game;

/// What the camera sees, out of focus, behind a panel. The scene is drawn an eighth as large meanwhile, which costs less than
/// the sharp picture did.
public sealed class ImageEffect_BlurBox : Component
{
    const int smaller = 8;
    static readonly Vector2[] taps = [new(-1, -1), new(-1, 1), new(1, 1), new(1, -1)];

    Camera? camera;
    Texture? picture;

    /// How far the copies lie apart, in points of the small picture; 0: it stays sharp.
    public float BlurSize { get; set; } = 0.75f;

    protected override void OnCreate()
    {
        if (BlurSize == 0 || Camera.Main is not { } main || Node.Find<Widget>() is not { } frame) return;
        camera = main;
        picture = new(Math.Max(1, App.Width / smaller), Math.Max(1, App.Height / smaller))
        {
            Repeats = false, Mips = false, Samples = 4,
        };
        float far = BlurSize * smaller / Canvas.PixelScale;
        for (int i = 0; i < taps.Length; i++)
            new Node("tap", Node).Add<Image>(image =>
            {
                // A little over the edges; each one lets through so much that all count alike.
                image.Texture = picture;
                (image.Size, image.Alpha) = (frame.Size + new Vector2(4 * far), 1f / (i + 1));
                image.At = taps[i] * far - new Vector2(2 * far);
            });
    }

    protected override void OnEnable()
    {
        if (camera.Alive() != null) camera!.Target = picture;
    }

    /// Another panel may take the place of this one, with the sharp picture behind it.
    protected override void OnDisable()
    {
        if (camera.Alive() != null) camera!.Target = null;
    }
}
