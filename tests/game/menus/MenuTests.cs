using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Parts of the menus: player models, the map, dragged cards and animated values.</summary>
public sealed class MenuTests : HeadlessGameTest
{
    [Fact]
    public void AllIntroductionsOfNewPlayersShareOneScene()
    {
        PlayerModelManager models = App.Root.Add<PlayerModelManager>();
        Assert.Null(models.GetOpenCardShowInfo());
        models.LoadPlayerShow(1);
        PlayerModelInfo show = models.GetOpenCardShowInfo()!;
        Assert.Equal("Card01", show.playableDirector!.Asset);
        models.LoadPlayerShow(2);
        Assert.Equal("Card02", show.playableDirector.Asset);

        TeamData team = new(GameContent.Instance.Tables);
        team.playerData.Add(new PlayerData(GameContent.Instance.Tables, 1) { HeadMesh = "1", Number = "9" });
        team.SetTeamShirtPool([1, 2, 3]);
        models.ShowOpenCardPlayerModel(show, team.playerData[0], team);
        Assert.True(show.root!.Active);
        Assert.False(show.oppPlayer!.Active);

        models.LoadPlayerShow(1);
        models.ShowOpenCardPlayerModel(show, team.playerData[0], team);
        string second = GameContent.Instance.Tables.GetTeamShirtByID(2)!.ShirtType;
        Assert.True(show.oppPlayer.Active);
        Assert.Same(Assets.Load<Texture>("PlayerModel/Shirt/High_n/" + second), show.oppShirtMesh!.Material.Texture);

        // Only the latest effect is active.
        models.ShowPlayerCardEffect(show, 4);
        models.ShowPlayerCardEffect(show, 1);
        Assert.Equal([1], Enumerable.Range(0, 5).Where(i => show.cardEffects[i] is { Active: true }));

        models.ResetOpenCardPlayerModel();
        Assert.False(show.root.Active);
        Assert.Null(show.image);
        Assert.Same(show, models.GetOpenCardShowInfo());
        Assert.NotNull(show.image);
        models.ClearPool();
        Assert.False(models.CanShowOpenCardAnim);
        Assert.Null(models.GetOpenCardShowInfo());
    }

    [Fact]
    public void AReleasedPlayerModelIsResetAndReused()
    {
        PlayerModelManager models = App.Root.Add<PlayerModelManager>();
        PlayerData player = new(GameContent.Instance.Tables, 1) { HeadMesh = "1", Number = "9" };
        PlayerModelInfo first = models.GetPlayerModel(), other = models.GetPlayerModel();
        models.ShowPlayerModel(first, player, 1, 1);
        models.ShowPlayerModel(other, player, 1, 1);
        player.Number = "10";
        models.ShowPlayerModel(first, player, 1, 1);
        Assert.Same(Assets.Load<Texture>("PlayerModel/Number/High/number_9"), other.humanoidInfo!.numberMesh!.Material.Texture);
        models.ShowLevelUpEffect(first);
        first.renderCamera!.Fov = 30;
        models.RecylePlayerModel(first);
        models.RecylePlayerModel(first);
        Assert.Null(first.image);
        Assert.Same(first, models.GetPlayerModel());
        Assert.NotNull(first.image);
        // Both the field of view and the level-up effect of the last panel are reset.
        Assert.Equal((other.renderCamera!.Fov, false), (first.renderCamera.Fov, first.lvUpEffect!.Active));
        Assert.NotSame(first, models.GetPlayerModel());
    }

    /// <summary>A panel can close while the pointer is on a player. The next panel that shows this model must not make it
    /// glow.</summary>
    [Fact]
    public void AReusedPlayerModelDoesNotGlow()
    {
        PlayerModelManager models = App.Root.Add<PlayerModelManager>();
        Node panel = new Node("panel").Add<Canvas>().Node;
        Image Picture(string name) => new Node(name, panel).Add<Image>(image => image.Size = new(600, 600));
        PlayerModelInfo model = models.GetPlayerModel();
        Image first = Picture("first"), second = Picture("second");
        model.ShowIn(first);
        Assert.True(first.Contains(new(300, 300)) && !first.Contains(new(40, 300)));
        first.Node.Touched!(new() { Step = PointerStep.Enter });
        Ticks(30);
        Assert.True(Assert.Single(App.Root.All<GlowPrePass>()).Enabled);
        models.RecylePlayerModel(model);
        models.GetPlayerModel().ShowIn(second);
        App.Tick();
        Assert.False(Assert.Single(App.Root.All<GlowPrePass>()).Enabled);
        Assert.Single(App.Root.All<GlowComposite>());
    }

    [Fact]
    public void ShirtsLoadWithoutAnUpdatePackage()
    {
        PlayerModelManager models = App.Root.Add<PlayerModelManager>();
        Assert.False(models.teamLogoAndShirtABLoaded);
        models.LoadTeamLogoAndShirtAB();
        Ticks(5);
        Assert.True(models.teamLogoAndShirtABLoaded);
        Assert.Null(models.GetTeamShirtorLogo("PlayerModel/Shirt/High_n/none", "none.tga"));
        Assert.Null(models.LoadGoFromHotFixAB("../settings.txt"));
        models.Clear();
        Assert.False(models.teamLogoAndShirtABLoaded);
    }

    [Fact]
    public void ANewRouteOnTheMapReplacesTheOldOne()
    {
        Node map = new("map", App.Root), routes = new("ways", map), player = new("player", map);
        foreach (string name in (string[])["east", "north"])
        {
            Node way = new(name, routes);
            for (int i = 1; i <= 3; i++) new Node("point", way).Position = name == "east" ? new(40 * i, 0, 0) : new(0, 40 * i, 0);
        }
        MapView view = map.Add<MapView>(x => (x.player, x.wayView) = (player, routes));
        List<string> arrived = [];
        view.Goto("east", "1", () => arrived.Add("east"));
        Ticks(20);
        view.Goto("north", "1", () => arrived.Add("north"));
        Ticks(200);
        Assert.Equal(["north"], arrived);
        Assert.Equal(new Vector3(0, 120, 0), player.Position);
    }

    [Fact]
    public void TheMapZoomsInWhereTheMarkerArrives()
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
    public void TheStadiumBehindTheMenusIsBrightAfterAnEveningMatch()
    {
        Material.Global.Set("dusk", 1f);
        App.OpenScene("SceneMain");
        App.Tick();
        Assert.Equal(0, Material.Global.Get("dusk").X);
    }

    [Fact]
    public void TheMapMarkerIsUprightAgainAfterItsAnimation()
    {
        Node map = new("map", App.Root), route = new("way", map), player = new("player", map), image = new("Image", player);
        new Node("town", route).Position = new(10, 0, 0);
        image.Angles = new(-46, 0, 0);
        MapView view = map.Add<MapView>(x => (x.player, x.wayView) = (player, map));
        bool arrived = false;
        view.DOPath("way", "2", () => arrived = true);
        Ticks(200, () => arrived);
        Assert.True(arrived);
        Assert.True(Vector3.Distance(new(-46, 0, 0), image.Angles) < 0.1f, $"{image.Angles}");
    }

    [Fact]
    public void AFinishedTweenReleasesItsCallback()
    {
        Tween tween = Run(out WeakReference target);
        Ticks(20);
        GC.Collect();
        Assert.False(target.IsAlive);
        Assert.False(tween.Running);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static Tween Run(out WeakReference target)
        {
            List<float> values = [];
            target = new(values);
            Tween made = TweenUtils.TweenFloat(0, 1, 0.1f, values.Add);
            TweenUtils.OnComplete(made, values.Clear);
            return made;
        }
    }

    [Fact]
    public void AnInvalidColorIndexIsIgnored()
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

    static readonly System.Numerics.Vector2[] triangle = [new(0, 0), new(100, 0), new(0, 100)];

    [Fact]
    public void ADraggedCardIsDroppedOnTheWidgetBelowThePointer()
    {
        Node screen = Layout.Parse("""
            screen Canvas
              pitch Image at=300,0 size=300,300
                place Image size=100,100
              bench Image at=700,0 size=100,300
              card  Image at=0,0 size=60,80
            """).Make();
        App.Tick();
        string dropped = "";
        screen.Find<Widget>("pitch")!.Dropped = data => dropped += data;
        Widget card = screen.Find<Widget>("card")!;
        card.Node.Touched =
            pointer => { if (pointer.Step == PointerStep.Down) CardDragDropManager.inst.StartDrag(card, "Ossel "); };
        foreach (float x in new[] { 350f, 750 })
        {
            Input.Point(card.ToScreen(new(30, 40)), true);
            Assert.True(CardDragDropManager.inst.dragging);
            CardDragDropManager.inst.StartDrag(screen.Find<Widget>("bench"), "nobody");
            Input.Point(new(x, 50), true);
            Assert.Equal(x, card.At.X);
            Input.Point(new(x, 50), false);
            Assert.False(CardDragDropManager.inst.dragging);
        }
        Assert.Equal("Ossel ", dropped);
        UIPolygon town = new Node("town", screen)
            .Add<UIPolygon>(component => (component.Size, component.polygon) = (new(100), triangle));
        Assert.True(town.Hit!(new(20, 20)) && !town.Hit(new(80, 80)));
    }
}
