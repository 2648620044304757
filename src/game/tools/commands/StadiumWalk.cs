namespace Game;

/// <summary>`./play walk`: a walk around the stadium with arrow keys, a gamepad or a finger, to check changes to
/// it.</summary>
public sealed class StadiumWalk : Component
{
    /// <summary>Limits of the walk between the stands, and eye height, in metres.</summary>
    const float alongPitch = 60, acrossPitch = 40, eyeHeight = 1.8f;

    Node walker = null!;
    ETCJoystick stick = null!;

    public static int Run(string[] arguments)
    {
        if (arguments is not ([] or ["--picture", _]))
        {
            HelpText.ReportInvalid("walk", arguments);
            return 2;
        }
        if (!PlayCommand.OpenWindow()) return 1;
        StadiumWalk walk = new Node("walk").Add<StadiumWalk>();
        if (arguments is [_, var file]) walk.After(1, () => App.SaveScreenshot(file, _ => App.Quit()));
        App.Run();
        return 0;
    }

    protected override void OnCreate()
    {
        Assets.Make("SceneBattle_new", App.Scene);
        CameraFollow camera = CameraFollow.Instance!;
        if (Camera.Main is { } lens) (lens.Fov, lens.Near) = (50, 0.3f);
        walker = new Node("walker", App.Scene) { Position = new(0, eyeHeight, -30) };
        // The camera starts where matches begin, so move it here.
        After(0.05f, () => camera.Node.WorldPosition = walker.Position - new Vector3(0, 0, 3));
        // The camera looks at this height, not at the ground.
        walker.Add<KeepHeight>(x => x.height = eyeHeight);
        Node canvas = new("canvas", Node);
        canvas.Add<Canvas>();
        Widget layer = MatchPart.MakePreloadedFullScreen(SceneBattleResManager.TouchCanvasName, canvas);
        (layer.Visible, layer.Alpha, layer.Node.Require<Widget>("ControlBtn").Visible) = (true, 1, false);
        Node stickNode = layer.Node.Require<Node>("New Joystick");
        stick = stickNode.Add<ETCJoystick>(x =>
            (x.thumb, x.thumbArrow, x.isTurnAndMove, x.enableKeySimulation, x.tmSpeed) =
                (stickNode.Require<Widget>("Thumb"), stickNode.Require<Widget>("Rotate"), true, true, 8));
        stick.axisX.movedNode = walker;
        stick.cameraFollow = camera.Node.Add<SmoothFollowCamera>(x => (x.distance, x.height) = (3, 0.2f));
        layer.Node.Require<Node>("touchPad").Add<CustomTouchPad>(pad => pad.joyStick = stickNode);
    }

    protected override void OnUpdate()
    {
        // Up is the direction in which the camera looks.
        stick.tmAdditionnalRotation = CameraFollow.Instance!.Node.WorldAngles.Y;
        Vector3 edge = new(alongPitch, 100, acrossPitch);
        walker.Position = Vector3.Clamp(walker.Position, -edge, edge);
        if (Input.Pressed("key:Escape")) App.Quit();
    }
}
