namespace Simulation;

/// <summary>A figure on the pitch, player or official. It connects a body, an entry of the line-up and a controller.
/// Positions: 10000 = 1 m. Times: ms of match time.</summary>
public abstract class MatchPlayerBase : Undoable
{
    [Scratch] protected readonly MatchSimulation match;
    protected readonly PlayerData playerData;
    protected int playerIndex;

    /// <summary>`null` until the figure is activated.</summary>
    protected HumanoidBase body = null!;

    [Scratch] protected PlayerControllerBase? defaultController;
    /// <summary>The controller of a user who plays this player. It takes precedence over the default controller.</summary>
    protected PlayerControllerBase? overrideController;

    protected bool active;
    protected ulong ballTakenTime;
    /// <summary>Time of the last touch that brought the ball under control.</summary>
    protected ulong ballControlledTime;
    protected BallTouchKind touchIntent = BallTouchKind.None;
    protected PlayerActionType lastTouchAction;

    /// <summary>The player's position at each full second.</summary>
    protected readonly List<FixVector3> positionTrail = new(300);

    protected ulong lockUntil;
    protected ulong stampTime;
    FixVector3 crossRunTarget;
    protected FixVector3 moveTarget;
    protected int moveTargetMsLeft;

    protected MatchPlayerBase(int playerIndex, MatchSimulation match, PlayerData playerData)
    {
        this.playerIndex = playerIndex;
        this.match = match;
        this.playerData = playerData;
    }

    /// <summary>Match time until which a user who has just taken control of the player cannot play through balls. Has no effect
    /// while the player can play the ball.</summary>
    internal ulong ThroughBallBlockedUntil { get; private protected set; }

    /// <summary>Length of a cross that the user is charging, in metres, and where it will land. 0 or less: no cross. For
    /// rendering only.</summary>
    [Scratch] public float AimLineLength { get; set; } = -1;
    [Scratch] public FixVector3 AimPoint { get; private set; }

    /// <summary>Point to which the player wants the ball to be played; zero: none. He points at it when it changes. For rendering
    /// only.</summary>
    public FixVector3 GetIkTargetPoint() => ikTargetPoint;
    internal void SetIkTargetPoint(FixVector3 point) => ikTargetPoint = point;
    [Scratch] FixVector3 ikTargetPoint;

    internal void AimAt(FixVector3 point) =>
        (AimPoint, AimLineLength) = (point, FixVector3.Distance(GetPosition(), point) / 10000f);

    /// <summary>Whether a user's controller is bound to the player.</summary>
    public bool HeldBySlot { get; set; }

    public MatchSimulation GetMatch() => match;
    public PlayerData GetPlayerData() => playerData;
    /// <summary>Match-wide index: 0 to 10 in team 0, 11 to 21 in team 1.</summary>
    public int GetPlayerIndex() => playerIndex;
    public bool IsOnPitch() => active;

    // Body

    public HumanoidBase GetBody() => body;
    public FixVector3 GetPosition() => body.GetPosition();
    /// <summary>Direction in which the player runs, as a unit vector. For his body see `GetStateVectorC`.</summary>
    public FixVector3 GetFacing() => body.GetStateVectorB();
    /// <summary>Velocity; 10000 = 1 m/s.</summary>
    public FixVector3 GetVelocity() => body.GetVelocity();
    /// <summary>Direction in which the body faces, as a unit vector.</summary>
    public FixVector3 GetStateVectorC() => body.GetStateVectorC();
    internal SVector3 GetPositionSVector() => GetPosition().ToSVector3();
    internal SVector3 GetFacingSVector() => GetFacing().ToSVector3();
    internal SVector3 GetVelocitySVector() => GetVelocity().ToSVector3();
    internal SVector3 GetStateVectorCSVector() => GetStateVectorC().ToSVector3();
    public ClipPlayback GetPlayback() => body.GetPlayback();
    public PlayerActionType GetPlaybackActionKind() => body.GetPlaybackActionKind();
    public PlayerActionType GetRequestedActionKind() => body.GetPreviousActionType();
    internal int GetClipFrameCount() => body.GetCurrentFrameCount();
    internal int GetPlaybackFrame() => body.GetCurrentFrame();
    internal SFix GetMotionAngle() => body.GetSnappedLocalFacingAngle();
    /// <summary>Speed at which collisions push the player, apart from his running.</summary>
    internal SFix GetBodySpeed() => SFix.FromInt(body.GetImpulseMagnitude());
    public Gait GetMoveState() => body.GetCurrentGait();

    /// <summary>Speed of the current gait in m/s.</summary>
    internal SFix GetMoveStateVelocity() => AnimationLibrary.GetGaitVelocityKey(GetMoveState());
    /// <summary>Speed of the current gait; 10000 = 1 m/s.</summary>
    internal long GetMoveStateSpeedL() => AnimationLibrary.GetGaitTableValue(GetMoveState());

    /// <summary>Places the player. `lookAt`: the point that he faces; zero: the centre of the pitch.</summary>
    public void PlaceAndFace(FixVector3 position, FixVector3 lookAt) => body.SetPositionAndDirection(position, lookAt);
    internal void SetBodyPosition(FixVector3 position) => body.OverridePosition(position);
    internal void ApplyTargetPoint(FixVector3 offset) => body.ApplyTargetPoint(offset);
    internal void RequestTrip(FixVector3 direction, int tripType) => body.RequestTrip(direction, tripType);

    // Controllers

    public PlayerControllerBase GetActiveController() => overrideController ?? defaultController!;
    public PlayerControllerBase? GetOverrideController() => overrideController;
    public virtual void PassCommandsToController(PlayerCommandList commands) => GetActiveController().Step(commands);

    public virtual void SetOverrideController(PlayerControllerBase? controller)
    {
        overrideController = controller;
        if (controller != null)
        {
            controller.Reset();
            controller.SetOwner(this);
            controller.SetFallbackController(defaultController);
        }
        else
        {
            defaultController?.Reset();
        }
    }

    // Stats

    public virtual SFix GetStat(PlayerProperty stat, SFix fatigueOffset = default, bool raw = false) => playerData.GetStat(stat);
    /// <summary>The stat without the effects of stamina and difficulty.</summary>
    public SFix GetStatOrig(PlayerProperty stat) => playerData.GetStat(stat, true);

    public virtual SFix GetSpeedFactor() => new SFix(65, 100) + SFix.kDotSix * GetStat(PlayerProperty.PhyVelocity);
    /// <summary>Top speed; 10000 = 1 m/s.</summary>
    internal long GetTopSpeedL() => (long)(GetSpeedFactor() * 80000);
    /// <summary>Speed factor as an integer, from 98 for the slowest players to 187 for the fastest.</summary>
    public long GetSpeedFactor150() => (long)(GetSpeedFactor() * 150);
    internal SFix GetSprintSpeed() => GetSpeedFactor() * GameDefines.kSprintVelocity;

    // Touches, stamps and targets

    public ulong GetBallTakenTime() => ballTakenTime;
    internal BallTouchKind GetTouchKind() => touchIntent;
    public PlayerActionType GetLastTouchAction() => lastTouchAction;

    /// <summary>Returns the fraction of `duration` that is left since the player took the ball, or with `sinceControl` since he
    /// last brought it under control: from 1 down to 0.</summary>
    internal SFix GetTimerRemainingFraction(int duration, bool sinceControl = false, ulong now = 0)
    {
        if (duration < 1) return default;
        if (now == 0) now = match.GetMatchTimeMs();
        SFix passed = (SFix)(long)(now - (sinceControl ? ballControlledTime : ballTakenTime)) / duration;
        return SFix.kOne - SFix.Clamp(passed, default, SFix.kOne);
    }

    /// <summary>Returns the fraction of `duration` that is left since the player took the ball, in ten-thousandths.</summary>
    internal long GetBallTimerRemaining(int duration, ulong now = 0)
    {
        if (duration < 1) return 0;
        if (now == 0) now = match.GetMatchTimeMs();
        return 10000 - SFixMath.ClampLong((long)(now - ballTakenTime) * 10000 / duration, 0, 10000);
    }

    /// <summary>Whether the player's team has sent him on a forward run.</summary>
    internal bool IsLockActive() => match.GetMatchTimeMs() < lockUntil;
    internal ulong GetLockUntil() => lockUntil;
    internal void SetLockUntil(ulong time) => lockUntil = time;
    /// <summary>Match time at which the player's run for a cross ends.</summary>
    internal ulong GetStampTime() => stampTime;
    internal void SetStampTime(ulong time) => stampTime = time;
    internal FixVector3 GetCrossRunTarget() => crossRunTarget;
    internal void SetCrossRunTarget(FixVector3 point) => crossRunTarget = point;
    /// <summary>Error in the player's estimate of the ball's position, for example after a feint.</summary>
    internal FixVector3 GetMoveTarget() => moveTarget;

    // Lifecycle

    /// <summary>Advances the player by one step. The parameters have no effect.</summary>
    public virtual void Step(int phase, int index)
    {
        if (!active) return;
        GetActiveController().ProcessInput();
        body.Process(phase, index);
    }

    /// <summary>Passes the pose of the latest step to the renderer.</summary>
    public virtual void BeginFrame(ulong stamp) => body.BeginStep(stamp);
    public virtual void EndFrame(ulong stamp) => body.UpdateViewPlayback(stamp);

    /// <summary>Clears what the player was doing, before every restart. `lookAt`: the point that he faces.</summary>
    public virtual void ResetSituation(FixVector3 lookAt)
    {
        positionTrail.Clear();
        ballTakenTime = ballControlledTime = 0;
        touchIntent = BallTouchKind.None;
        crossRunTarget = ikTargetPoint = default;
        lockUntil = stampTime = 0;
        if (active) body.SetDirection(lookAt);
        ThroughBallBlockedUntil = 0;
        defaultController?.Reset();
        overrideController?.Reset();
    }

    /// <summary>Takes the player off the pitch. His body stays where it is, and the renderer hides it.</summary>
    public virtual void LeaveMatch() => overrideController = defaultController = null;

    public virtual void Dispose()
    {
        defaultController?.Release();
        overrideController = defaultController = null;
    }
}
