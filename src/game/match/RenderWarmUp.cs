namespace Game;

/// <summary>Prepares the renderer before kick-off: for a few frames, draws everything that appears only now and then in a match,
/// too small to be seen. Without a GPU, drawing something for the first time takes up to 0.05 s, which would be visible during
/// play.</summary>
sealed class RenderWarmUp : Component
{
    /// <summary>Number of frames to draw. After that, memory use no longer grows.</summary>
    const int frameCount = 5;

    long firstFrame;
    MatchScene scene = null!;

    /// <summary>Runs after the `MatchDirector`, which creates the background blur.</summary>
    public override int Order => 53;

    internal static RenderWarmUp Make(Camera camera, MatchScene scene)
    {
        Node node = new("warm-up", camera.Node) { Position = new(0, 0, 5), Scale = new(0.0001f) };
        Model ball = scene.Ball.Require<Model>();
        Model footballer = scene.Players[0].GetHumanoidInfo().Node.All<Model>().First(model => model.Bones.Length > 0);
        foreach (Material mark in Mark.Looks) Add(ball, mark);
        // The referee's card, the ball's contact shadow when no player casts one nearby, and the ball's trail.
        Add(ball, new() { Shader = "Plain" });
        Add(ball, new() { Shader = "Contact", Blend = Blend.Decal });
        Add(ball, new() { Shader = "Plain", Blend = Blend.Alpha });
        // Two objects, because several equal ones are drawn with the instanced variant of the shader.
        for (int i = 0; i < 2; i++) Add(ball, new() { Shader = "Plain", Blend = Blend.Alpha, Queue = 1 });
        Model trail = Add(footballer, new() { Shader = "Ghost", Blend = Blend.Alpha });
        trail.Bones = [.. footballer.Bones.Select(_ => trail.Node)];

        // Draw a text, particles, and every image of the match panel. Images are drawn both in the scene and on a canvas, as in
        // the match, which also uploads their textures to the GPU.
        Texture line = new(2, 2) { Repeats = false, MipBias = -1 }, crest = new(2, 2);
        MatchPanelView.Instance!.News.PreloadBigBoard();
        IEnumerable<Texture?> panel = MatchPanelView.Instance.Node.All<Image>().Select(image => image.Texture);
        Node screen = new Node("screen", node).Add<Canvas>().Node;
        foreach (Texture? texture in panel.Append(line).Append(crest).Distinct())
            foreach (Node parent in (Node[])[node, screen])
                new Node("picture", parent).Add<Image>(image => (image.Texture, image.Size) = (texture, new(0.001f)));
        new Node("word", node).Add<Text>(word => word.Value = "0");
        new Node("sparks", node).Add<Particles>(sparks =>
            (sparks.Burst, sparks.Size, sparks.Blend, sparks.Texture) = (1, new(0.0001f), Blend.Add,
                Assets.Load<Texture>("Effect/soft")));
        scene.PresentFrame();
        return node.Add<RenderWarmUp>(warmUp =>
            (warmUp.firstFrame, warmUp.scene) = (App.FrameCount, scene));

        Model Add(Model like, Material look)
        {
            Model made = new Node(look.Shader, node).Add<Model>();
            (made.Mesh, made.Material) = (like.Mesh, look);
            return made;
        }
    }

    protected override void OnStart()
    {
        scene.Director!.BlurBackground(true);
        // Without a visible window no frames are drawn, so there is nothing to prepare: end after one second.
        After(1, Node.Destroy);
    }

    protected override void OnDestroy() => scene.Director!.BlurBackground(false);

    /// <summary>Ends after `frameCount` frames. Ticks don't count, because late ticks draw nothing.</summary>
    protected override void OnUpdate()
    {
        // The camera flies to the pitch when play begins. Until then, keep it at the start of that flight.
        scene.Camera.EnterGame();
        if (App.FrameCount >= firstFrame + frameCount) Node.Destroy();
    }
}
