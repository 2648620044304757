using Simulation;

namespace Game;

/// <summary>The model of a footballer, with his head, kit, number, gestures and foot IK.</summary>
public sealed class MatchPlayerView : BodyView
{
    bool isKeeper;
    Material? face;
    readonly Gestures gestures = new();

    public MatchPlayer Player { get; private set; } = null!;
    public override MatchPlayerBase Figure => Player;
    protected override string Template => (isKeeper ? "Keeper_Low" : "Outfield_Low") + Quality;

    public static MatchPlayerView Make(MatchPlayer player, Node parent)
    {
        MatchPlayerView view = new Node("player", parent).Add<MatchPlayerView>();
        view.Player = player;
        string role = GameDefines.GetRoleNameFromRole(player.GetFormationEntry().role);
        view.SetModelName($"{player.GetTeam().GetDefendedSide() * (-player.GetPlayerIndex() - 1)}_{role}");
        view.isKeeper = player.IsGoalkeeper();
        view.BuildLowDetailModel(player.GetMatch());
        return view;
    }

    protected override void BuildLowDetailModel(MatchSimulation match)
    {
        base.BuildLowDetailModel(match);
        PlayerData data = Player.GetPlayerData();
        humanoidInfo.DataBaseID = data.DatabaseID;
        humanoidInfo.TeamID = Player.GetTeamIndex();
        Node model = humanoidInfo.Node;

        Node outer = new("extRoot", model);
        outer.Add<EffectPosHold>().Init(new(0, 0.05f, 0));
        Vector3 ownSize = new(1 / model.Scale.X, 1 / model.Scale.Y, 1 / model.Scale.Z);
        humanoidInfo.AddEffectRoot(new("effectRoot", outer) { Scale = ownSize });
        humanoidInfo.AddTalentRoot(new("talentRoot", outer) { Scale = ownSize });
        humanoidInfo.ReplayEffectRoot.Scale = ownSize;
        Node back = model.Find<Node>("body/middle/spine/Spine2") ?? humanoidInfo.Bones[SHumanoidInfo.Spine];
        humanoidInfo.AddWingsRoot(new("wingsRoot", back));

        face = PlayerKit.ApplyTeamKit(model, Player, isKeeper);
        bool captain = data.DatabaseID == Player.GetTeamData().LeaderDatabaseID;
        model.Find<SkinnedMeshCombiner>()?.CombineMeshes(model, captain);
    }

    internal void Show(float now)
    {
        // An outfield player who goes in goal needs another shirt and gloves.
        if (Player.IsOnPitch() && Player.IsGoalkeeper() != isKeeper)
        {
            isKeeper = !isKeeper;
            humanoidInfo.Node.Destroy();
            BuildLowDetailModel(Match);
        }
        // A player who was sent off stays in front of the referee until play resumes.
        humanoidInfo.Node.Active = Player.IsOnPitch() || Match.GetReferee().BookedPlayer == Player;
        UpdateCrossAim();
        UpdateOpponentMark();
        // More than 3 s left means that the match clock has been set back, so the celebration is obsolete.
        bool isCelebrating = CelebratesUntil - now is > 0 and < 3000;
        if (humanoidInfo.Node.Active) gestures.Show(ModelPose, Player, now, isCelebrating);
        if (!humanoidInfo.Node.Active || !PoseModel(now)) return;
        if (face != null) PlayerKit.SetMouthOpen(face, IsCelebrationClip || isCelebrating);
        humanoidInfo.SecondaryMotion.Grip = isCelebrating ? 1 : GetGrip();
        humanoidInfo.SetLookTarget(Match.GetBall().PredictL(10).ToSceneVector(), Player.GetMatchHumanoid().LookAtWeight);
        UpdateBoneSamples(Player.GetPlayback());
    }

    /// <summary>Shows where the player's cross will land, but only to the user who controls him.</summary>
    void UpdateCrossAim()
    {
        const float hideDelay = 1;
        bool isAiming = Player.AimLineLength > 0 && Player.GetTeamIndex() == Match.GetUserSide() && humanoidInfo.Node.Active
            && GameSettings.Instance.CursorMode;
        if (!isAiming)
        {
            humanoidInfo.DelayHideCrossLine(hideDelay);
            return;
        }
        humanoidInfo.ShowCrossLine();
        humanoidInfo.PlaceCrossLine(Player.AimPoint.ToSceneVector());
    }

    Mark? opponentMark;

    /// <summary>Marks the player while an online opponent controls him.</summary>
    void UpdateOpponentMark()
    {
        bool shown = Match.Options.IsOnline && Player.HeldBySlot && Player.GetTeamIndex() != Match.GetUserSide()
            && humanoidInfo.Node.Active && GameSettings.Instance.CursorMode;
        if (shown && opponentMark == null)
            opponentMark = new Node("RivalsMark", humanoidInfo.Node.Parent).Add<Mark>(mark =>
                (mark.Shape, mark.Width, mark.Own, mark.Size) = (MarkShape.Ring, 0.07f, true, new(1.1f)));
        if (opponentMark == null) return;
        opponentMark.Node.Active = shown;
        if (!shown) return;
        FixVector3 colour = Player.MarkerColour;
        opponentMark.Color = new(colour.x / 255f, colour.y / 255f, colour.z / 255f, 1);
        opponentMark.Node.Position = humanoidInfo.Node.WorldPosition with { Y = 0.03f };
    }

    /// <summary>Hides the mark until the next `Show`.</summary>
    internal void HideOpponentMark()
    {
        if (opponentMark != null) opponentMark.Node.Active = false;
    }

    /// <summary>Match time in ms until which the player celebrates for the camera after scoring.</summary>
    internal float CelebratesUntil { private get; set; }

    bool IsCelebrationClip => (Reaction)Body.ViewPlayback.anim!.Info.specialVar1
        is Reaction.Wings or Reaction.KneeSlide or Reaction.RaisedFist or Reaction.Hug or Reaction.HugKneeling
            or Reaction.OwnCelebration;

    /// <summary>Returns how far the hands are closed: 1 for fists when he cheers, a little when he sprints, negative when they
    /// are spread for the ball.</summary>
    float GetGrip()
    {
        const float sprinting = 0.35f, aroundBall = -0.5f;
        if ((Reaction)Body.ViewPlayback.anim!.Info.specialVar1 == Reaction.RaisedFist) return 1;
        if (Body.GetPlaybackActionKind() == PlayerActionType.Deflect) return -1;
        if (Match.GetHolder() == Player) return aroundBall;
        return Body.GetMotionState().speed > GameDefines.kWalkSprintSwitch ? sprinting : 0;
    }

    /// <summary>Applies foot IK: planted feet stay in place, and the kicking foot meets the ball.</summary>
    void UpdateBoneSamples(ClipPlayback playback)
    {
        PinFoot(playback);
        LeadFootToBall(playback);
    }

    /// <summary>Pins the foot that is on the ground in this clip frame, more loosely as it gets closer to lifting off.</summary>
    void PinFoot(ClipPlayback playback)
    {
        const float firm = 0.9f, sprinting = 0.6f, release = 0.3f;
        IReadOnlyList<AnimIkClipEntry> windows = playback.anim.IkClips;
        int now = 0;
        while (now < windows.Count && (playback.frame < windows[now].startFrame || playback.frame > windows[now].endFrame)) now++;
        if (now == windows.Count)
        {
            humanoidInfo.SetGroundIK(AnimIkFoot.None, 0, false, 0);
        }
        else
        {
            AnimIkClipEntry window = windows[now];
            float past = (playback.frame - window.startFrame) / (float)Math.Max(1, window.endFrame - window.startFrame);
            if (humanoidInfo.enableAirIK && now + 1 < windows.Count && !playback.HasContactFrame()
                && humanoidInfo.GetAirIK() == AnimIkFoot.None)
                LeadFootToGround(windows[now + 1], playback);
            bool sprints = Body.GetMotionState().speed > GameDefines.kWalkSprintSwitch;
            float hold = (1 - release * past) * (sprints ? sprinting : firm);
            humanoidInfo.SetGroundIK(window.foot, hold, false, window.ankleHeight);
        }
        if (humanoidInfo.GetAirIK() != AnimIkFoot.None)
            humanoidInfo.SetAirIKBias(Math.Max(0, 1 - (airIKFrame - playback.frame) / 20f));
    }

    /// <summary>Clip frame in which the foot in the air lands.</summary>
    int airIKFrame;

    /// <summary>Lengthens the steps of a player who runs faster than his clip.</summary>
    void LeadFootToGround(AnimIkClipEntry next, ClipPlayback playback)
    {
        const float share = 1 / 30f, slow = 0.2f;
        airIKFrame = next.startFrame;
        if (playback.positions.Count < 2) return;
        float own = Body.GetClipVelocity().ToSceneVector().Length();
        float pace = ((float)Body.GetMotionState().speed + slow) / (own + slow);
        Vector3 step = HumanoidBase.SamplePathAtTime(playback.positions, next.startFrame).ToSceneVector();
        humanoidInfo.SetAirIK(next.foot, step * ((pace - 1) * share));
    }

    /// <summary>Moves the foot to the ball. Clips for the feet are also used for balls at the height of the chest or head, which
    /// the body meets without the foot.</summary>
    void LeadFootToBall(ClipPlayback playback)
    {
        const long maxLift = 6000;
        string node = playback.anim.Info.contactNode;
        bool isInHands = playback.anim.Info.incomingRetainState != "";
        float part = !playback.HasContactFrame() || !node.Contains("ankle") || isInHands ? 0
            : playback.frame < playback.contactFrame ? playback.frame / (float)playback.contactFrame
            : 1 - (playback.frame - playback.contactFrame) * 0.125f;
        if (part > 0 && playback.fitOffset.z < maxLift)
        {
            // Offset that remains after the whole body has been moved towards the ball.
            Vector3 missing = (playback.fitOffset - playback.contactCorrectionTarget).ToSceneVector();
            humanoidInfo.SetTouchIK(node.Contains("left") ? AnimIkFoot.Left : AnimIkFoot.Right,
                (missing - DisplayOffset) * SFixMath.SineEaseBlendFloat(part, 0.5f));
        }
        else humanoidInfo.SetTouchIK(AnimIkFoot.None, default);
    }
}
