using System.Globalization;

namespace Game;

/// `./play menu`: pictures of the menus, for whoever works on them.
static class MenuCommand
{
    public static int Run(string[] arguments)
    {
        if (!PlayCommand.OpenWindow((1280, 720))) return 1;
        Quality.Best();
        _ = GameContent.Instance;
        App.Open("SceneMain");
        App.Tick();
        string[] at = arguments.Length > 1 ? arguments[1].Split(',') : ["-20", "6", "-18", "-4", "20", "0"];
        float N(int i) => float.Parse(at[i], CultureInfo.InvariantCulture);
        Node camera = App.Tagged("MainCamera")!;
        camera.Position = new(N(0), N(1), N(2));
        camera.Angles = new(N(3), N(4), 0);
        if (at.Length > 6) camera.Find<Camera>()!.Fov = N(6);
        var manager = new Node("models", App.Root).Add<PlayerModelManager>();
        Canvas canvas = new Node("canvas").Add<Canvas>();
        Simulation.TeamData team = GameContent.Instance.LineUp("ironquay");
        string[] poses = ["crossed", "start", "ball"];
        for (int i = 0; i < 3; i++)
        {
            PlayerModelInfo model = manager.GetPlayerModel(i);
            manager.ShowPlayerModel(model, team.playerData[i * 4 + 1], team);
            if (Environment.GetEnvironmentVariable("POSE") is { } p) manager.PlayAnimatorSetTrigger(model, p.Split(",")[i]);
            new Node("man", canvas.Node).Add<Image>(x => (x.Texture, x.At, x.Size) = (model.image, new(330 + i * 300, 60), new(680, 680)));
        }
        for (int i = 0; i < 60; i++) App.Tick();
        foreach (Animator a in App.Root.All<Animator>()) Console.WriteLine(a.Node.Path + " " + a.Controller?.Name + " " + a.Rig?.Node.Path + " " + a.Rig?.Bones[5].Name + a.Rig?.Bones[5].Angles + a.Rig?.Bones[6].Angles);
        bool done = false;
        App.SavePicture(arguments[0], _ => done = true);
        while (!done) App.Tick();
        App.Stop();
        return 0;
    }
}
