namespace Simulation;

/// The body of a footballer or an official. It plays one clip at a time; the clip's path moves it over the pitch, and
/// when the clip ends or is interrupted it asks its player what to do and starts the clip that fits best.
/// Lengths: 10000 = 1 m. Angles in radians; heading 0 looks along -y, a positive turn goes toward +x.
public partial class HumanoidBase : ISnapshots
{
    protected readonly MatchSimulation match;
    protected readonly MatchPlayerBase player;
    protected readonly AnimationLibrary library;

    protected readonly ClipPlayback currentAnim = new();
    protected PlayerActionType previousActionType;
    protected FixVector3 clipStartPosition;
    protected SFix clipStartHeading;
    protected FixVector3 predictedPosition;
    protected SFix predictedHeading;
    protected readonly HumanoidMotionState motion = new();
    protected SFix selectionHeading;
    protected FixVector3 previousPosition;
    protected InterruptionReason interruption;
    protected int interruptCooldown;
    protected int tripType;
    protected FixVector3 tripDirection;
    protected FixVector3 impulse;
    protected SFix exertion;
    protected MatchThreadedEvaluator? evaluator;
    protected readonly PlayerCommandList commands = new();

    protected readonly List<FixVector3> fittedPoints = new(100);
    protected readonly List<int> candidateClips = new(200);

    public HumanoidBase(MatchPlayerBase player, MatchSimulation match, AnimationLibrary library, int viewPhase, int modelVariant)
    {
        this.player = player;
        this.match = match;
        this.library = library;
    }

    public HumanoidMotionState GetMotionState() => motion;
    public ClipPlayback GetPlayback() => currentAnim;
    public FixVector3 GetPosition() => motion.position;
    /// Unit direction of travel.
    public FixVector3 GetStateVectorB() => motion.direction;
    /// Unit direction in which the body looks.
    public FixVector3 GetStateVectorC() => motion.facing;
    public FixVector3 GetVelocity() => motion.velocity;
    public SFix GetSnappedLocalFacingAngle() => motion.snappedLocalFacingAngle;
    public Gait GetCurrentGait() => motion.gait;
    public PlayerActionType GetPlaybackActionKind() => currentAnim.actionType;
    public PlayerActionType GetPreviousActionType() => previousActionType;
    public int GetCurrentFrame() => currentAnim.frame;
    public int GetCurrentFrameCount() => Missing.Value<int>();
    public SFix GetExertion() => exertion;
    public long GetImpulseMagnitude() => impulse.Magnitude();
    /// Scale of the model: across, up, across.
    public SVector3 GetStoredVector() => Missing.Value<SVector3>();
    public bool IsBallHighOrRising() => Missing.Value<bool>();
    /// True when the player changed between goalkeeper and outfield player, so that he needs another model.
    public bool RefreshModelForRole() => Missing.Value<bool>();

    /// One step of 10 ms; both numbers are ignored.
    public virtual void Process(int phase, int index) => Missing.Body();
    /// Once for each frame that is shown.
    public void BeginStep(ulong stamp) => Missing.Body();
    /// When a view takes over what `BeginStep` published.
    public void UpdateViewPlayback(ulong stamp) => Missing.Body();
    /// `reason`: why the running clip is replaced. True when a clip was started.
    public virtual bool SelectAnim(PlayerCommand command, InterruptionReason reason, bool kickRequested) => Missing.Value<bool>();

    /// Places the body, standing, facing a point; the zero vector is the middle of the pitch.
    public void SetPositionAndDirection(FixVector3 position, FixVector3 lookAtPoint) => Missing.Body();
    /// Turns the body toward a point where it stands.
    public void SetDirection(FixVector3 lookAtPoint) => Missing.Body();
    public void OverridePosition(FixVector3 position) => Missing.Body();
    /// Pushes the body by an offset.
    public void ApplyTargetPoint(FixVector3 offset) => Missing.Body();
    /// `direction` has length 10000; 1 is a stumble, 2 and 3 are falls.
    public void RequestTrip(FixVector3 direction, int tripType) => Missing.Body();
    /// Brings the boxes of `GetHitBoxBounds` up to date.
    public void UpdateHitBoxes() => Missing.Body();

    /// Null: the rig has no box of that name.
    public FixBounds? GetHitBoxBounds(string name) => Missing.Value<FixBounds?>();

    public virtual void TakeSnapshot() => Missing.Body();
    public virtual void RestoreSnapshot(bool oldest) => Missing.Body();
    public virtual void DiscardSnapshot(bool oldest) => Missing.Body();
    public virtual void ClearSnapshots() => Missing.Body();
}
