using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>On-screen joysticks and buttons, without a match.</summary>
public sealed class TouchTests : HeadlessGameTest
{
    /// <summary>While the touch layer is shown, the mouse counts as a finger.</summary>
    [Fact]
    public void TheTouchStickAndButtonsRespondToFingers()
    {
        Node screen = new("screen");
        screen.Add<Canvas>();
        TouchLayer layer = new(screen, Vector4.One, () => { }, _ => { });
        layer.Show();
        (ButtonFunction, string)[] attack =
            [(ButtonFunction.e_ButtonFunction_ShortPass, "Pass"), (ButtonFunction.e_ButtonFunction_Sprint, "Speed")];
        for (int i = 0; i < 10; i++)
        {
            layer.Update(attack, true, null, false);
            App.Tick();
        }
        Assert.True(layer.IsShown);
        ETCJoystick stick = screen.Require<ETCJoystick>("Canvas_Touch/New Joystick");
        Pointer left = new() { Id = 1 }, right = new() { Id = 2 };
        Vector2 pass = new(1148, 604), sprint = new(1168, 484);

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
        Move(left, new(420, 400), true);
        // Another finger presses a button, and slides off it without being lifted.
        Move(right, pass, true);
        Move(right, new(900, 300), true);
        Assert.True(Input.Held("Pass2") && Input.Axis("Horizontal") == 1);
        Move(right, new(900, 300), false);
        Move(left, new(420, 400), false);
        Assert.False(Input.Held("Pass2") || Input.Held("Horizontal") || stick.isOnTouch);

        // The team wins the ball while the sprint stick is held. Regression: the labels of the kicks did not appear.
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

        // A touch next to a button counts, too.
        Move(right, new(1230, 690), true);
        Assert.True(Input.Held("Pass2"));
        Move(right, new(1230, 690), false);

        // The stick crosses the threshold once, and then stays beyond it.
        int crossed = 0, stays = 0, started = 0, ended = 0;
        (stick.OnDownRight, stick.OnPressRight) = (() => crossed++, () => stays++);
        (stick.onMoveStart, stick.onMoveEnd) = (() => started++, () => ended++);
        Move(left, new(300, 400), true);
        Move(left, new(420, 400), true);
        Ticks(5);
        Move(left, new(420, 400), false);
        Assert.Equal((1, true, 1, 1), (crossed, stays >= 4, started, ended));

        stick.SetInputRadius(0);
        Move(left, new(300, 400), true);
        Move(left, new(320, 400), true);
        Assert.True(float.IsFinite(Input.Axis("Horizontal")) && float.IsFinite(stick.stickState));

        // The match is left with both thumbs on the screen. They must not steer in the next match.
        stick.SetInputRadius(0.4f);
        Move(left, new(420, 400), true);
        Move(right, pass, true);
        Assert.True(Input.Held("Pass2") && Input.Held("Horizontal"));
        screen.Destroy();
        Ticks(2);
        Assert.False(Input.Held("Pass2") || Input.Held("Horizontal"));
        Assert.Empty(warnings);

        static void Move(Pointer pointer, Vector2 at, bool held)
        {
            Engine.PointerEvents.Move(pointer, at, held);
            Ticks(2);
        }
    }

    /// <summary>The layer disappears whenever the thumb is lifted. Running on must not take a second touch.</summary>
    [Fact]
    public void TheTouchThatOpensTheLayerAlreadySteers()
    {
        Node screen = new("screen");
        screen.Add<Canvas>();
        TouchLayer layer = new(screen, Vector4.One, () => { }, _ => { });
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
        screen.Destroy();
        Assert.Empty(warnings);
    }

    /// <summary>The stick must not take its own simulated input from the keys for a touch, or the figure would walk on
    /// forever.</summary>
    [Fact]
    public void KeysMoveTheStickAndReleaseIt()
    {
        Node screen = new("screen"), figure = new("figure"), stickNode = new("stick", screen);
        screen.Add<Canvas>();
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
        foreach (Node node in new[] { screen, figure, stick.cameraFollow.Node }) node.Destroy();
        Assert.Empty(warnings);
    }
}
