namespace Simulation;

// Carries the ball while the player holds it in his hands.
public sealed partial class MatchHumanoid
{
    /// <summary>Starts an idle clip with the ball in the hands, facing the centre of the pitch.</summary>
    internal void StartHoldingIdle()
    {
        candidates.SetIdleQuery();
        candidates.Query.incomingRetainState = candidates.Query.outgoingRetainState = "right_elbow";
        candidates.Find();
        if (candidates.Clips.Count == 0)
        {
            MatchDebugLog.LogError("No idle clip holds the ball in the hands: add one.");
            candidates.FindIdleClip(PlacedIdleLevel);
        }
        candidates.SetDesiredMove(FixVector3.NegUnitY, Gait.Idle);
        candidates.SortByEnd();

        int chosen = candidates.Clips[0];
        clipStartHeading = AnimationLibrary.ToHeading((-clipStartPosition).HeadingAngle());
        currentAnim.Restart(library.GetClip(chosen), chosen, match.GetMatchTimeMs());
        currentAnim.rate = footballer.GetAgilityFactor();
        animPlayback.position = clipStartPosition;
        animPlayback.heading = clipStartHeading;
        PublishPlacement();
        match.SetBallHolder(footballer);
    }

    /// <summary>Moves the ball along with the hands, or releases it when the clip does.</summary>
    void CarryHeldBall()
    {
        var info = currentAnim.anim.Info;
        string holdingBone = match.GetMatchTimeMs() < currentAnim.clockMark ? info.incomingRetainState : info.outgoingRetainState;
        if (holdingBone.Length == 0)
        {
            match.SetBallHolder(null);
            return;
        }
        var ball = match.GetBall();
        if (!ball.CanTouchBall(team.GetIndex(), footballer, true)) return;
        ball.SetRotation(SFix.kZero, SFix.kZero, SFix.kZero, SFix.kOne, false);
        ball.Touch(default, currentAnim.actionType, footballer);
        string hand = rig.HasNode(info.outgoingRetainState) ? info.outgoingRetainState : info.incomingRetainState;
        ball.SetPosition(GetHeldBallPosition(hand));
        team.TakeBall(footballer, currentAnim, BallTouchKind.IntentionalNonkicked);
    }

    /// <summary>Returns the position of a held ball: midway between the hands if they are close together, otherwise in the hand
    /// that `bone` names.</summary>
    FixVector3 GetHeldBallPosition(string bone)
    {
        const long maxHandDistance = 6000;
        FixVector3 hand = GetHand(bone), other = GetHand(bone == "right_elbow" ? "left_elbow" : "right_elbow");
        return FixVector3.Distance(hand, other) < maxHandDistance ? (hand + other) / 2 : hand;
    }

    FixVector3 GetHand(string elbow) => FixVector3.FromSVector3(AnimationLibrary.TouchPoint * GetBoneMatrix(elbow));

    /// <summary>Moves a goalkeeper who holds the ball back into his penalty area, a few centimetres per step.</summary>
    void KeepKeeperInBox()
    {
        var defines = match.Defines;
        var ball = match.GetBall().CurrentPos();
        long side = team.GetAttackDirection();
        long boxFront = defines.boxWidthL - defines.pitchHalfWL;
        long goalFront = 5000 - defines.pitchHalfWL;
        if (ball.y > defines.boxHalfHL) ApplyTargetPoint(new(0, Capped(defines.boxHalfHL - ball.y) * 3 / 10, 0));
        if (ball.y < -defines.boxHalfHL) ApplyTargetPoint(new(0, Capped(-defines.boxHalfHL - ball.y) * 3 / 10, 0));
        if (ball.x * side > boxFront) ApplyTargetPoint(new(Capped(boxFront - ball.x * side) * side * 3 / 10, 0, 0));
        if (ball.x * side < goalFront) ApplyTargetPoint(new(Capped(goalFront - ball.x * side) * side * 4 / 10, 0, 0));

        static long Capped(long overshoot) => SFixMath.ClampLong(overshoot, -5000, 5000);
    }
}
