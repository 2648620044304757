namespace Simulation;

/// <summary>Speeds fall into four gaits. There are two scales, metres and their ten-thousandths, and their edges differ by a
/// hair.</summary>
public sealed partial class AnimationLibrary
{
    /// <summary>The speed of the gait that a speed belongs to; 10000 is a metre per second.</summary>
    public static long SnapSpeed(long speed) => GetSpeedBand(speed) switch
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

    public static long ClampSpeed(long speed) => SFixMath.ClampLong(speed, 0, GameDefines.kSprintVelocityL);

    public static SFix ClampSpeedFix(SFix speed) => SFix.Clamp(speed, default, GameDefines.kSprintVelocity);

    public static SFix QuantizeToGaitVelocity(SFix speed) => GetGaitVelocityKey(GetSpeedClassA(speed));

    /// <summary>The gait of a speed in metres per second.</summary>
    public static Gait GetSpeedClassA(SFix speed) =>
        speed < GameDefines.kIdleDribbleSwitch ? Gait.Idle
        : speed < GameDefines.kDribbleWalkSwitch ? Gait.Dribble
        : speed < GameDefines.kWalkSprintSwitch ? Gait.Walk
        : Gait.Sprint;

    public static SFix GetGaitVelocityKey(Gait gait) => gait switch
    {
        Gait.Dribble => GameDefines.kDribbleVelocity,
        Gait.Walk => GameDefines.kWalkVelocity,
        Gait.Sprint => GameDefines.kSprintVelocity,
        _ => GameDefines.kIdleVelocity,
    };

    public static long GetGaitTableValue(Gait gait) => gait switch
    {
        Gait.Dribble => GameDefines.kDribbleVelocityL,
        Gait.Walk => GameDefines.kWalkVelocityL,
        Gait.Sprint => GameDefines.kSprintVelocityL,
        _ => 0,
    };

    /// <summary>From an angle that counts from +x to one that counts from straight ahead.</summary>
    public static long HeadingToYawRaw(long heading) => AnimClip.ToHeadingRaw(heading, true);

    public static SFix ToHeading(SFix angle) => AnimClip.ToHeading(angle, true);
}
