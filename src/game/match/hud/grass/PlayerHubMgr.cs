using Simulation;

namespace Game;

/// <summary>Graphics on the grass around the controlled player: a ring that shows when his skill is ready, the direction he runs
/// in, and the power of a kick. At the user's corners and free kicks, the aim replaces them.</summary>
public sealed class PlayerHubMgr : Component
{
    /// <summary>Time in ms in which a kick is fully charged, and fraction of full charge above which it is too strong.</summary>
    const float fullCharge = 800, overchargeStart = 0.85f;
    /// <summary>Number of pieces of the ring while the opponents have the ball, and fraction of each piece that is left
    /// out.</summary>
    const int defencePieces = 4;
    const float defenceGap = 0.3f;
    const float pulseSeconds = 0.35f, pulseSize = 0.22f;
    const float targetRadius = 1.5f, targetFadeIn = 0.45f;
    const float aboveGrass = 0.03f;

    public static PlayerHubMgr? Instance { get; private set; }

    MatchSimulation match = null!;
    MatchScene scene = null!;
    InputController inputController = null!;
    HudStyle style = null!;
    BallRoute route = null!;
    SetPieceAim aim = null!;
    CachedTransform ringRoot = null!, arrows = null!, arrow = null!, sprintArrow = null!, powerBar = null!,
        targetRing = null!;
    Ring disc = null!, rechargeRing = null!, readyRing = null!, powerFill = null!, targetCircle = null!;
    Node targetArrow = null!;
    Image targetArrowImage = null!;
    Vector3 hubPosition;
    MatchPlayer? player;
    bool wasReady, wasUsable, targetRingShown;
    float pulseTime, targetRingScale;
    float? targetAngle;

    /// <summary>How long the current kick has been charged, in ms.</summary>
    public int ChargeValue { get; private set; }
    /// <summary>Whether the ring is shown. If not, only the aim of set pieces is.</summary>
    public bool IsRingShown { get; set; } = true;
    /// <summary>Whether the opponents have the ball: the ring then has gaps.</summary>
    public bool IsDefending { get; set; }
    internal SkillMarks SkillMarks { get; private set; } = null!;
    internal TimingRing TimingRing { get; private set; } = null!;

    internal static PlayerHubMgr Make(MatchSimulation match, MatchScene scene, HudStyle style, BallRoute route)
    {
        Node node = Assets.Make("ui://Match/PlayerHubNew", App.Scene)!;
        return node.Add<PlayerHubMgr>(hub =>
        {
            (hub.match, hub.scene, hub.style, hub.route) = (match, scene, style, route);
            hub.inputController = match.GetLocalInputController();
        });
    }

    protected override void OnCreate()
    {
        Instance = this;
        SkillMarks = new(match, scene);
        TimingRing = new(Node.Require<Node>("Root/InputTime"), match, scene, style);
        aim = new(Node.Require<Node>("PlacekickArrow"), match, scene, style, route);
        ringRoot = Wrap("Root/Default");
        arrows = Wrap("Root/Default/Rotate");
        arrow = Wrap("Root/Default/Rotate/Arrow");
        sprintArrow = Wrap("Root/Default/Rotate/ArrowSp");
        powerBar = Wrap("Root/StorageBar0");
        targetRing = Wrap("Root/Target_Ring");
        targetArrow = Node.Require<Node>("Root/Target_Ring/Target_Arrow");
        targetArrowImage = targetArrow.Require<Image>("arrow");
        disc = MakeRing("Root/Default/disc", style.WhiteLine);
        rechargeRing = MakeRing("Root/Default/ColdDown/Bar", style.ClubLine);
        readyRing = MakeRing("Root/Default/ColdDown/Ready", style.ClubLine);
        powerFill = MakeRing("Root/StorageBar0/Bar", style.WhiteLine);
        targetCircle = MakeRing("Root/Target_Ring/ring", style.WhiteLine);
        MakeRing("Root/StorageBar0/Bar_Bg", style.GlowLine);
        HideUI();
    }

    CachedTransform Wrap(string path) => new(Node.Require<Node>(path));

    Ring MakeRing(string path, Texture texture)
    {
        Ring ring = Node.Require<Ring>(path);
        ring.Texture = texture;
        return ring;
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>Makes ring and arrow follow this input, for example that of a recorded lesson.</summary>
    public void ChangeHID(InputController controller) => inputController = controller;

    /// <summary>Asks the user to push the stick. `angle`: direction of the arrow in degrees from north; null: no arrow.
    /// `anyDirection`: the stick has to be pushed, but the direction doesn't matter.</summary>
    public void ShowTargetRing(float? angle, bool anyDirection, Color colour)
    {
        targetAngle = angle;
        targetArrowImage.Color = colour;
        if (anyDirection && !targetRingShown) Tween.Run(this, targetFadeIn, t => targetRingScale = t, Ease.OutCubic);
        targetRingShown = anyDirection;
    }

    public void HideUI()
    {
        HideRing();
        targetRing.Hide();
        TimingRing.Hide();
        SkillMarks.ClearActiveSkillTips();
        aim.Hide();
    }

    void HideRing()
    {
        ringRoot.Hide();
        powerBar.Hide();
    }

    /// <summary>Updates the graphics around the controlled player: ring, skill marks, timing and aim.</summary>
    public void PutUI()
    {
        MatchPlayer controlled = match.GetUserPlayer();
        if (match.GetUserSide() < 0 || scene.Find(controlled) is not { } view)
        {
            HideUI();
            return;
        }
        ChangePlayer(controlled);
        SkillMarks.UpdateSkillTips();
        ChargeValue = (controlled.GetActiveController() as HumanPlayerController)?.ChargeMs ?? 0;
        bool inControl = match.GetControlSide() == match.GetUserSide();
        Node anchor = inControl && match.IsRestartPause() ? scene.Ball : view.GetHumanoidInfo().Node;
        hubPosition = anchor.WorldPosition with { Y = aboveGrass };
        UpdateTargetRing();
        TimingRing.Update(controlled, hubPosition);
        if (inControl && match.IsPlayStopped() && match.GetSetPieceType() is SetPieceType.Corner or SetPieceType.FreeKick)
        {
            HideRing();
            aim.Update(controlled, inputController.GetJoystick(), ChargeValue, hubPosition);
            return;
        }
        aim.Hide();
        if (!IsRingShown)
        {
            HideRing();
            return;
        }
        ShowAtHub(ringRoot);
        UpdateDirectionArrow(controlled);
        UpdateCoolDown(controlled);
        UpdatePower(controlled);
    }

    /// <summary>Moves the graphics to another player, and removes the skill effects of the previous one.</summary>
    public void ChangePlayer(MatchPlayer next)
    {
        if (player == next) return;
        SkillMarks.ClearActiveSkillTips();
        (player, wasReady) = (next, true);
    }

    void ShowAtHub(CachedTransform part)
    {
        part.Show();
        part.GetTransform().Position = hubPosition;
    }

    void UpdateTargetRing()
    {
        if (targetAngle == null && !targetRingShown)
        {
            targetRing.Hide();
            return;
        }
        ShowAtHub(targetRing);
        targetArrow.Angles = new(0, targetAngle ?? 0, 0);
        targetArrowImage.Visible = targetAngle != null;
        targetCircle.Radius = targetRadius * (targetRingShown ? targetRingScale : 1);
    }

    void UpdateDirectionArrow(MatchPlayer player)
    {
        bool presses = inputController.GetButton(ButtonFunction.e_ButtonFunction_Pressure);
        bool sprints = inputController.GetButton(ButtonFunction.e_ButtonFunction_Sprint)
            || presses && !inputController.GetButton(ButtonFunction.e_ButtonFunction_HighPass);
        (sprints ? sprintArrow : arrow).Show();
        (sprints ? arrow : sprintArrow).Hide();
        FixVector3 direction = inputController.IsMoving
            ? inputController.GetJoystick() : presses ? player.GetActiveController().GetInputDirection() : default;
        if (direction == default)
        {
            arrows.Hide();
            return;
        }
        arrows.Show();
        arrows.GetTransform().Angles = new(0, GetYaw(direction), 0);
    }

    /// <summary>Updates the ring: white, and filled with the club's colour while the skill recharges.</summary>
    void UpdateCoolDown(MatchPlayer player)
    {
        float heading = GetYaw(player.GetFacing());
        SkillButtonTrigger? skill = player.GetKeySkill();
        bool hasStamina = skill != null && (skill.IsActive() || skill.IsRageEnough()),
            isReady = hasStamina && skill!.GetCooldownProgress() <= 0;
        float recharge = hasStamina ? 1 - skill!.GetCooldownProgress() : 0;
        foreach (Ring ring in (ReadOnlySpan<Ring>)[disc, readyRing])
            (ring.Pieces, ring.Gap, ring.From) = IsDefending ? (defencePieces, defenceGap, heading + 45) : (1, 0, heading);
        (disc.Visible, readyRing.Visible) = (!isReady, isReady);
        disc.Alpha = hasStamina && !isReady ? 0.55f : 0.95f;
        rechargeRing.Visible = hasStamina && !isReady && recharge > 0.01f;
        (rechargeRing.From, rechargeRing.Sweep) = (heading, 360 * recharge);
        bool isUsable = isReady && skill!.IsButtonEnabled();
        readyRing.Alpha = isUsable ? 1 : 0.75f;
        UpdatePulse(isReady, isUsable);
    }

    /// <summary>Lets the ring pulse once when the skill is ready, and whenever the skill becomes useful.</summary>
    void UpdatePulse(bool isReady, bool isUsable)
    {
        if (isUsable && !wasUsable && pulseTime >= pulseSeconds) (wasReady, pulseTime) = (false, 0);
        wasUsable = isUsable;
        pulseTime = !isReady ? 0 : wasReady ? pulseSeconds : Math.Min(pulseSeconds, pulseTime + App.Delta);
        wasReady = isReady && (wasReady || pulseTime >= pulseSeconds);
        readyRing.Radius = disc.Radius * (1 + pulseSize * MathF.Sin(pulseTime / pulseSeconds * MathF.PI));
    }

    /// <summary>Updates the power bar, which grows from behind the player, on both sides, to his front.</summary>
    void UpdatePower(MatchPlayer player)
    {
        if (ChargeValue == 0)
        {
            powerBar.Hide();
            return;
        }
        ShowAtHub(powerBar);
        float power = GetPower(ChargeValue), heading = GetYaw(player.GetFacing());
        (powerFill.From, powerFill.Sweep) = (heading + 180 - 180 * power, 360 * power);
        powerFill.Color = GetPowerColour(power, Color.One);
    }

    /// <summary>Converts the time that a key has been held to a fraction of full power.</summary>
    internal static float GetPower(int chargeMs) => Math.Clamp(chargeMs / fullCharge, 0, 1);

    internal static Color GetPowerColour(float power, Color usual) => power > overchargeStart ? HudStyle.Red : usual;

    /// <summary>Returns a direction in degrees around the vertical axis.</summary>
    internal static float GetYaw(FixVector3 direction)
    {
        Vector3 vector = direction.ToSceneVector();
        return MathF.Atan2(vector.X, vector.Z) * 180 / MathF.PI;
    }
}
