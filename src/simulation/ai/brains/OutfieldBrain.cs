namespace Simulation;

/// <summary>Base of the brains of defenders, midfielders and forwards. All of them blend the same target positions, each with its
/// own weights.</summary>
public abstract class OutfieldBrain(AiPlayerController controller, string brainName) : RoleBrain(controller, brainName)
{
    /// <summary>Closer to the ball than `kNearBall`, a player stays in the position that he has taken over from a teammate.
    /// Further away than `kFarFromBall`, he returns to his own.</summary>
    const long kNearBall = 150000;
    const long kFarFromBall = 200000;

    /// <summary>Returns the weight of a player's own position in the formation: from 0 near the ball to 1 far from it. The rest
    /// is the weight of the position that he has taken over.</summary>
    protected SFix GetOwnPositionWeight(FixVector3 position) => SFixMath.InverseLerpLong(
        FixVector3.Distance(position, match.GetPossessionPlayer()!.GetPosition()), kNearBall, kFarFromBall);

    protected static bool PlaysOwnRole(MatchPlayer me) => me.GetFormationEntry().role == me.GetAssignedFormationEntry().role;

    protected static FixVector3 Lerp(FixVector3 a, FixVector3 b, SFix t) => a * (SFix.kOne - t) + b * t;

    /// <summary>Returns the run that the player has been sent on. A run behind the defence takes precedence over a run to meet a
    /// cross, but only while the team has enough control of the ball.</summary>
    protected OffBallRunKind GetRunKind(SFix offBallWeight, SFix minForwardRunWeight)
    {
        if (offBallWeight > minForwardRunWeight && player.IsLockActive()) return OffBallRunKind.ForwardRun;
        return player.GetStampTime() > match.GetMatchTimeMs() ? OffBallRunKind.CrossRun : OffBallRunKind.None;
    }

    /// <summary>Returns how closely a player marks his opponent, from 0 to 1: more closely while his team has little control of
    /// the ball, and in deeper positions.</summary>
    protected SFix GetMarkingWeight(MatchPlayer me, SFix maxWeight, SFix exponent)
    {
        SFix attack = DribbleEvaluator.GetRoleAttackWeight(me.GetAssignedFormationEntry().role);
        return SFix.Pow(SFix.Clamp(maxWeight - attack - controller.GetControlFactor(), SFix.kZero, SFix.kOne), exponent);
    }

    /// <summary>Returns the direction and speed of a run to `target`. A target outside the pitch is first moved inside, far
    /// enough for a sprinting player to stop before the line.</summary>
    protected void RunTo(FixVector3 target, out FixVector3 direction, out long speed)
    {
        const long stoppingDistance = 10000;
        GameDefines pitch = match.Defines;
        long x = pitch.pitchHalfWL - stoppingDistance, y = pitch.pitchHalfHL - stoppingDistance;
        FixVector3 clampedTarget = new(SFixMath.ClampLong(target.x, -x, x), SFixMath.ClampLong(target.y, -y, y), target.z);
        FixVector3 toTarget = controller.runSmoothing.GetRunVector(GetMatchPlayer()!, clampedTarget, out long distance);
        direction = toTarget.NormalizedOr(player.GetFacing());
        long desiredSpeed = controller.ChooseRunSpeed(GameplayTuning.GetRunSpeed(distance));
        speed = RunSmoothing.KeepGait(player.GetMoveState(), AnimationLibrary.ClampSpeed(desiredSpeed));
    }
}
