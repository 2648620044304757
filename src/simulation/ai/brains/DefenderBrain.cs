namespace Simulation;

/// <summary>Decides where a defender runs without the ball: he holds the defensive line, keeps away from teammates and stays
/// between his opponent and the goal.</summary>
public sealed class DefenderBrain(AiPlayerController controller) : OutfieldBrain(controller, "default defense")
{
    static readonly SFix kMaxMarking = new(19, 10);
    /// <summary>If a teammate is closer than `kTeammateNear` to the defender's target, the target moves aside by
    /// `kSideStep`.</summary>
    const long kTeammateNear = 29999;
    const long kSideStep = 30000;

    public override void Decide(MatchThreadedEvaluator evaluator, ref FixVector3 direction, ref long speed)
    {
        MatchPlayer me = GetMatchPlayer()!;
        FixVector3 position = me.GetPosition();
        TeamPositioning positioning = team.GetPositioning();
        FixVector3 ownPosition = positioning.GetTargetPosition(me, false);
        FixVector3 assignedPosition = PlaysOwnRole(me) ? ownPosition : positioning.GetTargetPosition(me, true);
        SFix ownWeight = SFixMath.SineEaseBlend(GetOwnPositionWeight(position), SFix.kOne);
        FixVector3 target = ownPosition * ownWeight + assignedPosition * (SFix.kOne - ownWeight);

        SFix offBallWeight = SFixMath.InverseLerp(controller.GetControlFactor() - SFix.kHalf, SFix.kDotTwo, SFix.kDotNine) +
            me.GetStat(PlayerProperty.SpecialAtkBias);
        if (offBallWeight > SFix.kOne) offBallWeight -= SFix.kOne;
        if (offBallWeight > SFix.kZero)
        {
            OffBallRunKind run = GetRunKind(offBallWeight, SFix.kDotNine);
            target = Lerp(target, controller.ComputeOffBallTarget(evaluator, target, run), offBallWeight);
        }

        if (DribbleEvaluator.FindNearestTeamPlayer(team, target, false, me) is { } teammate
            && FixVector3.Distance(teammate.GetPosition(), target) <= kTeammateNear)
        {
            bool left = target.y > positioning.GetTargetPosition(teammate, false).y;
            target = target.WithY(target.y + (left ? kSideStep : -kSideStep));
        }
        controller.PullTowardMarking(ref target, GetMarkingWeight(me, kMaxMarking, SFix.kDotSeven), -1);
        positioning.SoftClampToLine(ref target);
        RunTo(target, out direction, out speed);
    }
}
