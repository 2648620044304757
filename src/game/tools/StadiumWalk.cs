/*
 * Lets the user walk through the stadium with the joystick of the match. Run checks the arguments,
 * opens the window and adds the component; OnCreate builds the scene, a bare node as the walker
 * and the stick that moves it; OnUpdate then ties the stick to the view and keeps the walker
 * within bounds. The camera follows the walker, and its direction in turn decides where the stick
 * leads.
 */
namespace Game;

/// <summary>`./play walk`: through the stadium while nobody plays, for who changes it. Arrows, a pad or a finger lead
/// the way.</summary>
public sealed class StadiumWalk : Component
{
    /// <summary>Metres: how far the stands let him.</summary>
    const float alongPitch = 60, acrossPitch = 40, eyes = 1.8f;

    Node walker = null!;
    ETCJoystick stick = null!;

    public static int Run(string[] arguments)
    {
        if (arguments is not ([] or ["--picture", _]))
        {
            HelpCommand.Refuse("walk", string.Join(' ', arguments), "");
            return 2;
        }
        if (!PlayCommand.OpenWindow()) return 1;
        StadiumWalk walk = new Node("walk").Add<StadiumWalk>();
        // The callback quits, which ends App.Run below; quitting any earlier could lose the
        // picture.
        if (arguments is [_, var file]) walk.After(1, () => App.SavePicture(file, _ => App.Quit()));
        App.Run();
        return 0;
    }

    protected override void OnCreate()
    {
        Assets.Make("SceneBattle_new", App.Scene);
        CameraFollow camera = CameraFollow.Instance!;
        if (Camera.Main is { } lens) (lens.Fov, lens.Near) = (50, 0.3f);
        walker = new Node("walker", App.Scene) { Position = new(0, eyes, -30) };
        // It begins where matches do.
        After(0.05f, () => camera.Node.WorldPosition = walker.Position - new Vector3(0, 0, 3));
        // What he looks at, not his feet.
        walker.Add<KeepHeight>(one => one.height = eyes);
        Node canvas = new("canvas", Node);
        canvas.Add<Canvas>();
        Widget layer = MatchPart.PrefabOver(SceneBattleResManager.TouchCanvasName, canvas);
        (layer.Visible, layer.Alpha, layer.Node.Need<Widget>("ControlBtn").Visible) = (true, 1, false);
        Node place = layer.Node.Need<Node>("New Joystick");
        stick = place.Add<ETCJoystick>(one =>
            (one.thumb, one.thumbArrow, one.isTurnAndMove, one.enableKeySimulation, one.tmSpeed) =
                (place.Need<Widget>("Thumb"), place.Need<Widget>("Rotate"), true, true, 8));
        // The stick moves this node itself, so OnUpdate can correct the position afterwards.
        stick.axisX.directTransform = walker;
        stick.cameraFollow = camera.Node.Add<SmoothFollowCamera>(one => (one.distance, one.height) = (3, 0.2f));
        layer.Node.Need<Node>("touchPad").Add<CustomTouchPad>(pad => pad.joyStick = place);
    }

    protected override void OnUpdate()
    {
        // Up is where he looks.
        stick.tmAdditionnalRotation = CameraFollow.Instance!.Node.WorldAngles.Y;
        // Holds x to ±60 and z to ±40: a step to x = 63 puts him back at 60. The 100 for y is so
        // wide that the height is left to KeepHeight.
        Vector3 edge = new(alongPitch, 100, acrossPitch);
        walker.Position = Vector3.Clamp(walker.Position, -edge, edge);
        if (Input.Pressed("key:Escape")) App.Quit();
    }
}
