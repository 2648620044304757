namespace Simulation;

/// <summary>What defenders, midfielders and forwards have in common. Each mixes the same pulls in his own way.</summary>
public abstract class OutfieldBrain(AiPlayerController controller, string brainName) : RoleBrain(controller, brainName)
{
    /// <summary>Nearer to the ball than this a player keeps the place he has taken over; further away he drifts to his
    /// own.</summary>
    const long kNearBall = 150000;
    const long kFarFromBall = 200000;

    /// <summary>Share of his own place; 0 near the ball.</summary>
    protected SFix GetFarShare(FixVector3 position) => SFixMath.InverseLerpLong(
        FixVector3.Distance(position, match.GetPossessionPlayer()!.GetPosition()), kNearBall, kFarFromBall);

    protected static bool PlaysOwnRole(MatchPlayer me) => me.GetFormationEntry().role == me.GetAssignedFormationEntry().role;

    protected static FixVector3 Mix(FixVector3 a, FixVector3 b, SFix shareOfB) => a * (SFix.kOne - shareOfB) + b * shareOfB;

    /// <summary>A run behind the defence goes before a run to a cross, but only while his side has enough of the ball.</summary>
    protected OffBallRunKind GetRunKind(SFix share, SFix forwardRunFrom)
    {
        if (share > forwardRunFrom && player.IsLockActive()) return OffBallRunKind.ForwardRun;
        return player.GetStampTime() > match.GetMatchTimeMs() ? OffBallRunKind.CrossRun : OffBallRunKind.None;
    }

    /// <summary>The less of the ball his side has and the deeper his place, the closer he marks.</summary>
    protected SFix GetMarkingWeight(MatchPlayer me, SFix most, SFix exponent)
    {
        SFix attack = DribbleEvaluator.GetRoleAttackWeight(me.GetAssignedFormationEntry().role);
        return SFix.Pow(SFix.Clamp(most - attack - controller.GetControlFactor(), SFix.kZero, SFix.kOne), exponent);
    }

    /// <summary>Nobody runs to a place beyond the lines: he stops short of them, since a sprinter needs a few steps.</summary>
    protected void RunTo(FixVector3 target, out FixVector3 direction, out long speed)
    {
        const long stop = 10000;
        GameDefines pitch = match.Defines;
        long x = pitch.pitchHalfWL - stop, y = pitch.pitchHalfHL - stop;
        FixVector3 place = new(SFixMath.ClampLong(target.x, -x, x), SFixMath.ClampLong(target.y, -y, y), target.z);
        FixVector3 way = controller.GetWayTo(place, out long distance);
        direction = way.NormalizedOr(player.GetFacing());
        long wanted = controller.ChooseRunSpeed(GameplayTuning.GetRunSpeed(distance));
        speed = controller.KeepPace(AnimationLibrary.ClampSpeed(wanted));
    }
}
