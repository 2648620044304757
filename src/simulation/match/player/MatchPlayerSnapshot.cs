namespace Simulation;

/// The last opponent who hit a player hard, and when.
public sealed class LastContactTag
{
    public ulong time;
    public MatchPlayer? player;

    public void CopyFrom(LastContactTag source)
    {
        time = source.time;
        player = source.player;
    }

    public void Clear()
    {
        time = 0;
        player = null;
    }
}

/// One player at one step. Fields are named after those of the player.
public sealed class MatchPlayerSnapshot
{
    // MatchPlayerBase
    public PlayerControllerBase? overrideController;
    public PlayerControllerBase? pendingController;
    public ulong controlSwitchUntil;
    public bool active;
    public ulong ballTakenTime;
    public ulong ballControlledTime;
    public BallTouchKind touchIntent;
    public PlayerActionType lastTouchAction;
    public readonly List<FixVector3> positionTrail = new(300);
    public bool heldBySlot;
    public ulong lockUntil;
    public ulong stampTime;
    public FixVector3 crossRunTarget;
    public FixVector3 ikTargetPoint;
    public FixVector3 moveTarget;
    public int moveTargetMsLeft;

    public readonly FormationEntry assignedFormationEntry = new();
    public readonly PlayerSituationFactors moveLimits = new();
    public readonly LastContactTag lastCollision = new();
    public int assignedIndex;
    public int holdOffMs;
    public int hubTickCountdown;
    public int pitchAreaId;
    public bool handsClipActive;
    public bool inDragClip;
    public bool auxState;
    public bool brainMark;
    public SFix collisionBonus;

    // Reach
    public bool canPlayBall;
    public bool reachesBeforeOpponents;
    public bool isFirstToBall;
    public int canPlayHeldMs;
    public ulong lastCanPlayTime;
    public uint reachTimeMs;
    public uint earliestReachMs;
    public uint previousReachTimeMs;
    public uint interceptTimeMs;
    public bool bodyTouchedBall;

    // Contests
    public ulong sendOffTime;
    public ulong injuryExitTime;
    public short touchLevel;
    public ulong touchLevelEnd;
    public ulong pierceGuardEnd;
    public SFix piercePower;
    public ulong piercePowerEnd;
    public SFix timedFactor;
    public ulong timedFactorEnd;
    public SFix aerialDuelFactor;

    // Skills
    public readonly List<int> buffActiveFlags = new();
    public SpecialMoveCommand timedMoveCommand;
    public readonly SFix[] specialStats = new SFix[7];
    public int timedEffectValue;
    public ShotAimMode timedEffectTarget;
    public int timedEffectParam;
    public ulong timedEffectEnd;
    public ulong skillCooldownEnd;
    public ulong attackSprintEnd;
    public ulong defenceSprintEnd;
    public ulong teamPressureEnd;
    public SFix fatigueReportSum;
    public ulong fatigueReportTime;

    // Credits
    public bool isDribbling;
    public ulong lastShotTime;
    public Action<SpecialMoveCommand>? animationStarted;
    public Action<SpecialMoveCommand>? animationEnded;
    public Action<MatchPlayer>? lineCollided;
}
