namespace Simulation;

/// A figure on the pitch, footballer or official: it joins a body, a line-up record and whoever drives it.
/// Positions: 10000 = 1 m. Times: ms of match time.
public abstract class MatchPlayerBase : Undoable
{
    [Scratch] protected readonly MatchSimulation match;
    protected readonly PlayerData playerData;
    protected int playerIndex;

    /// None until the figure is activated.
    protected HumanoidBase body = null!;

    [Scratch] protected PlayerControllerBase? defaultController;
    /// Goes before the default controller: the person who steers this player.
    protected PlayerControllerBase? overrideController;

    protected bool active;
    protected ulong ballTakenTime;
    /// Last touch that tamed the ball.
    protected ulong ballControlledTime;
    protected BallTouchKind touchIntent = BallTouchKind.None;
    protected PlayerActionType lastTouchAction;

    /// Where he was at each full second.
    protected readonly List<FixVector3> positionTrail = new(300);

    protected ulong lockUntil;
    protected ulong stampTime;
    FixVector3 crossRunTarget;
    protected FixVector3 sightError;
    protected int sightErrorMsLeft;

    protected MatchPlayerBase(int playerIndex, MatchSimulation match, PlayerData playerData)
    {
        this.playerIndex = playerIndex;
        this.match = match;
        this.playerData = playerData;
    }

    /// Until then a fresh change of control settles: long passes wait.
    public ulong ControlSwitchUntil { get; protected set; }

    /// What the reports for the server say about this step beside all else; empty at its start.
    [Scratch] public string DebugText { get; set; } = "";

    /// A person's controller is bound to him.
    public bool HeldBySlot { get; set; }

    public MatchSimulation GetMatch() => match;
    public PlayerData GetPlayerData() => playerData;
    /// Match-wide: 0 to 10 and 11 to 21.
    public int GetPlayerIndex() => playerIndex;
    public bool IsOnPitch() => active;

    // Body

    public HumanoidBase GetBody() => body;
    public FixVector3 GetPosition() => body.GetPosition();
    /// Unit direction of travel.
    public FixVector3 GetRunDirection() => body.GetRunDirection();
    /// Per second.
    public FixVector3 GetVelocity() => body.GetVelocity();
    /// Unit direction in which the body looks.
    public FixVector3 GetLookDirection() => body.GetLookDirection();
    public SVector3 GetPositionSVector() => GetPosition().ToSVector3();
    public SVector3 GetRunDirectionSVector() => GetRunDirection().ToSVector3();
    public SVector3 GetVelocitySVector() => GetVelocity().ToSVector3();
    public SVector3 GetLookDirectionSVector() => GetLookDirection().ToSVector3();
    public ClipPlayback GetPlayback() => body.GetPlayback();
    public PlayerActionType GetPlaybackActionKind() => body.GetPlaybackActionKind();
    public PlayerActionType GetRequestedActionKind() => body.GetPreviousActionType();
    public int GetClipFrameCount() => body.GetCurrentFrameCount();
    public int GetPlaybackFrame() => body.GetCurrentFrame();
    public SFix GetMotionAngle() => body.GetSnappedLocalFacingAngle();
    /// Of a push, not of his run.
    public SFix GetBodySpeed() => SFix.FromInt(body.GetImpulseMagnitude());
    public Gait GetMoveState() => body.GetCurrentGait();

    /// m/s
    public SFix GetMoveStateVelocity() => AnimationLibrary.GetGaitVelocityKey(GetMoveState());
    /// 10000 = 1 m/s
    public long GetMoveStateSpeedL() => AnimationLibrary.GetGaitTableValue(GetMoveState());

    /// `lookAt` is a point; zero: the centre of the pitch.
    public void PlaceAndFace(FixVector3 position, FixVector3 lookAt) => body.SetPositionAndDirection(position, lookAt);
    public void SetBodyPosition(FixVector3 position) => body.OverridePosition(position);
    public void ApplyTargetPoint(FixVector3 offset) => body.ApplyTargetPoint(offset);
    public void RequestTrip(FixVector3 direction, int tripType) => body.RequestTrip(direction, tripType);

    // Who drives him

    public PlayerControllerBase GetActiveController() => overrideController ?? defaultController!;
    public PlayerControllerBase? GetOverrideController() => overrideController;
    public void PassCommandsToController(PlayerCommandList commands) => GetActiveController().Step(commands);

    public virtual void SetOverrideController(PlayerControllerBase? controller)
    {
        overrideController = controller;
        if (controller != null)
        {
            controller.Reset();
            controller.SetOwner(this);
        }
        else
        {
            defaultController?.Reset();
        }
    }

    // Stats

    public virtual SFix GetStat(PlayerProperty stat, SFix fatigueOffset = default, bool raw = false) => playerData.GetStat(stat);
    public SFix GetStatOrig(PlayerProperty stat) => playerData.GetStat(stat, true);

    public virtual SFix GetSpeedFactor() => new SFix(65, 100) + SFix.kDotSix * GetStat(PlayerProperty.PhyVelocity);
    /// 10000 = 1 m/s
    public long GetTopSpeedL() => (long)(GetSpeedFactor() * 80000);
    /// A whole number: 98 for the slowest legs, 187 for the fastest.
    public long GetSpeedFactor150() => (long)(GetSpeedFactor() * 150);
    public SFix GetSprintSpeed() => GetSpeedFactor() * GameDefines.kSprintVelocity;

    // Touches, stamps and targets

    public ulong GetBallTakenTime() => ballTakenTime;
    public BallTouchKind GetTouchKind() => touchIntent;
    public PlayerActionType GetLastTouchAction() => lastTouchAction;

    /// What is left of a time that began when he took the ball, or with `useSecond` when he last tamed it: 1 down to 0.
    public SFix GetTimerRemainingFraction(int duration, bool useSecond = false, ulong now = 0)
    {
        if (duration < 1) return default;
        if (now == 0) now = match.GetMatchTimeMs();
        SFix passed = (SFix)(long)(now - (useSecond ? ballControlledTime : ballTakenTime)) / duration;
        return SFix.kOne - SFix.Clamp(passed, default, SFix.kOne);
    }

    /// The same since he took the ball, 10000 down to 0.
    public long GetBallTimerRemaining(int duration, ulong now = 0)
    {
        if (duration < 1) return 0;
        if (now == 0) now = match.GetMatchTimeMs();
        return 10000 - SFixMath.ClampLong((long)(now - ballTakenTime) * 10000 / duration, 0, 10000);
    }

    /// The special role that the side has given him.
    public bool IsLockActive() => match.GetMatchTimeMs() < lockUntil;
    public ulong GetLockUntil() => lockUntil;
    public void SetLockUntil(ulong time) => lockUntil = time;
    /// End of his run for a cross.
    public ulong GetStampTime() => stampTime;
    public void SetStampTime(ulong time) => stampTime = time;
    public FixVector3 GetCrossRunTarget() => crossRunTarget;
    public void SetCrossRunTarget(FixVector3 point) => crossRunTarget = point;
    /// Added to where he believes the ball to be.
    public FixVector3 GetSightError() => sightError;

    // Life

    public virtual void Step(int phase, int index)
    {
        if (!active) return;
        GetActiveController().ProcessInput();
        body.Process(phase, index);
    }

    /// Hands the pose of the latest step to the view.
    public virtual void BeginFrame(ulong stamp) => body.BeginStep(stamp);
    public virtual void EndFrame(ulong stamp) => body.UpdateViewPlayback(stamp);

    /// Before every restart. `lookAt` is a point.
    public virtual void ResetSituation(FixVector3 lookAt)
    {
        positionTrail.Clear();
        ballTakenTime = ballControlledTime = 0;
        touchIntent = BallTouchKind.None;
        crossRunTarget = default;
        lockUntil = stampTime = 0;
        if (active) body.SetDirection(lookAt);
        ControlSwitchUntil = 0;
        defaultController?.Reset();
        overrideController?.Reset();
    }

    /// The body stays where it is; the view hides it once it sees that he is off the pitch.
    public virtual void LeaveMatch() => overrideController = defaultController = null;

    public virtual void Dispose()
    {
        defaultController?.Release();
        overrideController = defaultController = null;
    }
}
