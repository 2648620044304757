namespace Simulation;

/// <summary>The body of a player or an official. It plays one clip at a time, whose root motion moves it over the pitch. When the
/// clip ends or is interrupted, the body gets new commands from its player and starts the clip that fits best. Lengths are in
/// 1/10000 m, angles in radians; heading 0 faces -y, positive angles turn towards +x.</summary>
public partial class HumanoidBase : Undoable
{
    [Scratch] protected readonly MatchSimulation match;
    [Scratch] protected readonly MatchPlayerBase player;
    [Scratch] protected readonly AnimationLibrary library;
    [Scratch] protected readonly Rig rig;
    private protected readonly ClipCandidates candidates;
    private protected readonly PathFitter paths;
    readonly HitBoxes hitBoxes;

    protected readonly ClipPlayback currentAnim = new();
    protected PlayerActionType previousActionType;
    /// <summary>Position at which the clip started: the origin of its path.</summary>
    protected FixVector3 clipStartPosition;
    protected SFix clipStartHeading;
    /// <summary>Position and heading at the end of the clip.</summary>
    protected FixVector3 predictedPosition;
    protected SFix predictedHeading;
    protected readonly HumanoidMotionState motion = new();
    FixVector3 previousPosition;

    private protected InterruptionReason interruption;
    /// <summary>Number of steps until an action can be interrupted by another one of the same kind.</summary>
    protected int interruptCooldown;
    /// <summary>Type of the pending trip, see `RequestTrip`; 0: none.</summary>
    protected int tripType;
    FixVector3 tripDirection;
    /// <summary>Sum of recent pushes, which fades over time. At most 0.1 m.</summary>
    protected FixVector3 impulse;
    /// <summary>Difficulty of recent clips, from 0 to 1.</summary>
    protected SFix exertion;

    SVector3 modelScale = new(1);
    bool isGoalkeeperModel;

    /// <summary>Creates the body of a player or an official. `viewPhase`: distant bodies with phases 0 and 1 take turns updating
    /// their poses. `modelVariant`: 0 for players, otherwise the type of official.</summary>
    internal HumanoidBase(MatchPlayerBase player, MatchSimulation match, AnimationLibrary library, int viewPhase,
        int modelVariant)
    {
        this.player = player;
        this.match = match;
        this.library = library;
        rig = match.Options.Rig;
        ViewPhase = viewPhase;
        ModelVariant = modelVariant;
        candidates = new ClipCandidates(library, motion);
        paths = new PathFitter(this, player);
        hitBoxes = new HitBoxes(rig);
        ApplyBodyScale();
        isGoalkeeperModel = IsGoalkeeper();
    }

    internal int ViewPhase { get; }
    internal int ModelVariant { get; }

    /// <summary>Returns the body's state itself, not a copy.</summary>
    public HumanoidMotionState GetMotionState() => motion;
    public ClipPlayback GetPlayback() => currentAnim;

    internal FixVector3 GetPosition() => motion.position;
    /// <summary>Returns the direction of travel as a unit vector.</summary>
    internal FixVector3 GetStateVectorB() => motion.direction;
    /// <summary>Returns the direction that the body faces as a unit vector.</summary>
    internal FixVector3 GetStateVectorC() => motion.facing;
    internal FixVector3 GetVelocity() => motion.velocity;
    internal SFix GetSnappedLocalFacingAngle() => motion.SnappedLocalFacingAngle;
    internal Gait GetCurrentGait() => motion.gait;
    public PlayerActionType GetPlaybackActionKind() => currentAnim.actionType;
    internal PlayerActionType GetPreviousActionType() => previousActionType;
    internal int GetCurrentFrame() => currentAnim.frame;
    internal int GetCurrentFrameCount() => currentAnim.anim.GetFrameCount();
    public SFix GetExertion() => exertion;
    internal long GetImpulseMagnitude() => impulse.Magnitude();
    internal FixVector3 Impulse => impulse;
    internal FixVector3 ClipStartPosition => clipStartPosition;
    internal FixVector3 PredictedPosition => predictedPosition;
    internal SFix PredictedHeading => predictedHeading;
    /// <summary>Returns the direction that the body will face at the end of the clip, in radians.</summary>
    internal SFix GetEndFacing() => clipStartHeading + currentAnim.anim.GetEndMoveDirection()
        + currentAnim.anim.GetEndFacingOffset() + currentAnim.headingOffsets.second;

    /// <summary>Returns the transform of a bone in pitch coordinates, in the pose of the current frame.</summary>
    protected SFixMatrix GetBoneMatrix(string bone)
    {
        var root = motion.position;
        return BallBodyContact.GetNodeMatrix(rig, bone, currentAnim.anim, currentAnim.frame, clipStartHeading, ref root,
            FixVector3.FromSVector3(modelScale), true, false);
    }

    /// <summary>Updates the bounds that `GetHitBoxBounds` returns to the pose of the current frame.</summary>
    public void UpdateHitBoxes() => hitBoxes.Update(currentAnim.anim, currentAnim.frame, clipStartHeading, motion.position,
        FixVector3.FromSVector3(modelScale));

    /// <summary>Returns the bounds of a hitbox in pitch coordinates, or null if the rig has none of that name.</summary>
    public FixBounds? GetHitBoxBounds(string name) => hitBoxes.Find(name);

    /// <summary>Returns the scale of the model: width, height, depth.</summary>
    public SVector3 GetStoredVector() => modelScale;

    internal bool IsBallHighOrRising()
    {
        const long high = 3000, rising = 10000;
        var ball = match.GetBall();
        return ball.PredictL(10).z > high || ball.PredictL(80).z > high || Math.Abs(ball.GetMovementL().z) > rising;
    }

    /// <summary>Rescales the body if its player has switched between goalkeeper and outfield player. Returns whether he has; he
    /// then needs another model.</summary>
    internal bool RefreshModelForRole()
    {
        bool goalkeeper = IsGoalkeeper();
        if (goalkeeper == isGoalkeeperModel) return false;
        isGoalkeeperModel = goalkeeper;
        ApplyBodyScale();
        return true;
    }

    bool IsGoalkeeper() => player is MatchPlayer footballer && footballer.IsGoalkeeper();

    /// <summary>Divides the difference between a player's height and 178 cm, so that models differ less in height than
    /// players.</summary>
    static readonly SFix heightDeltaDivisor = SFix.kOneAndHalf;

    /// <summary>Sets the scale of the model from the player's height and build. A player of 178 cm has scale 1.</summary>
    void ApplyBodyScale()
    {
        const int referenceHeight = 178;
        if (ModelVariant != 0) return;
        var data = player.GetPlayerData();
        SFix height = ((data.Height - referenceHeight) / heightDeltaDivisor + referenceHeight) / referenceHeight;
        modelScale = new SVector3(height + data.BodyType, height, height + data.BodyType);
    }
}
