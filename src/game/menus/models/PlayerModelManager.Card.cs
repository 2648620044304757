using Simulation;

namespace LuaFramework;

/// <summary>The full-window scene that introduces a new player. The camera can start at the team's captain and then move to the
/// new player.</summary>
public sealed partial class PlayerModelManager
{
    const string introduction = "Card/Card";
    /// <summary>Value of `showType` for a player who is introduced alone.</summary>
    const int singlePlayer = 2;

    PlayerModelInfo? teammate;
    int showType;

    public PlayerModelInfo? openCardShowInfo { get; set; }
    public bool CanShowOpenCardAnim { get; set; }

    /// <summary>Creates the scene that introduces a new player. `type`: 1 beside the team's captain, 2 alone.</summary>
    public void LoadPlayerShow(int type)
    {
        showType = type;
        if (openCardShowInfo?.root.Alive() == null)
        {
            openCardShowInfo = new();
            if (Assets.Make(introduction, Studio) is not { } scene) return;
            openCardShowInfo.root = scene;
            InitOpenCardShowInfo(openCardShowInfo, scene);
        }
        InitOpenCardTimeLine(openCardShowInfo);
        CanShowOpenCardAnim = true;
    }

    void InitOpenCardTimeLine(PlayerModelInfo show)
    {
        string timeline = "Card0" + showType;
        show.playableDirector!.Asset = show.root!.Motions?.Names.Contains(timeline) == true ? timeline : "";
    }

    void InitOpenCardShowInfo(PlayerModelInfo show, Node scene)
    {
        Node group = scene.Require<Node>("Group");
        Camera camera = show.renderCamera = scene.Require<Camera>("Camera");
        show.playableDirector = scene.Require<PlayableDirector>();
        InitPlayer(show, group.Require<Node>("Player/Move"), "Celebration_body");
        show.oppPlayer = group.Require<Node>("Player2");
        teammate = new();
        InitPlayer(teammate, show.oppPlayer.Require<Node>("Move2"), "High_body_skin");
        show.oppShirtMesh = teammate.humanoidInfo!.shirtMesh;
        show.renderTexture = new(App.Width, App.Height) { Samples = 4, Repeats = false };
        (camera.Only, camera.Target) = (scene, show.renderTexture);
        show.renderMaterial = new() { Shader = "Plain", Texture = show.renderTexture, Blend = Blend.Alpha };
        show.image = show.renderTexture;
        scene.Active = false;

        void InitPlayer(PlayerModelInfo model, Node parent, string name)
        {
            model.rollGO = parent;
            model.humanoidInfo = parent.Require<Node>(name).Add<PlayerHumanoidInfo>();
            model.humanoidInfo.Init();
            if (model.humanoidInfo.number is { } number) number.Active = false;
            model.headModel = parent.Find("90070");
            model.headAnimator = model.headModel?.Find<Animator>();
            LoadAnimatorController(model, 1);
        }
    }

    public PlayerModelInfo? GetOpenCardShowInfo()
    {
        if (openCardShowInfo?.root.Alive() == null) return null;
        openCardShowInfo.image ??= openCardShowInfo.renderTexture;
        return openCardShowInfo;
    }

    public void ShowOpenCardPlayerModel(PlayerModelInfo playerModel, PlayerData playerData, TeamData teamData)
    {
        if (openCardShowInfo is not { } show || show.root.Alive() is not { } scene) return;
        show.oppPlayer!.Active = showType != singlePlayer;
        if (showType != singlePlayer)
        {
            // The captain, in the away shirt.
            ShowPlayerModel(teammate!,
                teamData.GetPlayerDataByDatabaseID(teamData.LeaderDatabaseID) ?? teamData.GetMaxPowerPlayer(0), teamData);
            int shirt = teamData.ShirtIDPool.Count >= 2 ? teamData.ShirtIDPool[1] : teamData.ShirtID;
            if (Tables.GetTeamShirtByID(shirt) is { } row)
                show.oppShirtMesh!.Material.Texture = PlayerKit.LoadTexture("PlayerModel/Shirt/High_n/", row.ShirtType);
        }
        ShowPlayerModel(playerModel, playerData, teamData, true, false);
        playerModel.renderTexture!.Resize(App.Width, App.Height);
        scene.Active = false;
        scene.Active = true;
    }

    public void ResetOpenCardPlayerModel()
    {
        if (openCardShowInfo?.root.Alive() is not { } scene) return;
        openCardShowInfo.image = null;
        openCardShowInfo.renderTexture!.RecycleBuffers();
        scene.Active = false;
    }

    public void DestoryOpenCardShowInfo()
    {
        openCardShowInfo?.Destroy();
        (openCardShowInfo, teammate, CanShowOpenCardAnim) = (null, null, false);
    }
}
