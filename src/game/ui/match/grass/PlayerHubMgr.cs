using Simulation;

namespace Game;

/// <summary>Graphics on the grass around the controlled player: a ring that shows when his skill is ready, the direction he runs
/// in, the power of a kick, and the aim at corners and free kicks.</summary>
public sealed class PlayerHubMgr : Component
{
    const float fullCharge = 800, maxTilt = 13, overchargeStart = 0.85f;
    /// <summary>While the opponents have the ball, the ring has gaps.</summary>
    const int defencePieces = 4;
    const float defenceGap = 0.3f;
    const float pulseSeconds = 0.35f;
    /// <summary>Free kicks from further away are not shots, so the distance to the goal isn't shown.</summary>
    const float maxShotDistance = 40;

    public static PlayerHubMgr? Instance { get; private set; }

    MatchSimulation match = null!;
    MatchScene scene = null!;
    InputController inputController = null!;
    HudStyle style = null!;
    CachedTransform defaultRoot = null!, directionRoot = null!, arrow = null!, sprintArrow = null!, chargeBar = null!,
        placeKickArrow = null!;
    Ring discRenderer = null!, coolDownBar = null!, coolDownReady = null!, chargeBack = null!, chargeFill = null!;
    Image placeKickArrowRenderer = null!;
    Node placeKickArrowRoot = null!;
    Text distance = null!;
    Vector3 hubPosition;
    MatchPlayer? player;
    bool wasReady, wasUsable, aimsCorner;
    float pulseTime;
    int shownDistance = -1;

    /// <summary>Power of the kick being charged; 800 is a full bar.</summary>
    public int ChargeValue { get; private set; }
    /// <summary>Whether the ring is shown. If not, only the aim of set pieces is.</summary>
    public bool IsRingShown { get; set; } = true;
    /// <summary>Whether the opponents have the ball: the ring then has gaps.</summary>
    public bool IsDefending { get; set; }

    internal static PlayerHubMgr Make(MatchSimulation match, MatchScene scene, HudStyle style)
    {
        Node node = Assets.Make("ui://Match/PlayerHubNew", App.Scene)!;
        return node.Add<PlayerHubMgr>(hub =>
            (hub.match, hub.scene, hub.style, hub.inputController) = (match, scene, style, match.GetLocalInputController()));
    }

    protected override void OnCreate()
    {
        Instance = this;
        defaultRoot = Wrap("Root/Default");
        discRenderer = Node.Require<Ring>("Root/Default/disc");
        coolDownBar = Node.Require<Ring>("Root/Default/ColdDown/Bar");
        coolDownReady = Node.Require<Ring>("Root/Default/ColdDown/Ready");
        directionRoot = Wrap("Root/Default/Rotate");
        arrow = Wrap("Root/Default/Rotate/Arrow");
        sprintArrow = Wrap("Root/Default/Rotate/ArrowSp");
        chargeBar = Wrap("Root/StorageBar0");
        chargeBack = Node.Require<Ring>("Root/StorageBar0/Bar_Bg");
        chargeFill = Node.Require<Ring>("Root/StorageBar0/Bar");
        placeKickArrow = Wrap("PlacekickArrow");
        placeKickArrowRoot = Node.Require<Node>("PlacekickArrow/Root");
        placeKickArrowRenderer = Node.Require<Image>("PlacekickArrow/Root/fill");
        distance = Node.Require<Text>("PlacekickArrow/distance");
        (targetRing, inputTime) = (Wrap("Root/Target_Ring"), Wrap("Root/InputTime"));
        targetArrow = Node.Require<Node>("Root/Target_Ring/Target_Arrow");
        inputRing = Node.Require<Ring>("Root/InputTime/ring");
        targetPicture = targetArrow.Require<Image>("arrow");
        targetDisc = Node.Require<Ring>("Root/Target_Ring/ring");
        (inputRing.Texture, targetDisc.Texture) = (style.WhiteLine, style.WhiteLine);
        (discRenderer.Texture, chargeFill.Texture, chargeBack.Texture) = (style.WhiteLine, style.WhiteLine, style.GlowLine);
        (coolDownBar.Texture, coolDownReady.Texture) = (style.ClubLine, style.ClubLine);
        HideUI();
    }

    CachedTransform Wrap(string path) => new(Node.Require<Node>(path));

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>The player under the user's control. While the computer plays: the one that the user would take over.</summary>
    public static MatchPlayer GetUserPlayer(MatchSimulation match) => GetUserPlayer(match.GetLocalTeam());
    public static MatchPlayer GetUserPlayer(MatchTeam team) => team.GetActiveSlotPlayer() ?? team.GetControlledPlayer();

    /// <summary>The skill that the skill key triggers: the player's own, or else the technique that is ready first.</summary>
    public static SkillButtonTrigger? GetKeySkill(MatchPlayer player)
    {
        if (player.Skills.GetSkillComboTrigger() is { skillId: not 0 } own
            && own.GetButtonFunction() != ButtonFunction.e_ButtonFunction_Size)
            return own;
        SkillKeyTrigger? first = null;
        foreach (SkillKeyTrigger technique in player.Skills.KeyTriggers)
            if (technique.GetButtonFunction() != ButtonFunction.e_ButtonFunction_Size
                && (first == null || technique.GetCooldownProgress() < first.GetCooldownProgress())) first = technique;
        return first;
    }

    public static bool IsReady(SkillButtonTrigger skill) => skill.GetCooldownProgress() <= 0 && skill.IsRageEnough();

    // Input that lessons and situations ask for

    CachedTransform targetRing = null!, inputTime = null!;
    Ring inputRing = null!, targetDisc = null!;
    Node targetArrow = null!;
    Image targetPicture = null!;
    const float targetRadius = 1.5f, targetFadeIn = 0.45f;
    float? targetAngle;
    bool targetRingShown;
    float targetRingScale;

    /// <summary>Asks for a push of the stick. `angle`: the direction in degrees from north, or null for no arrow.
    /// `anyDirection`: the stick has to be pushed, but the direction doesn't matter.</summary>
    public void ShowTargetRing(float? angle, bool anyDirection, Color colour)
    {
        targetAngle = angle;
        targetPicture.Color = colour;
        if (anyDirection && !targetRingShown) Tween.Run(this, targetFadeIn, t => targetRingScale = t, Ease.OutCubic);
        targetRingShown = anyDirection;
    }

    int inputTimeDuration, inputTimeWidest, inputTimeNarrowest;
    int[] inputTimeRange = [0, 0];
    bool inputTimeIsHighBall;
    Color inputTimeWaitColor, inputTimeGoodColor;
    ulong inputTimeEnd;

    /// <summary>Shows the right moment for a key: a ring closes around the player until `end`, in ms of match time. It takes
    /// `duration` ms and shrinks from radius `widest` to `narrowest`, in cm. `goodRange` is the right moment, as a range of ms
    /// before the end, in which the colour changes from `waitColor` to `goodColor`. `isHighBall`: the ball has to come down
    /// first, so an arc grows in front of the player instead.</summary>
    public void ShowInputTime(int duration, int widest, int narrowest, int[] goodRange, bool isHighBall, Color waitColor,
        Color goodColor, ulong end)
    {
        (inputTimeDuration, inputTimeEnd) = (Math.Max(1, duration), end);
        (inputTimeWidest, inputTimeNarrowest, inputTimeIsHighBall) = (widest, narrowest, isHighBall);
        (inputTimeRange, inputTimeWaitColor, inputTimeGoodColor) = (goodRange, waitColor, goodColor);
    }

    public bool ShowsInputTime => match.IsClockRunning() && match.GetMatchClock() < inputTimeEnd;

    /// <summary>Sets an arc that grows with a value from 0 to 500 around a fixed centre.</summary>
    public static void SetProgressRingArcAndRotation(int value, Ring ring)
    {
        const int middle = 120, turned = 150;
        int arc = value * 90 / 500 + 60;
        (ring.Sweep, ring.From) = (arc, (arc - middle) * 0.5f + turned - arc);
    }

    void UpdateRequestedInput()
    {
        if (targetAngle != null || targetRingShown)
        {
            ShowAtHub(targetRing);
            targetArrow.Angles = new(0, targetAngle ?? 0, 0);
            targetPicture.Visible = targetAngle != null;
            targetDisc.Radius = targetRadius * (targetRingShown ? targetRingScale : 1);
        }
        else targetRing.Hide();
        if (!ShowsInputTime)
        {
            inputTime.Hide();
            return;
        }
        ShowAtHub(inputTime);
        int left = (int)(inputTimeEnd - match.GetMatchClock());
        float progress = Math.Clamp((float)left / inputTimeDuration, 0, 1);
        inputRing.Radius = Maths.Lerp(inputTimeNarrowest, inputTimeWidest, inputTimeIsHighBall ? 0.5f : progress) / 100;
        const int wholeArc = 500, arcMiddle = 90;
        inputTime.GetTransform().Angles = new(0, Yaw(player!.GetFacing()) - arcMiddle, 0);
        if (inputTimeIsHighBall) SetProgressRingArcAndRotation((int)(wholeArc * (1 - progress)), inputRing);
        else (inputRing.From, inputRing.Sweep) = (0, 360);
        inputRing.Color = left >= inputTimeRange[0] && left <= inputTimeRange[1] ? inputTimeGoodColor : inputTimeWaitColor;
    }

    /// <summary>Makes ring and arrow follow this input, for example that of a recorded lesson.</summary>
    public void ChangeHID(InputController controller) => inputController = controller;

    public void HideUI()
    {
        CachedTransform[] all = [defaultRoot, chargeBar, placeKickArrow, targetRing, inputTime];
        foreach (CachedTransform part in all) part.Hide();
        ClearActiveSkillTips();
        StopCornerAim();
    }

    public void PutUI()
    {
        MatchPlayer controlled = GetUserPlayer(match);
        if (match.GetUserSide() < 0 || scene.Find(controlled) is not { } view)
        {
            HideUI();
            return;
        }
        ChangePlayer(controlled);
        UpdateSkillTips();
        ChargeValue = (player!.GetActiveController() as HumanPlayerController)?.ChargeMs ?? 0;
        bool inControl = match.GetControlSide() == match.GetUserSide();
        UpdateRequestedInput();
        bool placeKick = inControl && match.IsPlayStopped()
            && match.GetSetPieceType() is SetPieceType.Corner or SetPieceType.FreeKick;
        Vector3 anchor = (inControl && match.IsRestartPause() ? scene.Ball : view.GetHumanoidInfo().Node).WorldPosition;
        hubPosition = anchor with { Y = 0 };
        if (placeKick)
        {
            defaultRoot.Hide();
            chargeBar.Hide();
            Aim(player);
            return;
        }
        placeKickArrow.Hide();
        StopCornerAim();
        if (!IsRingShown)
        {
            defaultRoot.Hide();
            chargeBar.Hide();
            return;
        }
        ShowAtHub(defaultRoot);
        UpdateDirectionArrow(player);
        UpdateCoolDown(player);
        UpdateCharge();
    }

    /// <summary>Switches to another player. The previous one's skill effects are not taken along.</summary>
    public void ChangePlayer(MatchPlayer next)
    {
        if (player == next) return;
        ClearActiveSkillTips();
        (player, wasReady) = (next, true);
    }

    // Effects at his feet while a skill lasts

    /// <summary>Fade-out time in ms.</summary>
    const ulong skillTipFadeOut = 500;

    readonly PooledList<PooledEffectInstance> skillTips = new();
    readonly List<PooledEffectInstance> activeSkillTips = [], fadingSkillTips = [];

    static string SkillUI(string name) => name.Contains("SkillUI") ? name : MatchEffectSpawner.kSkillUI + name;

    /// <summary>Shows an effect at the feet of the controlled player. `scale` is in tenths, `duration` in ms of match time.
    /// Effects that don't exist are ignored.</summary>
    public void AddSkillUITips(string name, int scale, ulong duration)
    {
        string effect = SkillUI(name);
        MatchPlayer controlled = GetUserPlayer(match);
        Color colour = scene.GetColour(match.GetUserSide());
        if (scene.Find(controlled)?.GetHumanoidInfo() is not { } rig
            || PlayerEffects.CreateEffectObject(effect, rig.GetTalentRoot(), rig, colour) is not { } mark) return;
        mark.Scale = new(scale / 10f, 1, scale / 10f);
        // The effect's model points along x.
        mark.Angles = new(0, Yaw(controlled.GetFacing()) - 90, 0);
        PooledEffectInstance tip = skillTips.Acquire();
        (tip.effectName, tip.scaleTenths, tip.effectTransform) = (effect, scale, mark);
        tip.startClock = match.GetMatchClock();
        tip.endClock = tip.startClock + duration;
        activeSkillTips.Add(tip);
    }

    public void RemoveSkillUITips(string name)
    {
        string effect = SkillUI(name);
        if (activeSkillTips.FindLast(tip => tip.effectName == effect) is { } last) last.endClock = match.GetMatchClock();
    }

    void UpdateSkillTips()
    {
        ulong now = match.GetMatchClock();
        for (int i = activeSkillTips.Count - 1; i >= 0; i--)
        {
            PooledEffectInstance tip = activeSkillTips[i];
            if (tip.endClock > now && tip.startClock <= now) continue;
            MatchEffectSpawner.FinishEffectObject(tip.effectTransform);
            activeSkillTips.RemoveAt(i);
            fadingSkillTips.Add(tip);
        }
        for (int i = fadingSkillTips.Count - 1; i >= 0; i--)
        {
            PooledEffectInstance tip = fadingSkillTips[i];
            if (now < tip.endClock + skillTipFadeOut && tip.startClock <= now) continue;
            tip.Reset();
            fadingSkillTips.RemoveAt(i);
        }
    }

    void ClearActiveSkillTips()
    {
        foreach (PooledEffectInstance tip in activeSkillTips) tip.Reset();
        foreach (PooledEffectInstance tip in fadingSkillTips) tip.Reset();
        activeSkillTips.Clear();
        fadingSkillTips.Clear();
    }

    void ShowAtHub(CachedTransform part)
    {
        part.Show();
        part.GetTransform().Position = hubPosition with { Y = 0.03f };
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
            directionRoot.Hide();
            return;
        }
        directionRoot.Show();
        directionRoot.GetTransform().Angles = new(0, Yaw(direction), 0);
    }

    static float Yaw(FixVector3 direction)
    {
        Vector3 vector = direction.ToSceneVector();
        return MathF.Atan2(vector.X, vector.Z) * 180 / MathF.PI;
    }

    /// <summary>The ring is white and fills with the club's colour while the skill recharges. It pulses once when the skill is
    /// ready, and whenever the skill becomes useful.</summary>
    void UpdateCoolDown(MatchPlayer player)
    {
        float heading = Yaw(player.GetFacing());
        SkillButtonTrigger? skillTrigger = GetKeySkill(player);
        bool hasStamina = skillTrigger != null && (skillTrigger.IsActive() || skillTrigger.IsRageEnough()),
            ready = hasStamina && skillTrigger!.GetCooldownProgress() <= 0;
        float recharge = hasStamina ? 1 - skillTrigger!.GetCooldownProgress() : 0;
        foreach (Ring ring in (Ring[])[discRenderer, coolDownReady])
            (ring.Pieces, ring.Gap, ring.From) = IsDefending ? (defencePieces, defenceGap, heading + 45) : (1, 0, heading);
        (discRenderer.Visible, coolDownReady.Visible) = (!ready, ready);
        discRenderer.Alpha = hasStamina && !ready ? 0.55f : 0.95f;
        coolDownBar.Visible = hasStamina && !ready && recharge > 0.01f;
        (coolDownBar.From, coolDownBar.Sweep) = (heading, 360 * recharge);

        bool isUsable = ready && skillTrigger!.IsButtonEnabled();
        coolDownReady.Alpha = isUsable ? 1 : 0.75f;
        if (isUsable && !wasUsable && pulseTime >= pulseSeconds) (wasReady, pulseTime) = (false, 0);
        wasUsable = isUsable;
        pulseTime = !ready ? 0 : wasReady ? pulseSeconds : Math.Min(pulseSeconds, pulseTime + App.Delta);
        if (pulseTime >= pulseSeconds) wasReady = true;
        if (!ready) wasReady = false;
        coolDownReady.Radius = discRenderer.Radius * (1 + 0.22f * MathF.Sin(pulseTime / pulseSeconds * MathF.PI));
    }

    /// <summary>The power bar grows from behind the player, on both sides, to his front.</summary>
    void UpdateCharge()
    {
        if (ChargeValue == 0)
        {
            chargeBar.Hide();
            return;
        }
        ShowAtHub(chargeBar);
        float charge = Math.Clamp(ChargeValue / fullCharge, 0, 1), heading = Yaw(player!.GetFacing());
        (chargeFill.From, chargeFill.Sweep) = (heading + 180 - 180 * charge, 360 * charge);
        chargeFill.Color = charge > overchargeStart ? HudStyle.Red : Color.One;
    }

    void Aim(MatchPlayer player)
    {
        const float cornerThreshold = HumanPlayerController.kCornerHighPassMinChargeMs;
        FixVector3 stick = inputController.GetJoystick();
        float charge = Math.Clamp(ChargeValue / fullCharge, 0, 1);
        if (match.GetSetPieceType() == SetPieceType.Corner && ChargeValue > cornerThreshold
            && player.GetActiveController() is HumanPlayerController person)
        {
            placeKickArrow.Hide();
            Vector3 ball = scene.Ball.WorldPosition with { Y = 0.1f };
            Vector3 spot = new(-player.GetTeam().GetDefendedSide() * 44, 0, 0);
            // Without a direction, the corner goes to the area in front of the goal.
            Vector3 direction = stick != default ? stick.ToSceneVector() : Vector3.Normalize(spot - ball with { Y = 0 });
            BallRoute.Instance?.Show(ball, (ball + direction * (float)person.GetCornerDistance()) with { Y = 0 });
            aimsCorner = true;
            return;
        }
        StopCornerAim();
        ShowAtHub(placeKickArrow);
        int side = player.GetTeam().GetDefendedSide();
        float yaw = stick != default ? Yaw(stick) : side < 0 ? 90 : -90;
        placeKickArrowRoot.Angles = new(-charge * maxTilt, yaw, 0);
        placeKickArrowRenderer.Fill = charge;
        placeKickArrowRenderer.Color = charge > overchargeStart ? HudStyle.Red : style.Colour;
        PutDistance(side, yaw);
    }

    /// <summary>Writes the distance to the goal on the grass beside the ball, turned towards the camera, which is behind the ball
    /// or at the side.</summary>
    void PutDistance(int defendedSide, float aim)
    {
        const float quarter = MathF.PI / 2, aside = 0.2f;
        Vector3 goal = new(-defendedSide * (float)match.Defines.pitchHalfW, 0, 0);
        int metres = (int)MathF.Round(Vector3.Distance(goal, hubPosition));
        distance.Visible = match.GetSetPieceType() == SetPieceType.FreeKick && metres < maxShotDistance && Camera.Main != null;
        if (!distance.Visible) return;
        if (metres != shownDistance) distance.Value = $"{shownDistance = metres} m";
        Vector3 look = Vector3.Transform(Vector3.UnitZ, Camera.Main!.Node.WorldRotation);
        float yaw = MathF.Round(MathF.Atan2(look.X, look.Z) / quarter) * quarter;
        Vector3 ahead = new(MathF.Sin(yaw), 0, MathF.Cos(yaw)), right = new(ahead.Z, 0, -ahead.X);
        // The text is beyond the ball if the arrow leaves room there. It does not when seen from the side, or from behind while
        // he aims to the right. The text is then on the near side, but still above the key hints.
        bool behind = MathF.Abs(ahead.X) > 0.5f, hasRoom = behind && MathF.Sin(aim * MathF.PI / 180 - yaw) < aside;
        distance.Node.Position = ahead * (hasRoom ? 1.3f : behind ? -0.7f : -1.5f) + right * 0.95f;
        distance.Node.Angles = new(90, yaw * 180 / MathF.PI, 0);
    }

    void StopCornerAim()
    {
        if (aimsCorner) BallRoute.Instance?.Reset();
        aimsCorner = false;
    }
}
