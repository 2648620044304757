using System.Numerics;

namespace Simulation;

/// <summary>Constants of the simulation. Values that depend on the match (its length, its pitch, the cost of running) belong to
/// the instance `match.Defines`. Names ending in L: 10000 = 1 m; these are exact values of their own, not conversions of the
/// others.</summary>
public sealed partial class GameDefines
{
    // Time in ms
    public const int kLogicFrameTime = 10;
    public const int kAnimIntervalMS = 10;
    /// <summary>Length of a time-out, in seconds.</summary>
    public const int kPauseTime = 60;
    /// <summary>Time after a corner for which the linesmen stay hidden.</summary>
    public const int kLinemenDelay = 2000;
    /// <summary>Idle time after which the AI plays for a user, in samples of 30 ms.</summary>
    public const int kAttackToAutoTime = 90;
    public const int kDefenseToAutoTime = 45;
    public const int kExternalControllerDelayTime = 300;
    /// <summary>Time to the ball below which a player has it at his feet.</summary>
    public const uint kDefaultTouchOffsetMS = 80;
    /// <summary>Time after a touch in which a player is not yet balanced for the next one.</summary>
    public const int kStandStableMS = 600;
    public const int kTemporalSmootherHistoryMS = 0;
    public const int kTeamPossesionDuringMS = 8000;
    public const int kPlayerNum = 11;
    /// <summary>Number of past steps that `PerceptionHistory` keeps.</summary>
    public const int kAvailableImageNum = 30;

    // Running, in m/s
    public static readonly SFix kIdleVelocity = SFix.FromInt(0);
    public static readonly SFix kDribbleVelocity = SFix.FromRaw(229376);
    public static readonly SFix kWalkVelocity = SFix.FromInt(5);
    public static readonly SFix kSprintVelocity = SFix.FromInt(8);
    public const long kIdleVelocityL = 0;
    public const long kDribbleVelocityL = 35000;
    public const long kWalkVelocityL = 50000;
    public const long kSprintVelocityL = 80000;
    public static readonly SFix kIdleDribbleSwitch = SFix.FromRaw(117964);
    public static readonly SFix kDribbleWalkSwitch = SFix.FromRaw(275251);
    public static readonly SFix kWalkSprintSwitch = SFix.FromInt(6);
    public const long kIdleDribbleSwitchL = 17999;
    public const long kDribbleWalkSwitchL = 41999;
    public const long kWalkSprintSwitchL = 60000;
    public static readonly SFix kAnimSprintVelocity = SFix.FromInt(7);
    public const long kAnimSprintVelocityL = 70000;
    public static readonly SFix kAnimMaxPlaySpeed = SFix.FromRaw(98304);
    public static readonly SFix kAnimPlaySpeedFactor = SFix.FromRaw(52428);
    public const bool kQuantizeDirection = true;
    public const int kQuantizeDirectionCount = 16;
    public static readonly SFix kDefaultQuantizedDirectionBias = SFix.FromInt(1);
    public static readonly SFix kDefaultAgilityFactor = SFix.FromInt(1);
    public static readonly SFix kDefaultAccelerationFactor = SFix.FromRaw(32768);
    /// <summary>In cm.</summary>
    public static readonly SFix kDefaultPlayerHeight = SFix.FromInt(180);
    public const long kHeaderOffset = 4000;

    // Ball
    public static readonly SFix kBallRadius = SFix.FromRaw(10485);
    public const long kBallRadiusL = 1599;
    public static readonly SFix kMaxBallVelocity = SFix.FromInt(50);
    public const long kMaxBallVelocityL = 500000;
    /// <summary>Limits of possession: the ball no longer belongs to a player beyond this distance, height, or difference between
    /// their speeds.</summary>
    public static readonly SFix kLostPossessionDist = SFix.FromInt(5);
    public const long kLostPossessionDistL = 50000;
    public static readonly SFix kLostPossessionHeight = SFix.FromRaw(32768);
    public const long kLostPossessionHeightL = 5000;
    public static readonly SFix kLostPossessionMovementDiff = SFix.FromInt(6);
    public const long kLostPossessionMovementDiffL = 60000;
    public const uint kBallPredictionSizeMS = 3000;
    public const uint kBallHistorySizeMS = 4000;
    /// <summary>Time after a header, in ms, in which the ball passes through bodies. Otherwise it would hit the next
    /// head.</summary>
    public const uint kHighBallCollisionNeg = 200;
    /// <summary>Distance from the ball beyond which players need not consider taking it.</summary>
    public static readonly SFix kBallDistanceOptimizeThreshold = SFix.FromInt(10);
    public const long kBallDistanceOptimizeThresholdL = 100000;
    /// <summary>Running speed per distance to the target, see `GameplayTuning.GetRunSpeed`.</summary>
    public static readonly SFix kDistanceToVelocityMultiplier = SFix.FromRaw(170393);

    // Assistance for users
    public static readonly SFix kAnalogStickDeadzone = SFix.FromRaw(49152);
    public const long kAnalogStickDeadzoneL = 7500;
    public static readonly SFix kDefaultDifficulty = SFix.FromRaw(19660);
    public static readonly SFix kDefaultMatchDuration = SFix.FromRaw(26214);
    public static readonly SFix kDefaultShortPassAutoDirection = SFix.FromInt(1);
    public static readonly SFix kDefaultShortPassAutoPower = SFix.FromRaw(26214);
    public static readonly SFix kDefaultThroughPassAutoDirection = SFix.FromRaw(19660);
    public static readonly SFix kDefaultThroughPassAutoPower = SFix.FromRaw(26214);
    public static readonly SFix kDefaultHighPassAutoDirection = SFix.FromRaw(45875);
    public static readonly SFix kDefaultHighPassAutoPower = SFix.FromRaw(58982);
    public static readonly SFix kDefaultShotAutoDirection = SFix.FromInt(1);
    /// <summary>Multiplier for the power of users' ground passes, because opponents see them coming.</summary>
    public static readonly SFix kUserPassPower = new(112, 100);
    /// <summary>Time after a user's kick, in ms, in which nobody can take the ball from the kicker. The protection begins when
    /// the button is released.</summary>
    public const int kKickGuard = 200;
    /// <summary>Maximum distance between player and ball for the protection by `kKickGuard`.</summary>
    public const long kKickGuardReachL = 15000;
    /// <summary>Distance within which a user's opponents notice that the ball has changed hands. `Difficulty.ReactionTime` says
    /// how soon.</summary>
    public const long kChallengeRangeL = 30000;
    /// <summary>Distance from the receiver of a user's high pass within which no opponent jumps for the ball.</summary>
    public const long kReceiverProtectionL = 25000;
    public static readonly SFix kDefaultShootPower = SFix.FromInt(45);

    // Lines of the pitch
    public static readonly SFix pitchHalfH_Eleven = SFix.FromInt(33);
    public static readonly SFix kLineHalfW = SFix.FromRaw(3932);
    public const long kLineHalfWL = 599;
    public const long kGoalLineOffset = 599;
    public static readonly SFix kFormationWebScale = SFix.FromRaw(49152);
    public const int kTriangleMeshElementCount = 5;
    public static ReadOnlySpan<long> LMRRoadLine => [200000, 460000];

    // Stamina
    public static readonly SFix FatigueHalfRelexP = SFix.FromRaw(32768);
    public static readonly SFix FatigueWeakValue = SFix.FromRaw(3276);

    // Rendering
    /// <summary>Whether the line of a pass starts at the passer's feet instead of at the ball.</summary>
    public static readonly bool passLineConnectPlayerMode = false;
    public static readonly Vector3 kBallNormalScale = new(1.5f);
    public static readonly Vector3 kBallCloseScale = new(1.2f);

    /// <summary>First ID of the green stats (see `PlayerGreenStat`) among the player properties. Ordinary stats have lower
    /// IDs.</summary>
    public const int KGreenPropStartID = 201;
}
