namespace Simulation;

/// <summary>Defenders hold the line, keep out of each other's way and stay between opponent and goal.</summary>
public sealed class DefenderBrain(AiPlayerController controller) : OutfieldBrain(controller, "default defense")
{
    static readonly SFix kMostMarking = new(19, 10);
    /// <summary>If a teammate is closer than `kTeamMateNear` to his target, the defender moves aside by `kSideStep`.</summary>
    const long kTeamMateNear = 29999;
    const long kSideStep = 30000;

    public override void Decide(MatchThreadedEvaluator evaluator, ref FixVector3 direction, ref long speed)
    {
        MatchPlayer me = GetMatchPlayer()!;
        FixVector3 position = me.GetPosition();
        TeamPositioning positioning = team.GetPositioning();
        FixVector3 ownPlace = positioning.GetTargetPosition(me, false);
        FixVector3 playedPlace = PlaysOwnRole(me) ? ownPlace : positioning.GetTargetPosition(me, true);
        SFix own = SFixMath.SineEaseBlend(GetFarShare(position), SFix.kOne);
        FixVector3 target = ownPlace * own + playedPlace * (SFix.kOne - own);

        SFix share = SFixMath.InverseLerp(controller.GetControlFactor() - SFix.kHalf, SFix.kDotTwo, SFix.kDotNine) +
            me.GetStat(PlayerProperty.SpecialAtkBias);
        if (share > SFix.kOne) share -= SFix.kOne;
        if (share > SFix.kZero)
        {
            OffBallRunKind run = GetRunKind(share, SFix.kDotNine);
            target = Mix(target, controller.ComputeOffBallTarget(evaluator, target, run), share);
        }

        if (DribbleEvaluator.FindNearestTeamPlayer(team, target, false, me) is { } mate
            && FixVector3.Distance(mate.GetPosition(), target) <= kTeamMateNear)
        {
            bool left = target.y > positioning.GetTargetPosition(mate, false).y;
            target = target.WithY(target.y + (left ? kSideStep : -kSideStep));
        }
        controller.PullTowardMarking(ref target, GetMarkingWeight(me, kMostMarking, SFix.kDotSeven), -1);
        positioning.SoftClampToLine(ref target);
        RunTo(target, out direction, out speed);
    }
}
