namespace Simulation;

/// One side at one step. Fields are named after those of the side.
public sealed class TeamSnapshot
{
    public bool canPlayBall;
    public int minReachTime;
    public int minInterceptTime;
    public SFix rawControlRatio;
    public SFix controlRatio;
    public bool inControl;
    public ControlMode controlMode;
    public SFix contestBias;
    public int goalCount;
    public MatchPlayer? ballHolder;
    public BallTouchKind lastTouchIntent;
    public PlayerActionType lastTouchAction;
    public readonly MatchPlayer?[] lastTouchByIntent = new MatchPlayer?[(int)BallTouchKind.Size];
    public MatchPlayer? lastDefender;
    public MatchPlayer? focusPlayer;
    public MatchPlayer? firstToBallOverride;
    public MatchPlayer? keeperStandIn;
    public int keeperSlot;

    public readonly List<int> slotOrder = new(2);
    public MatchPlayer controlledPlayer = null!;
    public MatchPlayer? switchCandidate;
    public int switchCooldown;
    public bool pressureSwitchPending;
    public bool reselectPending;
    public bool hasHumanControl;

    public SFix staminaDrain;
    public bool staminaDrainExpiring;
    public SFix capacityEffectValue;
    public SFix capacityEffectAmount;
    public bool capacityEffectArmed;
    public MatchPlayer? capacityEffectKeeper;
}
