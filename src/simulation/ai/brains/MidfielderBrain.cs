namespace Simulation;

/// <summary>Decides where a midfielder runs without the ball: between defence and attack, and never behind the defensive
/// line.</summary>
public sealed class MidfielderBrain(AiPlayerController controller) : OutfieldBrain(controller, "default midfield")
{
    static readonly SFix kMaxMarking = new(15, 10);
    static readonly SFix kMarkingExponent = new(17, 10);

    public override void Decide(MatchThreadedEvaluator evaluator, ref FixVector3 direction, ref long speed)
    {
        MatchPlayer me = GetMatchPlayer()!;
        TeamPositioning positioning = team.GetPositioning();
        FixVector3 ownPosition = positioning.GetTargetPosition(me, false);
        FixVector3 assignedPosition = PlaysOwnRole(me) ? ownPosition : positioning.GetTargetPosition(me, true);
        SFix ownWeight = SFixMath.SineEaseBlend(GetOwnPositionWeight(me.GetPosition()) * 9 / 10, SFix.kOne);
        FixVector3 target = ownPosition * ownWeight + assignedPosition * (SFix.kOne - ownWeight);

        SFix offBallWeight = SFixMath.InverseLerp(controller.GetControlFactor() - SFix.kHalf, SFix.kDotOne, SFix.kDotSeven);
        OffBallRunKind run = GetRunKind(offBallWeight, SFix.kDotNine);
        target = Lerp(target, controller.ComputeOffBallTarget(evaluator, target, run), offBallWeight);
        controller.PullTowardMarking(ref target, GetMarkingWeight(me, kMaxMarking, kMarkingExponent), -1);
        positioning.SoftClampToLine(ref target);
        RunTo(target, out direction, out speed);
    }
}
