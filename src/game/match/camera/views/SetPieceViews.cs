/*
 * Places the camera for corners, free kicks and penalties. The corner and free kick views derive
 * their pose in Begin from the ball's predicted position. The penalty view sets only rotation and
 * field of view there; its position comes from Follow.
 */
using Simulation;

namespace Game;

// Views in which the user takes a set piece.

sealed class CornerView(CameraFollow camera) : CameraView(camera)
{
    public override bool Begin(MatchSimulation match)
    {
        Vector3 spot = match.GetBall().PredictL(0).ToSceneVector();
        int sx = spot.X < 0 ? -1 : 1, sz = spot.Z < 0 ? -1 : 1;
        Node.Position = spot + new Vector3(5 * sx, 6.5f, 15 * sz);
        // Yaw 0 faces +z. For a corner at positive x and z this gives 200 degrees: back across the
        // pitch, turned 20 degrees inwards.
        Node.Rotation = Euler(15, 20 * sx * sz + 90 * (sz + 1));
        Fov = 30;
        return true;
    }
}

sealed class FreeKickView(CameraFollow camera) : CameraView(camera)
{
    public override bool Begin(MatchSimulation match)
    {
        Vector3 spot = match.GetBall().PredictL(0).ToSceneVector();
        Vector3 goal = new(GoalLine * match.GetLocalTeam().GetAttackDirection(), 0, 0);
        // Moves 12 m back from the ball, away from the goal.
        spot += 12 * Unit(spot - goal);
        targetPosition = spot with { Y = 3 };
        targetRotation = Look(spot, goal, 8);
        ApplyView(20);
        return true;
    }
}

sealed class PenaltyView(CameraFollow camera) : CameraView(camera)
{
    public override bool Begin(MatchSimulation match)
    {
        RestartState restart = match.GetReferee().GetRestartState();
        // Without an active restart the previous side is kept.
        if (restart.active) sideSign = restart.position.x >= 0 ? 1 : -1;
        Node.Rotation = Euler(10, 90 * sideSign);
        Fov = 15;
        return true;
    }

    public override void Follow(MatchSimulation match, float delta)
    {
        const float beforeGoal = 35, high = 6;
        sideSign = Camera.target.Position.X < 0 ? -1 : 1;
        Node.Position = new((GoalLine - beforeGoal) * sideSign, high, 0);
    }
}
