namespace Game;

/// <summary>Loads the stadium scene, and adds required objects that its layout lacks.</summary>
static class BattleScene
{
    /// <summary>Every third match is played in the evening.</summary>
    static string Name => (IsSmall, MatchSetup.Next.Seed % 3 == 2) switch
    {
        (true, true) => "SceneBattle_small_evening",
        (true, _) => "SceneBattle_small",
        (_, true) => "SceneBattle_evening",
        _ => "SceneBattle_new",
    };

    static bool IsSmall => MatchSetup.Next.Define > 1
        && GameContent.Instance.Tables.GetMatchDefineByID(MatchSetup.Next.Define) is { GroundType: > 1 };

    public static void Open() => Open(Name);

    /// <summary>Opens the default scene if there is none with this name.</summary>
    public static void Open(string scene)
    {
        // Saved first, in case the graphics driver crashes in the match.
        Settings.Save();
        foreach (Node child in App.Scene.Children.ToArray()) child.Destroy();
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Gameing);
        // Anti-aliasing is off during a match (the whole image is smoothed instead), unless the user has turned it on.
        Quality.Multisampling = GameSettings.Instance.SmoothEdges ? 4 : 0;
        Assets.Make(scene != "SceneBattle_new" && Assets.Has<Layout>(scene) ? scene : Name, App.Scene);
        Node ball = App.Find("Ball") ?? new Node("Ball");
        BallAverage average = App.Scene.All<BallAverage>().FirstOrDefault() ?? new Node("BallAverage").Add<BallAverage>();
        average.target ??= ball;
        if (CameraFollow.Instance.Alive() == null)
        {
            Node camera = new("camera") { Tag = "MainCamera" };
            camera.Add<Camera>();
            camera.Add<CameraFollow>();
        }
        CameraFollow.Instance!.target ??= average.Node;
        CameraFollow.Instance.targetball ??= ball;
        if (Launch.Instance.Alive() == null) new Node("Launch").Add<Launch>();
        SceneBundleTable.GetEntry(PanelId.Match)?.Make?.Invoke();
    }
}
