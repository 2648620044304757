using Simulation;

namespace Game;

/// What lies on the grass around the player whom the person steers: ring, direction, power of the kick, and at corners and
/// free kicks the aim.
public sealed class PlayerHubMgr : Component
{
    const float fullCharge = 800, fullTilt = 13;
    /// Metres that a full stick and the longest press reach at a corner.
    const float cornerReach = 80;
    static readonly Color attack = new(0.84f, 1, 0.36f, 1), defence = new(0.42f, 0.82f, 1, 1),
        weak = new(0.35f, 1, 0.2f, 1), half = new(1, 0.95f, 0.3f, 1), full = new(1, 0.15f, 0.08f, 1);

    public static PlayerHubMgr? Instance { get; private set; }

    MatchSimulation match = null!;
    MatchScene scene = null!;
    InputController hid = null!;
    CachedTransform defaultRoot = null!, directionRoot = null!, arrow = null!, sprintArrow = null!, chargeBar = null!,
        placeKickArrow = null!, crossHair = null!;
    Image disc = null!, chargeFill = null!, placeKickImage = null!;
    Node placeKickArrowRoot = null!;
    Vector3 hubPosition;

    /// 800 is a full bar.
    public int ChargeValue { get; private set; }

    public static PlayerHubMgr Make(MatchSimulation match, MatchScene scene)
    {
        Node node = Assets.Make("ui://Match/PlayerHubNew", App.Scene) ?? new Node("PlayerHubNew");
        return node.Add<PlayerHubMgr>(hub => (hub.match, hub.scene, hub.hid) = (match, scene, match.GetLocalInputController()));
    }

    protected override void OnCreate()
    {
        Instance = this;
        defaultRoot = Wrap("Root/Default");
        disc = Node.Need<Image>("Root/Default/disc");
        directionRoot = Wrap("Root/Default/Rotate");
        arrow = Wrap("Root/Default/Rotate/Arrow");
        sprintArrow = Wrap("Root/Default/Rotate/ArrowSp");
        chargeBar = Wrap("Root/StorageBar0");
        chargeFill = Node.Need<Image>("Root/StorageBar0/Bar");
        placeKickArrow = Wrap("PlacekickArrow");
        placeKickArrowRoot = Node.Need<Node>("PlacekickArrow/Root");
        placeKickImage = Node.Need<Image>("PlacekickArrow/Root/arrow");
        crossHair = Wrap("CrossHair");
        HideUI();
    }

    CachedTransform Wrap(string path) => new(Node.Need<Node>(path));

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// Whom the person steers, or would if he took over from the computer.
    public static MatchPlayer Steered(MatchSimulation match) =>
        match.GetLocalTeam().GetActiveSlotPlayer() ?? match.GetLocalTeam().GetControlledPlayer();

    public void ChangeHID(InputController controller) => hid = controller;

    public void HideUI()
    {
        foreach (CachedTransform one in (CachedTransform[])[defaultRoot, chargeBar, placeKickArrow, crossHair]) one.Hide();
    }

    public void PutUI()
    {
        MatchPlayer player = Steered(match);
        if (match.GetUserSide() < 0 || scene.Find(player) is not { } view)
        {
            HideUI();
            return;
        }
        ChargeValue = (player.GetActiveController() as HumanPlayerController)?.ChargeMs ?? 0;
        bool inControl = match.GetControlSide() == match.GetUserSide();
        bool placeKick = inControl && match.IsPlayStopped() && match.GetSetPieceType() is SetPieceType.Corner or SetPieceType.FreeKick;
        Vector3 anchor = (inControl && match.IsRestartPause() ? scene.Ball : view.Rig.Node).WorldPosition;
        hubPosition = anchor with { Y = 0 };

        Put(defaultRoot);
        disc.Color = match.GetLocalTeam().ControlMode is ControlMode.Defence or ControlMode.OpponentKickOff ? defence : attack;
        UpdateDirectionArrow(player);
        UpdateCharge();
        if (placeKick) Aim(player);
        else
        {
            placeKickArrow.Hide();
            crossHair.Hide();
        }
    }

    void Put(CachedTransform one)
    {
        one.Show();
        one.GetTransform().Position = hubPosition;
    }

    void UpdateDirectionArrow(MatchPlayer player)
    {
        bool presses = hid.GetButton(ButtonFunction.e_ButtonFunction_Pressure);
        bool sprints = hid.GetButton(ButtonFunction.e_ButtonFunction_Sprint) || presses && !hid.GetButton(ButtonFunction.e_ButtonFunction_HighPass);
        (sprints ? sprintArrow : arrow).Show();
        (sprints ? arrow : sprintArrow).Hide();
        FixVector3 direction = hid.IsMoving ? hid.GetJoystick() : presses ? player.GetActiveController().GetInputDirection() : default;
        if (direction == default)
        {
            directionRoot.Hide();
            return;
        }
        directionRoot.Show();
        directionRoot.GetTransform().Angles = new(0, Yaw(direction), 0);
    }

    static float Yaw(FixVector3 direction)
    {
        Vector3 way = direction.ToSceneVector();
        return MathF.Atan2(way.X, way.Z) * 180 / MathF.PI;
    }

    void UpdateCharge()
    {
        if (ChargeValue == 0)
        {
            chargeBar.Hide();
            return;
        }
        Put(chargeBar);
        float part = Math.Clamp(ChargeValue / fullCharge, 0, 1);
        (chargeFill.Fill, chargeFill.Color) = (part, Power(part));
    }

    static Color Power(float part) => part < 0.5f ? Maths.Lerp(weak, half, part * 2) : Maths.Lerp(half, full, part * 2 - 1);

    void Aim(MatchPlayer player)
    {
        const float cornerThreshold = HumanPlayerController.kCornerHighPassMinChargeMs;
        Put(placeKickArrow);
        FixVector3 stick = hid.GetJoystick();
        float charge = ChargeValue / fullCharge;
        float yaw = stick != default ? Yaw(stick) : player.GetTeam().GetDefendedSide() < 0 ? 90 : -90;
        placeKickArrowRoot.Angles = new(-charge * fullTilt, yaw, 0);
        placeKickImage.Color = Power(charge);
        directionRoot.Hide();
        chargeBar.Hide();
        if (match.GetSetPieceType() != SetPieceType.Corner || ChargeValue <= cornerThreshold)
        {
            crossHair.Hide();
            return;
        }
        placeKickArrow.Hide();
        float t = Math.Clamp(ChargeValue / (2 * fullCharge), 0.01f, 1), smooth = Math.Max(1 - ChargeValue / 200f, 0);
        float reach = (1 - smooth) * t + (MathF.Sin((t - 0.5f) * MathF.PI) * 0.5f + 0.5f) * smooth;
        crossHair.Show();
        crossHair.GetTransform().Position = (match.GetBall().PredictL(0).ToSceneVector() + stick.ToSceneVector() * (reach * cornerReach)) with { Y = 0 };
    }
}
