using Simulation;

namespace Game;

/// <summary>Stands high beside the halfway line and pans with play, so that the stands behind the goals are visible when play is
/// there.</summary>
sealed class TelevisionView(CameraFollow camera) : CameraView(camera)
{
    internal static readonly Vector3 tvBasePosition = new(0, 19, -60);
    internal static readonly Quaternion tvBaseRotation = Euler(16.5f, 0);

    /// <summary>Point the camera looks at, and its speed in m/s.</summary>
    Vector3 aim, aimSpeed;
    /// <summary>Height of the visible area at `aim`, in metres.</summary>
    float spread = 21;

    public override bool Begin(MatchSimulation match) => true;

    public override void Follow(MatchSimulation match, float delta)
    {
        // Limits of `aim` in metres: distance from the goal line, and z towards the near and the far touchline.
        const float beforeEnd = 7, nearest = -24, farthest = 15;
        const float defaultSpread = 19.5f, reductionAtEnd = 2.5f, forFarBall = 28, forNearCorner = 22;
        // Distance in metres from the near touchline at which both the corner flag and the players in front of goal are visible.
        const float insideNearLine = 13;
        const float aimTime = 0.5f, wideningPace = 2, narrowingPace = 0.8f;
        // The camera slides along the pitch with play, and keeps the ball slightly below the centre of the image.
        const float slideRatio = 0.45f, above = 0.07f;
        Vector3 at = Camera.GetAimPoint(match, delta);
        RestartState restart = match.GetReferee().GetRestartState();
        bool near = restart is { active: true, kind: SetPieceType.Corner, position.y: < 0 };
        float end = GoalLine - beforeEnd;
        at = new(Math.Clamp(at.X, -end, end), 0, near ? insideNearLine - Camera.TouchLine : Math.Clamp(at.Z, nearest, farthest));
        aim = Maths.Damp(aim, at, ref aimSpeed, aimTime, delta);
        // Widen the view for goal kicks and kick-offs, which travel far.
        bool far = restart.active && !match.GetRestartFlag() && restart.kind is SetPieceType.GoalKick or SetPieceType.KickOff;
        spread = Maths.Lerp(spread,
            far ? forFarBall : near ? forNearCorner : defaultSpread - reductionAtEnd * Math.Abs(aim.X) / end,
            (far ? wideningPace : narrowingPace) * delta);
        Node.Position = tvBasePosition + new Vector3(slideRatio * aim.X, 0, 0);
        Vector3 direction = aim + new Vector3(0, spread * above, 0) - Node.Position;
        Node.Rotation = Maths.Look(direction);
        Fov = 2 * Degrees(MathF.Atan(spread / 2 / direction.Length())) + Camera.CurrentFovOffset;
    }
}
