using Simulation;

namespace Game;

/// <summary>Arm gestures on top of a player's clip: an unmarked player calls for the ball, one who starts a run points where he
/// wants it, one who was fouled holds his leg.</summary>
sealed class Gestures
{
    /// <summary>Speed at which gestures blend in and out, per second.</summary>
    const float quick = 4;
    /// <summary>In ms. Players decide at different times.</summary>
    const int thinksEvery = 3000, calls = 1300, points = 1100;

    static readonly Quaternion up = Turn(-165, 0, -12), straight = Turn(-12, 0, 0);
    /// <summary>Greetings to the crowd: a raised fist (also used to call for the ball), both arms, or a hand on the
    /// crest.</summary>
    static readonly (HumanoidNode Bone, Quaternion Turn)[][] greetings =
    [
        [(HumanoidNode.right_shoulder, up), (HumanoidNode.right_elbow, straight)],
        [
            (HumanoidNode.right_shoulder, Turn(-155, 0, -25)), (HumanoidNode.right_elbow, straight),
            (HumanoidNode.left_shoulder, Turn(-155, 0, 25)), (HumanoidNode.left_elbow, straight),
        ],
        [(HumanoidNode.right_shoulder, Turn(40, 0, 30)), (HumanoidNode.right_elbow, Turn(110, 0, 0))],
    ];
    static readonly (HumanoidNode Bone, Quaternion Turn, bool Relative)[] holdsLeg =
    [
        (HumanoidNode.middle, Turn(-60, 0, 0), true), (HumanoidNode.left_thigh, Turn(30, 0, 0), true),
        (HumanoidNode.left_knee, Turn(-40, 0, 0), true), (HumanoidNode.left_shoulder, Turn(58, 0, 0), false),
        (HumanoidNode.left_elbow, Turn(5, 0, 0), false), (HumanoidNode.right_shoulder, Turn(66, 0, 40), false),
        (HumanoidNode.right_elbow, Turn(10, 0, 0), false),
    ];

    float raised, held, last, callsUntil;
    int thought, greeting;

    FixVector3 wantedAt;
    float pointing, pointsUntil;
    bool pointsLeft;

    static Quaternion Turn(float x, float y, float z) => Maths.FromAngles(new(x, y, z));

    /// <summary>`glad`: greets the crowd.</summary>
    public void Show(BodyPose pose, MatchPlayer player, float now, bool glad)
    {
        float seconds = Math.Clamp((now - last) / 1000, 0, 0.1f);
        last = now;
        MatchSimulation match = player.GetMatch();
        int moment = ((int)now + player.GetPlayerIndex() * 700) / thinksEvery;
        if (moment != thought && WantsBall(match, player)) callsUntil = now + calls;
        thought = moment;
        if (callsUntil - now > calls || match.GetPossessionPlayer() == player) callsUntil = 0;

        bool stands = player.GetPlaybackActionKind() == PlayerActionType.Movement;
        // Another greeting after each of his team's goals.
        int goals = match.GetStatistics().GetGoalCount(player.GetTeamIndex());
        if (glad) greeting = (player.GetPlayerIndex() + goals) % greetings.Length;
        else if (raised == 0) greeting = 0;
        raised = Towards(raised, stands && (glad || now < callsUntil), seconds);
        held = Towards(held, stands && player.GetMoveState() == Gait.Idle && match.GetReferee().Fouled == player, seconds);
        foreach (var (bone, turn, relative) in holdsLeg) pose.SetBoneOverride(bone, Soft(held), turn, relative);
        if (held > 0) return;
        Point(pose, player, now, seconds, stands);
        if (pointing > 0) return;
        foreach (var (bone, turn) in greetings[greeting]) pose.SetBoneOverride(bone, Soft(raised), turn, false);
    }

    /// <summary>Points forwards or sideways with the arm on that side, but never backwards.</summary>
    void Point(BodyPose pose, MatchPlayer player, float now, float seconds, bool stands)
    {
        const float level = 88, across = 15, farthest = 100;
        Vector3 way = (player.GetIkTargetPoint() - player.GetPosition()).ToSceneVector();
        float aside = Yaw(way) - Yaw(player.GetStateVectorC().ToSceneVector());
        aside = MathF.IEEERemainder(aside, 360);
        if (player.GetIkTargetPoint() != wantedAt)
        {
            wantedAt = player.GetIkTargetPoint();
            pointsUntil = wantedAt == default || Math.Abs(aside) > farthest ? 0 : now + points;
            pointsLeft = aside < 0;
        }
        pointing = Towards(pointing, stands && now < pointsUntil, seconds);
        aside = pointsLeft ? Math.Clamp(aside, -farthest, across) : Math.Clamp(aside, -across, farthest);
        pose.SetBoneOverride(pointsLeft ? HumanoidNode.left_shoulder : HumanoidNode.right_shoulder, Soft(pointing),
            Turn(level, aside, 0), false);
        pose.SetBoneOverride(pointsLeft ? HumanoidNode.left_elbow : HumanoidNode.right_elbow, Soft(pointing), straight, false);

        static float Yaw(Vector3 way) => MathF.Atan2(-way.X, -way.Z) * 180 / MathF.PI;
    }

    static float Towards(float value, bool on, float seconds) => Math.Clamp(value + (on ? quick : -quick) * seconds, 0, 1);

    static float Soft(float part) => part * part * (3 - 2 * part);

    /// <summary>Whether a teammate has the ball within passing distance and no opponent is near.</summary>
    static bool WantsBall(MatchSimulation match, MatchPlayer player)
    {
        const long near = 100000, far = 350000, free = 60000;
        if (!match.IsClockRunning() || player.IsGoalkeeper() || match.GetPossessionPlayer() is not { } carrier
            || carrier == player || carrier.GetTeam() != player.GetTeam())
            return false;
        FixVector3 way = player.GetPosition() - carrier.GetPosition();
        return way.x * player.GetTeam().GetAttackDirection() > 0 && way.Magnitude() is > near and < far
            && player.GetDistanceToNearestOpponent() > free;
    }
}
