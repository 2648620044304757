namespace Game;

/// <summary>The stadium behind the menus. Each view is a disabled camera; the stage's own camera moves to the view that a panel
/// asks for. Views tagged "soft" are blurred. Once the camera rests, a photo replaces it, because rendering the stadium again
/// would take most of a tick.</summary>
public sealed class MenuStage : Component
{
    const float moveSeconds = 0.6f, degreesPerSecond = 0.2f, maxDriftAngle = 3;
    /// <summary>Camera movements below this many metres are invisible.</summary>
    const float positionTolerance = 0.01f;
    /// <summary>Blurred images need little resolution.</summary>
    const int softWidth = 192, softHeight = 108;
    /// <summary>A large photo takes as long to render as many frames. A new view's photo is therefore rendered in this many
    /// horizontal bands, one per frame; meanwhile the camera's own image is shown.</summary>
    const int bands = 8;
    /// <summary>Size of the photo relative to the window. The surplus lets it drift from side to side.</summary>
    const float margin = 1.14f;

    /// <summary>The state that photos depend on: the club's colour, whether the stands are filled, the shirt of the players on
    /// the pitch (0: no players), and how often graphics settings have changed.</summary>
    readonly record struct Scenery(Color Club, bool HasCrowd, int Shirt, int SettingsChanges);

    static MenuStage? instance;

    Camera camera = null!, photographer = null!;
    Canvas behind = null!;
    Light sun = null!;
    readonly Light evening = new();
    Image photoImage = null!;
    readonly Blur blur = new(rounds: 1);
    /// <summary>The photo of each view, and the state that it shows.</summary>
    readonly Dictionary<Node, (Texture Image, Scenery? Scenery)> photos = [];
    Node? currentView;
    Vector3 startPosition, startAngles;
    float startFov, moveTime, restTime;
    /// <summary>The current state, and the state when the photo in progress was started.</summary>
    Scenery scenery, photoScenery;
    /// <summary>`App.FrameCount` when the current photo or band was requested. Once it changes, the band is finished.</summary>
    long requestedAtFrame;
    int band;

    protected override void OnCreate()
    {
        instance = this;
        camera = Node.Require<Camera>("camera");
        sun = Node.Require<Light>("Directional light");
        (evening.Color, evening.Sky, evening.Ground) = (sun.Color, sun.Sky, sun.Ground);
        photographer = new Node("photographer", Node).Add<Camera>(x =>
            (x.Enabled, x.Only, x.Sky, x.Background, x.Far, x.Layers) =
                (false, camera.Only, camera.Sky, camera.Background, camera.Far, camera.Layers));
        behind = new Node("behind", Node).Add<Canvas>(x => x.Sorting = -100);
        photoImage = new Node("photo", behind.Node).Add<Image>(x => (x.Touchable, x.Opaque) = (false, true));
        // The last match may have been played at dusk.
        Material.Global.Set("dusk", 0f);
        if (currentView == null) Show("Home", true);
    }

    /// <summary>Moves the camera to a view, or jumps there. Unknown names change nothing.</summary>
    public static void ShowView(string view, bool atOnce = false) => instance.Alive()?.Show(view, atOnce);

    bool isLent;

    /// <summary>Hands over the control of the camera, or takes it back.</summary>
    public static Camera? LendCamera(bool on)
    {
        if (instance.Alive() is not { } stage) return null;
        stage.isLent = on;
        stage.DiscardPhoto();
        return stage.camera;
    }

    Camera? blurCamera;
    readonly Blur softBlur = new(rounds: 1);

    /// <summary>Returns a blurred live image of the stage, as a background for a picture in front of it. `false` releases
    /// it.</summary>
    public static Texture? EnableBlurredImage(bool on)
    {
        if (instance.Alive() is not { } stage) return null;
        if (stage.blurCamera.Alive() is { } before)
        {
            before.Target?.Release();
            before.Node.Destroy();
        }
        stage.blurCamera = null;
        if (!on) return null;
        Texture image = new(softWidth, softHeight) { Repeats = false, Samples = 4 };
        stage.softBlur.SetSize(image, 1);
        stage.blurCamera = new Node("softener", stage.Node).Add<Camera>(x =>
        {
            Camera source = stage.camera;
            (x.Only, x.Sky, x.Background) = (source.Only, source.Sky, source.Background);
            (x.Near, x.Far, x.Layers) = (source.Near, source.Far, source.Layers);
            (x.Target, x.Effects) = (image, stage.softBlur.Effects);
        });
        stage.UpdateBlurCamera();
        return image;
    }

    /// <summary>Keeps the blurred image in step with the camera, which may be moving.</summary>
    void UpdateBlurCamera()
    {
        if (blurCamera.Alive() is not { } soft) return;
        (soft.Node.Position, soft.Node.Angles, soft.Fov) = (camera.Node.Position, camera.Node.Angles, camera.Fov);
    }

    /// <summary>Discards the view's photo, which was taken from another position.</summary>
    void DiscardPhoto()
    {
        (startPosition, startAngles, startFov, moveTime) = (camera.Node.Position, camera.Node.Angles, camera.Fov, 0);
        if (currentView != null && photos.Remove(currentView, out var old)) old.Image.Release();
    }

    /// <summary>Converts a point in the stadium to a position on the panels, in design pixels.</summary>
    public static Vector2 At(Vector3 point)
    {
        if (instance.Alive() is not { } stage) return default;
        Vector3 screen = stage.camera.ToScreen(point);
        return new Vector2(screen.X, screen.Y) / Canvas.PixelScale;
    }

    /// <summary>Design pixels per metre at this point in the stadium.</summary>
    public static float Scale(Vector3 point) => Vector2.Distance(At(point), At(point + new Vector3(0, 0, 1)));

    /// <summary>Sets the club's colour on seats, banners and the focus mark.</summary>
    public static void SetClubColor(Color color)
    {
        Material.Global.Set("home_color", color);
        Focus.Mark = color;
        if (instance.Alive() is { } stage) stage.scenery = stage.scenery with { Club = color };
    }

    /// <summary>Call after a change of graphics settings: the photos still show the old ones.</summary>
    public static void RenewPhotos()
    {
        if (instance.Alive() is { } stage)
            stage.scenery = stage.scenery with { SettingsChanges = stage.scenery.SettingsChanges + 1 };
    }

    /// <summary>Shows players in a moment of a match, as a preview for camera settings. Shirt 0 removes them.</summary>
    public static void ShowPlayers(int shirt)
    {
        if (instance.Alive() is not { } stage) return;
        MenuFootballers.Show(stage.Node, shirt != 0, shirt);
        stage.scenery = stage.scenery with { Shirt = shirt };
    }

    /// <summary>Shows or hides the crowd.</summary>
    public static void ShowCrowd(bool on)
    {
        if (instance.Alive() is not { } stage || stage.Node.Find<Node>("crowd") is not { } crowd || crowd.Active == on) return;
        Material.Global.Set("away_color", new Vector4(1, 1, 1, 1));
        crowd.Active = on;
        stage.scenery = stage.scenery with { HasCrowd = on };
    }

    void Show(string view, bool atOnce)
    {
        if (Node.Find<Camera>("views/" + view) is not { } wanted || currentView == wanted.Node) return;
        bool jumps = atOnce || currentView == null || wanted.Node.Tag != currentView.Tag || wanted.Near != camera.Near;
        currentView = wanted.Node;
        (startPosition, startAngles, startFov) = (camera.Node.Position, camera.Node.Angles, camera.Fov);
        (camera.Near, camera.View) = (wanted.Near, wanted.View);
        // Some views have a light of their own: a match is brighter than an evening without one.
        Light light = wanted.Node.Find<Light>() ?? evening;
        (sun.Color, sun.Sky, sun.Ground) = (light.Color, light.Sky, light.Ground);
        (moveTime, restTime) = (jumps ? moveSeconds : 0, 0);
        MoveCamera();
        UpdatePhoto();
    }

    protected override void OnUpdate()
    {
        moveTime += App.Delta;
        restTime += App.Delta;
        if (photographer.Enabled && App.FrameCount != requestedAtFrame
            && photos.GetValueOrDefault(currentView!).Image is { } done && done == photographer.Target)
        {
            (band, requestedAtFrame) = (band + 1, App.FrameCount);
            if (photographer.RenderedArea.Bottom == 1)
            {
                photos[currentView!] = (done, photoScenery);
                photographer.Enabled = false;
                if (photoScenery == scenery) done.FinishRendering();
            }
        }
        if (isLent && Vector3.Distance(camera.Node.Position, startPosition) > positionTolerance) DiscardPhoto();
        MoveCamera();
        UpdatePhoto();
        UpdateBlurCamera();
    }

    void MoveCamera()
    {
        if (isLent || currentView?.Find<Camera>() is not { } wanted) return;
        float t = Math.Clamp(moveTime / moveSeconds, 0, 1);
        t = t < 0.5f ? 4 * t * t * t : 1 - MathF.Pow(2 - 2 * t, 3) / 2;
        camera.Node.Position = Vector3.Lerp(startPosition, currentView.Position, t);
        camera.Node.Angles = Vector3.Lerp(startAngles, currentView.Angles, t);
        camera.Fov = startFov + (wanted.Fov - startFov) * t;
    }

    /// <summary>Shows the photo while the camera rests, and renders it when it is out of date. The photo drifts slowly from side
    /// to side, as if somebody looked around.</summary>
    void UpdatePhoto()
    {
        bool soft = currentView?.Tag == "soft", still = currentView?.Tag == "still";
        bool rests = moveTime >= moveSeconds && !MenuFootballers.AreLoading;
        bool needsNewPhoto = rests && !soft && photos.GetValueOrDefault(currentView!).Scenery == null;
        (camera.Enabled, behind.Visible) = (!rests || needsNewPhoto, rests && !needsNewPhoto);
        if (!rests || behind.Size.X <= 0)
        {
            photographer.Enabled = false;
            return;
        }
        float scale = still ? 1 : margin;
        (int width, int height) = soft ? (softWidth, softHeight)
            : ((int)(App.Width * camera.View.Width * scale), (int)(App.Height * camera.View.Height * scale));
        var (photo, shownScenery) = photos.GetValueOrDefault(currentView!);
        if (photo?.Width != width || photo.Height != height)
        {
            photo?.Release();
            photos[currentView!] = (photo, shownScenery) = (new(width, height) { Samples = 4, Repeats = false }, null);
        }
        bool isOutdated = shownScenery != scenery;
        if (isOutdated)
        {
            if (photoScenery != scenery || !photographer.Enabled || photographer.Target != photo)
                (photoScenery, requestedAtFrame, band) = (scenery, App.FrameCount, 0);
            (photographer.Target, photographer.Near, photographer.Effects) = (photo, camera.Near, soft ? blur.Effects : []);
            if (soft) blur.SetSize(photo, 1);
            (photographer.Node.Position, photographer.Node.Angles) = (camera.Node.Position, camera.Node.Angles);
            photographer.RenderedArea = needsNewPhoto ? new(0, (float)band / bands, 1, 1f / bands) : new(0, 0, 1, 1);
            photographer.Fov = MathF.Atan(MathF.Tan(camera.Fov * MathF.PI / 360) * scale) * 360 / MathF.PI;
        }
        photographer.Enabled = isOutdated;
        Vector2 size = behind.Size * scale,
            corner = behind.Size * new Vector2(camera.View.X, camera.View.Y) - (size - behind.Size) / 2;
        size *= new Vector2(camera.View.Width, camera.View.Height);
        if (!still)
        {
            float drift = maxDriftAngle * MathF.Sin(restTime * degreesPerSecond / maxDriftAngle);
            corner.X -= MathF.Tan(drift * MathF.PI / 180) * behind.Size.Y / 2 / MathF.Tan(camera.Fov * MathF.PI / 360);
        }
        (photoImage.Texture, photoImage.At, photoImage.Size) = (photo, corner, size);
    }

    protected override void OnDestroy()
    {
        NGraphicsPool.Clear();
        if (instance == this) instance = null;
    }
}
