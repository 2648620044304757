using Simulation;

namespace Game;

/// <summary>Stands above the touchline, leans towards the attacked goal, and zooms in on the far side.</summary>
sealed class DynamicView(CameraFollow camera) : CameraView(camera)
{
    /// <summary>Distance from the centre spot, in metres, up to which the camera follows the ball along the pitch.</summary>
    const int dynamicReach = 40;
    internal static readonly Vector3 dynamicPosition = new(0, 18, -65);
    internal static readonly Quaternion dynamicTurn = Euler(17, 0);

    float dynamicFov = 17, easedAttackSign;

    public override bool Begin(MatchSimulation match)
    {
        Vector3 ball = Camera.targetball.WorldPosition;
        float depth = GetFraction(ball.Z, -30, 30),
            x = (2 * GetFraction(ball.X, -dynamicReach, dynamicReach) - 1) * dynamicReach * (1 - depth / 2);
        Node.Position = dynamicPosition with { X = x };
        (Node.Rotation, dynamicFov) = GetLens(depth, GetFraction(x, -30, 30));
        Fov = dynamicFov;
        return true;
    }

    public override void Follow(MatchSimulation match, float delta)
    {
        const float pace = 1.5f, leansForward = 6;
        Vector3 ball = Camera.targetball.WorldPosition;
        float attack = match.GetTeam(match.GetControlSide())?.GetAttackDirection() ?? 0;
        easedAttackSign = Maths.Lerp(easedAttackSign, attack, pace * delta);
        float along = GetFraction(ball.X, -dynamicReach, dynamicReach);
        // The camera moves less for a ball on the far side.
        float x = (2 * along - 1) * dynamicReach * (1 - GetFraction(ball.Z, -30, 30) / 3) + leansForward * easedAttackSign;
        targetPosition = new(x, 20, -71);
        (targetRotation, float fov) = GetLens(GetFraction(ball.Z, -20, 15), along);
        dynamicFov = Maths.Lerp(dynamicFov, fov, pace * delta);
        Fov = dynamicFov + Camera.CurrentFovOffset;
        MoveTowardsTarget(pace * delta);
    }

    /// <summary>Returns rotation and field of view for a position of the ball, from 0 to 1: `depth` from the near to the far
    /// touchline, `along` from the left to the right goal.</summary>
    static (Quaternion Rotation, float Fov) GetLens(float depth, float along) =>
        (Euler(21 - 8 * depth, (2 * along - 1) * 10), 17 - 7 * depth);
}
