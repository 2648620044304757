using System.Numerics;

namespace Engine.Tests;

public class LayoutTests
{
    public sealed class Bar : Component
    {
        public Node? Target { get; set; }
        public Vector3[] Path { get; set; } = [];
        internal int Pressed;
        internal bool HadWholeTree;
        protected override void OnCreate() => HadWholeTree = Target != null && Node.Find("n4/late") != null;
        void OnPause() => Pressed++;
    }

    const string panel = """
        # A comment.
        playBack      Widget at=0,620 size=1280,100 Bar target=n4 path=1,2,3;4,5,6        # the bar under a replay
          n2          Slider at=200,36 size=760,24
            grip      Image  size=40,40 color=#f00
          n4          Image  at=1000,20 size=56,56 alpha=0.5 clicked=Bar.OnPause
            :pages button playing paused
            :when button=paused alpha=1 size.x=70
            late      Text   value="two words" fontsize=30 align=center,top
          :motion in
            at        0,720 > 0,620   0.5 Linear
            n4.alpha  0 > 1           0.2 after 0.5
        """;

    [Fact]
    public void LayoutsCreateTheTreeTheyDescribe()
    {
        using Stage stage = new();
        Node canvas = new Node("canvas").Add<Canvas>().Node;
        Node bar = Layout.Parse(panel).Make(canvas);
        Assert.Equal(["n2", "n4"], bar.Children.Select(x => x.Name));
        Assert.Equal(new(0, 620), bar.Find<Widget>()!.At);
        Assert.Equal(new Vector3(200, -36, 0), bar.Find("n2")!.Position);
        Text late = bar.Find<Text>("n4/late")!;
        Assert.Equal(("two words", Align.Center | Align.Top), (late.Value, late.Align));
        Assert.Equal(new Vector4(1, 0, 0, 1), bar.Find<Image>("n2/grip")!.Color);
        Bar component = bar.Find<Bar>()!;
        Assert.True(component.HadWholeTree, "the tree was not complete when the component was created");
        Assert.Equal([new(1, 2, 3), new(4, 5, 6)], component.Path);
        bar.Find<Image>("n4")!.Click();
        Assert.Equal(1, component.Pressed);
    }

    [Fact]
    public void ValuesInLayoutSyntaxCanBeParsed()
    {
        using Stage stage = new();
        Assert.True(Layout.TryParseValue(typeof(Vector2), "0,620", out object? place) && place is Vector2 { Y: 620 });
        Assert.True(Layout.TryParseValue(typeof(Ease), "outback", out object? ease) && ease is Ease.OutBack);
        foreach (var (type, text) in new[]
            { (typeof(Ease), "OutBak"), (typeof(float), "1,2,x"), (typeof(Node), "n2"), (typeof(Action), "Bar.OnPause") })
            Assert.False(Layout.TryParseValue(type, text, out _), $"\"{text}\" was read");
    }

    [Fact]
    public void WidgetsWithoutAPositionStartInTheCornerOfTheirParent()
    {
        using Stage stage = new();
        Node badge = Layout.Parse("badge Image size=60,40 pivot=0.5,0.5\n  text Text size=60,40")
            .Make(new Node("canvas").Add<Canvas>().Node);
        Assert.Equal(new(-30, 20, 0), badge.Find("text")!.Position);
        badge.Find<Widget>()!.Size = new(100, 40);
        Assert.Equal(default, badge.Find<Widget>("text")!.At);
    }

    [Fact]
    public void PagesApplyTheirValuesWhileSelected()
    {
        using Stage stage = new();
        Image image = Layout.Parse(panel).Make().Find<Image>("n4")!;
        Pages button = image.Pages("button");
        Assert.Equal("playing", button.Name);
        button.Name = "paused";
        Assert.Equal((1f, new(70, 56)), (image.Alpha, image.Size));
        button.Index = 0;
        Assert.Equal((0.5f, new(56, 56)), (image.Alpha, image.Size));
    }

    [Fact]
    public void MotionsApplyTheirStartValuesAtOnceAndTheirEndValuesLast()
    {
        using Stage stage = new();
        Node bar = Layout.Parse(panel).Make(new Node("canvas").Add<Canvas>().Node);
        Widget widget = bar.Find<Widget>()!, image = bar.Find<Widget>("n4")!;
        bool ended = false;
        bar.Play("in").Ended = () => ended = true;
        Assert.Equal((720f, 0f), (widget.At.Y, image.Alpha));
        stage.Tick(15);
        Assert.Equal(620, widget.At.Y, 2);
        Assert.False(ended);
        stage.Tick(6);
        Assert.Equal(1, image.Alpha);
        Assert.True(ended);
    }

    [Theory]
    [InlineData("a Widgit at=1,2", "Widgit")]
    [InlineData("b Widget att=1,2", "att")]
    [InlineData("c Widget at=x", "\"x\"")]
    [InlineData("d Widget clicked=Bar.Nothing", "Bar.Nothing")]
    [InlineData("e Widget\n  :pages light on off\n  :when light=onn alpha=0", "\"onn\"")]
    public void ErrorsAreLoggedByNameAndBreakNothing(string text, string name)
    {
        using Stage stage = new();
        Node made = Layout.Parse(text, "layout of " + name).Make();
        stage.Tick();
        Assert.True(made.IsAlive);
        Assert.Contains(stage.Logged, line => line.Contains(name));
    }

    [Fact]
    public void MaterialsAcceptTheParametersOfTheirShader()
    {
        using Stage stage = new();
        Model model = Layout.Parse("grass Model material=Plain material.color=red material.stripes=5").Make().Find<Model>()!;
        Assert.Equal(("Plain", 5f), (model.Material.Shader, model.Material.Get("stripes").X));
    }

    /// <summary>Regression: the letters of an Arabic club's name were not joined, and ran from left to right.</summary>
    [Theory]
    [InlineData("FC Redmoor 7", "FC Redmoor 7")]
    [InlineData("\u0633\u0644\u0627\u0645", "\ufee1\ufefc\ufeb3")]
    [InlineData("FC \u0628\u0627\u0628 19 \u0628\u064e\u0628 7", "FC \ufe90\ufe91 19 \ufe8f\ufe8e\ufe91 7")]
    [InlineData("\u05d0\u05d1", "\u05d1\u05d0")]
    public void RightToLeftTextIsReorderedForDrawing(string typed, string drawn) =>
        Assert.Equal(drawn, RightToLeft.Order(typed));
}
