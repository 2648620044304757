using Simulation;

namespace Game;

/// <summary>Players frozen in a moment of a match, on the stage of the menus: they show users what a camera setting looks
/// like.</summary>
public sealed class MenuFootballers : Component
{
    const int ownPlayerCount = 9;
    const string running = "movement_sprint_000", dribbling = "ballcontrol_sprint_000", waiting = "movement_ready_a";

    static MenuFootballers? shown;

    bool isComplete;

    /// <summary>Whether players are still being added. Until then no photo is taken.</summary>
    public static bool AreLoading => shown.Alive() is { isComplete: false };

    /// <summary>Position, heading in degrees, clip and clip time of each player, own team first. The first one has the
    /// ball.</summary>
    static readonly (float X, float Z, float Heading, string Clip, float Time)[] players =
    [
        (5, -3, 80, dribbling, 180), (-2, 10, 95, running, 60), (-7, 2, 100, running, 320), (23, -2, 70, waiting, 0),
        (21, -8, 85, running, 250),
        (23, 13, 100, running, 120), (28, -20, 60, running, 20), (8, -17, 75, running, 400), (37, 3, 90, running, 200),
        (14.5f, 4.5f, 250, running, 100), (10, -6, 290, running, 330), (30, 8, 240, running, 10), (33, 1, 265, waiting, 300),
        (39, -12, 280, running, 150),
        (-5, 21, 200, running, 90), (43, 16, 250, running, 260),
    ];

    /// <summary>Shows or removes the players. `shirt` is the row of `TeamShirt` that the own team wears; the opponents' shirts
    /// differ.</summary>
    public static void Show(Node stage, bool show, int shirt)
    {
        if (shown.Alive() is { } old) old.Node.Destroy();
        shown = show ? new Node("footballers", stage).Add<MenuFootballers>() : null;
        shown?.Run(shown.Build(shirt));
    }

    IEnumerator<Wait> Build(int shirt)
    {
        Config.Table tables = GameContent.Instance.Tables;
        Config.TeamShirtDefine first = tables.GetTeamShirtByID(1)!, own = tables.GetTeamShirtByID(shirt) ?? first;
        Config.TeamShirtDefine opponents = own.ShirtType == first.ShirtType ? tables.GetTeamShirtByID(3)! : first;
        for (int i = 0; i < players.Length; i++)
        {
            // One player per tick, so that the menus stay responsive.
            if (i > 0) yield return Wait.NextTick;
            Make(i, i < ownPlayerCount ? own : opponents);
        }
        Node ball = new("ball", Node)
        { Position = new(players[0].X + 1.1f, 0.11f, players[0].Z - 0.2f), Scale = GameDefines.kBallNormalScale };
        ball.Add<Model>(x => (x.Mesh, x.Material, x.Casts) = (Assets.Load<Mesh>("Scene/ball"),
            new() { Shader = "Ball", Texture = Assets.Load<Texture>("Scene/ball") }, true));
        isComplete = true;
    }

    void Make(int i, Config.TeamShirtDefine row)
    {
        var (x, z, heading, clip, time) = players[i];
        if (Assets.Make("PlayerModel/Outfield_Low", Node) is not { } player) return;
        // Unrotated models face the stand.
        player.Angles = new(0, heading - 180, 0);
        Node body = player.Require<Node>("Position");
        body.Require<Model>("shirt").Material.Texture = PlayerKit.LoadShirt("PlayerModel/Shirt/Low_n/", row.ShirtType, i % 3);
        Material number = body.Require<Model>("number").Material;
        PlayerKit.SetNumber(number, i % ownPlayerCount + 2);
        number.Color = PlayerKit.ToColor(FloatColor.ColorFromList(row.ShirtNoColor));
        foreach (string unused in (string[])["name", "label", "leader"]) body.Require<Node>(unused).Active = false;
        Color skin = PlayerKit.ToColor(skins[i % skins.Length]);
        body.Require<Model>("body").Material.Color = skin;
        SHumanoidInfo rig = player.Find<SHumanoidInfo>() ?? player.Add<SHumanoidInfo>();
        if (Assets.Make("PlayerModel/Head/Low/default/Prefab/default", body) is { } head)
        {
            rig.Bind(head);
            if (head.Find<Model>() is { } face) face.Material.Color = skin;
        }
        BodyPose pose = new();
        pose.Attach(rig);
        if (GameContent.Instance.Animations.GetClips().Find(candidate => candidate.GetName() == clip) is { } found)
            pose.ApplyPoseToBones(new(found, time, new(x, 0, z), true));
    }

    static readonly FloatColor[] skins = [new(0.85f, 0.63f, 0.49f, 1), new(0.55f, 0.36f, 0.26f, 1), new(0.94f, 0.76f, 0.62f, 1),
        new(0.38f, 0.25f, 0.18f, 1)];
}
