using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>Renders all heads and all kits side by side, for developers who change faces, hair or shirts.</summary>
[Trait("Speed", "slow")]
public sealed class PlayerScreenshots : IDisposable
{
    static readonly string folder = Directory.CreateDirectory(GetOutputPath("people")).FullName;

    readonly Node stage;

    public PlayerScreenshots()
    {
        Assert.True(PlayCommand.OpenWindow((1920, 1080)));
        stage = new("stage", App.Scene);
    }

    public void Dispose() => App.Stop();

    /// <summary>Each head from three directions.</summary>
    [Fact]
    public void EveryHeadIsRendered()
    {
        const int columns = 9;
        float[] angles = [-28, -90, -150];
        Vector4[] skins = [new(0.94f, 0.76f, 0.62f, 1), new(0.85f, 0.63f, 0.49f, 1), new(0.55f, 0.36f, 0.26f, 1)];
        int[] heads = [.. Enumerable.Range(1, 99).Where(head => Assets.Has<Layout>($"PlayerModel/Head/High/{head}/{head}"))];
        int rows = (heads.Length + columns - 1) / columns * angles.Length;
        for (int i = 0; i < heads.Length * angles.Length; i++)
        {
            var (head, view) = (i / angles.Length, i % angles.Length);
            Node man = new("man", stage) { Angles = new(0, angles[view], 0) };
            Vector4 skin = skins[head % skins.Length];
            Wear("Outfield_body", new() { Shader = "Skin", Color = skin });
            Wear("Outfield_shirt",
                new() { Shader = "Kit", Texture = Assets.Load<Texture>("PlayerModel/Shirt/High_n/shirt_white") });
            Assets.Make($"PlayerModel/Head/High/{heads[head]}/{heads[head]}", man)!.Require<Model>().Material.Color = skin;
            AddCamera(man, head % columns, columns, head / columns * angles.Length + view, rows, 1.65f, 0.34f);

            void Wear(string mesh, Material material) => new Node(mesh, man).Add<Model>(part =>
                (part.Mesh, part.Material) = (Assets.Load<Mesh>("PlayerModel/Body/High/" + mesh), material));
        }
        SaveScreenshot("heads");
    }

    /// <summary>Each club's kit from the front and from behind, in the order of the club table, so that each half of the image
    /// shows one league.</summary>
    [Fact]
    public void EveryKitIsRendered()
    {
        const int columns = 8, rows = 4;
        GameContent content = GameContent.Instance;
        AnimClip readyClip = content.Animations.GetClips().Find(clip => clip.GetName() == "movement_ready_a")!;
        TeamData[] clubs = [.. GameContent.GetSquadNames().Select(content.LineUp).OrderBy(team => team.playerData[0].ClubID)];
        for (int i = 0; i < columns * rows; i++)
        {
            var (club, backView) = (clubs[i / 2], i % 2);
            club.SetTeamShirtData(club.ShirtIDPool[0]);
            MatchSimulation match = new(content.Options(1), club, content.LineUp("redmoor"));
            MatchPlayerView man = MatchPlayerView.Make(match.GetTeam(0)!.GetPlayerByIndex(9 + backView)!, new("man", stage));
            BodyPose pose = new();
            pose.Attach(man.GetHumanoidInfo());
            pose.ApplyPoseToBones(new(readyClip, 0, default, true, MathF.PI * backView));
            AddCamera(man.Node.Parent!, i % columns, columns, i / columns, rows, 0.98f, 2.05f);
        }
        SaveScreenshot("clubs");
    }

    /// <summary>Adds a camera that shows only this player, in one cell of the image. `cameraHeight`: its height above the ground;
    /// `viewHeight`: the metres that fit into the cell.</summary>
    void AddCamera(Node man, int column, int columns, int row, int rows, float cameraHeight, float viewHeight)
    {
        new Node("lamp", man) { Angles = new Vector3(36, -38, 0) - man.Angles }.Add<Light>(sun =>
            (sun.Color, sun.Sky, sun.Ground, sun.Shadows) =
                (new(0.88f, 0.81f, 0.72f, 1), new(0.4f, 0.46f, 0.6f, 1), new(0.2f, 0.2f, 0.2f, 1), false));
        new Node("camera", stage) { Position = new(0, cameraHeight, -5) }.Add<Camera>(camera =>
            (camera.Only, camera.Height, camera.View, camera.Background) = (man, viewHeight,
                new((float)column / columns, (float)row / rows, 1f / columns, 1f / rows), new(0.33f, 0.4f, 0.45f, 1)));
    }

    static void SaveScreenshot(string name)
    {
        Quality.UseBest();
        App.Tick();
        App.SaveScreenshot(Path.Combine(folder, name + ".png"));
        App.Tick();
    }
}
