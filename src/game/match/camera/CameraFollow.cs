using Simulation;
using static Game.CameraView;

namespace Game;

/// <summary>The match camera. Switches between its views, and keeps the ball visible in them. Scene positions are in metres,
/// angles in degrees. The goals are at x = ±53, on small pitches at ±30, and the broadcast camera looks along +z.</summary>
public sealed class CameraFollow : MatchComponent
{
    public static CameraFollow? Instance { get; private set; }

    /// <summary>Smoothed position of the ball (see `BallAverage`), and the ball itself.</summary>
    public Node target { get; set; } = null!;
    public Node targetball { get; set; } = null!;

    // Tuning
    /// <summary>Index of the player whom replays show when nobody has scored.</summary>
    public int TargetPlayerID { get; set; } = 10;
    /// <summary>For replays that show a player, not a shot: sign of x of the nearer goal. Otherwise 0.</summary>
    public int TargetGoal { get; set; }
    /// <summary>In replays: distance in metres between the scorer and the camera behind him.</summary>
    public float FollowViewOff1 { get; set; } = 6;
    /// <summary>Height in metres of the camera behind the scorer.</summary>
    public float FollowViewPosY1 { get; set; } = 2.5f;
    /// <summary>Tilt in degrees of the camera behind the scorer.</summary>
    public float FollowViewRotX1 { get; set; } = 11;
    /// <summary>Metres by which the camera behind the scorer is shifted across the pitch.</summary>
    public float FollowViewOffset3 { get; set; }
    /// <summary>Seconds for which the user must control the same player before the classic view may zoom in.</summary>
    public float PossessionTimeMax { get; set; } = 5;
    /// <summary>Range in metres in which the classic view follows the ball, along and across the pitch.</summary>
    public Vector2 PosXFollow { get; set; } = new(-45, 45);
    public Vector2 PosZFollow { get; set; }
    /// <summary>Fractions by which the classic view tilts up for the far side, and down for the near side.</summary>
    public float RotZPositiveChangePercent { get; set; } = 0.05f;
    public float RotZNagetiveChangePercent { get; set; } = 0.15f;
    /// <summary>Speed at which the classic view tilts, per second.</summary>
    public float RotZChangeSpeed { get; set; } = 5;
    /// <summary>Range of x in metres outside of which the classic view zooms in.</summary>
    public Vector2 FOVChangePos { get; set; } = new(-30, 30);
    /// <summary>Fraction by which the classic view zooms in at the goal line.</summary>
    public float FOVChangePercent_Pos { get; set; }
    /// <summary>Fraction by which the classic view zooms in after `PossessionTimeMax`.</summary>
    public float FOVChangePercent_Player { get; set; }
    public float FOVChangeSpeed { get; set; } = 0.8f;
    /// <summary>Degrees that scenes of the story add to the field of view.</summary>
    public float FOVOffset { get; set; }

    public ECameraMove CameraMoveType { get; private set; }
    /// <summary>View to return to after set pieces and replays.</summary>
    public ECameraMove CameraDefaultType { get; private set; } = ECameraMove.TV;
    /// <summary>Half of the pitch in which the camera stands: 1 for positive x, else -1.</summary>
    public int PosSide { get; set; } = -1;

    Camera viewCamera = null!;
    EntryFlight entry = null!;
    ClassicView classic = null!;
    readonly CameraView?[] views = new CameraView?[(int)ECameraMove.max];
    bool stopped, isCut;
    /// <summary>Sign of x of the goal at which the last shot was aimed. Teams may have changed ends before it is
    /// replayed.</summary>
    int lastGoal = 1;

    Vector3 targetLag;
    float easedLead, goalmouthWeight;
    /// <summary>Extra pan and tilt that keep the ball visible, in degrees, and the view's own rotation without them.</summary>
    Vector2 ballPan;
    Quaternion? viewRotation;
    readonly PerlinNoise handheldNoise = new(2, 0.7f, 0.9f, 1);

    internal float Fov { get => viewCamera.Fov; set => viewCamera.Fov = value; }
    /// <summary>Degrees added to the field of view at the moment, eased towards `FOVOffset`.</summary>
    internal float CurrentFovOffset { get; private set; }

    public override int Order => 50;

    internal float GoalLine => (float)(Match?.Defines.pitchHalfW ?? 53);
    internal float TouchLine => (float)(Match?.Defines.pitchHalfH ?? 34);

    /// <summary>The view selected in the settings.</summary>
    static ECameraMove StoredView =>
        GameSettings.Instance.CameraMoveType is var view and > 0 ? (ECameraMove)view : ECameraMove.TV;

    protected override void OnCreate()
    {
        Instance = this;
        viewCamera = Node.Require<Camera>();
        entry = new(viewCamera);
        views[(int)ECameraMove.classic] = classic = new(this);
        views[(int)ECameraMove.TV] = new TelevisionView(this);
        views[(int)ECameraMove.dynamic] = new DynamicView(this);
        views[(int)ECameraMove.follow] = new BehindPlayerView(this);
        views[(int)ECameraMove.backview] = new BehindGoalView(this);
        views[(int)ECameraMove.followview] = new BehindScorerView(this);
        views[(int)ECameraMove.closeview] = new CloseView(this);
        views[(int)ECameraMove.goalview] = new NetView(this);
        views[(int)ECameraMove.Cornerview] = new CornerView(this);
        views[(int)ECameraMove.FreeKickview] = new FreeKickView(this);
        views[(int)ECameraMove.Penaltyview] = new PenaltyView(this);
        CameraDefaultType = StoredView;
        Log.Info($"ECameraMove = {CameraDefaultType}  MatchDefineID = {GameSettings.Instance.MatchDefineID}");
    }

    protected override void OnStart()
    {
        stopped = false;
        Node.Position = ClassicView.GetPosition(false);
    }

    protected override void Listen(MatchSignalHub signals)
    {
        signals.On(MatchSignalKind.CameraView, this, ShowView);
        signals.On(MatchSignalKind.ShotSound, this, RememberGoal);
        signals.On(MatchSignalKind.Goal, this, RememberGoal);

        void RememberGoal(MatchSignal signal) => lastGoal = Match!.GetTeam(signal.Side)!.GetAttackDirection();
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>Switches to the view that the referee requests for a set piece of the user's team. -1: the normal view.</summary>
    void ShowView(MatchSignal signal)
    {
        if (signal.A < 0)
        {
            // Nothing to restore in a match without a user: there, requests are ignored.
            if (CameraMoveType != StoredView) ChangeViewType(StoredView, true);
        }
        else if (Match?.GetUserSide() >= 0) ChangeViewType((ECameraMove)signal.A, false);
    }

    /// <summary>Makes the next frame jump to its view instead of easing towards it. Call after objects were moved
    /// elsewhere.</summary>
    internal void Cut() => isCut = true;

    /// <summary>Freezes the camera where it is, or releases it.</summary>
    public void SetStop(bool value) => stopped = value;
    public bool GetStop() => stopped;

    /// <summary>Sets whether the classic view may zoom. It may at the start of each match.</summary>
    public void SetDynamicState(bool value) => classic.dynamicState = value;

    public void SetCameraProperty(Vector3 position, Vector3 angles, float fov)
    {
        Node.Position = position;
        Node.WorldAngles = angles;
        viewRotation = null;
        viewCamera.Fov = fov;
    }

    /// <summary>Switches to the next camera view while a replay is shown for the first time.</summary>
    public void ExchangeViewType(bool makeDefault) => ChangeViewType(CameraMoveType switch
    {
        ECameraMove.classic => ECameraMove.followview,
        ECameraMove.followview => ECameraMove.backview,
        _ => ECameraMove.classic,
    }, makeDefault);

    /// <summary>Switches between the close-up and the view of the goal while a replay is shown for the second time.</summary>
    public void ExchangeViewType2(bool makeDefault) =>
        ChangeViewType(CameraMoveType == ECameraMove.closeview ? ECameraMove.goalview : ECameraMove.closeview, makeDefault);

    /// <summary>Picks a random view for the first showing of a goal's replay.</summary>
    public static ECameraMove GetRandomViewType() => Random.Shared.Next(3) switch
    {
        0 => ECameraMove.followview,
        1 => ECameraMove.backview,
        _ => ECameraMove.classic,
    };

    /// <summary>Sets the near and far planes of the current view. Views from the stand clip the near stand and its boards. Also
    /// hides the ring and the arrow of the user's player in views that have no room for them.</summary>
    void ApplyClipPlanes()
    {
        GameSettings.Instance.SetCursorModeEx(CameraMoveType is not (ECameraMove.follow or ECameraMove.Penaltyview));
        (viewCamera.Near, viewCamera.Far) = CameraMoveType switch
        {
            ECameraMove.classic => (27, 125),
            ECameraMove.TV => (27, 260),
            _ => (1, 200),
        };
    }

    /// <summary>Starts the camera's flight to the kick-off.</summary>
    public void EnterGame()
    {
        Vector3 start = ClassicView.GetPosition(false);
        (Vector3 end, Quaternion rotation) = StoredView switch
        {
            ECameraMove.TV => (TelevisionView.tvBasePosition, TelevisionView.tvBaseRotation),
            ECameraMove.dynamic => (DynamicView.dynamicPosition, DynamicView.dynamicTurn),
            _ => (ClassicView.GetPosition(IsSmallPitch), ClassicView.classicBaseRotation),
        };
        entry.Begin(start, end, rotation);
        classic.dynamicState = true;
        CameraMoveType = ECameraMove.entergame;
        ApplyClipPlanes();
        bool begins = Match?.Options.MatchBG is not { } story || story.StartMinute is 0 or 45 or 90 or 105;
        if (!begins || Launch?.Lesson?.SkipKickOff == true) SkipStartingAnim();
    }

    bool IsSmallPitch => Match?.Options.IsSmallPitch == true;

    /// <summary>Ends the flight that `EnterGame` has started, in the next tick.</summary>
    public void SkipStartingAnim()
    {
        if (CameraMoveType == ECameraMove.entergame) entry.Skip();
    }

    void Enter()
    {
        if (entry.Continue()) return;
        classic.Reset(IsSmallPitch, entry.enterEndRotation);
        CameraMoveType = CameraDefaultType;
        if (CameraMoveType == ECameraMove.follow) (Fov, isCut) = (BehindPlayerView.followFov, true);
        ApplyClipPlanes();
    }

    /// <summary>Changes the view, unless the new one needs a player to look at and there is none. `makeDefault`: return to it
    /// after set pieces and replays.</summary>
    public void ChangeViewType(ECameraMove type, bool makeDefault)
    {
        viewRotation = null;
        CameraView? view = views.ElementAtOrDefault((int)type);
        if (view != null && Match is { } match && !view.Begin(match)) return;
        if (view != null) CameraMoveType = type;
        if (IsForPlay(type))
        {
            if (makeDefault) CameraDefaultType = type;
            Cut();
        }
        ApplyClipPlanes();
    }

    internal static bool IsForPlay(ECameraMove type) =>
        type is ECameraMove.classic or ECameraMove.TV or ECameraMove.dynamic or ECameraMove.follow;

    protected override void OnLateUpdate()
    {
        if (stopped || Match is not { } match || match.IsGameOver()) return;
        // Time step after a cut, in seconds: long enough for all eased values to reach their targets.
        const float cutDelta = 10;
        float delta = isCut ? cutDelta : App.Delta;
        // Reset the smoothed ball position only now, when the ball's displayed position is up to date.
        if (isCut) BallAverage.Ins?.Reset();
        isCut = false;
        if (viewRotation is { } rotation) Node.Rotation = rotation;
        viewRotation = null;
        CurrentFovOffset = Maths.Lerp(CurrentFovOffset, FOVOffset, FOVChangeSpeed * delta);
        if (CameraMoveType == ECameraMove.entergame) Enter();
        else views[(int)CameraMoveType]?.Follow(match, delta);
        PosSide = Node.WorldPosition.X > 0 ? 1 : -1;
        if (IsForPlay(CameraMoveType)) KeepBallVisible(match, delta);
        else if (CameraMoveType is ECameraMove.followview or ECameraMove.closeview) SwayHandheld();
    }

    /// <summary>Lets a close-up sway slightly, like a camera carried on a shoulder.</summary>
    void SwayHandheld()
    {
        // Two rows of the noise that are far enough apart to be independent.
        const float tiltRow = 0.5f, panRow = 9.5f;
        viewRotation = Node.Rotation;
        Vector3 angles = Maths.ToAngles(Node.Rotation);
        float now = (float)App.Now;
        Node.Rotation = Euler(angles.X + handheldNoise.Get(now, tiltRow), angles.Y + handheldNoise.Get(now, panRow));
    }

    /// <summary>Pans and tilts further if necessary, so that a high or fast ball stays in the image.</summary>
    void KeepBallVisible(MatchSimulation match, float delta)
    {
        // Fractions of the distance from centre to edge that the ball may reach. The players around it must be visible, too.
        const float maxUp = 0.86f, maxDown = 0.6f, maxAcross = 0.74f;
        // Metres in front of the camera, and behind the goal line, at which the camera stops following the ball.
        const float tooNear = 5, tooFar = 4;
        const float pace = 8;
        viewRotation = Node.Rotation;
        Vector3 ballInView = Vector3.Transform(targetball.WorldPosition - Node.Position, Quaternion.Conjugate(Node.Rotation));
        float halfHeight = MathF.Tan(viewCamera.Fov * MathF.PI / 360), halfWidth = halfHeight * App.Width / App.Height;
        // Before a corner the players in front of goal matter more, and a ball out of play need not be followed.
        bool isOut = Math.Abs(targetball.WorldPosition.X) > GoalLine + tooFar
            || Math.Abs(targetball.WorldPosition.Z) > TouchLine + 1;
        bool follows = ballInView.Z > tooNear && !isOut && !WaitsForCorner(match);
        Vector2 beyond = !follows ? default : new(Beyond(ballInView.X / ballInView.Z, halfWidth * maxAcross),
            Beyond(ballInView.Y / ballInView.Z, halfHeight * maxUp));
        // However high the ball is, keep the grass below it in the image instead of showing the stands.
        Vector3 below = Vector3.Transform(Flat(targetball.WorldPosition) - Node.Position, Quaternion.Conjugate(Node.Rotation));
        beyond.Y = Math.Min(beyond.Y, Math.Max(0, Degrees(MathF.Atan(below.Y / below.Z) + MathF.Atan(halfHeight * maxDown))));
        ballPan = Maths.Lerp(ballPan, beyond, pace * delta);
        Vector3 angles = Maths.ToAngles(Node.Rotation);
        Node.Rotation = Euler(angles.X - ballPan.Y, angles.Y + ballPan.X);

        static float Beyond(float slope, float maxSlope) =>
            Degrees(MathF.Atan(slope) - MathF.Atan(Math.Clamp(slope, -maxSlope, maxSlope)));
    }

    static bool WaitsForCorner(MatchSimulation match) => !match.IsPlayback()
        && match.GetReferee().GetRestartState() is { active: true, kind: SetPieceType.Corner };

    /// <summary>Returns the point that the view looks at. It is ahead of a moving ball, since viewers want to see where the ball
    /// is going, whereas `target` lags behind.</summary>
    internal Vector3 GetAimPoint(MatchSimulation match, float delta)
    {
        // Metres left free in front of the ball, towards the goal being attacked; more as soon as a player prepares a long ball.
        const float lead = 4, longBallLead = 8;
        // Factor for the distance from `target` to the ball, and rate at which that distance is smoothed. Above 1, the camera is
        // ahead of a moving ball.
        const float anticipation = 1.5f, trailPace = 2.2f;
        // Fraction of the way to the middle of the goal by which the view shifts before a corner, and speeds of shifting there
        // and back.
        const float toGoalmouth = 0.65f, therePace = 3, backPace = 0.9f;
        targetLag = Maths.Lerp(targetLag, Flat(targetball.WorldPosition - target.Position), trailPace * delta);
        // After a goal and in replays, look towards the goal where the event took place, whoever has the ball by now.
        bool isReplay = match.IsPlayback();
        float attack = isReplay && TargetGoal != 0 ? 0 : isReplay || match.GetRestartFlag() ? GetEventDirection()
            : match.GetTeam(match.GetControlSide())?.GetAttackDirection() ?? 0;
        float ahead = !isReplay && match.GetPossessionPlayer()?.IsAboutToHitLongBall == true ? lead + longBallLead : lead;
        easedLead = Maths.Lerp(easedLead, attack * ahead, delta);
        // Before a corner, look towards the players in front of goal, where the ball will go.
        bool corner = WaitsForCorner(match);
        goalmouthWeight = Maths.Lerp(goalmouthWeight, corner ? toGoalmouth : 0, (corner ? therePace : backPace) * delta);
        Vector3 at = target.Position + targetLag * anticipation;
        return new(at.X + easedLead, 0, at.Z * (1 - goalmouthWeight));
    }

    /// <summary>Moves a replay view ahead by this time, to find out which players will be too close to the camera.</summary>
    internal void FastForward(MatchSimulation match, float seconds)
    {
        if (CameraMoveType is ECameraMove.followview or ECameraMove.closeview) views[(int)CameraMoveType]!.Follow(match, seconds);
    }

    /// <summary>Whether a player is large at the edge of the image and only partly visible.</summary>
    internal bool IsCutOff(Vector3 feet)
    {
        const float tall = 1.8f, wide = 0.4f, large = 0.3f;
        Quaternion turn = Quaternion.Conjugate(Node.Rotation);
        Vector3 low = Vector3.Transform(feet - Node.Position, turn),
            high = Vector3.Transform(feet + new Vector3(0, tall, 0) - Node.Position, turn);
        float halfHeight = MathF.Tan(viewCamera.Fov * MathF.PI / 360), halfWidth = halfHeight * App.Width / App.Height,
            far = low.Z;
        if (far < viewCamera.Near / 2 || tall < large * 2 * halfHeight * far) return false;
        float aside = Math.Abs(low.X);
        bool isSeen = high.Y > -halfHeight * high.Z && aside - wide < halfWidth * far;
        return isSeen && (low.Y < -halfHeight * far || aside + wide > halfWidth * far);
    }

    /// <summary>Returns the displayed position of a player, also in replays.</summary>
    internal Vector3? GetGroundPosition(MatchPlayer? player) =>
        player != null && Scene?.Find(player) is { } view ? Flat(view.GroundPosition) : null;

    /// <summary>Returns the position of the scorer or, if nobody has scored, of the player `TargetPlayerID`.</summary>
    internal Vector3? GetFocusPosition(MatchSimulation match) =>
        GetGroundPosition(match.Scorer ?? match.FindPlayerById(TargetPlayerID));

    /// <summary>Returns the sign of x of the goal where the event took place.</summary>
    internal int GetEventDirection() => TargetGoal != 0 ? TargetGoal : lastGoal;
}
