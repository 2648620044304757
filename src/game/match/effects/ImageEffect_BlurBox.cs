namespace Game;

/// <summary>Blurs the camera's view behind a panel.</summary>
public sealed class ImageEffect_BlurBox : Component
{
    Camera? camera;
    Texture? target;
    Material[] passes = [];

    /// <summary>How much further the second blur pass reaches than the first, in pixels of the reduced image. 0: no
    /// blur.</summary>
    public float BlurSize { get; set; } = 0.5f;

    protected override void OnCreate()
    {
        if (BlurSize == 0 || Camera.Main is not { } main || Node.Find<Widget>() is not { } frame) return;
        camera = main;
        target = DownSample4x();
        passes = [FourTapCone(target, 0), FourTapCone(target, 1)];
        // Stretches with the panel, whose size changes with the window and the text size.
        new Node("blur", Node).Add<Image>(image =>
            (image.Texture, image.Size, image.Stretch) = (target, frame.Size, Vector2.One));
    }

    /// <summary>Creates the texture for the scene behind the panel: an eighth of the resolution with four samples per pixel,
    /// which costs less than the sharp image.</summary>
    static Texture DownSample4x()
    {
        const int divisor = 8;
        return new(Math.Max(1, App.Width / divisor), Math.Max(1, App.Height / divisor))
        {
            Repeats = false, HasMipmaps = false, Samples = 4,
        };
    }

    /// <summary>Creates a blur pass in which each pixel becomes the average of four around it.</summary>
    Material FourTapCone(Texture texture, int iteration)
    {
        float away = BlurSize * iteration + 0.5f;
        Material made = new() { Shader = "BlurBox", TwoSided = true };
        made.Set("_BlurSize", new Vector2(away / texture.Width, away / texture.Height));
        return made;
    }

    protected override void OnEnable()
    {
        if (camera.Alive() is { } seen) (seen.Target, seen.Effects) = (target, passes);
    }

    /// <summary>Shows the sharp image again: the next panel may not blur it.</summary>
    protected override void OnDisable()
    {
        if (camera.Alive() is { } seen) (seen.Target, seen.Effects) = (null, []);
    }
}
