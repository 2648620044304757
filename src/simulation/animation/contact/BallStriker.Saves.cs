namespace Simulation;

// Saves by the goalkeeper.
sealed partial class BallStriker
{
    /// <summary>Plays the ball for a goalkeeper, who catches it, parries it or comes too late.</summary>
    void SaveBall(FixVector3 ballNow, SFix miss)
    {
        AnimClipInfo clip = currentAnim.anim.Info;
        BallTouchOutcome outcome = GetSaveOutcome();
        bool comesTooLate = clip.failedSave > 0 && outcome == BallTouchOutcome.Miss;
        if (comesTooLate || !CanTouch()) return;

        bool parries = clip.failedSave > 0 && outcome is BallTouchOutcome.Touch or BallTouchOutcome.BadTouch
            || IsTooHardToHold();
        if (!parries && match.GetHolder() == null && clip.outgoingRetainState != "")
        {
            match.SetBallHolder(footballer);
            // A catch ends the opponents' attack.
            match.Signals.Send(new(MatchSignalKind.AttackFailedSound, 1 - team.GetIndex(), footballer.GetPlayerIndex()));
            team.TakeBall(footballer, currentAnim, BallTouchKind.Accidental);
            return;
        }
        FixVector3 velocity = GetParryVelocity(ballNow, outcome == BallTouchOutcome.BadTouch);
        Touch(AddTouchPower(velocity), SFix.kZero, SFix.kZero, SFix.kZero, SFix.kDotTwo * (1 - miss));
        FinishTouch(BallTouchKind.Accidental);
    }

    /// <summary>Whether the shot is too hard to hold: faster than 15 m/s, and reached at the end of a dive.</summary>
    bool IsTooHardToHold()
    {
        const long hardShotSpeed = 150000;
        return match.GetBall().GetMovementL().SqrMagnitude() > hardShotSpeed * hardShotSpeed
            && IsStretched();
    }

    bool IsStretched()
    {
        const long minDiveDistance = 4000;
        return FixVector3.Distance(body.ClipStartPosition, motion.position) > minDiveDistance;
    }

    /// <summary>Returns the outcome that was decided when the goalkeeper went for the ball. The technique `supersave` improves it
    /// by one level.</summary>
    BallTouchOutcome GetSaveOutcome()
    {
        BallTouchOutcome outcome = currentAnim.command.touchOutcome;
        if (footballer.Skills.FindActiveBuffForCommand(TechniqueActionKind.Deflect)?.technique != TechniqueKind.supersave)
            return outcome;
        return outcome switch
        {
            BallTouchOutcome.BadTouch => BallTouchOutcome.Touch,
            BallTouchOutcome.Touch => BallTouchOutcome.Normal,
            _ => outcome,
        };
    }

    /// <summary>Returns the velocity of a parried ball: over the bar, back into play if the goalkeeper has hardly moved, or to
    /// the side after a dive.</summary>
    FixVector3 GetParryVelocity(FixVector3 ballNow, bool badly)
    {
        // The goalkeeper only tips the ball over the bar near the goal line. From further out, it would roll towards the empty
        // goal.
        const long nearLine = 40000;
        bool guardsLine = match.Defines.pitchHalfWL - Math.Abs(ballNow.x) < nearLine;
        bool overBar = guardsLine && ballNow.z > 15000;
        FixVector3 incoming = match.GetBall().GetMovementL().FlattenZ(), run = motion.velocity;
        FixVector3 direction;
        long lift = 0;
        if (overBar)
        {
            direction = incoming / 10 + run;
            direction = direction.WithZ(direction.z + ballNow.z + incoming.Magnitude() / 10);
        }
        else if (!guardsLine || !IsStretched())
        {
            direction = -incoming / 10 + run * 2
                + new FixVector3(team.GetAttackDirection() * 40000, match.Random.RandomLong(-10000, 10000), 0);
            lift = 12000;
        }
        else if (badly)
        {
            direction = -incoming / 15 + run * 3;
        }
        else
        {
            return GetVelocityAroundPost(ballNow, incoming);
        }
        // In m/s.
        long speed = (3 * incoming.Magnitude() / 10 + 25 * run.Magnitude() / 10) / 10000;
        FixVector3 velocity = direction.NormalizedOr(FixVector3.UnitZ) * speed + new FixVector3(0, 0, lift);

        // The worse the goalkeeper hits the ball, the more it keeps of its direction.
        SFix bias = badly
            ? match.Random.Random(SFix.kDotEight, SFix.kDotNine)
            : match.Random.Random(SFix.kDotOne, SFix.kHalf);
        MatchDebugLog.Log("deflect contact error: {0}", bias);
        return velocity.RotateXY(velocity.AngleTo(incoming) * bias)
            * (overBar ? SFix.kOne : SFix.kDotSeven - SFix.kDotThree * bias);
    }

    /// <summary>Returns the velocity of a ball that the goalkeeper tips around the nearer post at full stretch. The ball stays in
    /// front of the goal line until it is past the post.</summary>
    FixVector3 GetVelocityAroundPost(FixVector3 ballNow, FixVector3 incoming)
    {
        const long besidePost = 5000, beforeLine = 6000;
        var defines = match.Defines;
        FixVector3 corner = new(team.GetDefendedSide() * (defines.pitchHalfWL - beforeLine),
            SFixMath.SignLong(ballNow.y) * (Math.Max(defines.goalHalfWidthL, Math.Abs(ballNow.y)) + besidePost), 0);
        SFix pace = SFix.Clamp((SFix)incoming.Magnitude() / 25000, 7, 12);
        return (corner - ballNow).FlattenZ().NormalizedOr(FixVector3.UnitY) * pace + new FixVector3(0, 0, 8000);
    }
}
