namespace Simulation;

// Maps speeds to the four gaits. Speeds come in m/s and in 1/10000 m/s; the thresholds of the two scales differ slightly.
public sealed partial class AnimationLibrary
{
    /// <summary>Rounds a speed to that of its gait; 10000 is 1 m/s.</summary>
    internal static long SnapSpeed(long speed) => GetSpeedBand(speed) switch
    {
        Gait.Sprint => GameDefines.kSprintVelocityL,
        Gait.Walk => GameDefines.kWalkVelocityL,
        Gait.Dribble => GameDefines.kDribbleVelocityL,
        _ => GameDefines.kIdleVelocityL,
    };

    public static Gait GetSpeedBand(long speed) =>
        speed < GameDefines.kIdleDribbleSwitchL ? Gait.Idle
        : speed < GameDefines.kDribbleWalkSwitchL ? Gait.Dribble
        : speed < GameDefines.kWalkSprintSwitchL ? Gait.Walk
        : Gait.Sprint;

    internal static long ClampSpeed(long speed) => SFixMath.ClampLong(speed, 0, GameDefines.kSprintVelocityL);

    internal static SFix ClampSpeedFix(SFix speed) => SFix.Clamp(speed, default, GameDefines.kSprintVelocity);

    internal static SFix QuantizeToGaitVelocity(SFix speed) => GetGaitVelocityKey(GetSpeedClassA(speed));

    /// <summary>Returns the gait for a speed in m/s.</summary>
    internal static Gait GetSpeedClassA(SFix speed) =>
        speed < GameDefines.kIdleDribbleSwitch ? Gait.Idle
        : speed < GameDefines.kDribbleWalkSwitch ? Gait.Dribble
        : speed < GameDefines.kWalkSprintSwitch ? Gait.Walk
        : Gait.Sprint;

    internal static SFix GetGaitVelocityKey(Gait gait) => gait switch
    {
        Gait.Dribble => GameDefines.kDribbleVelocity,
        Gait.Walk => GameDefines.kWalkVelocity,
        Gait.Sprint => GameDefines.kSprintVelocity,
        _ => GameDefines.kIdleVelocity,
    };

    internal static long GetGaitTableValue(Gait gait) => gait switch
    {
        Gait.Dribble => GameDefines.kDribbleVelocityL,
        Gait.Walk => GameDefines.kWalkVelocityL,
        Gait.Sprint => GameDefines.kSprintVelocityL,
        _ => 0,
    };

    /// <summary>Converts an angle from +x to an angle from straight ahead.</summary>
    internal static long HeadingToYawRaw(long heading) => AnimClip.ToHeadingRaw(heading, true);

    internal static SFix ToHeading(SFix angle) => AnimClip.ToHeading(angle, true);
}
