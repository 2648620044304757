namespace Game;

/// <summary>The stadium behind the menus. Each view is a disabled camera; the stage's own camera moves to the view that a panel
/// asks for. Once it rests, one of the `StagePhotos` replaces it.</summary>
public sealed class MenuStage : Component
{
    const float moveSeconds = 0.6f;
    /// <summary>Camera movements below this many metres are invisible.</summary>
    const float positionTolerance = 0.01f;

    static MenuStage? instance;

    Camera camera = null!;
    StagePhotos photos = null!;
    Light sun = null!;
    readonly Light evening = new();
    Node? currentView;
    Vector3 startPosition, startAngles;
    float startFov, moveTime, restTime;
    Scenery scenery;

    protected override void OnCreate()
    {
        instance = this;
        camera = Node.Require<Camera>("camera");
        sun = Node.Require<Light>("Directional light");
        (evening.Color, evening.Sky, evening.Ground) = (sun.Color, sun.Sky, sun.Ground);
        photos = new(Node, camera);
        // The last match may have been played at dusk.
        Material.Global.Set("dusk", 0f);
        if (currentView == null) Show("Home", true);
    }

    /// <summary>Moves the camera to a view, or jumps there. Unknown names change nothing.</summary>
    public static void ShowView(string view, bool atOnce = false) => instance.Alive()?.Show(view, atOnce);

    bool isLent;

    /// <summary>Lends the stage's camera to other code, which may then move it. `false` takes it back.</summary>
    public static Camera? LendCamera(bool on)
    {
        if (instance.Alive() is not { } stage) return null;
        stage.isLent = on;
        stage.DiscardPhoto();
        return stage.camera;
    }

    Camera? blurCamera;
    readonly Blur softBlur = new(rounds: 1);

    /// <summary>Returns a blurred live image of the stage, for use as a background. `false` releases it.</summary>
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
        Texture image = new(StagePhotos.SoftWidth, StagePhotos.SoftHeight) { Repeats = false, Samples = 4 };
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

    /// <summary>Discards the photo of the current view, when something else has moved the camera.</summary>
    void DiscardPhoto()
    {
        (startPosition, startAngles, startFov, moveTime) = (camera.Node.Position, camera.Node.Angles, camera.Fov, 0);
        if (currentView != null) photos.Discard(currentView);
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

    /// <summary>Replaces the photos after a change of graphics settings, which they do not show yet.</summary>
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
        // Some views have a light of their own. All others have the light of an evening.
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

    void UpdatePhoto() =>
        photos.Update(currentView!, moveTime >= moveSeconds && !MenuFootballers.AreLoading, scenery, restTime);

    protected override void OnDestroy()
    {
        NGraphicsPool.Clear();
        if (instance == this) instance = null;
    }
}
