using Engine;

namespace Game.Tests;

/// <summary>Layouts name members of C# classes, so the compiler does not notice when one of them is renamed.</summary>
public sealed class LayoutTests : HeadlessGameTest
{
    static readonly string[] addresses =
        ["Card/", "ClipTrail", "Effect/", "PlayerModel/", "RenderTexture/", "SceneBattle_", "SceneLogin", "SceneMain", "ui/",
            "Video/"];

    [Fact]
    public void LayoutsAndTheirMotionsOnlyNameWhatExists()
    {
        string[] layouts = [.. Assets.List("").Where(name => addresses.Any(name.StartsWith) && Assets.Has<Layout>(name))];
        Assert.NotEmpty(layouts);
        foreach (string layout in layouts)
        {
            Node canvas = new Node("canvas").Add<Canvas>().Node;
            Assets.Make(layout, canvas);
            foreach (Node node in canvas.All<Node>())
                foreach (string motion in node.Motions?.Names ?? []) node.Play(motion);
            canvas.Destroy();
        }
        // Warnings arrive with the next tick.
        App.Tick();
        Assert.Empty(warnings);
    }
}
