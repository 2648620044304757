using System.Numerics;

namespace Engine.Tests;

public class TouchTests
{
    static void Touch(Vector2 at, bool held) => Engine.PointerEvents.Move(Input.Pointers[0], at, held);

    static Node Screen(string text)
    {
        Node screen = Layout.Parse("screen Canvas\n" + text).Make();
        App.Tick();
        return screen;
    }

    [Fact]
    public void ClicksGoToTheFrontmostWidget()
    {
        using Stage stage = new();
        Node screen = Screen("""
              back   Image at=100,100 size=200,200
                title Text size=200,200 value=word
              front  Image at=200,100 size=200,200
              glass  Image at=100,100 size=300,200 touchable=false
            """);
        string clicked = "";
        foreach (string name in new[] { "back", "front" }) screen.Find<Widget>(name)!.Clicked = () => clicked += name + " ";
        foreach (Vector2 at in new Vector2[] { new(150, 150), new(250, 150), new(50, 50) })
        {
            Touch(at, true);
            Touch(at, false);
        }
        Assert.Equal("back front ", clicked);
        Touch(new(150, 150), true);
        Touch(new(350, 150), false);
        Assert.Equal("back front ", clicked);
    }

    /// <summary>A widget in the middle of the screen must not stay highlighted while the user only uses keys.</summary>
    [Fact]
    public void AnIdleMouseHoversOverNothingUntilItIsUsedAgain()
    {
        using Stage stage = new();
        Widget player = Screen("  player Image at=0,0 size=100,100").Find<Widget>("player")!;
        int clicks = 0, hovers = 0;
        player.Clicked = () => clicks++;
        player.Node.Touched = pointer =>
            hovers += pointer.Step switch { PointerStep.Enter => 1, PointerStep.Leave => -1, _ => 0 };
        Touch(new(50, 50), false);
        Assert.Equal(1, hovers);
        for (int i = 0; i < 4 * App.Rate; i++) Touch(new(50, 50), false);
        Assert.Equal(0, hovers);
        Touch(new(50, 50), true);
        for (int i = 0; i < 4 * App.Rate; i++) Touch(new(50, 50), true);
        Touch(new(50, 50), false);
        Assert.Equal(1, clicks);
        Touch(new(51, 50), false);
        Assert.Equal(1, hovers);
    }

    [Fact]
    public void ExceptionsInClickHandlersAreLoggedAndTheGameContinues()
    {
        using Stage stage = new();
        Widget button = Screen("  play Image at=0,0 size=100,100").Find<Widget>("play")!;
        button.Clicked = () => throw new InvalidOperationException("no team");
        Touch(new(50, 50), true);
        Touch(new(50, 50), false);
        stage.Tick();
        Assert.Contains(stage.Logged, text => text.Contains("play, clicked") && text.Contains("no team"));
    }

    /// <summary>Scripts reference widgets, and widgets reference script functions: a cycle that neither garbage collector can
    /// free.</summary>
    [Fact]
    public void DestroyedWidgetsAndEndedTweensReleaseTheirCallbacks()
    {
        using Stage stage = new();
        Widget widget = Screen("  a Image size=10,10\n    :pages state off on").Find<Widget>("a")!;
        Pages pages = widget.Pages("state");
        widget.Clicked = widget.Changed = pages.Changed = () => { };
        widget.Destroy();
        Assert.True(widget.Clicked == null && widget.Changed == null && pages.Changed == null);

        string calls = "";
        Tween done = Tween.Run(stage, 0.01f, _ => calls += "step "), stopped = Tween.Run(stage, 1, _ => { });
        done.Ended = () => calls += "ended";
        stopped.Started = stopped.Ended = () => { };
        stage.Tick(2);
        stopped.Stop();
        Assert.Equal("step ended", calls);
        Assert.True(done.Ended == null && stopped.Started == null && stopped.Ended == null);
    }

    [Fact]
    public void RotatedAndScaledWidgetsAreHitWhereTheyAreDrawn()
    {
        using Stage stage = new();
        Widget widget = Screen("  a Image at=500,300 size=100,20 pivot=0.5,0.5 scale=2 angles=0,0,90").Find<Widget>("a")!;
        Assert.Same(widget.Node, Engine.PointerEvents.Find(new(500, 390)));
        Assert.Null(Engine.PointerEvents.Find(new(590, 300)));
        Vector2 screen = widget.ToScreen(new(10, 5)), back = widget.ToLocal(screen);
        Assert.True(Vector2.Distance(back, new(10, 5)) < 0.01f);
    }

    [Fact]
    public void AnchoredAndStretchedWidgetsFollowTheSizeOfTheWindow()
    {
        using Stage stage = new();
        Node screen = Screen("  a Image at=1200,10 size=50,50 anchor=1,0\n  b Image size=1280,20 stretch=1,0");
        (App.Width, App.Height) = (2000, 720);
        App.Tick();
        Assert.Equal(new(1920, 10), screen.Find<Widget>("a")!.At);
        Assert.Equal(2000, screen.Find<Widget>("b")!.Size.X);
        Node late = Layout.Parse("c Image at=1200,10 size=50,50 anchor=1,0").Make(screen);
        Assert.Equal(new(1920, 10), late.Find<Widget>()!.At);
        late.Destroy();
        (App.Width, App.Height) = (2560, 1440);
        App.Tick();
        Assert.Same(screen.Find("a"), Engine.PointerEvents.Find(new(2420, 40)));
    }

    [Fact]
    public void SlidersFollowThePointerBeyondTheirEdges()
    {
        using Stage stage = new();
        Slider slider = Screen("  s Slider at=100,100 size=200,20 max=10\n    bar Image size=200,20\n    grip Image size=20,20")
            .Find<Slider>("s")!;
        Touch(new(150, 110), true);
        Assert.Equal(2.5f, slider.Value);
        Touch(new(900, 400), true);
        Assert.Equal((10f, 1f, 190f),
            (slider.Value, slider.Node.Find<Image>("bar")!.Fill, slider.Node.Find<Widget>("grip")!.At.X));
        Touch(new(900, 400), false);
        Touch(new(120, 110), false);
        Assert.Equal(10, slider.Value);
        // For keyboard users, the left and right keys do the same.
        slider.HandleSideKey(-1);
        Assert.Equal(9.5f, slider.Value);
    }

    [Fact]
    public void ControlsCanBeReadByName()
    {
        using Stage stage = new();
        Input.Bind("Pass", "key:S pad:A");
        Input.Bind("Side", "-key:Left key:Right");
        Input.Set("key:S", 1);
        Input.Set("key:Left", 1);
        Assert.False(Input.Held("Pass"));
        stage.Tick();
        Assert.True(Input.Pressed("Pass") && Input.Pressed("key:S"));
        Assert.Equal(-1, Input.Axis("Side"));
        Input.Set("key:Right", 1);
        stage.Tick();
        Assert.True(Input.Held("Pass") && !Input.Pressed("Pass"));
        Assert.Equal(0, Input.Axis("Side"));
        foreach (string key in new[] { "key:S", "key:Left", "key:Right" }) Input.Set(key, 0);
        Input.Set("Side", 0.25f);
        stage.Tick();
        Assert.False(Input.Held("Pass"));
        Assert.Equal(0.25f, Input.Axis("Side"));
        Input.Set("Side", 0);
    }

    [Fact]
    public void TextWrapsIfThereIsRoomAndShrinksOtherwise()
    {
        using Stage stage = new();
        Text text = new Node("t").Add<Text>(x => (x.Value, x.FontSize) = ("one two three four", 20));
        float width = text.Extent.X, height = text.Extent.Y;
        Assert.True(width > 100);
        text.Size = new(width * 0.6f, height * 3);
        Assert.True(text.Extent.X <= text.Size.X && text.Extent.Y > height * 1.9f);
        text.Size = default;
        text.Value = "[color=#f00]one[/color] <color=red,#00f>two</color> three four";
        Assert.Equal(width, text.Extent.X, 1);
        // Four characters would fit, but then the second line would begin with the full stop.
        text.Value = "一二三四。";
        text.Size = new(85, height * 4);
        Assert.InRange(text.Extent.X, 50, 70);
        // Regression: names were broken apart, because there are no spaces around them.
        text.Value = "一二三，word";
        text.Size = new(110, height * 4);
        Assert.InRange(text.Extent.X, 70, 90);
        // The word would fit into the first line, but then the second one would begin with the full stop.
        text.Value = "一二三word。";
        Assert.InRange(text.Extent.X, 50, 75);
    }

    /// <summary>Regression: on systems with none of the game's usual fonts, all text was invisible.</summary>
    [Fact]
    public void AMissingFontIsReplacedByAnInstalledOne() =>
        Assert.Contains(new Font("Missing.ttf,Missing.otf").Faces, face => face.ContainsGlyph('a'));

    /// <summary>Regression: a long Chinese text in large letters froze the game, because it filled the glyph atlas again and
    /// again.</summary>
    [Fact]
    public void ATextWithMoreLettersThanTheAtlasHoldsIsStillLaidOut()
    {
        using Stage stage = new();
        const char firstIdeograph = '\u4e00';
        Text text = new Node("t").Add<Text>(x =>
            (x.Value, x.FontSize) = (string.Concat(Enumerable.Range(firstIdeograph, 200).Select(letter => (char)letter)), 240));
        Assert.InRange(text.Extent.X, 200 * 200, 200 * 260);
    }
}
