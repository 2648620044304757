namespace Game;

/// <summary>What the camera sees, out of focus, behind a panel.</summary>
public sealed class ImageEffect_BlurBox : Component
{
    Camera? camera;
    Texture? picture;
    Material[] rounds = [];

    /// <summary>By how much the second round reaches further than the first, in points of the small picture; 0: it stays
    /// sharp.</summary>
    public float BlurSize { get; set; } = 0.5f;

    protected override void OnCreate()
    {
        if (BlurSize == 0 || Camera.Main is not { } main || Node.Find<Widget>() is not { } frame) return;
        camera = main;
        picture = DownSample4x();
        rounds = [FourTapCone(picture, 0), FourTapCone(picture, 1)];
        // The panel takes another size when the window does, or the writing over the match.
        new Node("blur", Node).Add<Image>(image =>
            (image.Texture, image.Size, image.Stretch) = (picture, frame.Size, Vector2.One));
    }

    /// <summary>The scene is drawn an eighth as large meanwhile, each point from four samples: that costs less than the sharp
    /// picture did.</summary>
    static Texture DownSample4x()
    {
        const int smaller = 8;
        return new(Math.Max(1, App.Width / smaller), Math.Max(1, App.Height / smaller))
        {
            Repeats = false, Mips = false, Samples = 4,
        };
    }

    /// <summary>Each point becomes the mean of four around it.</summary>
    Material FourTapCone(Texture picture, int iteration)
    {
        float away = BlurSize * iteration + 0.5f;
        Material made = new() { Shader = "BlurBox", TwoSided = true };
        made.Set("_BlurSize", new Vector2(away / picture.Width, away / picture.Height));
        return made;
    }

    protected override void OnEnable()
    {
        if (camera.Alive() is { } seen) (seen.Target, seen.Effects) = (picture, rounds);
    }

    /// <summary>Another panel may take the place of this one, with the sharp picture behind it.</summary>
    protected override void OnDisable()
    {
        if (camera.Alive() is { } seen) (seen.Target, seen.Effects) = (null, []);
    }
}
