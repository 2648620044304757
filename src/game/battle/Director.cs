using Simulation;

namespace Game;

/// While play rests, the picture cuts to whoever matters: to the man who takes the restart, in the moment in which everybody
/// is put in his place, and to the scorer who runs away to cheer. Then it cuts back to the view that was chosen.
public sealed class Director : Component
{
    /// Seconds of match time. The net is seen first; before a restart the eye needs a moment to find its way around.
    const float beforeCheering = 1.1f, cheering = 4, takerShown = 0.72f;
    /// Height of a picture of a man, in metres, and how quickly the camera goes along with him.
    const float standing = 3.1f, running = 3.6f, pace = 7;
    /// Between touchline and boards; who is far away is filmed from higher up, over the others.
    const float cameraZ = -38.4f, lowest = 1.3f;

    MatchScene scene = null!;
    MatchSimulation match = null!;
    Camera camera = null!;
    ulong placedFor, goalTime;
    int scorer = -1;

    MatchPlayerView? shown;
    float until, height;
    Vector3 place, aim;
    bool fresh;

    /// What the chosen view had, while another picture is shown.
    (Vector3 At, Quaternion Turn, float Fov, float Near, float Far)? waiting;

    public bool IsAway => waiting != null;

    /// After the camera, before the names over the heads.
    public override int Order => 52;

    internal static void Make(Node node, MatchScene scene, MatchSimulation match) => node.Add<Director>(director => (director.scene, director.match) = (scene, match));

    protected override void OnStart()
    {
        camera = Node.Need<Camera>();
        Launch.Instance!.Signals.On(MatchSignalKind.Goal, this, signal => (goalTime, scorer) = (signal.Time, signal.C == 1 ? -1 : signal.Player));
        Launch.Instance.Signals.On(MatchSignalKind.ReplayBegins, this, _ => Return());
    }

    protected override void OnUpdate()
    {
        // The chosen view goes along with play meanwhile.
        if (waiting is not { } view) return;
        (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far) = view;
        waiting = null;
    }

    protected override void OnLateUpdate()
    {
        if (CameraFollow.Instance is not { } view || view.GetStop() || match.IsPlayback() || match.IsGameOver()) return;
        RestartState restart = match.GetReferee().GetRestartState();
        float now = scene.PresentTime;
        if (restart.active && restart.startTime != placedFor && now >= restart.startTime)
        {
            placedFor = restart.startTime;
            BallAverage.Ins?.Reset();
            view.Cut();
            Return();
            if (restart.kind != SetPieceType.KickOff && restart.taker is { } taker) Show(taker, now + takerShown * 1000, standing);
        }
        else if (goalTime != 0 && now > goalTime + beforeCheering * 1000)
        {
            if (match.FindPlayerById(scorer) is { } happy) Show(happy, now + cheering * 1000, running);
            goalTime = 0;
        }
        if (shown == null) return;
        if (now >= until || !shown.Player.IsOnPitch()) Return();
        else Film(view);
    }

    void Show(MatchPlayer player, float until, float height)
    {
        if (CameraFollow.Instance?.CameraMoveType is not (CameraMoveType.classic or CameraMoveType.TV or CameraMoveType.dynamic)) return;
        shown = scene.Find(player);
        (this.until, this.height, fresh) = (until, height, true);
    }

    void Return() => shown = null;

    void Film(CameraFollow view)
    {
        Vector3 body = shown!.Rig.Bones[SHumanoidInfo.Middle].WorldPosition, ball = scene.Ball.WorldPosition - body;
        // The ball that he is about to play belongs into the picture.
        if (ball.Length() < 3.5f) body += ball * 0.45f;
        body.Y = height * 0.36f;
        height *= 1 - 0.05f * App.Delta;
        if (fresh)
        {
            aim = body;
            // From the middle of the pitch outward: stands and the corner flag are behind him.
            float far = Math.Clamp((body.Z - cameraZ) / 70, 0, 1);
            place = new(body.X - (body.X < 0 ? -1 : 1) * (7 + 20 * far), lowest + 1.2f * far, cameraZ);
            fresh = false;
        }
        aim = Maths.Lerp(aim, body, pace * App.Delta);
        waiting = (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far);
        float distance = Vector3.Distance(place, aim);
        Node.Position = place;
        Node.Rotation = Maths.Look(aim - place);
        camera.Fov = 2 * MathF.Atan(height / 2 / distance) * 180 / MathF.PI;
        // Nobody stands in the way.
        (camera.Near, camera.Far) = (Math.Max(1, distance * 0.72f), 260);
    }
}
