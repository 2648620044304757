namespace Simulation;

/// <summary>Decides where a forward runs without the ball: into space in front of the opponents' goal. Unlike other outfield
/// players, he may drop behind his own team's defensive line.</summary>
public sealed class ForwardBrain(AiPlayerController controller) : OutfieldBrain(controller, "default offense")
{
    static readonly SFix kOffBallFrom = new(1, 10);
    static readonly SFix kOffBallTo = new(6, 10);
    static readonly SFix kMaxMarking = new(13, 10);
    static readonly SFix kMarkingExponent = new(7, 10);

    public override void Decide(MatchThreadedEvaluator evaluator, ref FixVector3 direction, ref long speed)
    {
        MatchPlayer me = GetMatchPlayer()!;
        TeamPositioning positioning = team.GetPositioning();
        FixVector3 target = positioning.GetTargetPosition(me, false);
        if (!PlaysOwnRole(me))
        {
            SFix ownWeight = SFixMath.SineEaseBlend(GetOwnPositionWeight(me.GetPosition()) * 8 / 10, SFix.kOne);
            target = target * ownWeight + positioning.GetTargetPosition(me, true) * (SFix.kOne - ownWeight);
        }

        SFix offBallWeight = SFixMath.InverseLerp(controller.GetControlFactor() - SFix.kHalf, kOffBallFrom, kOffBallTo);
        OffBallRunKind run = GetRunKind(offBallWeight, SFix.kDotSeven);
        target = Lerp(target, controller.ComputeOffBallTarget(evaluator, target, run), offBallWeight);
        controller.PullTowardMarking(ref target, GetMarkingWeight(me, kMaxMarking, kMarkingExponent), -1);
        RunTo(target, out direction, out speed);
    }
}
