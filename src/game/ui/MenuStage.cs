namespace Game;

/// <summary>The stadium behind the menus. Its camera swings to the view that a panel wants; views are cameras that are switched
/// off. A view tagged "soft" is out of focus. Where nothing moves a photograph is shown: drawing it again costs most of a
/// tick.</summary>
public sealed class MenuStage : Component
{
    const float swing = 0.6f, drift = 0.2f, widest = 3;
    /// <summary>Metres that nobody sees the camera move.</summary>
    const float nearby = 0.01f;
    /// <summary>What is out of focus needs few points.</summary>
    const int softWidth = 192, softHeight = 108;
    /// <summary>A large photograph takes as long as many pictures: so many ticks share it when a view is new, and the camera
    /// itself is seen meanwhile.</summary>
    const int bands = 8;
    /// <summary>How much more than the window the photograph shows, so that it can be moved.</summary>
    const float margin = 1.14f;

    /// <summary>What photographs show: the club's colour, people on the stands, and the shirts of those who play, or 0.</summary>
    readonly record struct Scenery(Color Club, bool People, int Shirt);

    static MenuStage? instance;

    Camera camera = null!, photographer = null!;
    Canvas behind = null!;
    Light sun = null!;
    readonly Light evening = new();
    Image shown = null!;
    readonly Blur blur = new(rounds: 1);
    /// <summary>Each view's photograph, and what was there when it was taken.</summary>
    readonly Dictionary<Node, (Texture Picture, Scenery? Of)> photos = [];
    Node? to;
    Vector3 place, way;
    float lens, since, rest;
    /// <summary>What is there now, and what was there when the photograph was begun that is being taken.</summary>
    Scenery scenery, begun;
    /// <summary>How many pictures there were then: the next one has it, or its next band.</summary>
    long pictures;
    int band;

    protected override void OnCreate()
    {
        instance = this;
        camera = Node.Need<Camera>("camera");
        sun = Node.Need<Light>("Directional light");
        (evening.Color, evening.Sky, evening.Ground) = (sun.Color, sun.Sky, sun.Ground);
        photographer = new Node("photographer", Node).Add<Camera>(x =>
            (x.Enabled, x.Only, x.Sky, x.Background, x.Far, x.Layers) =
                (false, camera.Only, camera.Sky, camera.Background, camera.Far, camera.Layers));
        behind = new Node("behind", Node).Add<Canvas>(x => x.Sorting = -100);
        shown = new Node("photo", behind.Node).Add<Image>(x => (x.Touchable, x.Opaque) = (false, true));
        // The last match may have been one in the dark.
        Material.Global.Set("dusk", 0f);
        if (to == null) Show("Home", true);
    }

    /// <summary>Swings over, or is there at once. A name that is no view changes nothing.</summary>
    public static void Look(string view, bool atOnce = false) => instance.Alive()?.Show(view, atOnce);

    bool lent;

    /// <summary>Somebody else moves the camera, until he gives it back.</summary>
    public static Camera? Lend(bool on)
    {
        if (instance.Alive() is not { } stage) return null;
        stage.lent = on;
        stage.Moved();
        return stage.camera;
    }

    Camera? softener;
    readonly Blur softBlur = new(rounds: 1);

    /// <summary>What the stage shows, out of focus, for a picture in front of it; off: nobody wants it any more.</summary>
    public static Texture? Soften(bool on)
    {
        if (instance.Alive() is not { } stage) return null;
        if (stage.softener.Alive() is { } before)
        {
            before.Target?.Release();
            before.Node.Destroy();
        }
        stage.softener = null;
        if (!on) return null;
        Texture picture = new(softWidth, softHeight) { Repeats = false, Samples = 4 };
        stage.softBlur.Fit(picture, 1);
        stage.softener = new Node("softener", stage.Node).Add<Camera>(x =>
        {
            Camera seen = stage.camera;
            (x.Only, x.Sky, x.Background) = (seen.Only, seen.Sky, seen.Background);
            (x.Near, x.Far, x.Layers) = (seen.Near, seen.Far, seen.Layers);
            (x.Target, x.Effects) = (picture, stage.softBlur.Effects);
        });
        stage.FollowSoftly();
        return picture;
    }

    /// <summary>The camera may be moving.</summary>
    void FollowSoftly()
    {
        if (softener.Alive() is not { } soft) return;
        (soft.Node.Position, soft.Node.Angles, soft.Fov) = (camera.Node.Position, camera.Node.Angles, camera.Fov);
    }

    /// <summary>The view's photograph was taken from somewhere else.</summary>
    void Moved()
    {
        (place, way, lens, since) = (camera.Node.Position, camera.Node.Angles, camera.Fov, 0);
        if (to != null && photos.Remove(to, out var old)) old.Picture.Release();
    }

    /// <summary>Where a point of the stadium is seen, in pixels of the panels.</summary>
    public static Vector2 At(Vector3 point)
    {
        if (instance.Alive() is not { } stage) return default;
        Vector3 seen = stage.camera.ToScreen(point);
        return new Vector2(seen.X, seen.Y) / Canvas.PixelScale;
    }

    /// <summary>How many pixels of the panels a metre takes there.</summary>
    public static float Scale(Vector3 point) => Vector2.Distance(At(point), At(point + new Vector3(0, 0, 1)));

    /// <summary>Seats and banners in the colour of the club.</summary>
    public static void Wear(Color color)
    {
        Material.Global.Set("home_color", color);
        Focus.Mark = color;
        if (instance.Alive() is { } stage) stage.scenery = stage.scenery with { Club = color };
    }

    /// <summary>A moment of a match, to see what a camera shows; shirt 0 takes it away.</summary>
    public static void Play(int shirt)
    {
        if (instance.Alive() is not { } stage) return;
        MenuFootballers.Show(stage.Node, shirt != 0, shirt);
        stage.scenery = stage.scenery with { Shirt = shirt };
    }

    /// <summary>People on the stands, or nobody.</summary>
    public static void Fill(bool on)
    {
        if (instance.Alive() is not { } stage || stage.Node.Find<Node>("crowd") is not { } crowd || crowd.Active == on) return;
        Material.Global.Set("away_color", new Vector4(1, 1, 1, 1));
        crowd.Active = on;
        stage.scenery = stage.scenery with { People = on };
    }

    void Show(string view, bool atOnce)
    {
        if (Node.Find<Camera>("views/" + view) is not { } wanted || to == wanted.Node) return;
        bool jumps = atOnce || to == null || wanted.Node.Tag != to.Tag || wanted.Near != camera.Near;
        to = wanted.Node;
        (place, way, lens) = (camera.Node.Position, camera.Node.Angles, camera.Fov);
        (camera.Near, camera.View) = (wanted.Near, wanted.View);
        // A match is brighter than an evening without one.
        Light light = wanted.Node.Find<Light>() ?? evening;
        (sun.Color, sun.Sky, sun.Ground) = (light.Color, light.Sky, light.Ground);
        (since, rest) = (jumps ? swing : 0, 0);
        Move();
        Picture();
    }

    protected override void OnUpdate()
    {
        since += App.Delta;
        rest += App.Delta;
        if (photographer.Enabled && App.Pictures != pictures && photos.GetValueOrDefault(to!).Picture is { } done
            && done == photographer.Target)
        {
            (band, pictures) = (band + 1, App.Pictures);
            if (photographer.Drawn.Bottom == 1)
            {
                photos[to!] = (done, begun);
                photographer.Enabled = false;
                if (begun == scenery) done.Finish();
            }
        }
        if (lent && Vector3.Distance(camera.Node.Position, place) > nearby) Moved();
        Move();
        Picture();
        FollowSoftly();
    }

    void Move()
    {
        if (lent || to?.Find<Camera>() is not { } wanted) return;
        float t = Math.Clamp(since / swing, 0, 1);
        t = t < 0.5f ? 4 * t * t * t : 1 - MathF.Pow(2 - 2 * t, 3) / 2;
        camera.Node.Position = Vector3.Lerp(place, to.Position, t);
        camera.Node.Angles = Vector3.Lerp(way, to.Angles, t);
        camera.Fov = lens + (wanted.Fov - lens) * t;
    }

    /// <summary>At rest the photograph goes slowly from side to side, as if somebody looked around.</summary>
    void Picture()
    {
        bool soft = to?.Tag == "soft", still = to?.Tag == "still", rests = since >= swing && !MenuFootballers.AreComing;
        bool waits = rests && !soft && photos.GetValueOrDefault(to!).Of == null;
        (camera.Enabled, behind.Visible) = (!rests || waits, rests && !waits);
        if (!rests || behind.Size.X <= 0)
        {
            photographer.Enabled = false;
            return;
        }
        float more = still ? 1 : margin;
        (int width, int height) = soft ? (softWidth, softHeight)
            : ((int)(App.Width * camera.View.Width * more), (int)(App.Height * camera.View.Height * more));
        var (photo, of) = photos.GetValueOrDefault(to!);
        if (photo?.Width != width || photo.Height != height)
        {
            photo?.Release();
            photos[to!] = (photo, of) = (new(width, height) { Samples = 4, Repeats = false }, null);
        }
        bool takes = of != scenery;
        if (takes)
        {
            if (begun != scenery || !photographer.Enabled || photographer.Target != photo)
                (begun, pictures, band) = (scenery, App.Pictures, 0);
            (photographer.Target, photographer.Near, photographer.Effects) = (photo, camera.Near, soft ? blur.Effects : []);
            if (soft) blur.Fit(photo, 1);
            (photographer.Node.Position, photographer.Node.Angles) = (camera.Node.Position, camera.Node.Angles);
            photographer.Drawn = waits ? new(0, (float)band / bands, 1, 1f / bands) : new(0, 0, 1, 1);
            photographer.Fov = MathF.Atan(MathF.Tan(camera.Fov * MathF.PI / 360) * more) * 360 / MathF.PI;
        }
        photographer.Enabled = takes;
        Vector2 size = behind.Size * more,
            corner = behind.Size * new Vector2(camera.View.X, camera.View.Y) - (size - behind.Size) / 2;
        size *= new Vector2(camera.View.Width, camera.View.Height);
        if (!still)
            corner.X -= MathF.Tan(widest * MathF.Sin(rest * drift / widest) * MathF.PI / 180) * behind.Size.Y / 2
                / MathF.Tan(camera.Fov * MathF.PI / 360);
        (shown.Texture, shown.At, shown.Size) = (photo, corner, size);
    }

    protected override void OnDestroy()
    {
        NGraphicsPool.Clear();
        if (instance == this) instance = null;
    }
}
