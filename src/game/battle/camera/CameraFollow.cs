using Simulation;

namespace Game;

/// <summary>The match camera, with views from the stand, behind a player, at set pieces and in replays. Scene positions are in
/// metres, angles in degrees. The goals are at x = ±53, on small pitches at ±30, and the broadcast camera looks along
/// +z.</summary>
public sealed partial class CameraFollow : Component
{
    public static CameraFollow? Instance { get; private set; }

    /// <summary>A smoothed point near the ball, and the ball itself.</summary>
    public Node target { get; set; } = null!;
    public Node targetball { get; set; } = null!;

    // Tuning
    /// <summary>Player to show in replays when nobody has scored, by his number in the match.</summary>
    public int TargetPlayerID { get; set; } = 10;
    /// <summary>Set for replays about a player, not a shot: the nearer goal, by the sign of its x. Otherwise 0.</summary>
    public int TargetGoal { get; set; }
    public float FollowViewOff1 { get; set; } = 6;
    public float FollowViewPosY1 { get; set; } = 2.5f;
    public float FollowViewRotX1 { get; set; } = 11;
    public float FollowViewOffset3 { get; set; }
    /// <summary>Seconds of control by the same player after which the camera may zoom in.</summary>
    public float PossessionTimeMax { get; set; } = 5;
    /// <summary>How far it follows the ball along and across the pitch.</summary>
    public Vector2 PosXFollow { get; set; } = new(-45, 45);
    public Vector2 PosZFollow { get; set; }
    /// <summary>How much it tilts up for the far side and down for the near side.</summary>
    public float RotZPositiveChangePercent { get; set; } = 0.05f;
    public float RotZNagetiveChangePercent { get; set; } = 0.15f;
    public float RotZChangeSpeed { get; set; } = 5;
    public Vector2 FOVChangePos { get; set; } = new(-30, 30);
    public float FOVChangePercent_Pos { get; set; }
    public float FOVChangePercent_Player { get; set; }
    public float FOVChangeSpeed { get; set; } = 0.8f;
    public float FOVOffset { get; set; }

    public ECameraMove CameraMoveType { get; private set; }
    /// <summary>View to return to after set pieces and replays.</summary>
    public ECameraMove CameraDefaultType { get; private set; } = ECameraMove.TV;
    /// <summary>Half of the pitch in which the camera stands: 1 for positive x, else -1.</summary>
    public int PosSide { get; set; } = -1;

    Camera viewCamera = null!;
    bool stopped, isCut, dynamicState = true;

    public override int Order => 50;

    MatchSimulation? Match => Launch.Instance.Alive()?.Match;
    float GoalLine => (float)(Match?.Defines.pitchHalfW ?? 53);
    float TouchLine => (float)(Match?.Defines.pitchHalfH ?? 34);

    /// <summary>The view selected in the settings.</summary>
    static ECameraMove StoredView =>
        GameSettings.Instance.CameraMoveType is var view and > 0 ? (ECameraMove)view : ECameraMove.TV;

    protected override void OnCreate()
    {
        Instance = this;
        viewCamera = Node.Require<Camera>();
        CameraDefaultType = StoredView;
        Log.Info($"ECameraMove = {CameraDefaultType}  MatchDefineID = {GameSettings.Instance.MatchDefineID}");
    }

    protected override void OnStart()
    {
        stopped = false;
        Node.Position = enterPoint;
        Launch.Instance?.Signals.On(MatchSignalKind.CameraView, this, ShowView);
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>The referee requests a view for a set piece of the user's team or, with -1, the normal view.</summary>
    void ShowView(MatchSignal signal)
    {
        if (signal.A < 0)
        {
            // In a match without a user, the view has not changed.
            if (CameraMoveType != StoredView) ChangeViewType(StoredView, true);
        }
        else if (Match?.GetUserSide() >= 0) ChangeViewType((ECameraMove)signal.A, false);
    }

    /// <summary>Objects were moved elsewhere: the next frame jumps to its view instead of easing towards it.</summary>
    internal void Cut() => isCut = true;

    /// <summary>Freezes the camera where it is.</summary>
    public void SetStop(bool value) => stopped = value;
    public bool GetStop() => stopped;

    /// <summary>Whether the classic view may zoom. On at the start of each match.</summary>
    public void SetDynamicState(bool value) => dynamicState = value;

    public void SetCameraProperty(Vector3 position, Vector3 angles, float fov)
    {
        Node.Position = position;
        Node.WorldAngles = angles;
        viewRotation = null;
        viewCamera.Fov = fov;
    }

    public void ExchangeViewType(bool makeDefault) => ChangeViewType(CameraMoveType switch
    {
        ECameraMove.classic => ECameraMove.followview,
        ECameraMove.followview => ECameraMove.backview,
        _ => ECameraMove.classic,
    }, makeDefault);

    public void ExchangeViewType2(bool makeDefault) =>
        ChangeViewType(CameraMoveType == ECameraMove.closeview ? ECameraMove.goalview : ECameraMove.closeview, makeDefault);

    /// <summary>Used for the first replay of a goal.</summary>
    public static ECameraMove GetRandomViewType() => Random.Shared.Next(3) switch
    {
        0 => ECameraMove.followview,
        1 => ECameraMove.backview,
        _ => ECameraMove.classic,
    };

    /// <summary>Views from the stand clip away the near stand and its boards. Views from behind a player or the ball hide names,
    /// which could cover the goal.</summary>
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

    // Targets

    static Vector3 Flat(Vector3 v) => v with { Y = 0 };
    static Vector3 Unit(Vector3 v) => v.LengthSquared() < 1e-10f ? default : Vector3.Normalize(v);
    static float Degrees(float radians) => radians * 57.29578f;
    static Quaternion Euler(float pitch, float yaw) => Maths.FromAngles(new(pitch, yaw, 0));

    /// <summary>Position of v between two points, from 0 to 1, in whole metres.</summary>
    static float GetFraction(float v, int from, int to) => (Math.Clamp((int)v, from, to) - from) * 10000 / (to - from) / 10000f;

    Quaternion Look(Vector3 from, Vector3 point, float pitch)
    {
        Vector3 back = Unit(goalPosition - point);
        float yaw = Degrees(MathF.Acos(Math.Clamp(-back.Z, -1, 1)));
        return Euler(pitch, point.X > from.X ? yaw : -yaw);
    }

    /// <summary>Displayed position of a player, also in replays.</summary>
    static Vector3? GetGroundPosition(MatchPlayer? player) =>
        player != null && Launch.Instance?.Scene?.Find(player) is { } view ? Flat(view.GroundPosition) : null;

    /// <summary>The scorer, or else the player with `TargetPlayerID`.</summary>
    Vector3? FocusPlayer(MatchSimulation match) =>
        GetGroundPosition(match.Scorer ?? match.FindPlayerById(TargetPlayerID));

    /// <summary>Sign of x of the goal where the event took place.</summary>
    int EventDirection(MatchSimulation match)
    {
        if (TargetGoal != 0) return TargetGoal;
        int side = match.GetRestartFlag() ? match.GetEventSide() : match.FindPlayerById(TargetPlayerID)?.GetTeamIndex() ?? 0;
        return match.GetTeam(Math.Max(0, side))!.GetAttackDirection();
    }
}
