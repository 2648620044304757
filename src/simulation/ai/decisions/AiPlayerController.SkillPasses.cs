namespace Simulation;

// Passes granted by a skill. The skill was activated for them, so they take precedence over all other passes.
public sealed partial class AiPlayerController
{
    /// <summary>Adds the special pass that a skill has granted, if there is a receiver for it. Call once `teammates` is filled.
    /// For shots see `MatchHumanoid.UseGrantedShot`.</summary>
    void PlayGrantedPass(PlayerCommandList commands, bool headerChance)
    {
        var move = Me.Skills.GetTimedMoveCommand().ForKick(false);
        if (headerChance || move == SpecialMoveCommand.None || match.Lesson.NoPass) return;
        if (FindReceiver(move, evaluator) is not { } receiver) return;
        var command = commands.AcquireCommand();
        command.actionType = GetActionType(move);
        command.specialMoves = move;
        var kick = command.kickMotion;
        AimGrantedPass(kick, move);
        kick.requestedReceiver = move == SpecialMoveCommand.ThroughPass ? receiver : null;
        DribbleEvaluator.EvaluatePassTarget(Me, move, command.actionType, kick, kick.requestedReceiver, false);
        if (kick.receiver != null) command.isFree = false;
    }

    static PlayerActionType GetActionType(SpecialMoveCommand move) => move.IsCross() ? PlayerActionType.CrossPass
        : move == SpecialMoveCommand.ThroughPass ? PlayerActionType.ThroughPass : PlayerActionType.HighPass;

    void AimGrantedPass(PlayerPairMotion kick, SpecialMoveCommand move)
    {
        // Crosses go to the penalty spot.
        const long spotDepth = 110000, fullPowerDistance = 600000;
        kick.Reset();
        var toTarget = ownTeam.AttackedGoal - Me.GetPosition();
        if (move.IsCross()) toTarget = toTarget.WithX(toTarget.x - ownTeam.GetAttackDirection() * spotDepth);
        kick.aimDirection = toTarget.NormalizedOr(Me.GetFacing());
        kick.power = move.IsCross() ? SFix.FromInt(toTarget.Magnitude()) / fullPowerDistance : Me.Skills.GrantedKickPower;
        kick.autoDirection = kick.autoPower = SFix.kOne;
    }

    [Scratch] readonly PlayerPairMotion triedPass = new();

    /// <summary>Returns the receiver of a pass that a skill grants, or null if the pass is not promising. Also used for players
    /// whom a user steers.</summary>
    public MatchPlayer? FindReceiver(SpecialMoveCommand move)
    {
        var now = match.Perception.GetEvaluatorAtTime(0);
        opponentImages.Clear();
        now.FillPlayerImages(opponentTeam.GetIndex(), opponentImages);
        teammates.Clear();
        ownTeam.AddActivePlayers(teammates);
        return FindReceiver(move, now);
    }

    /// <summary>Returns the receiver of a pass that a skill grants, or null if an opponent would probably get the ball. Call once
    /// `teammates` and `opponentImages` are filled.</summary>
    MatchPlayer? FindReceiver(SpecialMoveCommand move, MatchThreadedEvaluator perceived)
    {
        if (move == SpecialMoveCommand.ThroughPass) return FindRunner(Me.GetPosition(), perceived);
        AimGrantedPass(triedPass, move);
        DribbleEvaluator.EvaluatePassTarget(Me, move, GetActionType(move), triedPass, null, true);
        if (triedPass.receiver is not { } receiver) return null;
        // The box is always crowded, so a cross only needs a teammate who waits there.
        if (move.IsCross()) return IsInArea(receiver, PitchAreaGroup.Forbidden) ? receiver : null;
        // A diagonal ball is in the air for so long that a close marker gets to the receiver.
        const long minSpace = 70000;
        if (move == SpecialMoveCommand.DiagonalHighPass && receiver.GetDistanceToNearestOpponent() < minSpace) return null;
        return ScorePassToPlayer(receiver, GetActionType(move)) > SFix.kHalf ? receiver : null;
    }

    /// <summary>Returns the best receiver of a through ball: ahead of the passer, onside, and reachable between the
    /// opponents.</summary>
    MatchPlayer? FindRunner(FixVector3 position, MatchThreadedEvaluator perceived)
    {
        const long minGain = 40000, maxDistance = 350000, fullGain = 400000;
        long ahead = ownTeam.GetAttackDirection();
        long offsideX = DribbleEvaluator.ComputeOffsideLineX(match, perceived, opponentTeam.GetIndex(), 0);
        MatchPlayer? best = null;
        SFix bestScore = SFix.kDotFour;
        foreach (var teammate in teammates)
        {
            var at = teammate.GetPosition();
            long gain = (at.x - position.x) * ahead;
            if (teammate == owner || teammate.IsGoalkeeper() || gain < minGain || (at.x - offsideX) * ahead > 0
                || FixVector3.Distance(at, position) > maxDistance) continue;
            SFix score = ScorePassToPlayer(teammate, PlayerActionType.ThroughPass) + SFix.FromInt(gain) / fullGain;
            if (score <= bestScore) continue;
            best = teammate;
            bestScore = score;
        }
        return best;
    }
}
