namespace Simulation;

// Dribbling touches: they push the ball to where the player will be when his clip ends.
public static partial class BallBodyContact
{
    /// <summary>Maximum speed of the ball relative to the body after a push, in m/s.</summary>
    static readonly SFix kMaxPushSpeed = new(25, 10);
    static readonly SVector3 forwardDirection = SVector3.SV0m10;
    /// <summary>Upward speed that every touch adds, in m/s.</summary>
    static readonly SVector3 slightLift = new(0, 0, new SFix(8, 100));

    /// <summary>Returns the velocity of the ball after a dribbling touch, with errors that depend on the player's ball control.
    /// `spinX` and `spinY` are meant for `Ball.SetRotation`.</summary>
    internal static SVector3 ComputeControlledDribbleTouch(MatchSimulation match, MatchPlayer player, SVector3 bodyPosition,
        SFix facing, SFix pushHeading, SVector3 bodyEndVelocity, ClipPlayback playback, int frame, HumanoidMotionState state,
        SVector3 positionOffset, ref SFix spinX, ref SFix spinY)
    {
        Ball ball = match.GetBall();
        ComputeTouchErrorFactors(match, player, positionOffset, out SFix distance, out SFix height, out SFix ballMovement);
        SFix clumsiness = SFix.Clamp(SFix.kOne - player.GetStat(PlayerProperty.TechBallControl), 0, 1);
        SVector3 velocity = ComputeDribbleTouch(ball, player, bodyPosition, facing, pushHeading, bodyEndVelocity, playback, frame,
            state, ref spinX, ref spinY, distance);
        SVector3 before = ball.GetMovement();
        velocity += new SVector3(0, 0, (before.z * height + height * 4) * clumsiness);
        return velocity * (SFix.kOne - ballMovement) + before * ballMovement;
    }

    /// <summary>Computes the errors of a touch, each from 0 (perfect) to 1. Draws one random number.</summary>
    internal static void ComputeTouchErrorFactors(MatchSimulation match, MatchPlayer player, SVector3 positionOffset,
        out SFix distanceFactor, out SFix heightFactor, out SFix ballMovementFactor)
    {
        Ball ball = match.GetBall();
        SFix control = player.GetStat(PlayerProperty.TechBallControl);
        // Causes: opponents push the player, the ball is 10 to 50 m/s faster than he is, or 0.7 to 1.3 m away from his feet.
        SFix pushError = SFixMath.InverseLerp(positionOffset.GetLength(), 0, 1) * 2;
        SFix speed = (player.GetVelocitySVector() - ball.GetMovement()).GetLength();
        SFix speedError = SFix.Pow(SFixMath.InverseLerp(speed, 10, 50), new SFix(15, 10)) * 5;
        SVector3 ahead = player.GetPositionSVector() + player.GetFacingSVector() * new SFix(2, 10);
        SFix gap = (ahead - ball.Predict(0).Get2D()).GetLength();
        SFix distanceError = SFix.Pow(SFixMath.InverseLerp(gap, new SFix(7, 10), new SFix(13, 10)), 2) * 2;

        bool logsDetails = TacticParamSet.GetInstance().IsDebugLogEnabled();
        if (logsDetails)
            MatchDebugLog.LogTrace("distanceFactor: positionoffset: {0}, ballbodyvelodiff: {1}, fartheraway: {2}, ",
                pushError, speedError, distanceError);

        SFix distance = pushError * 2 + speedError + distanceError * 4;
        SFix height = pushError * SFix.kHalf + speedError * 2 + distanceError;
        SFix movement = default;
        int side = player.GetTeamIndex();
        // A ball that an opponent has just played is hard to control.
        if (match.GetPossessionTeamIndex() != side && match.GetTeam(1 - side)!.GetBallHolder() is { } opponent)
        {
            // Quick reactions halve the time of 1 s that it takes to adapt.
            int duration = 1000 - SFix.FloorToInt(player.GetStat(PlayerProperty.PhyReaction) * 500);
            SFix pressure = SFix.Pow(opponent.GetTimerRemainingFraction(duration), SFix.kDotSix) * 5;
            distance += pressure;
            height += pressure;
            movement += pressure / 10;
        }
        movement = SFix.Clamp(movement * control, 0, SFix.kDotNine);
        SFix errorScale = (SFix.kOne - control) * match.Random.Random(SFix.kHalf, SFix.kOne);
        distanceFactor = SFix.Clamp(distance * errorScale, 0, 1);
        heightFactor = SFix.Clamp(height * errorScale, 0, 1);
        ballMovementFactor = SFix.Clamp(movement * errorScale, 0, 1);
        if (logsDetails)
            MatchDebugLog.LogTrace(
                "skill multiplier: {0}.. makes for result: distancefactor:{1}; heightfactor:{2}; ballmovementfactor: {3}",
                errorScale, distanceFactor, heightFactor, ballMovementFactor);
    }

    /// <summary>Returns the velocity of the ball after a dribbling touch without errors. `extraLead`: additional distance ahead
    /// of the player, in metres.</summary>
    internal static SVector3 ComputeDribbleTouch(Ball ball, MatchPlayer player, SVector3 bodyPosition,
        SFix facing, SFix pushHeading, SVector3 bodyEndVelocity, ClipPlayback playback, int frame, HumanoidMotionState state,
        ref SFix spinX, ref SFix spinY, SFix extraLead)
    {
        AnimClip clip = playback.anim;
        SFix endSpeed = bodyEndVelocity.GetLength();
        SVector3 forward = forwardDirection.GetRotated2D(facing);
        SFix speed = GetSpeedAfterTouch(player, playback, state, forward, endSpeed, out SVector3 desiredDirection);

        // The player should reach the ball `lead` seconds after the end of his clip, at a point between the one his body moves to
        // and the one he wants to run to.
        SFix lead = SFix.Pow(SFixMath.InverseLerp(speed, 0, GameDefines.kSprintVelocity), 2) * SFix.kDotSix + SFix.kOneFourth;
        SFix bodyWeight = StopsAtEnd(clip) ? SFix.kOne : player.Reach.CanPlayBall ? SFix.kDotSeven : SFix.kDotNine;
        SFix inputWeight = SFix.kOne - bodyWeight;
        SVector3 offset = GetDribbleLeadOffset(player, playback, ball, speed, pushHeading, state, extraLead);
        SVector3 target = (bodyPosition + (forward * speed * lead + offset)) * bodyWeight
            + (bodyPosition + (desiredDirection * speed * lead + offset)) * inputWeight;
        SVector3 toTarget = target - ball.PredictL(0).FlattenZ().ToSVector3();
        SFix distance = toTarget.GetLength();

        // If the player stops, the ball should come to rest at his feet, otherwise arrive together with him.
        const int standing = 10000;
        SFix push = clip.GetEndSpeedRaw() < standing
            ? SFix.Sqrt(distance / new SFix(14, 10))
            : SFix.Pow(distance / GetRollTime(player, clip, frame, lead * bodyWeight + lead * inputWeight), SFix.kDotSeven);
        push *= GaitFactor(clip) * GetClosenessFactor(player);

        SFix sprint = SFixMath.InverseLerp(speed, GameDefines.kWalkVelocity, GameDefines.kSprintVelocity - SFix.kDotEight);
        SFix sprintFactor = new SFix(15, 10) - player.GetStat(PlayerProperty.TechBallControl) * SFix.kDotOne;
        SVector3 direction = toTarget.GetNormalized(forwardDirection.GetRotated2D(pushHeading));
        SVector3 result = direction * push * (SFix.kOne - sprint + sprintFactor * sprint) + slightLift;
        if (player.GetActiveController().IsAboutToKick) result = KeepInKickingReach(result, endSpeed);

        SFix length = result.GetLength(), maxLength = endSpeed + kMaxPushSpeed;
        if (length > maxLength)
        {
            result *= maxLength / length;
            length = maxLength;
        }
        // In rad/s: a slow ball rolls, a fast one also slides.
        SFix spin = SFix.kPiTimes2 * length - SFix.Pow(SFixMath.InverseLerp(length, 0, 10), SFix.kDotSeven) * 30;
        SVector3 axis = (offset.GetNormalized(default) * SFix.kDotSix + result.GetNormalized(default) * SFix.kDotFour)
            .GetNormalized(default);
        spinX = axis.y * spin;
        spinY = axis.x * spin;
        return result;
    }

    /// <summary>Returns the speed at which the player will run after the touch: as fast as he wants, within what his clip allows.
    /// `direction`: where he wants to run.</summary>
    static SFix GetSpeedAfterTouch(MatchPlayer player, ClipPlayback playback, HumanoidMotionState state, SVector3 forward,
        SFix endSpeed, out SVector3 direction)
    {
        SFix topSpeed = player.GetSprintSpeed();
        // Mostly what he wanted when the clip began, and partly what he wants now
        SFix speed = playback.command.desiredVelocity * SFix.kDotSeven
            + player.GetActiveController().GetMoveSpeed() * (SFix.kOne - SFix.kDotSeven);
        SVector3 desired = (playback.command.desiredDirection * speed).ToSVector3();
        SFix desiredSpeed = desired.GetLength();
        if (desiredSpeed > GameDefines.kWalkSprintSwitch)
        {
            desired = desired.GetNormalized(default) * RemapSprintSpeed(desiredSpeed, GameDefines.kSprintVelocity, topSpeed);
            desiredSpeed = desired.GetLength();
        }
        direction = desired.GetNormalized(forward);
        SFix minSpeed = RemapSprintSpeed(endSpeed, GameDefines.kSprintVelocity, topSpeed);
        return SFix.Clamp(desiredSpeed, minSpeed, minSpeed + GetDribblePushBonus(playback, state, forward));
    }

    /// <summary>Returns how many seconds the ball may roll until the player reaches it again, `lead` seconds after the end of his
    /// clip.</summary>
    static SFix GetRollTime(MatchPlayer player, AnimClip clip, int frame, SFix lead)
    {
        const int contactMs = 80;
        SFix second = new SFix(1, 1000);
        SFix time = SFix.FromInt((clip.EffectiveFrameCount - frame) * 10) * second * player.GetInverseAgilityFactor();
        time += lead + second * contactMs;
        // Good dribblers push the ball more gently.
        time *= new SFix(35, 100) + SFix.kDotOne * player.GetStat(PlayerProperty.TechDribble);
        return time * new SFix(11, 10);
    }

    /// <summary>Returns a multiplier for the push: below 1 for a user's player with opponents nearby, because users can only kick
    /// a ball that is at their player's feet.</summary>
    static SFix GetClosenessFactor(MatchPlayer player)
    {
        const long crowdedDistance = 100000, freeDistance = 200000;
        if (!player.HeldBySlot) return SFix.kOne;
        SFix freedom = SFixMath.InverseLerpLong(player.GetDistanceToNearestOpponent(), crowdedDistance, freeDistance);
        return SFix.kDotSeven + SFix.kDotThree * freedom;
    }

    /// <summary>Limits the ball to little more than the body's speed, so that the player can kick it with his next
    /// step.</summary>
    static SVector3 KeepInKickingReach(SVector3 velocity, SFix bodySpeed)
    {
        SFix maxSpeed = bodySpeed + SFix.kOne;
        return velocity.GetLength() > maxSpeed ? velocity.GetNormalized(default) * maxSpeed : velocity;
    }

    static bool StopsAtEnd(AnimClip clip) => AnimationLibrary.GetSpeedClassA(clip.GetEndSpeed()) == Gait.Idle;

    /// <summary>Returns the push multiplier for the clip's gait.</summary>
    static SFix GaitFactor(AnimClip clip)
    {
        bool brakes = clip.HasTag(ClipTags.Decelerates);
        if (clip.HasTag(ClipTags.Sprint) && !brakes || clip.HasTag(ClipTags.Walk) && clip.HasTag(ClipTags.Accelerates))
            return Ball.fdpFactor;
        if (clip.HasTag(ClipTags.Walk | ClipTags.Sprint)) return Ball.dpFactor;
        return clip.HasTag(ClipTags.Idle) ? Ball.idleFactor : SFix.kOne;
    }

    /// <summary>Returns how much faster, in m/s, the player may run when he pushes the ball. Highest if he runs and looks in the
    /// desired direction.</summary>
    static SFix GetDribblePushBonus(ClipPlayback playback, HumanoidMotionState state, SVector3 forward)
    {
        SFix speed = playback.command.desiredVelocity;
        if (StopsAtEnd(playback.anim) || speed < GameDefines.kDribbleWalkSwitch) return default;
        SFix maxBonus = speed > GameDefines.kWalkSprintSwitch ? new SFix(18, 10) * SFix.kDotSix : SFix.kDotSix;
        FixVector3 desired = playback.command.desiredDirection;
        SFix runAlignment = SFix.FromInt(FixVector3.Dot(state.direction, desired)) / 10000 * SFix.kHalf + SFix.kHalf;
        SFix lookAlignment = forward.Dot(desired.ToSVector3()) * SFix.kHalf + SFix.kHalf;
        return maxBonus * SFix.Min(runAlignment, lookAlignment);
    }

    /// <summary>Scales a running speed above 6 m/s from clips with the top speed `reference` to a player with the top speed
    /// `target`.</summary>
    internal static SFix RemapSprintSpeed(SFix speed, SFix reference, SFix target)
    {
        SFix threshold = GameDefines.kWalkSprintSwitch;
        return speed < threshold ? speed : threshold + (speed - threshold) * ((target - threshold) / (reference - threshold));
    }

    static SVector3 GetDribbleLeadOffset(MatchPlayer player, ClipPlayback playback, Ball ball, SFix speed, SFix pushHeading,
        HumanoidMotionState state, SFix extraLead)
    {
        SFix ballHeight = ball.PredictL(0).z.ToMetres();
        SVector3 offset = GetDribbleBallOffset(speed, pushHeading - state.heading, ballHeight);
        SFix lead = offset.GetLength() + extraLead + GetPressureError(player, playback.anim) * 3;
        SFix heightFactor = SFixMath.InverseLerp(ballHeight, SFix.kHalf, 1) * SFix.kHalf;
        return forwardDirection.GetRotated2D(pushHeading) * lead
            + (offset * heightFactor * SFix.kHalf + player.GetStateVectorCSVector() * heightFactor * SFix.kHalf);
    }

    /// <summary>Returns the best position of the ball relative to a player who runs at `speed` and turns by `turn`: ahead of him,
    /// and further away the faster he runs.</summary>
    internal static SVector3 GetDribbleBallOffset(SFix speed, SFix turn, SFix ballHeight)
    {
        // 34 cm plus the distance that he runs in 80 ms
        SFix distance = new SFix(34, 100) + speed * 80 / 1000;
        if (speed < GameDefines.kIdleDribbleSwitch) turn = default;
        SVector3 offset = new SVector3(0, -distance * SFix.kDotEight, 0)
            + new SVector3(0, -distance * SFix.kDotTwo, 0).GetRotated2D(turn);
        return offset * (SFix.kOne - SFix.Clamp((ballHeight - new SFix(11, 100)) / 4, 0, SFix.kHalf));
    }
}
