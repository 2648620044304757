using System.Numerics;

namespace Engine.Tests;

public class SceneTreeTests
{
    static List<string> log = [];

    class LoggingComponent : Component
    {
        internal string Name = "";
        internal int UpdateOrder;
        internal bool Fails;
        public override int Order => UpdateOrder;
        protected override void OnCreate() => log.Add(Name + " create");
        protected override void OnEnable() => log.Add(Name + " enable");
        protected override void OnStart() => log.Add(Name + " start");
        protected override void OnUpdate()
        {
            if (Fails) throw new InvalidOperationException("on purpose");
            log.Add(Name + " update");
        }
        protected override void OnLateUpdate() => log.Add(Name + " late");
        protected override void OnDisable() => log.Add(Name + " disable");
        protected override void OnDestroy() => log.Add(Name + " destroy");
    }

    static string TakeLog()
    {
        string all = string.Join(", ", log);
        log = [];
        return all;
    }

    [Fact]
    public void ComponentCallbacksRunInLifecycleOrder()
    {
        using Stage stage = new();
        log = [];
        Node node = new("a");
        LoggingComponent component = node.Add<LoggingComponent>(x => x.Name = "a");
        Assert.Equal("a create, a enable", TakeLog());
        stage.Tick();
        Assert.Equal("a start, a update, a late", TakeLog());
        node.Active = false;
        stage.Tick();
        Assert.Equal("a disable", TakeLog());
        node.Active = true;
        stage.Tick();
        Assert.Equal("a enable, a update, a late", TakeLog());
        node.Destroy();
        Assert.Equal("a disable, a destroy", TakeLog());
        Assert.Null(component.Alive());
        Assert.Null(App.Find("a"));
    }

    [Fact]
    public void CallbacksRunByOrderThenAgeAndErrorsDoNotStopOthers()
    {
        using Stage stage = new();
        log = [];
        new Node("n").Add<LoggingComponent>(x => (x.Name, x.UpdateOrder) = ("late", 5));
        new Node("n").Add<LoggingComponent>(x => (x.Name, x.Fails) = ("bad", true));
        new Node("n").Add<LoggingComponent>(x => x.Name = "first");
        new Node("n").Add<LoggingComponent>(x => x.Name = "second");
        stage.Tick();
        log = [];
        stage.Tick();
        Assert.Equal("first update, second update, late update, bad late, first late, second late, late late", TakeLog());
        Assert.Contains(stage.Logged, text => text.Contains("on purpose"));
    }

    [Fact]
    public void ChildrenOfAnInactiveNodeStartWhenItIsActivated()
    {
        using Stage stage = new();
        log = [];
        Node above = new("above") { Active = false };
        new Node("below", above).Add<LoggingComponent>(x => x.Name = "b");
        stage.Tick(2);
        Assert.Equal("b create", TakeLog());
        above.Active = true;
        stage.Tick();
        Assert.Equal("b enable, b start, b update, b late", TakeLog());
    }

    [Fact]
    public void PathsFindNodesAndComponents()
    {
        using Stage stage = new();
        Node root = new("root"), head = new("head", new Node("body", root));
        LoggingComponent component = head.Add<LoggingComponent>();
        Assert.Same(component, root.Find<LoggingComponent>("body/head"));
        Assert.Same(root, head.Find<Node>("../.."));
        Assert.Null(root.Find("body/tail"));
        Assert.Single(root.All<LoggingComponent>());
        LoggingComponent standIn = root.Require<LoggingComponent>("body/tail");
        Assert.False(standIn.Running);
    }

    [Fact]
    public void ReparentingCanKeepTheWorldPosition()
    {
        using Stage stage = new();
        Node firstParent = new("one") { Position = new(3, 0, 0), Angles = new(0, 90, 0) },
            secondParent = new("two") { Position = new(0, 5, 1), Scale = new(2) };
        Node child = new("child", firstParent) { Position = new(0, 0, 2) };
        AssertNear(new(5, 0, 0), child.WorldPosition);
        child.Move(secondParent, keepWorldTransform: true);
        AssertNear(new(5, 0, 0), child.WorldPosition);
        AssertNear(new(0, 90, 0), child.WorldAngles);
        secondParent.Position = default;
        AssertNear(new(5, -5, -1), child.WorldPosition);
    }

    [Theory]
    [InlineData(10, 20, 30)]
    [InlineData(-80, 170, -60)]
    [InlineData(0, -90, 0)]
    public void AnglesSurviveTheConversionToAQuaternionAndBack(float pitch, float yaw, float roll) =>
        AssertNear(new(pitch, yaw, roll), Maths.ToAngles(Maths.FromAngles(new(pitch, yaw, roll))));

    [Fact]
    public void LookingAlongADirectionFacesIt()
    {
        foreach (Vector3 direction in new Vector3[] { new(1, 0, 0), new(-1, -2, 3), new(0, 1, 0), new(0, -1, 0) })
            AssertNear(Vector3.Normalize(direction), Vector3.Transform(Vector3.UnitZ, Maths.Look(direction)));
        AssertNear(new(0, 90, 0), Maths.ToAngles(Maths.Look(Vector3.UnitX)));
    }

    [Fact]
    public void CamerasConvertBetweenWorldAndScreenPositions()
    {
        using Stage stage = new();
        Camera camera = new Node("camera") { Position = new(0, 2, -10) }.Add<Camera>();
        Vector3 seen = camera.ToScreen(new(1, 3, 0));
        Assert.True(seen.X > 640 && seen.Y < 360);
        Assert.Equal(10, seen.Z, 3);
        AssertNear(new(1, 3, 0), camera.ToWorld(seen));
        Assert.True(camera.ToScreen(new(0, 0, -20)).Z < 0);
    }

    internal static void AssertNear(Vector3 expected, Vector3 actual) =>
        Assert.True(Vector3.Distance(expected, actual) < 0.01f, $"{actual} instead of {expected}");

    /// <summary>The next user of an image must not see traces of the previous one.</summary>
    [Fact]
    public void PooledImagesAreReset()
    {
        using Stage stage = new();
        FGUIPool.Init();
        Image first = GImagePool.Dequeue("first", App.Scene), other = GImagePool.Dequeue("other", App.Scene);
        var properties = typeof(Image).GetProperties().Where(property => property.SetMethod is { IsPublic: true, IsStatic: false }
            && property.Name is not ("Focused" or "Enabled" or "Scroll")).ToArray();
        Action nothing = static () => { };
        object?[] asNew = [.. properties.Select(property => property.GetValue(other))];
        foreach (var property in properties)
            property.SetValue(first, property.PropertyType switch
            {
                var type when type == typeof(bool) => !(bool)property.GetValue(first)!,
                var type when type == typeof(float) => 0.25f,
                var type when type == typeof(Vector2) => new Vector2(3, 4),
                var type when type == typeof(Vector4) || type == typeof(Vector4?) => new Vector4(1, 2, 3, 4),
                var type when type == typeof(string) => property.Name == "Source" ? "" : "something",
                var type when type.IsEnum => Enum.GetValues(type).GetValue(1),
                var type when type == typeof(Action) => nothing,
                _ => null,
            });
        (first.Node.Angles, first.Node.Scale, first.Node.Layer) = (new(0, 0, 30), new(2), 3);
        GImagePool.Enqueue(first);
        GImagePool.Enqueue(null);
        Assert.False(first.Running);
        Image again = GImagePool.Dequeue("again", App.Scene);
        Assert.Same(first, again);
        Assert.True(again.Running);
        Assert.Equal(asNew, properties.Select(property => property.GetValue(again)));
        Assert.Equal((Vector3.One, 0, "again"), (again.Node.Scale, again.Node.Layer, again.Node.Name));
        // An image with child nodes does not return to the pool, because its next user would get them, too.
        new Node("below", other.Node);
        GImagePool.Enqueue(other);
        Assert.False(other.IsAlive);
        GImagePool.Enqueue(again);
        GImagePool.Clear();
        Assert.False(again.IsAlive);
        FGUIPool.OnDestory();
    }
}
