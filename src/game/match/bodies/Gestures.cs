using Simulation;

namespace Game;

/// <summary>Arm gestures, added to a player's clip: unmarked players call for the ball, players who start a run point where they
/// want it, and fouled players hold their leg.</summary>
sealed class Gestures
{
    /// <summary>Speed at which gestures blend in and out, per second.</summary>
    const float blendSpeed = 4;
    /// <summary>In ms: interval at which a player decides whether to call for the ball, and durations of calling and
    /// pointing.</summary>
    const int decisionInterval = 3000, callDuration = 1300, pointDuration = 1100;

    static readonly Quaternion armUp = Turn(-165, 0, -12), elbowStraight = Turn(-12, 0, 0);
    /// <summary>Greetings to the crowd: a raised fist (also used to call for the ball), both arms, or a hand on the
    /// crest.</summary>
    static readonly (HumanoidNode Bone, Quaternion Turn)[][] greetings =
    [
        [(HumanoidNode.right_shoulder, armUp), (HumanoidNode.right_elbow, elbowStraight)],
        [
            (HumanoidNode.right_shoulder, Turn(-155, 0, -25)), (HumanoidNode.right_elbow, elbowStraight),
            (HumanoidNode.left_shoulder, Turn(-155, 0, 25)), (HumanoidNode.left_elbow, elbowStraight),
        ],
        [(HumanoidNode.right_shoulder, Turn(40, 0, 30)), (HumanoidNode.right_elbow, Turn(110, 0, 0))],
    ];
    static readonly (HumanoidNode Bone, Quaternion Turn, bool Relative)[] legHold =
    [
        (HumanoidNode.middle, Turn(-60, 0, 0), true), (HumanoidNode.left_thigh, Turn(30, 0, 0), true),
        (HumanoidNode.left_knee, Turn(-40, 0, 0), true), (HumanoidNode.left_shoulder, Turn(58, 0, 0), false),
        (HumanoidNode.left_elbow, Turn(5, 0, 0), false), (HumanoidNode.right_shoulder, Turn(66, 0, 40), false),
        (HumanoidNode.right_elbow, Turn(10, 0, 0), false),
    ];

    float raiseWeight, holdWeight, lastTime, callEnd;
    int lastDecision, greeting;

    FixVector3 lastTarget;
    float pointWeight, pointEnd;
    bool pointsLeft;

    static Quaternion Turn(float x, float y, float z) => Maths.FromAngles(new(x, y, z));

    /// <summary>Updates the gestures. `now`: match time in ms; `isCelebrating`: whether the player greets the crowd.</summary>
    public void Show(BodyPose pose, MatchPlayer player, float now, bool isCelebrating)
    {
        float seconds = Math.Clamp((now - lastTime) / 1000, 0, 0.1f);
        lastTime = now;
        MatchSimulation match = player.GetMatch();
        int decision = ((int)now + player.GetPlayerIndex() * 700) / decisionInterval;
        if (decision != lastDecision && WantsBall(match, player)) callEnd = now + callDuration;
        lastDecision = decision;
        if (callEnd - now > callDuration || match.GetPossessionPlayer() == player) callEnd = 0;

        bool canGesture = player.GetPlaybackActionKind() == PlayerActionType.Movement;
        // Choose another greeting after each goal of his team.
        int goals = match.GetStatistics().GetGoalCount(player.GetTeamIndex());
        if (isCelebrating) greeting = (player.GetPlayerIndex() + goals) % greetings.Length;
        else if (raiseWeight == 0) greeting = 0;
        raiseWeight = MoveTowards(raiseWeight, canGesture && (isCelebrating || now < callEnd), seconds);
        holdWeight = MoveTowards(holdWeight,
            canGesture && player.GetMoveState() == Gait.Idle && match.GetReferee().FouledPlayer == player, seconds);
        foreach (var (bone, turn, relative) in legHold) pose.SetBoneOverride(bone, SmoothStep(holdWeight), turn, relative);
        if (holdWeight > 0) return;
        Point(pose, player, now, seconds, canGesture);
        if (pointWeight > 0) return;
        foreach (var (bone, turn) in greetings[greeting]) pose.SetBoneOverride(bone, SmoothStep(raiseWeight), turn, false);
    }

    /// <summary>Points where the player wants the ball, with the arm on that side, but never backwards.</summary>
    void Point(BodyPose pose, MatchPlayer player, float now, float seconds, bool canGesture)
    {
        const float level = 88, across = 15, maxAngle = 100;
        Vector3 direction = (player.GetIkTargetPoint() - player.GetPosition()).ToSceneVector();
        float angle = Yaw(direction) - Yaw(player.GetStateVectorC().ToSceneVector());
        angle = MathF.IEEERemainder(angle, 360);
        if (player.GetIkTargetPoint() != lastTarget)
        {
            lastTarget = player.GetIkTargetPoint();
            pointEnd = lastTarget == default || Math.Abs(angle) > maxAngle ? 0 : now + pointDuration;
            pointsLeft = angle < 0;
        }
        pointWeight = MoveTowards(pointWeight, canGesture && now < pointEnd, seconds);
        angle = pointsLeft ? Math.Clamp(angle, -maxAngle, across) : Math.Clamp(angle, -across, maxAngle);
        pose.SetBoneOverride(pointsLeft ? HumanoidNode.left_shoulder : HumanoidNode.right_shoulder, SmoothStep(pointWeight),
            Turn(level, angle, 0), false);
        pose.SetBoneOverride(pointsLeft ? HumanoidNode.left_elbow : HumanoidNode.right_elbow,
            SmoothStep(pointWeight), elbowStraight, false);

        static float Yaw(Vector3 direction) => MathF.Atan2(-direction.X, -direction.Z) * 180 / MathF.PI;
    }

    static float MoveTowards(float value, bool on, float seconds) =>
        Math.Clamp(value + (on ? blendSpeed : -blendSpeed) * seconds, 0, 1);

    static float SmoothStep(float part) => part * part * (3 - 2 * part);

    /// <summary>Whether the player is unmarked and a teammate within passing distance has the ball.</summary>
    static bool WantsBall(MatchSimulation match, MatchPlayer player)
    {
        const long minDistance = 100000, maxDistance = 350000, minSpace = 60000;
        if (!match.IsClockRunning() || player.IsGoalkeeper() || match.GetPossessionPlayer() is not { } carrier
            || carrier == player || carrier.GetTeam() != player.GetTeam())
            return false;
        FixVector3 offset = player.GetPosition() - carrier.GetPosition();
        return offset.x * player.GetTeam().GetAttackDirection() > 0 && offset.Magnitude() is > minDistance and < maxDistance
            && player.GetDistanceToNearestOpponent() > minSpace;
    }
}
