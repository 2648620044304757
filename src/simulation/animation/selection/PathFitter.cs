namespace Simulation;

/// <summary>Adapts the path of a clip to a command, because clips are authored for one speed and one direction. Uses integers
/// throughout: velocities 10000 = 1 m/s, angles in 1/10000 rad, weights 10000 = 1.</summary>
[Scratch]
sealed class PathFitter(HumanoidBase body, MatchPlayerBase player)
{
    /// <summary>Optional corrections of the path. While `./play --watch` runs, change a value and save the file to see its
    /// effect.</summary>
    readonly record struct PathFitOptions(bool fitEndTurn, bool brakeSharpTurns, bool limitAcceleration);

    static PathFitOptions FitOptions => new(fitEndTurn: true, brakeSharpTurns: true, limitAcceleration: true);

    const long One = 10000;
    const long EighthOfHalfTurn = 3927;

    /// <summary>Global factors for playback speed and acceleration, the same in every match.</summary>
    readonly SFix agilityFactor = GetFactor("gameplay_agilityfactor", GameDefines.kDefaultAgilityFactor),
        accelerationFactor = GetFactor("gameplay_accelerationfactor", GameDefines.kDefaultAccelerationFactor)
            / GameDefines.kDefaultAccelerationFactor;

    static SFix GetFactor(string name, SFix ordinary) => TacticParamSet.GetInstance().GetParamTable().GetFix(name, ordinary);

    readonly HumanoidMotionState motion = body.GetMotionState();

    /// <summary>The path calculated last, with one point per 10 ms: offsets from the position of the body, in pitch
    /// coordinates.</summary>
    public List<FixVector3> Points { get; } = new(400);

    /// <summary>Values that stay the same while a clip is fitted.</summary>
    ref struct PathFit
    {
        public AnimClip clip;
        public AnimActionType type;
        public List<FixVector3> clipPoints;
        public int frameCount;
        public bool touchesBall;
        public long heading, headingCos, headingSin;
        /// <summary>Target velocity of the path, its direction and its magnitude.</summary>
        public FixVector3 targetVelocity, direction;
        public long speed;
        /// <summary>Weight of the requested velocity in the path, and the angle by which the end of the clip is turned towards
        /// it.</summary>
        public long requestWeight;
        public long endTurn;
        public long topSpeed;
        public long acceleration;
        public long turnLimit;
        public SFix pace;
    }

    /// <summary>Calculates the path of a body that plays a clip for a command, and returns the turn from the clip's own final
    /// direction to that of the path. `velocity` is the requested one in pitch coordinates, `look` the direction to look in, in
    /// body coordinates. `endTime` is in ms; -1: the whole clip. If `continues` is set, the path goes on from the end of
    /// `Points`.</summary>
    public SFix EvaluateClipForCommand(AnimClip clip, PlayerCommand command, FixVector3 velocity, FixVector3 look,
        int endTime = -1, bool continues = false)
    {
        if (!continues) Points.Clear();
        var fit = new PathFit
        {
            clip = clip,
            type = clip.GetActionType(),
            clipPoints = clip.GetClipPoints(),
            frameCount = clip.GetFrameCount(),
            touchesBall = clip.Info.contactFrame >= 1,
            heading = HumanoidBase.ToRawAngle(body.SelectionHeading),
            topSpeed = player.GetTopSpeedL(),
            acceleration = GetAccelerationScale(),
            pace = GetStepLengthFactor(),
        };

        (fit.headingCos, fit.headingSin) = (SFixMath.CosRaw(fit.heading), SFixMath.SinRaw(fit.heading));
        long clipEndWeight = GetClipEndWeight(fit);
        var clipEnd = clipEndWeight == 0 ? default : clip.GetEndVelocity().RotateXYRaw(fit.heading);
        var target = command.hasDesiredDirection ? velocity : clipEnd;
        fit.targetVelocity = (clipEnd * clipEndWeight + target * (One - clipEndWeight)) / One;
        fit.speed = fit.targetVelocity.Magnitude();
        fit.direction = fit.targetVelocity.NormalizedBy(fit.speed);
        fit.requestWeight = GetRequestWeight(fit);
        SFix agility = player.GetStat(PlayerProperty.PhyAgility);
        if (fit.requestWeight > 0 && FitOptions.fitEndTurn) fit.endTurn = GetEndTurn(fit, clipEnd, look, agility);
        fit.turnLimit = (long)((new SFix(7, 10) + new SFix(3, 10) * agility) * 10000) * 100 / One;
        if (!fit.touchesBall) fit.turnLimit = fit.turnLimit * 15 / 10;

        var speed = continues ? body.GetEndVelocity(Points) : motion.velocity;
        var position = continues ? Points[^1] : default;
        if (endTime == -1) endTime = fit.frameCount * 10;
        for (int time = Points.Count * 10; time < endTime; time += 10)
        {
            speed += GetSpeedChange(fit, speed, time);
            if (time >= fit.frameCount * 10 - 20) speed = SettleEndVelocity(clip, speed);
            var step = speed * 10 / 1000;
            if (time != 0) step *= fit.pace;
            position += step;
            Points.Add(position);
        }

        return AnimationLibrary.GetSpeedBand(clip.GetEndSpeedRaw()) != Gait.Idle
            && AnimationLibrary.GetSpeedBand(speed.Magnitude()) != Gait.Idle
            ? speed.RotateXYRaw(-fit.heading).AngleTo(clip.GetEndVelocity())
            : SFix.FromRaw((fit.endTurn * fit.requestWeight / One << SFix.kFractionBits) / One);
    }

    /// <summary>Returns the factor for the body's acceleration. It is lower shortly after the player has taken the ball,
    /// especially for poor dribblers, and after a push, especially with poor balance.</summary>
    long GetAccelerationScale()
    {
        long recency = player.GetBallTimerRemaining(1000, 0);
        long touch = (long)((SFix.kDotEight - SFix.kDotThree * player.GetStat(PlayerProperty.TechDribble)) * 10000);
        long afterTouch = One - SFixMath.ClampLong(touch * recency / One, 0, 4000);
        long balance = (long)((10 - player.GetStat(PlayerProperty.PhyBalance) * 5) * 10000);
        long scale = (One - SFixMath.ClampLong(balance * body.GetImpulseMagnitude() / One - 1000, 0, 3000)) * afterTouch / One;
        return (long)(SFix.FromInt(scale) * accelerationFactor);
    }

    /// <summary>Returns the weight of the clip's own final velocity in the target velocity of the path.</summary>
    static long GetClipEndWeight(in PathFit fit)
    {
        var info = fit.clip.Info;
        if (info.incomingSpecialState.Length > 0 || info.outgoingSpecialState.Length > 0) return One;
        return fit.type switch
        {
            AnimActionType.trap or AnimActionType.interfere or AnimActionType.sliding or AnimActionType.ballcontrol => 0,
            AnimActionType.trip => One / 2,
            AnimActionType.deflect or AnimActionType.special => One,
            _ => fit.touchesBall ? One : 0,
        };
    }

    /// <summary>Returns the weight of the requested velocity in each step of the path. The clip's own velocity makes up the
    /// rest.</summary>
    static long GetRequestWeight(in PathFit fit)
    {
        var info = fit.clip.Info;
        if (info.incomingSpecialState.Length > 0) return 0;
        return fit.type switch
        {
            AnimActionType.interfere => One / 2,
            AnimActionType.trip => info.tripType == 1 ? One / 2 : 0,
            AnimActionType.deflect or AnimActionType.shortpass or AnimActionType.shot or AnimActionType.sliding or
                AnimActionType.special or AnimActionType.ballcontrol or AnimActionType.highpass => 0,
            _ => One,
        };
    }

    long GetEndTurn(in PathFit fit, FixVector3 clipEnd, FixVector3 look, SFix agility)
    {
        var own = AnimationLibrary.GetSpeedBand(clipEnd.Magnitude()) == Gait.Idle
            ? fit.clip.GetEndMoveDirectionVector().RotateXYRaw(fit.heading)
            : clipEnd.NormalizedOr(default);
        var wanted = AnimationLibrary.GetSpeedBand(fit.speed) == Gait.Idle
            ? look.RotateXYRaw(fit.heading)
            : fit.direction;
        long turn = wanted.AngleToRaw(own);
        if (fit.type == AnimActionType.sliding) return SFixMath.ClampLong(turn, -SFixMath.RawPiOver2, SFixMath.RawPiOver2);
        if (Math.Abs(turn) > SFixMath.RawPiOver2) return 0;

        // Limits of the turn: 22.5° without the ball. With the ball, at most 36° against the clip's own turn, 54° in its
        // direction, and 18° if the clip runs straight on; less for players with less skill or at a higher speed.
        long oppositeTurnLimit = EighthOfHalfTurn, sameTurnLimit = EighthOfHalfTurn, straightLimit = EighthOfHalfTurn;
        if (fit.touchesBall)
        {
            long middle = (motion.velocity + clipEnd).SqrMagnitude() / 4;
            long pace = SFixMath.InverseLerpScaled(middle, 0, fit.topSpeed * fit.topSpeed);
            long skill = (long)((SFix.kHalf * player.GetStat(PlayerProperty.TechBallControl) + SFix.kHalf * agility) * 10000) *
                (One - pace * 8 / 10) / One;
            oppositeTurnLimit = skill * 6283 / One;
            sameTurnLimit = skill * 9424 / One;
            straightLimit = skill * 3141 / One;
        }
        long clipTurn = own.AngleToRaw(motion.direction);
        long limit = Math.Abs(clipTurn) <= AnimationLibrary.TurnTolerance ? straightLimit
            : SFixMath.SignLong(clipTurn) == SFixMath.SignLong(turn) ? sameTurnLimit : oppositeTurnLimit;
        return SFixMath.ClampLong(turn, -limit, limit);
    }

    static FixVector3 GetSpeedChange(in PathFit fit, FixVector3 velocity, int time)
    {
        long progress = (time / 10 + 1) * 100000L / (fit.frameCount * 10);
        long size = velocity.Magnitude();
        var own = HumanoidBase.GetPathVelocity(fit.clipPoints, (int)((fit.frameCount - 1) * progress / One), 0)
            .RotateXYRaw(fit.headingCos, fit.headingSin);
        var wanted = own;
        if (fit.requestWeight > 0)
        {
            wanted = GetAdaptedVelocity(fit, own, size, progress);
            if (fit.endTurn != 0) wanted = wanted.RotateXYRaw(progress * fit.endTurn / One);
            if (fit.requestWeight < One) wanted = wanted * fit.requestWeight / One + own * (One - fit.requestWeight) / One;
        }
        var change = wanted - velocity;
        if (FitOptions.brakeSharpTurns) change = BrakeTurn(fit, velocity, size, change);
        return FitOptions.limitAcceleration ? change.ClampedMagnitude(GetMaxSpeedChange(fit, size, time)) : change;
    }

    /// <summary>Returns a velocity in the clip's own direction, at a speed closer to the requested one.</summary>
    static FixVector3 GetAdaptedVelocity(in PathFit fit, FixVector3 own, long bodySpeed, long progress)
    {
        var info = fit.clip.Info;
        long ownSpeed = own.Magnitude(), clipSpeed = ownSpeed;
        if (clipSpeed > GameDefines.kWalkSprintSwitchL && fit.type is AnimActionType.trap or AnimActionType.movement or
            AnimActionType.ballcontrol or AnimActionType.dash)
        {
            clipSpeed = RemapSprintSpeed(clipSpeed, GameDefines.kAnimSprintVelocityL, fit.topSpeed);
            own = own.NormalizedBy(ownSpeed) * clipSpeed / One;
            ownSpeed = own.Magnitude();
        }
        var direction = own.NormalizedBy(ownSpeed);
        long maxIncrease = clipSpeed < bodySpeed ? Math.Min(One - progress, bodySpeed - clipSpeed) : 0;
        if (maxIncrease > 0)
            maxIncrease = maxIncrease * Math.Max(0, FixVector3.Dot(ownSpeed <= One ? own : direction, fit.direction)) / One;
        if (fit.type == AnimActionType.sliding) maxIncrease = 1000000;
        long maxDecrease = fit.touchesBall ? 2000 : 6000;
        long wanted = info.idleLevel == IdleLevel.BeforeKickOff ? clipSpeed : fit.speed;
        wanted = SFixMath.ClampLong(wanted, clipSpeed - maxDecrease, clipSpeed + maxIncrease);
        return direction * wanted / One;
    }

    /// <summary>Converts the speed in a sprint clip to that of the player. Sprint clips are authored for a single top speed, so
    /// the part above 6 m/s is scaled to the player's top speed.</summary>
    public static long RemapSprintSpeed(long speed, long animSprintSpeed, long topSpeed)
    {
        const long sprint = GameDefines.kWalkSprintSwitchL;
        if (speed < sprint) return speed;
        return SFixMath.Div(topSpeed * One - sprint * One, animSprintSpeed - sprint) * (speed - sprint) / One + sprint;
    }

    /// <summary>Slows the body down in turns that are too sharp. The limit is about 2° per step at a sprint, and higher at lower
    /// speeds. A turn of 60° more than that costs all speed.</summary>
    static FixVector3 BrakeTurn(in PathFit fit, FixVector3 velocity, long size, FixVector3 change)
    {
        const long standing = GameDefines.kIdleDribbleSwitchL;
        if (size <= standing || (velocity + change).SqrMagnitude() <= standing * standing) return change;
        long turn = Math.Abs((velocity + change).AngleToRaw(velocity));
        long limit = fit.turnLimit * SFixMath.RawPi / One * One / (GetSprintShare(size) + 100);
        if (turn <= limit) return change;
        long loss = SFixMath.ClampLong((turn - limit) * One / SFixMath.RawPi * 3, 0, One);
        return change - velocity * loss / One;
    }

    /// <summary>Returns the maximum change of velocity in one step. For most clips, it is about 0.5 m/s, which prevents jerks in
    /// clips that stop or turn within a quarter of a second. It increases over the first 80 ms of a clip, and is lower for fast
    /// bodies.</summary>
    static long GetMaxSpeedChange(in PathFit fit, long size, int time)
    {
        long sprint = GetSprintShare(size);
        long calm = sprint * 4 / 10;
        long early = fit.type == AnimActionType.movement ? calm : sprint;
        long ramp = Math.Min(time, 80) * 125;
        long strength = fit.type switch { AnimActionType.trip => 209, AnimActionType.sliding => 1000, _ => 299 };
        return fit.acceleration * ((One - early + early * ramp / One) * strength / One * (12000 - calm) / One) / One * 15;
    }

    static long GetSprintShare(long speed) => SFixMath.ClampLong(speed * One / GameDefines.kSprintVelocityL, 0, One);

    /// <summary>Corrects the velocity in the last two steps: stops the body if the clip ends standing, and keeps it moving if the
    /// clip ends moving.</summary>
    FixVector3 SettleEndVelocity(AnimClip clip, FixVector3 velocity)
    {
        bool endsMoving = AnimationLibrary.GetSpeedBand(clip.GetEndSpeedRaw()) != Gait.Idle;
        bool moves = AnimationLibrary.GetSpeedBand(velocity.Magnitude()) != Gait.Idle;
        if (endsMoving == moves) return velocity;
        return endsMoving
            ? clip.GetEndVelocity().RotateXY(body.SelectionHeading).NormalizedOr(default) * GameDefines.kDribbleVelocityL / One
            : default;
    }

    /// <summary>Calculates the path of a body that enters a clip at `entry` and plays it unchanged. The path starts at the body's
    /// speed, and reaches the speed of the clip after nine frames, or earlier if the touch is earlier.</summary>
    public void BuildBoostedPath(AnimClip clip, int entry)
    {
        List<FixVector3> clipPoints = clip.GetClipPoints();
        long extraSpeed = motion.speed.FromMetres() - HumanoidBase.GetPathVelocity(clipPoints, entry, 1).Magnitude();
        int fade = Math.Min(9, clip.Info.contactFrame - entry);
        SFix slope = SFix.FromInt(-extraSpeed) / (fade * fade);
        SFix pace = GetStepLengthFactor();
        FixVector3 position = default;
        Points.Clear();
        for (int i = 0; i < clip.GetFrameCount() - entry; i++)
        {
            var velocity = HumanoidBase.GetPathVelocity(clipPoints, entry + i, 0).RotateXY(body.SelectionHeading);
            int faded = Math.Min(fade, i);
            long speed = (long)(slope * (faded * faded) + SFix.FromInt(extraSpeed) + SFix.FromInt(velocity.Magnitude()));
            var step = velocity.NormalizedOr(default) * speed / 1000000;
            // The first step ignores the player's pace: a longer one would be mistaken for a sprint.
            position += i == 0 ? step : step * pace;
            Points.Add(position);
        }
    }

    /// <summary>Returns a factor for the distance covered per clip frame: the inverse of the agility factor. Agile players play
    /// their clips faster, and would otherwise also cover more ground.</summary>
    SFix GetStepLengthFactor() =>
        (player is MatchPlayer footballer ? footballer.GetInverseAgilityFactor() : SFix.kOne) / agilityFactor;
}
