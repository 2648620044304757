using Simulation;

namespace LuaFramework;

/// <summary>The player models in the menus. Each stands in a small scene of its own, which its camera renders to a texture for
/// panels.</summary>
public sealed partial class PlayerModelManager : Manager
{
    const string template = "RenderTexture/RenderImageCamera_n";
    const float fieldOfView = 20;
    /// <summary>Size of a model's texture in pixels, on a screen at design resolution.</summary>
    const int textureSize = 680;

    static readonly Vector3 defaultPos = new(0, -1.6f, 3.86f), matchReadyPos = new(0, -1.6f, 5), leftPos = new(-6, 0, 0),
        rightPos = new(6, 0, 0);
    const string commonHeadCtrlName = "HighHeadIdle_Common", CommonBodyCtrlName = "HighBodyIdle_Common",
        ExHeadCtrlName = "HighHeadIdle_PlayerInfo", ExBodyCtrlName = "HighBodyIdle_PlayerInfo";

    static int TextureSize => (int)(textureSize * MathF.Max(1, Canvas.PixelScale));

    /// <summary>Returns the texture size for a model. Small images get a smaller texture: scaling down a large one would cause
    /// jagged edges.</summary>
    static int GetTextureSize(PlayerModelInfo model) =>
        model.glow?.PlayerImage is { Size.Y: > 0 and < textureSize / 2 } small
            ? (int)(2 * small.Size.Y * Canvas.PixelScale) : TextureSize;

    readonly Queue<PlayerModelInfo> modelQueue = [];
    readonly List<PlayerModelInfo> activeModels = [];
    readonly Dictionary<string, AnimatorController?> animCtrlGo = [];
    int createdCount;
    /// <summary>Value of `App.FrameCount` at the last tick.</summary>
    long lastFrameCount;

    static Config.Table Tables => GameContent.Instance.Tables;

    Node? studio;

    /// <summary>Parent of all models, deep below every pitch, so that no other camera sees them.</summary>
    Node Studio => studio = studio.Alive() ?? new Node("studio", Node) { Position = new(0, -1000, 0) };

    /// <summary>Provides a player model. Return it with `RecylePlayerModel`. `posType`: 1 stands to the left of others, 2 to the
    /// right.</summary>
    public PlayerModelInfo GetPlayerModel(int posType = 0, int animCtrlType = 0)
    {
        if (!modelQueue.TryDequeue(out PlayerModelInfo? model)) InitPlayerModel(model = new());
        Node scene = model.renderCamera!.Node;
        scene.Active = true;
        if (posType is 1 or 2) scene.Position = posType == 1 ? leftPos : rightPos;
        model.image ??= model.renderTexture;
        // The texture still shows the player who used this model before.
        model.renderTexture!.HideUntilRendered();
        activeModels.Add(model);
        model.lastRendered = double.MinValue;
        // Another panel may have zoomed in.
        model.renderCamera.Fov = fieldOfView;
        model.rollGO!.Position = defaultPos;
        LoadAnimatorController(model, animCtrlType);
        return model;
    }

    void InitPlayerModel(PlayerModelInfo model)
    {
        Node scene = Assets.Make(template, Studio) ?? new Node("RenderImageCamera_n", Studio);
        Camera camera = model.renderCamera = scene.Require<Camera>();
        camera.Only = scene;
        model.rollGO = scene.Require<Node>("RollGO");
        model.light = model.rollGO.Find("Light");
        model.humanoidInfo = model.rollGO.Require<Node>("High_body_skin_N").Add<PlayerHumanoidInfo>();
        model.humanoidInfo.Init();
        model.humanoidInfo.Node.Name = ActorAnimatorController.Body;
        model.headModel = model.rollGO.Find("90070");
        model.headAnimator = model.headModel?.Find<Animator>();
        // Neighbours must not breathe in sync.
        if (model.humanoidInfo.animator is { } body) body.Phase = createdCount++ * 0.7f;
        camera.Target = model.renderTexture = new(TextureSize, TextureSize) { Samples = 4, Repeats = false };
        model.renderMaterial = new() { Shader = "Plain", Texture = model.renderTexture, Blend = Blend.Alpha };
        model.image = model.renderTexture;
    }

    void LoadAnimatorController(PlayerModelInfo model, int animCtrlType)
    {
        SetController(model.headAnimator, animCtrlType == 0 ? commonHeadCtrlName : ExHeadCtrlName);
        SetController(model.humanoidInfo?.animator, animCtrlType == 0 ? CommonBodyCtrlName : ExBodyCtrlName);

        void SetController(Animator? animator, string name)
        {
            if (animator == null || animator.Controller?.Name == name) return;
            if (GetAnimCtrlGo(name) is { } found) animator.Controller = found;
            else Log.Error("加在动画 ctrl 失败" + name); // the animations could not be loaded
        }
    }

    /// <summary>Returns the animation controller with this name, or null if there is none. Cached in both cases.</summary>
    AnimatorController? GetAnimCtrlGo(string ctrlName)
    {
        if (!animCtrlGo.TryGetValue(ctrlName, out AnimatorController? known))
            animCtrlGo[ctrlName] = known = Assets.Load<string>("UIAnimation/Player/" + ctrlName) is { } text
                ? AnimatorController.Parse(ctrlName, text) : null;
        return known;
    }

    /// <summary>Stops rendering a model whose panel is closing. The last image stays.</summary>
    public void Freeze(PlayerModelInfo playerModel) => playerModel.lastRendered = double.MaxValue;

    public void RecylePlayerModel(PlayerModelInfo playerModel)
    {
        // A model returned twice would be given to two panels.
        if (!activeModels.Remove(playerModel)) return;
        playerModel.HideCardEffects();
        // Otherwise the effect would start again in the next panel.
        if (playerModel.lvUpEffect.Alive() is { } rise) rise.Active = false;
        if (playerModel.rollGO is { } roll) roll.Angles = default;
        playerModel.EndGlow();
        playerModel.Reset();
        modelQueue.Enqueue(playerModel);
    }

    /// <summary>Renders at most one model per tick. Twelve times per second are enough for models that only breathe.</summary>
    protected override void OnUpdate()
    {
        const double breathingInterval = 1 / 12.0, animatedInterval = 1 / 30.0, tolerance = 0.01;
        activeModels.RemoveAll(model => model.renderCamera.Alive() == null);
        // A late tick skips its frame. Models that should have been rendered in it are due again at once: new ones are still
        // invisible.
        if (App.HasWindow && App.FrameCount == lastFrameCount)
            foreach (PlayerModelInfo model in activeModels)
                if (model.renderCamera!.Enabled && model.lastRendered <= App.Now) model.lastRendered = double.MinValue;
        lastFrameCount = App.FrameCount;
        double idleInterval = Math.Max(breathingInterval, activeModels.Count * 0.05);
        PlayerModelInfo? next = null;
        double maxWait = 1;
        foreach (PlayerModelInfo model in activeModels)
        {
            bool moves = App.Now < model.animatedUntil || model.rollGO!.Find<GlowObject>() is { Enabled: true };
            double wait = (App.Now - model.lastRendered + tolerance) / (moves ? animatedInterval : idleInterval);
            if (wait >= maxWait) (next, maxWait) = (model, wait);
            model.renderCamera!.Enabled = false;
            // The window may have been resized.
            model.renderTexture!.Resize(GetTextureSize(model), GetTextureSize(model));
        }
        if (next != null) (next.renderCamera!.Enabled, next.lastRendered) = (true, App.Now);
        foreach (PlayerModelInfo model in activeModels) model.UpdateGlow();
        // The introduction of a new player fills the window.
        if (openCardShowInfo is not { renderCamera: { } camera } show || show.root.Alive() is not { Active: true }) return;
        camera.Enabled = App.Now - show.lastRendered + tolerance >= animatedInterval;
        if (camera.Enabled) show.lastRendered = App.Now;
    }

    public void ShowPlayerModel(PlayerModelInfo playerModel, PlayerData playerData, int shirtID, int teamLogoID,
        bool isLeader = false)
    {
        playerModel.ShowHead(playerData);
        playerModel.ShowBody((PlayerRole)playerData.Currole, playerData.Number, isLeader);
        playerModel.ShowShirt(playerData.Currole, shirtID);
        playerModel.Finish(playerData);
        playerModel.ShowTeamLogo(teamLogoID);
        PlayAnimator(playerModel, "start");
    }

    /// <summary>Shows the strongest player of a line-up.</summary>
    public void ShowPlayerModel(PlayerModelInfo playerModel, TeamData teamData)
    {
        ShowPlayerModel(playerModel, teamData.GetMaxPowerPlayer(0), teamData);
        PlayAnimator(playerModel, "start");
    }

    public void ShowPlayerModel(PlayerModelInfo playerModel, PlayerData playerData, TeamData teamData, bool UpdateTeamLogo = true,
        bool PlayerAnimation = true)
    {
        bool isKeeper = playerData.Currole == (int)PlayerRole.GK;
        playerModel.ShowHead(playerData);
        playerModel.ShowBody((PlayerRole)playerData.Currole, playerData.Number,
            playerData.DatabaseID == teamData.LeaderDatabaseID);
        playerModel.ShowShirt(isKeeper ? teamData.KeeperShirt : teamData.Shirt,
            PlayerKit.ToColor(isKeeper ? teamData.KeeperShirtNoColor : teamData.ShirtNoColor));
        playerModel.Finish(playerData);
        if (UpdateTeamLogo) playerModel.ShowTeamLogo(teamData.Icon);
        if (PlayerAnimation) PlayAnimator(playerModel, "start");
    }

    /// <summary>Shows a player from a script table.</summary>
    public void ShowPlayerModel(PlayerModelInfo playerModel, ScriptTable playerDataLua, string shirtno, int shirtID,
        int teamLogoID, bool isLeader = false) =>
        ShowPlayerModel(playerModel, LineUpScripts.ForPlayerData.New(playerDataLua), shirtID, teamLogoID, isLeader);

    public void UpdateShirt(PlayerModelInfo playerModel, int roleID, int shirtID, int teamLogoID = -1)
    {
        playerModel.ShowShirt(roleID, shirtID);
        playerModel.Animate();
        if (teamLogoID != -1) playerModel.ShowTeamLogo(teamLogoID);
    }

    /// <summary>Switches to a state without a transition.</summary>
    public void PlayAnimator(PlayerModelInfo playerModel, string animName)
    {
        foreach (Animator? animator in (ReadOnlySpan<Animator?>)[playerModel.humanoidInfo?.animator, playerModel.headAnimator])
        {
            if (animator.Alive() == null) continue;
            animator!.Play(animName);
            animator.Evaluate(0);
            if (playerModel.animTriggerName != "") animator.ResetTrigger(playerModel.animTriggerName);
        }
        playerModel.animTriggerName = "";
    }

    /// <summary>Starts the transition to a state.</summary>
    public void PlayAnimatorSetTrigger(PlayerModelInfo playerModel, string triggerName)
    {
        playerModel.animTriggerName = triggerName;
        playerModel.Animate();
        playerModel.headAnimator.Alive()?.SetTrigger(triggerName);
        playerModel.humanoidInfo?.animator.Alive()?.SetTrigger(triggerName);
        playerModel.SetExpression(triggerName);
    }

    /// <summary>Gestures of characters in the story. Their clips are in "UIAnimation/DialogAni".</summary>
    const string storyFolder = "People";
    static readonly string[] gestures =
        ["stand", "nod", "no", "point", "give", "shake", "crossed", "fold", "ball", "cheer"];

    /// <summary>Plays a gesture, with one clip for the body and one for the head.</summary>
    public void PlayAction(PlayerModelInfo playerModel, string action)
    {
        if (playerModel.rollGO is not { } person) return;
        if (person.Find<ActorAnimatorController>() is not { } actor)
            (actor = person.Add<ActorAnimatorController>()).Init(storyFolder, gestures);
        playerModel.Animate(4);
        actor.Play(action);
        playerModel.SetExpression(action);
    }

    public void ShowLevelUpEffect(PlayerModelInfo playerModel)
    {
        playerModel.lvUpEffect = playerModel.lvUpEffect.Alive()
            ?? Assets.Make("Effect/Effect_UI_LvUp", playerModel.humanoidInfo!.Node);
        PlayerModelInfo.Restart(playerModel.lvUpEffect);
        playerModel.Animate(3);
    }

    /// <summary>Plays an effect around a new player. `effectType`: 0 to 4; the better he is, the more spectacular.</summary>
    public void ShowPlayerCardEffect(PlayerModelInfo? playerModel, int effectType)
    {
        if (playerModel == null || (uint)effectType >= playerModel.cardEffects.Length) return;
        playerModel.HideCardEffects();
        ref Node? effect = ref playerModel.cardEffects[effectType];
        effect = effect.Alive() ?? Assets.Make("Effect/Effect_UI_Card_P" + effectType, playerModel.humanoidInfo!.Node);
        PlayerModelInfo.Restart(effect);
    }

    public void ChangeRollGoPos(PlayerModelInfo? playerModel, string panelName)
    {
        if (playerModel?.rollGO is { } roll) roll.Position = panelName == "MacthReady" ? matchReadyPos : defaultPos;
    }

    /// <summary>Destroys models that are not in use, and cached resources.</summary>
    public void ClearPool()
    {
        while (modelQueue.TryDequeue(out PlayerModelInfo? model)) model.Destroy();
        DestoryOpenCardShowInfo();
        animCtrlGo.Clear();
        shirts.Clear();
    }

    public void Clear()
    {
        ClearPool();
        ReleaseTeamLogoAndShirtAB();
    }
}
