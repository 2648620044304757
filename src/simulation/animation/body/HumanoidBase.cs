namespace Simulation;

/// <summary>The body of a footballer or an official. It plays one clip at a time; the clip's path moves it over the pitch, and
/// when the clip ends or is interrupted it asks its player what to do and starts the clip that fits best.
/// Lengths: 10000 = 1 m. Angles in radians; heading 0 looks along -y, a positive turn goes toward +x.</summary>
public partial class HumanoidBase : Undoable
{
    [Scratch] protected readonly MatchSimulation match;
    [Scratch] protected readonly MatchPlayerBase player;
    [Scratch] protected readonly AnimationLibrary library;
    [Scratch] protected readonly Rig rig;

    protected readonly ClipPlayback currentAnim = new();
    protected PlayerActionType previousActionType;
    /// <summary>Where the clip started: the origin of its path.</summary>
    protected FixVector3 clipStartPosition;
    protected SFix clipStartHeading;
    /// <summary>Where the clip will end.</summary>
    protected FixVector3 predictedPosition;
    protected SFix predictedHeading;
    protected readonly HumanoidMotionState motion = new();
    FixVector3 previousPosition;

    protected InterruptionReason interruption;
    /// <summary>Steps before the same action may interrupt itself again.</summary>
    protected int interruptCooldown;
    /// <summary>A trip that waits to be played; 0: none.</summary>
    protected int tripType;
    FixVector3 tripDirection;
    /// <summary>Pushes by others, fading; at most 0.1 m.</summary>
    protected FixVector3 impulse;
    /// <summary>0 to 1: how hard the last clips were.</summary>
    protected SFix exertion;

    [Scratch] protected MatchThreadedEvaluator? evaluator;

    /// <summary>How much quicker clips are played, and how much sooner a body is as fast as it wants, in every match.</summary>
    [Scratch] readonly SFix agilityFactor, accelerationFactor;

    SVector3 modelScale = new(1);
    bool isGoalkeeperModel;

    /// <summary>`viewPhase`: far bodies of phase 0 and 1 take turns in being shown anew. `modelVariant`: 0 for players,
    /// otherwise the kind of official.</summary>
    public HumanoidBase(MatchPlayerBase player, MatchSimulation match, AnimationLibrary library, int viewPhase, int modelVariant)
    {
        this.player = player;
        this.match = match;
        this.library = library;
        rig = match.Options.Rig;
        var usual = TacticParamSet.GetInstance().GetParamTable();
        agilityFactor = usual.GetFix("gameplay_agilityfactor", GameDefines.kDefaultAgilityFactor);
        accelerationFactor = usual.GetFix("gameplay_accelerationfactor", GameDefines.kDefaultAccelerationFactor)
            / GameDefines.kDefaultAccelerationFactor;
        ViewPhase = viewPhase;
        ModelVariant = modelVariant;
        endDirectionCriterion = new EndDirectionCriterion(this);
        endOffsetCriterion = new EndOffsetCriterion(this);
        clipVariableCriterion = new ClipVariableCriterion(this);
        startFacingCriterion = new StartFacingCriterion(this);
        speedBandCriterion = new SpeedBandCriterion(this);
        bumpDirectionCriterion = new BumpDirectionCriterion(this);
        ballDirectionCriterion = new BallDirectionCriterion(this);
        baseAnimCriterion = new BaseAnimCriterion(this);
        retainStateCriterion = new RetainStateCriterion(this);
        leadFootCriterion = new LeadFootCriterion(this);
        idleFacingCriterion = new IdleFacingCriterion(this);
        nodeMatrix = new SFixMatrix[rig.Nodes.Count];
        hitBoxBounds = new FixBounds[rig.GetColliders().Count];
        hitBoxNodes = new int[rig.GetColliders().Count];
        for (int i = 0; i < hitBoxBounds.Length; i++)
        {
            hitBoxBounds[i] = new FixBounds();
            hitBoxNodes[i] = FindNode(rig.GetColliders()[i].boneName);
        }
        ApplyBodyScale();
        isGoalkeeperModel = IsGoalkeeper();
    }

    int FindNode(string name)
    {
        for (int i = 0; i < rig.Nodes.Count; i++)
            if (rig.Nodes[i].name == name) return i;
        throw new InvalidOperationException($"A hit box of the rig hangs on \"{name}\", which is no bone of it.");
    }

    public int ViewPhase { get; }
    public int ModelVariant { get; }

    /// <summary>The object itself, not a copy.</summary>
    public HumanoidMotionState GetMotionState() => motion;
    public ClipPlayback GetPlayback() => currentAnim;

    public FixVector3 GetPosition() => motion.position;
    /// <summary>Unit direction of travel.</summary>
    public FixVector3 GetStateVectorB() => motion.direction;
    /// <summary>Unit direction in which the body looks.</summary>
    public FixVector3 GetStateVectorC() => motion.facing;
    public FixVector3 GetVelocity() => motion.velocity;
    public SFix GetSnappedLocalFacingAngle() => motion.SnappedLocalFacingAngle;
    public Gait GetCurrentGait() => motion.gait;
    public PlayerActionType GetPlaybackActionKind() => currentAnim.actionType;
    public PlayerActionType GetPreviousActionType() => previousActionType;
    public int GetCurrentFrame() => currentAnim.frame;
    public int GetCurrentFrameCount() => currentAnim.anim.GetFrameCount();
    public SFix GetExertion() => exertion;
    public long GetImpulseMagnitude() => impulse.Magnitude();

    /// <summary>Scale of the model: across, up, across.</summary>
    public SVector3 GetStoredVector() => modelScale;

    public bool IsBallHighOrRising()
    {
        const long high = 3000, rising = 10000;
        var ball = match.GetBall();
        return ball.PredictL(10).z > high || ball.PredictL(80).z > high || Math.Abs(ball.GetMovementL().z) > rising;
    }

    /// <summary>True when the player changed between goalkeeper and outfield player, so that he needs another model.</summary>
    public bool RefreshModelForRole()
    {
        bool goalkeeper = IsGoalkeeper();
        if (goalkeeper == isGoalkeeperModel) return false;
        isGoalkeeperModel = goalkeeper;
        ApplyBodyScale();
        return true;
    }

    bool IsGoalkeeper() => player is MatchPlayer footballer && footballer.IsGoalkeeper();

    /// <summary>Heights differ less on the pitch than in the line-up.</summary>
    static readonly SFix heightDeltaDivisor = SFix.kOneAndHalf;

    /// <summary>A player of 178 cm has scale 1.</summary>
    void ApplyBodyScale()
    {
        const int referenceHeight = 178;
        if (ModelVariant != 0) return;
        var data = player.GetPlayerData();
        SFix height = ((data.Height - referenceHeight) / heightDeltaDivisor + referenceHeight) / referenceHeight;
        modelScale = new SVector3(height + data.BodyType, height, height + data.BodyType);
    }
}
