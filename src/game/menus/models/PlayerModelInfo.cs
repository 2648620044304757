using Simulation;

namespace LuaFramework;

/// <summary>A player model in the menus: his looks, his camera and the texture he is rendered to.</summary>
public sealed class PlayerModelInfo : ResettableItem
{
    static readonly Color defaultHeadColor = new(174 / 255f, 153 / 255f, 127 / 255f, 1);

    /// <summary>The area that a player fills in his image, as fractions of its size: half his width at the shoulders, the top of
    /// his head, half his width at the neck, and where the shoulders begin.</summary>
    const float shoulderHalfWidth = 0.21f, headTop = 0.12f, neckHalfWidth = 0.07f, shoulderTop = 0.3f;

    /// <summary>Margin on either side that stays empty in every pose.</summary>
    const float emptyMargin = 0.14f;

    static Config.Table Tables => GameContent.Instance.Tables;

    /// <summary>The whole scene. Only set for the introduction of a new player.</summary>
    public Node? root;
    public Camera? renderCamera;
    /// <summary>The node that turns and moves the player.</summary>
    public Node? rollGO;
    public Node? oppPlayer;
    public Model? oppShirtMesh;
    public Node? light;
    public PlayerHumanoidInfo? humanoidInfo;
    public Node? headModel;
    public Animator? headAnimator;
    /// <summary>The last trigger set on the animators.</summary>
    public string animTriggerName = "";
    public Color skinColor;
    /// <summary>Number of the texture with creases that his clothes use.</summary>
    internal int creaseVariant;
    /// <summary>The texture that panels show. `null` while the model is not in use.</summary>
    public Texture? image;
    public Texture? renderTexture;
    public Material? renderMaterial;
    public GlowComposite? glow;
    /// <summary>Handler that makes the player glow while the pointer is over him.</summary>
    Action<Pointer>? touched;
    /// <summary>Values of `App.Now`: when the model was last rendered, and until when it has to be rendered more often.</summary>
    internal double lastRendered, animatedUntil;
    public Node? lvUpEffect;
    public Node?[] cardEffects = new Node?[5];
    public PlayableDirector? playableDirector;

    public override void Reset()
    {
        if (renderCamera.Alive() is { } camera) camera.Node.Active = false;
        image = null;
        // Rendering takes large buffers: free them until the model is used again.
        renderTexture?.RecycleBuffers();
        base.Reset();
    }

    public void Destroy()
    {
        renderTexture?.Release();
        (root ?? renderCamera.Alive()?.Node).Alive()?.Destroy();
    }

    /// <summary>Applies boots, body height and layer, after all parts have been changed.</summary>
    internal void Finish(PlayerData data)
    {
        Animate();
        if (humanoidInfo?.shirtMesh is { } shirt) shirt.Material.Set("boots", PlayerKit.GetBootColour(data));
        ChangeScale(data);
        ChangeLayer();
    }

    /// <summary>Renders a model more often for some seconds, because something about it changes.</summary>
    internal void Animate(double seconds = 1) =>
        animatedUntil = Math.Max(animatedUntil, App.Now + seconds);

    internal void ShowHead(PlayerData data)
    {
        (skinColor, creaseVariant) = (PlayerKit.ToColor(data.Skincolor), PlayerKit.GetCreases(data));
        string headName = PlayerKit.GetHeadName(data, data.HeadMesh), address = $"PlayerModel/Head/High/{headName}/{headName}";
        if (!Assets.Has<Layout>(address))
        {
            MatchDebugLog.Log("没有加载到球员头模{0}", data.HeadMesh); // there is no such head
            (skinColor, address) = (defaultHeadColor, "PlayerModel/Head/High/default/default");
        }
        SHumanoidInfo? rig = humanoidInfo?.Node.Find<SHumanoidInfo>("rig");
        if (Assets.Make(address, rollGO) is not { } head) return;
        if (rig?.TryBindHead(head, data.HeadMesh) == false)
        {
            if ((head = Assets.Make("PlayerModel/Head/High/default/default", rollGO)) == null) return;
            rig.Bind(head);
        }
        Animator animator = head.Find<Animator>() ?? head.Add<Animator>();
        (animator.Stands, animator.Controller) = (false, headAnimator?.Controller);
        if (headModel.Alive() is { } old)
        {
            (head.Position, head.Rotation) = (old.Position, old.Rotation);
            old.Destroy();
        }
        if (rig != null) animator.Rig = rig;
        if (head.Find<Model>() is { } face) PlayerKit.SetHeadColours(face, data, skinColor);
        head.Name = ActorAnimatorController.Head;
        (headModel, headAnimator) = (head, animator);
    }

    internal void ShowBody(PlayerRole playerRole, string number, bool isLeader)
    {
        if (humanoidInfo is not { } body) return;
        body.Show(playerRole == PlayerRole.GK);
        if (body.leader != null) body.leader.Active = isLeader;
        if (number != "" && body.numberMesh != null)
            body.numberMesh.Material.Texture = Assets.Load<Texture>("PlayerModel/Number/High/number_" + number);
        if (body.bodyMesh != null) body.bodyMesh.Material.Color = skinColor;
        if (body.handMesh != null) body.handMesh.Material.Color = skinColor;
    }

    internal void ShowShirt(int roleID, int shirtID)
    {
        Config.TeamShirtDefine? row = Tables.GetTeamShirtByID(shirtID);
        if (row == null)
        {
            MatchDebugLog.Log("TeamShirt can't find {0}", shirtID);
            row = Tables.GetTeamShirtByID(1)!;
        }
        bool isKeeper = roleID == (int)PlayerRole.GK;
        ShowShirt(isKeeper ? row.KeeperType : row.ShirtType,
            PlayerKit.ToColor(FloatColor.ColorFromList(isKeeper ? row.KeeperNoColor : row.ShirtNoColor)));
    }

    internal void ShowShirt(string shirtName, Color numberColor)
    {
        if (humanoidInfo is not { } body) return;
        body.SetKit(shirtName, headModel?.Tag);
        string folder = body.label01 != null ? "High" : "High_n";
        if (body.shirtMesh != null)
            body.shirtMesh.Material.Texture = PlayerKit.LoadShirt($"PlayerModel/Shirt/{folder}/", shirtName, creaseVariant);
        if (body.numberMesh != null) body.numberMesh.Material.Color = numberColor;
    }

    /// <summary>Scales the model by the player's height, reducing differences from 178 cm by a third.</summary>
    void ChangeScale(PlayerData data)
    {
        SFix average = SFix.FromInt(178), height = (data.Height - average) / new SFix(15, 10) + average,
            size = new SFix(11, 10) * height / average;
        Vector3 scale = new((float)(size + data.BodyType), (float)size, (float)(size + data.BodyType));
        foreach (Node? part in (ReadOnlySpan<Node?>)[humanoidInfo?.Node, headModel, light])
            if (part != null) part.Scale = scale;
    }

    void ChangeLayer()
    {
        foreach (Node? part in (ReadOnlySpan<Node?>)[humanoidInfo?.Node, headModel])
            foreach (Node node in part?.All<Node>() ?? []) node.Layer = 0;
    }

    internal void ShowTeamLogo(int logoID)
    {
        // there is no such crest
        if (Tables.GetUserPicByID(logoID) is not { } row) MatchDebugLog.Log("UserPic 不包含队徽id = {0}", logoID);
        else if (humanoidInfo?.Node.Find<Model>("label") is { } crest)
            crest.Material.Texture = PlayerKit.LoadCrest(row.Pic);
    }

    /// <summary>Opens the mouth of a player who celebrates.</summary>
    internal void SetExpression(string action)
    {
        if (headModel.Alive()?.Find<Model>() is { } face)
            PlayerKit.SetMouthOpen(face.Material, action is "cheer" or "trophy" or "yes" or "left_fist" or "right_fist");
    }

    /// <summary>Restarts an effect. Its parts with the tag "club" get the club's colour.</summary>
    internal static void Restart(Node? effect)
    {
        if (effect == null) return;
        effect.Active = false;
        foreach (Node node in effect.All<Node>())
        {
            if (node.Tag != "club") continue;
            if (node.Find<Particles>() is { } sparks) (sparks.Color, sparks.EndColor) = (Focus.Mark, Focus.Mark);
            if (node.Find<Mark>() is { } mark) mark.Color = Focus.Mark;
        }
        effect.Active = true;
        if (effect.Motions != null) effect.Play();
    }

    internal void HideCardEffects()
    {
        foreach (Node? effect in cardEffects)
            if (effect.Alive() is { } shown) shown.Active = false;
    }

    /// <summary>Shows the model in an image of a panel, where it reacts to the pointer.</summary>
    public void ShowIn(Image picture)
    {
        (picture.Texture, picture.Spare) = (image, emptyMargin);
        if (glow is { } shown && shown.PlayerImage == picture) return;
        EndGlow();
        Node cameraNode = renderCamera!.Node;
        GlowObject glowObject = rollGO!.Find<GlowObject>() ?? rollGO!.Add<GlowObject>();
        GlowPrePass pass = cameraNode.Find<GlowPrePass>("glow") ?? new Node("glow", cameraNode)
            .Add<GlowPrePass>(prePass => (prePass.SourceCamera, prePass.Enabled) = (renderCamera, false));
        Node glowNode = new("glow", picture.Node.Parent) { Index = picture.Node.Index };
        glow = glowNode.Add<GlowComposite>(composite => (composite.Source, composite.PlayerImage) = (pass, picture));
        // Outside of the player's outline, the pointer belongs to neighbouring images.
        picture.Hit = at => at.Y > headTop * picture.Size.Y && Math.Abs(at.X / picture.Size.X - 0.5f)
            < (at.Y < shoulderTop * picture.Size.Y ? neckHalfWidth : shoulderHalfWidth);
        picture.Node.Touched = touched = pointer =>
        {
            if (pointer.Step is not (PointerStep.Enter or PointerStep.Leave)) return;
            glowObject.GlowColor = Focus.Mark;
            glowObject.SetHovered(pointer.Step == PointerStep.Enter);
        };
    }

    internal void EndGlow()
    {
        if (glow.Alive() is not { } shown) return;
        rollGO!.Find<GlowObject>()?.StopAtOnce();
        if (shown.Source.Alive() is { } pass) pass.Enabled = false;
        // The image may show another player by now.
        if (shown.PlayerImage.Alive() is { } picture && picture.Node.Touched == touched)
            (picture.Hit, picture.Node.Touched) = (null, null);
        shown.Node.Destroy();
        glow = null;
    }

    internal void UpdateGlow()
    {
        if (glow.Alive()?.Source is { } pass) pass.Enabled = rollGO!.Find<GlowObject>() is { IsGlowing: true };
    }
}
