namespace Game;

/// The stadium behind the menus. Its camera swings to the view that a panel wants; views are cameras that are switched off.
/// A view tagged "soft" is out of focus.
public sealed class MenuStage : Component
{
    const float swing = 0.6f, drift = 0.2f, widest = 3;
    // So small that what it shows is blurred when it fills the window. Drawn several times, each a little aside, it shows no corners.
    const int softWidth = 160, softHeight = 90, layers = 4;
    const float aside = 5;

    static MenuStage? instance;

    Camera camera = null!;
    Canvas behind = null!;
    readonly Image[] soft = new Image[layers];
    Texture softPicture = null!;
    Node? from, to;
    Vector3 place, way;
    float lens, since, rest;

    protected override void OnCreate()
    {
        instance = this;
        camera = Node.Need<Camera>("camera");
        behind = new Node("behind", Node).Add<Canvas>(x => x.Sorting = -100);
        softPicture = new(softWidth, softHeight) { Samples = 4, Repeats = false };
        for (int i = 0; i < layers; i++)
        {
            soft[i] = new Node("soft", behind.Node).Add<Image>();
            (soft[i].Texture, soft[i].Touchable, soft[i].Alpha) = (softPicture, false, 1f / (i + 1));
        }
        if (to == null) Show("Home", true);
    }

    /// Swings over, or is there at once. A name that is no view changes nothing.
    public static void Look(string view, bool atOnce = false) => instance.Alive()?.Show(view, atOnce);

    bool lent;

    /// Somebody else moves the camera, until he gives it back.
    public static Camera? Lend(bool on)
    {
        if (instance.Alive() is not { } stage) return null;
        stage.lent = on;
        return stage.camera;
    }

    /// Where a point of the stadium is seen, in pixels of the panels.
    public static Vector2 At(Vector3 point)
    {
        if (instance.Alive() is not { } stage) return default;
        Vector3 seen = stage.camera.ToScreen(point);
        return new Vector2(seen.X, seen.Y) / Canvas.PixelScale;
    }

    /// How many pixels of the panels a metre takes there.
    public static float Scale(Vector3 point) => Vector2.Distance(At(point), At(point + new Vector3(0, 0, 1)));

    /// Seats and banners in the colour of the club.
    public static void Wear(Color color)
    {
        Material.Global.Set("home_color", color);
        Focus.Mark = color;
    }

    void Show(string view, bool atOnce)
    {
        if (Node.Find<Camera>("views/" + view) is not { } wanted || to == wanted.Node) return;
        bool jumps = atOnce || to == null || wanted.Node.Tag != to.Tag || wanted.Near != camera.Near;
        (from, to) = (to, wanted.Node);
        (place, way, lens) = (camera.Node.Position, camera.Node.Angles, camera.Fov);
        (camera.Near, camera.View) = (wanted.Near, wanted.View);
        (since, rest) = (jumps ? swing : 0, 0);
        bool blurred = wanted.Node.Tag == "soft";
        camera.Target = blurred ? softPicture : null;
        behind.Visible = blurred;
        Move();
    }

    protected override void OnUpdate()
    {
        for (int i = 0; i < layers; i++)
        {
            Vector2 corner = new(i % 2 == 0 ? -aside : aside, i < 2 ? -aside : aside);
            (soft[i].At, soft[i].Size) = (corner - new Vector2(aside), behind.Size + new Vector2(2 * aside));
        }
        since += App.Delta;
        rest += App.Delta;
        Move();
    }

    /// At rest it looks slowly from side to side.
    void Move()
    {
        if (lent || to?.Find<Camera>() is not { } wanted) return;
        float t = Math.Clamp(since / swing, 0, 1);
        t = t < 0.5f ? 4 * t * t * t : 1 - MathF.Pow(2 - 2 * t, 3) / 2;
        float aside = to.Tag == "still" ? 0 : widest * MathF.Sin(rest * drift / widest);
        camera.Node.Position = Vector3.Lerp(place, to.Position, t);
        camera.Node.Angles = Vector3.Lerp(way, to.Angles + new Vector3(0, aside, 0), t);
        camera.Fov = lens + (wanted.Fov - lens) * t;
    }

    protected override void OnDestroy()
    {
        if (instance == this) instance = null;
    }
}
