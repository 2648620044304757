using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>On-screen joysticks and buttons, without a match.</summary>
public sealed class TouchTests : HeadlessGameTest
{
    static readonly (ButtonFunction, string)[] attack =
        [(ButtonFunction.e_ButtonFunction_ShortPass, "Pass"), (ButtonFunction.e_ButtonFunction_Sprint, "Speed")];
    /// <summary>Positions of the pass button and of the sprint stick in the window.</summary>
    static readonly Vector2 pass = new(1148, 604), sprint = new(1168, 484);

    readonly Pointer left = new() { Id = 1 }, right = new() { Id = 2 };
    readonly Node screen;
    readonly TouchLayer layer;

    public TouchTests()
    {
        screen = new("screen");
        screen.Add<Canvas>();
        layer = new(screen, Vector4.One, () => { }, _ => { });
    }

    ETCJoystick Stick => screen.Require<ETCJoystick>("Canvas_Touch/New Joystick");

    /// <summary>Shows the controls for a team with the ball. The mouse then counts as a finger.</summary>
    void ShowLayer()
    {
        layer.Show();
        for (int i = 0; i < 10; i++)
        {
            layer.Update(attack, true, null, false);
            App.Tick();
        }
        Assert.True(layer.IsShown);
    }

    static void Move(Pointer pointer, Vector2 at, bool held)
    {
        Engine.PointerEvents.Move(pointer, at, held);
        Ticks(2);
    }

    [Fact]
    public void TheStickPointsToTheFinger()
    {
        ShowLayer();
        Move(left, new(300, 400), true);
        // Exactly in the centre, there is no direction, and no NaN either.
        Move(left, new(300.2f, 400), true);
        Assert.Equal(0, Input.Axis("Horizontal"));
        Move(left, new(420, 400), true);
        Assert.Equal((1f, 0f), (Input.Axis("Horizontal"), Input.Axis("Vertical")));
        // Far outside, the stick still points to the finger, not into the nearest corner.
        Move(left, new(300, 400), false);
        Move(left, new(300, 400), true);
        Move(left, new(400, 360), true);
        Assert.Equal(0.4f, Input.Axis("Vertical") / Input.Axis("Horizontal"), 0.05f);
        Move(left, new(400, 360), false);
        Assert.False(Input.Held("Horizontal") || Stick.isOnTouch);
        Assert.Empty(warnings);
    }

    [Fact]
    public void AButtonIsHeldUntilItsFingerIsLifted()
    {
        ShowLayer();
        Move(left, new(300, 400), true);
        Move(left, new(420, 400), true);
        // Another finger presses the button, and slides off it without being lifted.
        Move(right, pass, true);
        Move(right, new(900, 300), true);
        Assert.True(Input.Held("Pass2") && Input.Axis("Horizontal") == 1);
        Move(right, new(900, 300), false);
        Assert.True(!Input.Held("Pass2") && Input.Axis("Horizontal") == 1);
        Move(left, new(420, 400), false);
        // A touch next to the button counts, too.
        Move(right, new(1230, 690), true);
        Assert.True(Input.Held("Pass2"));
        Move(right, new(1230, 690), false);
        Assert.False(Input.Held("Pass2"));
        Assert.Empty(warnings);
    }

    /// <summary>Regression: when the team won the ball while the sprint stick was held, the labels of the kicks did not
    /// appear.</summary>
    [Fact]
    public void TheSprintStickAlsoKicksInPossession()
    {
        ShowLayer();
        layer.Update([(ButtonFunction.e_ButtonFunction_Sprint, "Speed")], true, null, false);
        Move(right, sprint, true);
        Widget kicks = screen.Require<Widget>("Canvas_Touch/ControlBtn/SprintJoy/Controller");
        Assert.False(kicks.Visible);
        layer.Update(attack, true, null, false);
        Assert.True(kicks.Visible);
        Move(right, sprint, false);
        Move(right, sprint, true);
        Assert.True(kicks.Visible);
        Move(right, sprint - new Vector2(70, 0), true);
        Assert.True(Input.Held("Sprint") && Input.Held("Shot2") && !Input.Held("Pass2"));
        Move(right, sprint, false);
        Assert.False(Input.Held("Sprint") || Input.Held("Shot2"));
        Assert.Empty(warnings);
    }

    [Fact]
    public void TheStickReportsEachPushOnce()
    {
        ShowLayer();
        int crossed = 0, stays = 0, started = 0, ended = 0;
        (Stick.OnDownRight, Stick.OnPressRight) = (() => crossed++, () => stays++);
        (Stick.onMoveStart, Stick.onMoveEnd) = (() => started++, () => ended++);
        Move(left, new(300, 400), true);
        Move(left, new(420, 400), true);
        Ticks(5);
        Move(left, new(420, 400), false);
        Assert.Equal((1, true, 1, 1), (crossed, stays >= 4, started, ended));
        Assert.Empty(warnings);
    }

    [Fact]
    public void AStickWithoutRadiusHasAFiniteValue()
    {
        ShowLayer();
        Stick.SetInputRadius(0);
        Move(left, new(300, 400), true);
        Move(left, new(320, 400), true);
        Assert.True(float.IsFinite(Input.Axis("Horizontal")) && float.IsFinite(Stick.stickState));
        Move(left, new(320, 400), false);
        Assert.Empty(warnings);
    }

    /// <summary>The match is left with both thumbs on the screen. They must not steer in the next match.</summary>
    [Fact]
    public void LeavingTheMatchReleasesTheControls()
    {
        ShowLayer();
        Move(left, new(300, 400), true);
        Move(left, new(420, 400), true);
        Move(right, pass, true);
        Assert.True(Input.Held("Pass2") && Input.Held("Horizontal"));
        screen.Destroy();
        Ticks(2);
        Assert.False(Input.Held("Pass2") || Input.Held("Horizontal"));
        Assert.Empty(warnings);
    }

    /// <summary>The controls are hidden until the screen is touched. That first touch has to steer at once.</summary>
    [Fact]
    public void TheTouchThatOpensTheLayerAlreadySteers()
    {
        Engine.PointerEvents.UpdateFingers([(0, new Vector2(300, 500))]);
        for (int i = 0; i < 5; i++)
        {
            layer.Update([], true, null, false);
            App.Tick();
        }
        Engine.PointerEvents.UpdateFingers([(0, new Vector2(400, 500))]);
        Ticks(2);
        Assert.Equal(1, Input.Axis("Horizontal"));
        Engine.PointerEvents.UpdateFingers([]);
        Ticks(2);
        Assert.Equal(0, Input.Axis("Horizontal"));
        Assert.Empty(warnings);
    }

    /// <summary>The stick also follows the keys. It must not mistake this simulated input for a touch, or the figure that it
    /// moves would walk on forever.</summary>
    [Fact]
    public void KeysMoveTheStickAndReleaseIt()
    {
        Node figure = new("figure"), stickNode = new("stick", screen);
        stickNode.Add<Widget>().Size = new(200, 200);
        ETCJoystick stick = stickNode.Add<ETCJoystick>(joystick =>
            (joystick.isTurnAndMove, joystick.enableKeySimulation) = (true, true));
        stick.axisX.movedNode = figure;
        stick.cameraFollow = new Node("camera").Add<SmoothFollowCamera>();
        Input.Set("key:Right", 1);
        Ticks(30);
        Input.Set("key:Right", 0);
        Ticks(2);
        Vector3 last = figure.Position;
        Ticks(10);
        Assert.True(last.X > 2 && Math.Abs(last.Z) < 0.01f && figure.Position == last, $"{last} {figure.Position}");
        Assert.Same(figure, stick.cameraFollow.target);
        Assert.Empty(warnings);
    }
}
