namespace Simulation;

// Chooses clips that touch the ball, unless they would only repeat what the body and the ball already do.
public sealed partial class MatchHumanoid
{
    /// <summary>Whether `PredictBall` follows the dribbler's movement. Set while a clip for a tackle is selected.</summary>
    [Scratch] bool predictsDribble;

    /// <summary>Returns the clip to start; -1: none.</summary>
    int ChooseBallActionClip(PlayerCommand command, bool kickRequested, FixVector3 lookDirection, ref ContactPlan plan)
    {
        PlayerActionType action = command.actionType;
        switch (action)
        {
            case PlayerActionType.Trap or PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.ChipPass
                or PlayerActionType.HighPass or PlayerActionType.CrossPass or PlayerActionType.Shot or PlayerActionType.ChipShot
                or PlayerActionType.Deflect or PlayerActionType.Interfere or PlayerActionType.Sliding or PlayerActionType.Dash:
                break;
            case PlayerActionType.BallControl or PlayerActionType.FakeShot:
                if (candidateClips.Count == 0 || !NeedsBallControlClip(candidateClips[0], command)) return -1;
                break;
            default:
                return -1;
        }

        bool mustMiss = action == PlayerActionType.Deflect && command.touchOutcome == BallTouchOutcome.Miss;
        predictsDribble = action is PlayerActionType.Sliding or PlayerActionType.Interfere;
        int chosen = ChooseBallContactClip(command, lookDirection, kickRequested, mustMiss, ref plan);
        predictsDribble = false;
        if (chosen != -1 || action != PlayerActionType.Sliding || command.mustMeetBall || candidateClips.Count == 0)
            return chosen;

        // Players also slide if they cannot reach the ball.
        chosen = candidateClips[0];
        EvaluateClipForCommand(library.GetClip(chosen), command, command.desiredDirection * command.desiredVelocity,
            lookDirection, fittedPoints, out plan.turnValue, 0, true, -1);
        return chosen;
    }

    bool NeedsBallControlClip(int index, PlayerCommand command)
    {
        AnimClip clip = library.GetClip(index);
        if (AnimationLibrary.GetSpeedClassA(clip.GetEndSpeed()) != Gait.Idle
            || command.desiredVelocity > GameDefines.kIdleDribbleSwitch)
            return true;
        if (match.GetBall().GetMovement().GetLength() > 2) return true;

        FixVector3 body = ToPitchFrame(clip.GetEndVelocity()) * SFix.kDotThree + motion.velocity * SFix.kDotSeven;
        SFix bodySpeed = (SFix)body.Magnitude() / 10000;
        SFix expectedSpeed = SFix.kDotEight * ((SFix)motion.velocity.Magnitude() / 10000) + SFix.kDotTwo * bodySpeed;
        body = body.NormalizedOr(motion.facing) * expectedSpeed;
        FixVector3 ball = (PredictBallOnGround(250) - PredictBallOnGround(240)) * 100;

        if (SFix.Abs(clip.GetEndMoveDirection()) > new SFix(125, 1000) * SFix.kPi) return true;
        if ((SFix)(body - ball).Magnitude() / 10000 >= 2) return true;
        SFix difference = (SFix)(body.Magnitude() - ball.Magnitude()) / 10000;
        return difference < new SFix(-14, 10) || difference >= SFix.kDotSeven;
    }
}
