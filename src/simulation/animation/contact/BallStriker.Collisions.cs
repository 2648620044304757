namespace Simulation;

// Touches that no clip was chosen for: the body has run into the ball, or the ball is getting away from it.
sealed partial class BallStriker
{
    /// <summary>Plays the ball if the body has run into it, unless the current clip will touch it anyway.</summary>
    public void ResolveControlledCollision()
    {
        const long reachableHeight = 15999;
        var ball = match.GetBall();
        if (match.GetPossessionPlayer() == footballer && ball.CurrentPos().z <= reachableHeight && NeedsKeepBallTouch(ball))
            footballer.MarkBodyTouchedBall();
        if (!footballer.IsBodyTouchingBall()) return;
        footballer.ClearBodyTouchedBall();
        bool isTouchPlanned = currentAnim.HasContactFrame() && !footballer.IsHandsClipActive();
        if (!MatchHumanoid.ControlledCollisionOn || isTouchPlanned) return;

        MatchDebugLog.LogTrace("HIT: controlledcollision\n");
        var velocity = SoftenTouch(KnockOn(ComputeControlTouch(out SFix spinX, out SFix spinY)));

        if (!CanTouch()) return;
        ball.SetRotation(spinX, spinY, SFix.kZero, SFix.kDotTwo, false);
        ball.Touch(velocity, currentAnim.actionType, footballer);
        TakePossession(GetTouchKind());
    }

    /// <summary>Slows down touches above 8 m/s. Better ball control takes off more speed.</summary>
    FixVector3 SoftenTouch(FixVector3 velocity)
    {
        const long fast = 80000;
        long speed = velocity.Magnitude();
        if (speed <= fast) return velocity;
        SFix control = SFix.Clamp(footballer.GetStat(PlayerProperty.TechBallControl), SFix.kHalf, SFix.kOne);
        SFix excess = SFix.FromInt(speed - fast) / speed;
        return velocity * (SFix.kDotNine - excess + excess * (SFix.kOne - control * SFix.kDotSeven));
    }

    /// <summary>Whether the ball is getting away from a body that could still touch it.</summary>
    bool NeedsKeepBallTouch(Ball ball)
    {
        long distanceNow = (motion.position - ball.CurrentPos().FlattenZ()).FlattenZ().Magnitude();
        long distanceSoon = (motion.position + motion.velocity / 5 - ball.PredictL(200).FlattenZ()).FlattenZ().Magnitude();
        SFix ownRecency = footballer.GetTimerRemainingFraction(1500);
        SFix opponentRecency = match.GetTeam(1 - team.GetIndex())!.GetBallHolderTimeDecay(240);
        return currentAnim.actionType switch
        {
            PlayerActionType.Movement => NeedsDribbleCatchUp(ownRecency, opponentRecency, distanceNow, distanceSoon),
            PlayerActionType.Trip => NeedsTripTouch(ownRecency, distanceNow),
            _ => false,
        };
    }

    bool NeedsTripTouch(SFix ownRecency, long distanceNow) =>
        ownRecency <= SFix.kDotSeven && distanceNow < 4000 && footballer.Reach.CanPlayBall;

    internal static bool NeedsDribbleCatchUp(SFix ownRecency, SFix opponentRecency, long distanceNow, long distanceSoon) =>
        ownRecency <= SFix.kDot01 && opponentRecency <= SFix.kDot01
        && distanceNow < 6000 && distanceSoon > 6500 && distanceSoon > distanceNow;
}
