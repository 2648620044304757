using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Parts of the menus: player models, the map and animated values.</summary>
public sealed class MenuTests : GameWithoutWindow
{
    [Fact]
    public void OneSceneServesEveryShowOfANewcomer()
    {
        PlayerModelManager men = App.Root.Add<PlayerModelManager>();
        Assert.Null(men.GetOpenCardShowInfo());
        men.LoadPlayerShow(1);
        PlayerModelInfo show = men.GetOpenCardShowInfo()!;
        Assert.Equal("Card01", show.playableDirector!.Asset);
        men.LoadPlayerShow(2);
        Assert.Equal("Card02", show.playableDirector.Asset);

        TeamData team = new(GameContent.Instance.Tables);
        team.playerData.Add(new PlayerData(GameContent.Instance.Tables, 1) { HeadMesh = "1", Number = "9" });
        team.SetTeamShirtPool([1, 2, 3]);
        men.ShowOpenCardPlayerModel(show, team.playerData[0], team);
        Assert.True(show.root!.Active);
        Assert.False(show.oppPlayer!.Active);

        men.LoadPlayerShow(1);
        men.ShowOpenCardPlayerModel(show, team.playerData[0], team);
        string second = GameContent.Instance.Tables.GetTeamShirtByID(2)!.ShirtType;
        Assert.True(show.oppPlayer.Active);
        Assert.Same(Assets.Load<Texture>("PlayerModel/Shirt/High_n/" + second), show.oppShirtMesh!.Material.Texture);

        // Only the latest effect is active.
        men.ShowPlayerCardEffect(show, 4);
        men.ShowPlayerCardEffect(show, 1);
        Assert.Equal([1], Enumerable.Range(0, 5).Where(i => show.cardEffects[i] is { Active: true }));

        men.ResetOpenCardPlayerModel();
        Assert.False(show.root.Active);
        Assert.Null(show.image);
        Assert.Same(show, men.GetOpenCardShowInfo());
        Assert.NotNull(show.image);
        men.ClearPool();
        Assert.False(men.CanShowOpenCardAnim);
        Assert.Null(men.GetOpenCardShowInfo());
    }

    [Fact]
    public void AManWhoIsGivenBackServesTheNextPanelAndKeepsTheNumbersOfOthers()
    {
        PlayerModelManager men = App.Root.Add<PlayerModelManager>();
        PlayerData nine = new(GameContent.Instance.Tables, 1) { HeadMesh = "1", Number = "9" };
        PlayerModelInfo first = men.GetPlayerModel(), other = men.GetPlayerModel();
        men.ShowPlayerModel(first, nine, 1, 1);
        men.ShowPlayerModel(other, nine, 1, 1);
        nine.Number = "10";
        men.ShowPlayerModel(first, nine, 1, 1);
        Assert.Same(Assets.Load<Texture>("PlayerModel/Number/High/number_9"), other.humanoidInfo!.numberMesh!.Material.Texture);
        men.ShowLevelUpEffect(first);
        first.renderCamera!.Fov = 30;
        men.RecylePlayerModel(first);
        men.RecylePlayerModel(first);
        Assert.Null(first.image);
        Assert.Same(first, men.GetPlayerModel());
        Assert.NotNull(first.image);
        // Both the field of view and the level-up effect of the last panel are reset.
        Assert.Equal((other.renderCamera!.Fov, false), (first.renderCamera.Fov, first.lvUpEffect!.Active));
        Assert.NotSame(first, men.GetPlayerModel());
    }

    /// <summary>A panel can close while the pointer is on a player.</summary>
    [Fact]
    public void WhoGlowedInOnePanelIsDarkInTheNext()
    {
        PlayerModelManager men = App.Root.Add<PlayerModelManager>();
        Node panel = new Node("panel").Add<Canvas>().Node;
        Image Picture(string name) => new Node(name, panel).Add<Image>(one => one.Size = new(600, 600));
        PlayerModelInfo man = men.GetPlayerModel();
        Image first = Picture("first"), second = Picture("second");
        men.ShowIn(man, first);
        Assert.True(first.Contains(new(300, 300)) && !first.Contains(new(40, 300)));
        first.Node.Touched!(new() { Step = PointerStep.Enter });
        Ticks(30);
        Assert.True(Assert.Single(App.Root.All<GlowPrePass>()).Enabled);
        men.RecylePlayerModel(man);
        men.ShowIn(men.GetPlayerModel(), second);
        App.Tick();
        Assert.False(Assert.Single(App.Root.All<GlowPrePass>()).Enabled);
        Assert.Single(App.Root.All<GlowComposite>());
    }

    [Fact]
    public void ShirtsComeWithoutAPackageToo()
    {
        PlayerModelManager men = App.Root.Add<PlayerModelManager>();
        Assert.False(men.teamLogoAndShirtABLoaded);
        men.LoadTeamLogoAndShirtAB();
        Ticks(5);
        Assert.True(men.teamLogoAndShirtABLoaded);
        Assert.Null(men.GetTeamShirtorLogo("PlayerModel/Shirt/High_n/none", "none.tga"));
        Assert.Null(men.LoadGoFromHotFixAB("../settings.txt"));
        men.Clear();
        Assert.False(men.teamLogoAndShirtABLoaded);
    }

    [Fact]
    public void ANewWalkOnTheMapEndsTheOldOne()
    {
        Node place = new("map", App.Root), ways = new("ways", place), player = new("player", place);
        foreach (string name in (string[])["east", "north"])
        {
            Node way = new(name, ways);
            for (int i = 1; i <= 3; i++) new Node("point", way).Position = name == "east" ? new(40 * i, 0, 0) : new(0, 40 * i, 0);
        }
        MapView map = place.Add<MapView>(x => (x.player, x.wayView) = (player, ways));
        List<string> arrived = [];
        map.Goto("east", "1", () => arrived.Add("east"));
        Ticks(20);
        map.Goto("north", "1", () => arrived.Add("north"));
        Ticks(200);
        Assert.Equal(["north"], arrived);
        Assert.Equal(new Vector3(0, 120, 0), player.Position);
    }

    [Fact]
    public void TheMapComesNearerWhereTheMarkerHasArrived()
    {
        Node table = Layout.Parse("""
            table          Widget size=1400,1160 pivot=0.5,0.5  MapView map=map player=map/player wayView=map/ways
              map          Widget size=1400,1160 pivot=0.5,0.5 at=700,580
                ways       Widget at=700,580
                  home
                    town   position=100,250,0
                player     Widget at=700,580
            """).Make();
        MapView map = table.Find<MapView>()!;
        Vector3 town = table.Find("map/ways/home/town")!.WorldPosition;
        bool arrived = false;
        map.Goto("home", "1", () => arrived = true);
        Ticks(300, () => arrived);
        Assert.True(arrived);
        Assert.Equal(1.5f, map.map!.Scale.X);
        Assert.True(Vector3.Distance(town, map.player!.WorldPosition) < 0.001f, $"{town} is at {map.player.WorldPosition}");
    }

    [Fact]
    public void TheStandsBehindTheMenusAreLitAfterAMatchInTheDark()
    {
        Material.Global.Set("dusk", 1f);
        App.Open("SceneMain");
        App.Tick();
        Assert.Equal(0, Material.Global.Get("dusk").X);
    }

    [Fact]
    public void TheMarkerStillStandsUprightAfterItHasWiggled()
    {
        Node place = new("map", App.Root), way = new("way", place), player = new("player", place), image = new("Image", player);
        new Node("town", way).Position = new(10, 0, 0);
        image.Angles = new(-46, 0, 0);
        MapView map = place.Add<MapView>(x => (x.player, x.wayView) = (player, place));
        bool arrived = false;
        map.DOPath("way", "2", () => arrived = true);
        Ticks(200, () => arrived);
        Assert.True(arrived);
        Assert.True(Vector3.Distance(new(-46, 0, 0), image.Angles) < 0.1f, $"{image.Angles}");
    }

    [Fact]
    public void AValueThatHasArrivedLetsGoOfWhoWantedIt()
    {
        Tween tween = Run(out WeakReference wanted);
        Ticks(20);
        GC.Collect();
        Assert.False(wanted.IsAlive);
        Assert.False(tween.Running);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static Tween Run(out WeakReference wanted)
        {
            List<float> values = [];
            wanted = new(values);
            Tween made = TweenUtils.TweenFloat(0, 1, 0.1f, values.Add);
            TweenUtils.OnComplete(made, values.Clear);
            return made;
        }
    }

    [Fact]
    public void ALookThatIsNotThereChangesNothing()
    {
        Image picture = new Node("picture").Add<Image>();
        UGUIColorSelector colours = picture.Node.Add<UGUIColorSelector>(x => x.color = [new(1, 0, 0, 1), new(0, 1, 0, 1)]);
        colours.NextValue();
        Assert.Equal(new(0, 1, 0, 1), picture.Color);
        colours.index = 7;
        Assert.Equal(1, colours.index);
        colours.NextValue();
        Assert.Equal(new(1, 0, 0, 1), picture.Color);
    }
}
