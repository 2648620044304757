namespace Game;

/// <summary>What play begins with, in some pictures before kick-off, with one of each kind of thing that it shows only now and
/// then, too small to be seen. Without a graphics card the first of a kind takes up to 0.05 s, which nobody should notice in an
/// attack.</summary>
sealed class Rehearsal : Component
{
    /// <summary>So long the memory that a picture needs still grows.</summary>
    const int pictures = 5;

    long drawn;
    MatchDirector? director;

    /// <summary>After the director, who knows by then what is behind a man.</summary>
    public override int Order => 53;

    internal static Rehearsal Make(Camera camera, MatchScene scene)
    {
        Node node = new("rehearsal", camera.Node) { Position = new(0, 0, 5), Scale = new(0.0001f) };
        Model ball = scene.Ball.Need<Model>();
        Model footballer = scene.Players[0].GetHumanoidInfo().Node.All<Model>().First(one => one.Bones.Length > 0);
        foreach (Material mark in Mark.Looks) Add(ball, mark);
        // What the referee holds up, the ball's shadow when nobody else's is in the picture, where the ball was a moment ago.
        Add(ball, new() { Shader = "Plain" });
        Add(ball, new() { Shader = "Contact", Blend = Blend.Decal });
        Add(ball, new() { Shader = "Plain", Blend = Blend.Alpha });
        // Two at once have a program of their own.
        for (int i = 0; i < 2; i++) Add(ball, new() { Shader = "Plain", Blend = Blend.Alpha, Queue = 1 });
        Model trail = Add(footballer, new() { Shader = "Ghost", Blend = Blend.Alpha });
        trail.Bones = [.. footballer.Bones.Select(_ => trail.Node)];

        // In the air are names, lines and sparks. The pictures of the match panel come on the screen, too, and so reach the card.
        Texture line = new(2, 2) { Repeats = false, MipBias = -1 }, crest = new(2, 2);
        MatchPanelView.Instance!.RehearseBigBoard();
        IEnumerable<Texture?> panel = MatchPanelView.Instance.Node.All<Image>().Select(image => image.Texture);
        Node screen = new Node("screen", node).Add<Canvas>().Node;
        foreach (Texture? one in panel.Append(line).Append(crest).Distinct())
            foreach (Node where in (Node[])[node, screen])
                new Node("picture", where).Add<Image>(image => (image.Texture, image.Size) = (one, new(0.001f)));
        new Node("word", node).Add<Text>(word => word.Value = "0");
        new Node("sparks", node).Add<Particles>(sparks =>
            (sparks.Burst, sparks.Size, sparks.Blend, sparks.Texture) = (1, new(0.0001f), Blend.Add,
                Assets.Load<Texture>("Effect/soft")));
        scene.PresentFrame();
        return node.Add<Rehearsal>(one => (one.drawn, one.director) = (App.Pictures, camera.Node.Find<MatchDirector>()));

        Model Add(Model like, Material look)
        {
            Model made = new Node(look.Shader, node).Add<Model>();
            (made.Mesh, made.Material) = (like.Mesh, look);
            return made;
        }
    }

    protected override void OnStart()
    {
        director?.Soften(true);
        // Who does not draw need not rehearse.
        After(1, Node.Destroy);
    }

    protected override void OnDestroy() => director?.Soften(false);

    /// <summary>A tick that is late has no picture.</summary>
    protected override void OnUpdate()
    {
        // It stands where its flight to the kick-off begins.
        CameraFollow.Instance?.EnterGame();
        if (App.Pictures >= drawn + pictures) Node.Destroy();
    }
}
