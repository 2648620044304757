namespace Simulation;

// The player's stance while he has nothing to do.
public sealed partial class MatchHumanoid
{
    int GetWantedIdleLevel(PlayerActionType action)
    {
        if (match.GetPeriodStartTime() == 0 && match.GetPossessionPlayer() != footballer) return IdleLevel.BeforeKickOff;
        bool watchesBall = IsKeeperWithoutControl()
            && FixVector3.Distance(match.GetBall().PredictL(200), motion.position) <= 200000;
        if (watchesBall && match.GetReferee().GetRestartState().active) return IdleLevel.CrouchingArmsOut;
        if (IsInWall) return IdleLevel.InWall;
        if (!watchesBall) return GetWaitingIdleLevel();
        if (action == PlayerActionType.Sliding
            && (footballer.Skills.GetTimedMoveCommand() & SpecialMoveCommand.PowerSliding) == 0) return IdleLevel.Relaxed;
        return match.IsHoldFlagSet() || match.IsPlayStopped() ? IdleLevel.None : IdleLevel.BeforeKickOff;
    }

    static readonly SFix outOfBreath = SFix.kDotThree;

    /// <summary>Near the ball, players are ready for it. Further away, those out of breath rest their hands on their thighs, and
    /// the others take turns looking around.</summary>
    int GetWaitingIdleLevel()
    {
        const long near = 300000;
        const ulong interval = 5000;
        if (FixVector3.Distance(PredictBallOnGround(0), motion.position) < near) return IdleLevel.Ready;
        if (exertion > outOfBreath) return IdleLevel.HandsOnThighs;
        return (match.GetMatchTimeMs() / interval + (ulong)footballer.GetPlayerIndex()) % 2 == 0
            ? IdleLevel.LookingAround : IdleLevel.Relaxed;
    }

    /// <summary>Stance for a restart.</summary>
    protected override int PlacedIdleLevel
    {
        get
        {
            if (match.GetReferee()?.GetRestartState() is not { active: true } restart) return IdleLevel.Relaxed;
            if (footballer.IsGoalkeeper())
                return restart.kind == SetPieceType.Penalty ? IdleLevel.CrouchingArmsOut : IdleLevel.Relaxed;
            return IsInWall ? IdleLevel.InWall : IdleLevel.Relaxed;
        }
    }

    bool IsInWall => new FreeKickWall(team).IsWaiting(footballer);
}
