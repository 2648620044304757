namespace Game;

/// <summary>Opens the scene of a match: the stadium with camera and HUD, and `Launch`, which loads the match itself.</summary>
static class StadiumScene
{
    /// <summary>Returns the scene of a match, which depends on the size of the pitch.</summary>
    public static EScene GetScene(MatchSetup setup) =>
        GameContent.Instance.Tables.GetMatchDefineByID(setup.Define)?.GroundType switch
        {
            2 => EScene.SceneBattle_2v2,
            3 => EScene.SceneBattle_3v3,
            4 => EScene.SceneBattle_5v5,
            _ => EScene.SceneBattle_new,
        };

    /// <summary>Returns the layout of the stadium. Small pitches of all sizes use the same stadium. A third of all matches are
    /// played in the evening.</summary>
    static string GetLayout(MatchSetup setup) => (GetScene(setup) != EScene.SceneBattle_new, setup.Seed % 3 == 2) switch
    {
        (true, true) => "SceneBattle_small_evening",
        (true, _) => "SceneBattle_small",
        (_, true) => "SceneBattle_evening",
        _ => "SceneBattle_new",
    };

    /// <summary>Replaces the current scene by a stadium, and starts to load the match there.</summary>
    public static void Open(MatchSetup setup)
    {
        // Save the settings first, in case the graphics driver crashes in the match.
        Settings.Save();
        foreach (Node child in App.Scene.Children.ToArray()) child.Destroy();
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Gameing);
        // In a match, multisampling is off unless the user has turned on smooth edges.
        Quality.Multisampling = GameSettings.Instance.SmoothEdges ? 4 : 0;
        Assets.Make(GetLayout(setup), App.Scene);
        // Some layouts lack the following objects.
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
        Launch launch = new Node("Launch").Add<Launch>();
        SceneBundleTable.GetEntry(PanelId.Match)?.Make?.Invoke();
        launch.InitGame(setup);
    }
}
