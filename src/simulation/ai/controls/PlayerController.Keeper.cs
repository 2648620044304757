namespace Simulation;

// The goalkeeper's saves and how well they succeed.
public partial class PlayerController
{
    static readonly SFix kBaseSaveChance = new(35, 100);

    /// <summary>How opponents' skills and tactic routines change the goalkeeper's stamina while he faces a hard shot. Negative:
    /// he has less.</summary>
    [Scratch] SFix staminaOffset;

    protected void IssueDeflect(PlayerCommandList commands, bool hold)
    {
        const long range = 200000;
        FixVector3 ball = match.GetBall().PredictL(400);
        if (FixVector3.Distance(ball, Me.GetPosition()) > range || IsTeamMateInPossession() || match.GetHolder() != null
            || IsBallOutsideOwnBoxAhead())
            return;

        PlayerCommand command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Deflect;
        command.buffState = Me.Skills.FindActiveBuffForCommand(TechniqueActionKind.Deflect);
        command.touchOutcome = match.Lesson.ShotsAlwaysScore ? BallTouchOutcome.Miss
            : hold ? BallTouchOutcome.HoldBall
            : RateDeflectTouch();
        command.isFree = false;
    }

    bool IsTeamMateInPossession()
    {
        int side = ownTeam.GetIndex();
        return match.GetPossessionTeamIndex() == side && match.GetPossessionTeamLeadPlayer() != owner
            && match.GetLastTouchSide(BallTouchKind.IntentionalKicked) == side;
    }

    public bool IsBallOutsideOwnBoxAhead()
    {
        MatchOptions options = match.Options;
        FixVector3 ball = match.GetBall().PredictL(160);
        return Math.Abs(ball.y) > options.PenaltyAreaHeight / 2
            || ball.x * ownTeam.GetAttackDirection() > options.PenaltyAreaWidth + -options.PitchWidth / 2;
    }

    /// <summary>Returns how well the goalkeeper saves a shot. He misses if he is late, too far from the ball's path or tired.
    /// Otherwise his catching is compared with the shot's power.</summary>
    protected BallTouchOutcome RateDeflectTouch()
    {
        MatchPlayer me = Me;
        Ball ball = match.GetBall();
        pathSegmentA.SetPoint(0, ball.PredictL(0).FlattenZ());
        pathSegmentA.SetPoint(1, ball.PredictL(800).FlattenZ());
        long offPath = pathSegmentA.DistanceToPoint(me.GetPosition().FlattenZ(), out _);

        if (opponentTeam.GetBallHolder() is not { } shooter) return BallTouchOutcome.Normal;
        SFix distance = (shooter.GetPositionSVector() - me.GetPositionSVector()).GetLength();
        SFix speed = ball.GetMovement().GetLength();
        staminaOffset = speed < match.Defines.FatigueDamageMinSpeed
            ? SFix.kZero : opponentTeam.KeeperStaminaPenalty.GetStaminaChange();
        if (opponentTeam.GetBallHolderTime() == match.GetHistoryBaseTime() && match.GetSetPieceType() == SetPieceType.Penalty)
            staminaOffset *= 3;

        // A ball at rest leaves the goalkeeper all the time he needs.
        SFix flight = speed == SFix.kZero ? SFix.kOne : SFixMath.InverseLerp(distance / speed, SFix.kOneFourth, SFix.kOne);
        SFix readiness = SFix.kDotNine * flight + SFix.kDotOne * me.GetStat(PlayerProperty.PhyReaction, staminaOffset);
        SFix positioning = SFix.Clamp(SFix.kOne - SFixMath.InverseLerpLong(offPath, 0, 35000), SFix.kDotThree, SFix.kOne);
        SFix quality = readiness * positioning;
        SFix chance = kBaseSaveChance + quality;
        staminaOffset *= SFix.kDotNine - SFixMath.InverseLerp(quality, SFix.kDotThree, SFix.kDotEight) * SFix.kDotThree;
        SFix stamina = me.Stamina.GetFatigueFactorInv() + staminaOffset;
        chance += SFix.Max(SFix.kZero, stamina / me.Stamina.GetFatigueFactorInvMax()) - SFix.kDotFour;
        if (chance < SFix.kHalf) return BallTouchOutcome.Miss;

        SFix contest = me.GetStat(PlayerProperty.KeeperCatch, staminaOffset) - shooter.GetStat(PlayerProperty.PhyShotPower);
        SFix strength = SFix.Pow(SFix.Abs(contest), SFix.kDotSix) * SFix.Sign(contest);
        SFix bonus = contest < SFix.kZero
            ? strength * SFix.kDotSix * (SFix.kOne - SFix.Clamp(readiness, SFix.kZero, SFix.kOne))
            : strength * SFix.kDotFour * readiness;
        chance *= SFix.kOne + SFix.Clamp(bonus, -SFix.kDotThree, SFix.kDotTwo);
        return chance < SFix.kDotFour ? BallTouchOutcome.BadTouch
            : chance < SFix.kDotSix ? BallTouchOutcome.Touch
            : BallTouchOutcome.Normal;
    }
}
