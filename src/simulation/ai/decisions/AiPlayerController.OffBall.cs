namespace Simulation;

// Where a player runs without the ball, and how fast. Used by the role brains.
public sealed partial class AiPlayerController
{
    [Scratch] readonly List<InfluenceSource> targetCandidates = new(30);
    [Scratch] readonly List<MatchPlayer> nearbyPlayers = new(11), receiverPlayers = new(11);

    /// <summary>Adjusts the position that a role brain asks for, so that the player stays away from opponents and the ball's
    /// path, close enough to the teammate on the ball, and onside.</summary>
    public FixVector3 ComputeOffBallTarget(MatchThreadedEvaluator evaluator, FixVector3 desiredPosition, OffBallRunKind run)
    {
        const long offsideMargin = 10000;
        const uint offsideLookAheadMs = 240;
        SFix inPossession = new(102, 100), safeInPossession = new(106, 100);
        var controlledPlayer = ownTeam.GetControlledPlayer();
        var ownPoint = Me.GetPosition() + Me.GetVelocity() / 10;
        var controlledPoint = controlledPlayer.GetPosition() + controlledPlayer.GetVelocity() / 10;
        SFix control = ownTeam.GetSmoothedControlRatio();
        long ahead = ownTeam.GetAttackDirection();
        long offsideX =
            DribbleEvaluator.ComputeOffsideLineX(match, this.evaluator, opponentTeam.GetIndex(), (int)offsideLookAheadMs);

        targetCandidates.Clear();
        AddFormationAttractor(desiredPosition, controlledPoint, ownPoint);
        AddRunAttractor(run, ownPoint);
        if (run == OffBallRunKind.None && control >= inPossession && ownTeam.GetPositioning().GetSupportPlayer() == owner)
            targetCandidates.Add(
                InfluenceSource.Pull(SupportPosition.Find(ownTeam, evaluator, desiredPosition, ownPoint, offsideX), SFix.kHalf));
        AddOpponentRepellers(evaluator, controlledPoint, ownPoint, run != OffBallRunKind.None);
        if (control >= inPossession) AddTeammateRepellers(evaluator, ownPoint);
        if (controlledPlayer != owner)
        {
            if (control >= safeInPossession) AddBallPathRepellers(evaluator);
            AddControlledPlayerAnchors(controlledPoint);
        }

        var target = ownPoint + FindEquilibrium(ownPoint);
        long x = target.x * ahead > offsideX * ahead - offsideMargin ? offsideX - ahead * offsideMargin : target.x;
        var defines = match.Defines;
        return new(SFixMath.ClampLong(x, -defines.pitchHalfWL, defines.pitchHalfWL),
            SFixMath.ClampLong(target.y, -defines.pitchHalfHL, defines.pitchHalfHL), target.z);
    }

    /// <summary>Returns the movement that all influences add up to. If opponents would push the player back one step further on,
    /// he only goes to where all influences cancel out. Otherwise he would run back and forth.</summary>
    FixVector3 FindEquilibrium(FixVector3 from)
    {
        const long pullFadesWithin = 70000, probe = 30000;
        var movement = DribbleEvaluator.SumInfluenceVectors(targetCandidates, from, pullFadesWithin);
        var step = movement.ClampedMagnitude(probe);
        var next = DribbleEvaluator.SumInfluenceVectors(targetCandidates, from + step, pullFadesWithin);
        long forward = movement.Magnitude(), backward = -FixVector3.Dot(next, movement.NormalizedOr(default));
        return backward > 0 ? step * forward / (forward + backward) : movement;
    }

    /// <summary>Adds an influence that attracts the player to his position in the formation. For the supporting player, and for
    /// attackers on the wing away from the ball, this position is further forward.</summary>
    void AddFormationAttractor(FixVector3 desiredPosition, FixVector3 controlledPoint, FixVector3 ownPoint)
    {
        const long farWing = 80000;
        SFix attack = AttackWeight, forward;
        if (ownTeam.GetPositioning().GetSupportPlayer() == owner)
        {
            forward = (SFix.kDotThree + SFix.kDotSeven * attack) * 120000;
        }
        else
        {
            long away = Math.Abs(-SFixMath.SignLong(controlledPoint.y) * farWing - ownPoint.y);
            SFix near = SFix.kOne - SFixMath.InverseLerpLong(away, 0, 300000);
            forward = SFix.Pow(attack, SFix.kOneAndHalf) * 22 * SFixMath.SineEaseBlend(near, SFix.kOne) * 10000;
        }
        desiredPosition += new FixVector3((long)(forward * ownTeam.GetAttackDirection()), 0, 0);
        SFix far = SFixMath.InverseLerpLong(FixVector3.Distance(desiredPosition, ownPoint), 0, 200000);
        targetCandidates.Add(InfluenceSource.Pull(desiredPosition, SFix.kDotSeven * (SFix.kDotThree + SFix.kDotSeven * far)));
    }

    void AddRunAttractor(OffBallRunKind run, FixVector3 ownPoint)
    {
        if (run == OffBallRunKind.None) return;
        var goalLine = new FixVector3(ownTeam.GetAttackDirection() * match.Defines.pitchHalfWL, ownPoint.y / 2, 0);
        var target = run == OffBallRunKind.ForwardRun ? goalLine : Me.GetCrossRunTarget();
        targetCandidates.Add(InfluenceSource.Pull(target, weight: 2));
    }

    /// <summary>Adds influences that keep the player away from the three opponents nearest to a point between him and the
    /// teammate on the ball. They count half while he makes a run.</summary>
    void AddOpponentRepellers(MatchThreadedEvaluator evaluator, FixVector3 controlledPoint, FixVector3 ownPoint, bool isRunning)
    {
        SFix weight = ScaleByRole(3, Me.GetFormationEntry().role);
        if (isRunning) weight /= 2;
        nearbyPlayers.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(opponentTeam, controlledPoint * 3 / 10 + ownPoint * 6999 / 10000, false,
            nearbyPlayers, 3);
        foreach (var opponent in nearbyPlayers)
        {
            var point = GetPerceivedPosition(evaluator, opponent);
            point += (point - controlledPoint).NormalizedOr(default) * 2;
            targetCandidates.Add(InfluenceSource.FadingPush(point, weight, radius: isRunning ? 2 : 5, exponent: SFix.kDotSeven));
        }
    }

    /// <summary>Multiplies a value by a factor for the role. Defenders keep the greatest distance from opponents.</summary>
    static SFix ScaleByRole(SFix value, PlayerRole role) => value * role switch
    {
        PlayerRole.CB or PlayerRole.LB or PlayerRole.RB => new SFix(22, 10),
        PlayerRole.DM => SFix.kTwo,
        PlayerRole.CM => new SFix(16, 10),
        PlayerRole.AM => new SFix(12, 10),
        _ => SFix.kOne,
    };

    void AddTeammateRepellers(MatchThreadedEvaluator evaluator, FixVector3 ownPoint)
    {
        receiverPlayers.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(ownTeam, ownPoint, false, receiverPlayers, 6);
        foreach (var teammate in receiverPlayers)
            if (teammate != owner)
                targetCandidates.Add(InfluenceSource.FadingPush(GetPerceivedPosition(evaluator, teammate), SFix.kDotEight,
                    GameDefines.kFormationWebScale * 14, SFix.kOne));
    }

    /// <summary>Adds influences that keep the player about 12 m away from the teammate on the ball: attraction is stronger beyond
    /// that distance, repulsion within it.</summary>
    void AddControlledPlayerAnchors(FixVector3 controlledPoint)
    {
        SFix weight = new(45, 100);
        targetCandidates.Add(InfluenceSource.FadingPull(controlledPoint, weight, GameDefines.kFormationWebScale * 28, SFix.kOne));
        targetCandidates.Add(InfluenceSource.FadingPush(controlledPoint, weight, GameDefines.kFormationWebScale * 16, SFix.kOne));
    }

    void AddBallPathRepellers(MatchThreadedEvaluator evaluator)
    {
        for (uint ms = 200; ms <= 650; ms += 150)
            targetCandidates.Add(
                InfluenceSource.FadingPush(evaluator.GetPredictedPosition(ms, Me).FlattenZ(), weight: SFix.kOne, radius: 2,
                    exponent: SFix.kHalf));
    }

    /// <summary>Returns where `player` will be in 0.1 s, as perceived through `evaluator`.</summary>
    static FixVector3 GetPerceivedPosition(MatchThreadedEvaluator evaluator, MatchPlayer player)
    {
        var image = evaluator.GetPlayerImage(player);
        return image.Position + image.Velocity / 10;
    }

    /// <summary>Reduces the desired speed of a run to save energy. The reduction grows with the distance to the ball and with the
    /// player's tiredness.</summary>
    public long ChooseRunSpeed(long desiredSpeed)
    {
        const long topSpeed = GameDefines.kSprintVelocityL;
        SFix stamina = Me.Stamina.GetFatigueFactorInv();
        long near = (long)((SFix.kDotEight * stamina + SFix.kDotTwo) * 200000),
            far = (long)((stamina + SFix.kOne) * SFix.kHalf * 650000);
        long distance = FixVector3.Distance(Me.GetPosition(), opponentTeam.GetControlledPlayer().GetPosition());

        // Defenders ease off while their team has the ball, forwards while it has not.
        SFix attack = AttackWeight, control = SFix.Clamp(GetControlFactor() - SFix.kHalf, SFix.kZero, SFix.kOne);
        SFix ease = attack + control * (SFix.kOne - 2 * attack) + SFix.kOne
            - GameplayTuning.BiasedUnitFactor(Me.GetFatigueScaledAiLevel());
        ease = SFixMath.InverseLerpLong(distance, near, far)
            * (SFix.kHalf + SFix.kHalf * SFix.Clamp(ease, SFix.kZero, SFix.kOne));

        long speed = desiredSpeed <= topSpeed ? desiredSpeed : (desiredSpeed - topSpeed) / 10 + topSpeed;
        speed = (long)(SFix.FromInt(speed) * (SFix.kOne - ease));
        if (desiredSpeed >= GameDefines.kDribbleVelocityL) speed = Math.Max(speed, GameDefines.kDribbleVelocityL);

        SFix rested = SFix.kOne - SFixMath.InverseLerpLong(Me.GetRecentAverageStep(10), 0, 80000);
        rested = SFix.Pow(rested, SFix.kDotEight - SFix.kDotTwo * Me.GetStat(PlayerProperty.MentalWorkrate)) * 12 / 10;
        SFix limit = SFix.Clamp(rested, SFix.kZero, SFix.kOne) * ease + SFix.kOne - ease;
        return Math.Min(speed, (long)(limit * topSpeed));
    }
}
