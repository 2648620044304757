namespace Simulation;

/// <summary>Runs of attackers without the ball: behind the defence, or into the box to meet a cross.</summary>
public enum OffBallRunKind { None, ForwardRun, CrossRun }

/// <summary>Finds where an outfield player runs without the ball. Other players, the ball and his position in the formation
/// attract or repel him, and he goes where these influences balance.</summary>
readonly struct OffBallTarget(MatchPlayer me, MatchThreadedEvaluator evaluator)
{
    readonly MatchSimulation match = me.GetMatch();
    readonly MatchTeam team = me.GetTeam();
    readonly List<InfluenceSource> influences = me.GetMatch().Scratch.offBallInfluences;
    readonly List<MatchPlayer> nearbyPlayers = me.GetMatch().Scratch.offBallPlayers;
    /// <summary>Where this player and his teammate on the ball will be in 0.1 s.</summary>
    readonly FixVector3 ownPoint = GetPointAhead(me), carrierPoint = GetPointAhead(me.GetTeam().GetControlledPlayer());

    static FixVector3 GetPointAhead(MatchPlayer player) => player.GetPosition() + player.GetVelocity() / 10;

    /// <summary>Adjusts the position that a role brain asks for, so that the player stays away from opponents and the ball's
    /// path, close enough to the teammate on the ball, and onside.</summary>
    public FixVector3 Find(FixVector3 desiredPosition, OffBallRunKind run)
    {
        const long offsideMargin = 10000;
        const int offsideLookAheadMs = 240;
        SFix inPossession = new(102, 100), safeInPossession = new(106, 100);
        SFix control = team.GetSmoothedControlRatio();
        long ahead = team.GetAttackDirection();
        long offsideX = DribbleEvaluator.ComputeOffsideLineX(match, evaluator, team.GetOpponent().GetIndex(), offsideLookAheadMs);

        influences.Clear();
        AddFormationAttractor(desiredPosition);
        AddRunAttractor(run);
        if (run == OffBallRunKind.None && control >= inPossession && IsSupportPlayer)
            influences.Add(
                InfluenceSource.Pull(SupportPosition.Find(team, evaluator, desiredPosition, ownPoint, offsideX), SFix.kHalf));
        AddOpponentRepellers(run != OffBallRunKind.None);
        if (control >= inPossession) AddTeammateRepellers();
        if (team.GetControlledPlayer() != me)
        {
            if (control >= safeInPossession) AddBallPathRepellers();
            AddControlledPlayerAnchors();
        }

        var target = ownPoint + FindEquilibrium();
        long x = target.x * ahead > offsideX * ahead - offsideMargin ? offsideX - ahead * offsideMargin : target.x;
        var defines = match.Defines;
        return new(SFixMath.ClampLong(x, -defines.pitchHalfWL, defines.pitchHalfWL),
            SFixMath.ClampLong(target.y, -defines.pitchHalfHL, defines.pitchHalfHL), target.z);
    }

    bool IsSupportPlayer => team.GetPositioning().GetSupportPlayer() == me;

    /// <summary>Returns the movement that all influences add up to. If they would push the player back once he has run 3 m, he
    /// only goes to where they cancel out. Otherwise he would run back and forth.</summary>
    FixVector3 FindEquilibrium()
    {
        const long pullFadesWithin = 70000, probe = 30000;
        var movement = DribbleEvaluator.SumInfluenceVectors(influences, ownPoint, pullFadesWithin);
        var step = movement.ClampedMagnitude(probe);
        var next = DribbleEvaluator.SumInfluenceVectors(influences, ownPoint + step, pullFadesWithin);
        long forward = movement.Magnitude(), backward = -FixVector3.Dot(next, movement.NormalizedOr(default));
        return backward > 0 ? step * forward / (forward + backward) : movement;
    }

    /// <summary>Adds an influence that attracts the player to his position in the formation. For the supporting player, and for
    /// attackers on the wing away from the ball, this position is further forward.</summary>
    void AddFormationAttractor(FixVector3 desiredPosition)
    {
        const long farWing = 80000;
        SFix attack = DribbleEvaluator.GetRoleAttackWeight(me.GetAssignedFormationEntry().role), forward;
        if (IsSupportPlayer)
        {
            forward = (SFix.kDotThree + SFix.kDotSeven * attack) * 120000;
        }
        else
        {
            long away = Math.Abs(-SFixMath.SignLong(carrierPoint.y) * farWing - ownPoint.y);
            SFix near = SFix.kOne - SFixMath.InverseLerpLong(away, 0, 300000);
            forward = SFix.Pow(attack, SFix.kOneAndHalf) * 22 * SFixMath.SineEaseBlend(near, SFix.kOne) * 10000;
        }
        desiredPosition += new FixVector3((long)(forward * team.GetAttackDirection()), 0, 0);
        SFix far = SFixMath.InverseLerpLong(FixVector3.Distance(desiredPosition, ownPoint), 0, 200000);
        influences.Add(InfluenceSource.Pull(desiredPosition, SFix.kDotSeven * (SFix.kDotThree + SFix.kDotSeven * far)));
    }

    void AddRunAttractor(OffBallRunKind run)
    {
        if (run == OffBallRunKind.None) return;
        var goalLine = new FixVector3(team.GetAttackDirection() * match.Defines.pitchHalfWL, ownPoint.y / 2, 0);
        influences.Add(InfluenceSource.Pull(run == OffBallRunKind.ForwardRun ? goalLine : me.GetCrossRunTarget(), weight: 2));
    }

    /// <summary>Adds influences that keep the player away from the three opponents nearest to a point between him and the
    /// teammate on the ball. Their weight is halved while he makes a run.</summary>
    void AddOpponentRepellers(bool isRunning)
    {
        SFix weight = ScaleByRole(3, me.GetFormationEntry().role);
        if (isRunning) weight /= 2;
        nearbyPlayers.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(team.GetOpponent(), carrierPoint * 3 / 10 + ownPoint * 6999 / 10000, false,
            nearbyPlayers, 3);
        foreach (var opponent in nearbyPlayers)
        {
            var point = PredictPerceivedPosition(opponent);
            point += (point - carrierPoint).NormalizedOr(default) * 2;
            influences.Add(InfluenceSource.FadingPush(point, weight, radius: isRunning ? 2 : 5, exponent: SFix.kDotSeven));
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

    void AddTeammateRepellers()
    {
        nearbyPlayers.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(team, ownPoint, false, nearbyPlayers, 6);
        foreach (var teammate in nearbyPlayers)
            if (teammate != me)
                influences.Add(InfluenceSource.FadingPush(PredictPerceivedPosition(teammate), SFix.kDotEight,
                    GameDefines.kFormationWebScale * 14, SFix.kOne));
    }

    /// <summary>Adds influences that keep the player about 12 m away from the teammate on the ball: attraction is stronger beyond
    /// that distance, repulsion within it.</summary>
    void AddControlledPlayerAnchors()
    {
        SFix weight = new(45, 100);
        influences.Add(InfluenceSource.FadingPull(carrierPoint, weight, GameDefines.kFormationWebScale * 28, SFix.kOne));
        influences.Add(InfluenceSource.FadingPush(carrierPoint, weight, GameDefines.kFormationWebScale * 16, SFix.kOne));
    }

    void AddBallPathRepellers()
    {
        for (uint ms = 200; ms <= 650; ms += 150)
            influences.Add(InfluenceSource.FadingPush(evaluator.GetPredictedPosition(ms, me).FlattenZ(), weight: SFix.kOne,
                radius: 2, exponent: SFix.kHalf));
    }

    /// <summary>Returns where another player will be in 0.1 s, as this player perceives him.</summary>
    FixVector3 PredictPerceivedPosition(MatchPlayer player)
    {
        var image = evaluator.GetPlayerImage(player);
        return image.Position + image.Velocity / 10;
    }
}

public sealed partial class MatchScratch
{
    internal readonly List<InfluenceSource> offBallInfluences = new(30);
    internal readonly List<MatchPlayer> offBallPlayers = new(11);
}
