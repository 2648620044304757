using Simulation;

namespace Game;

/// <summary>The model of a footballer or an official on the pitch: made from a template, posed anew for each picture.</summary>
public abstract class BodyView : Component
{
    readonly BodyPose pose;
    ulong clipStart;
    AnimClip? clip;
    float lastPoseTime;

    protected SHumanoidInfo humanoidInfo = null!;
    protected MatchSimulation Match { get; private set; } = null!;
    public abstract MatchPlayerBase Figure { get; }
    public SHumanoidInfo GetHumanoidInfo() => humanoidInfo;
    /// <summary>Where he is shown: on the grass below him.</summary>
    public Vector3 Place => humanoidInfo.Node.WorldPosition;
    /// <summary>How far he is shown from where the match has him.</summary>
    protected Vector3 Lag => pose.Lag;
    protected HumanoidBase Body => Figure.GetBody();
    private protected BodyPose ModelPose => pose;

    public override int Order => 10;

    protected BodyView() => pose = new BodyPose();

    bool isLeftOut;

    /// <summary>Out of this picture.</summary>
    public void HideModel()
    {
        isLeftOut |= humanoidInfo.Node.Active;
        humanoidInfo.Node.Active = false;
    }

    /// <summary>The next one begins with everybody: replays record who is there, and in a pause nobody else brings him
    /// back.</summary>
    internal void BringBack()
    {
        if (isLeftOut) humanoidInfo.Node.Active = true;
        isLeftOut = false;
    }

    /// <summary>Under which he is found in the scene.</summary>
    protected void SetModelName(string name) => Node.Name = name;

    /// <summary>Low models of one kind share their meshes.</summary>
    protected static string Quality => Engine.Quality.Level switch { 0 => "_S", 1 => "_N", _ => "_HQ" };

    protected abstract string Template { get; }

    protected virtual void BuildLowDetailModel(MatchSimulation match)
    {
        Match = match;
        Node model = Assets.Make("PlayerModel/" + Template, Node) ?? new Node("model", Node);
        humanoidInfo = model.Find<SHumanoidInfo>() ?? model.Add<SHumanoidInfo>();
        pose.Attach(humanoidInfo);
        SVector3 scale = Body.GetStoredVector();
        model.Scale = new((float)scale.x, (float)scale.y, (float)scale.z);
    }

    /// <summary>The clip of the last step as it is between two steps. False when nothing new was shown.</summary>
    protected bool PoseModel(float now)
    {
        HumanoidAnimPlayback playback = Body.ViewPlayback;
        // Far away players at half the pace are seen to stutter when the camera turns.
        bool due = Engine.Quality.Level > 0 || Body.ShouldRefreshView();
        if (playback.anim == null || !due) return false;
        float passed = now - lastPoseTime;
        lastPoseTime = now;
        float ahead = playback.stamp - now;
        BodyPose.Request next =
            new(playback.anim, Math.Max(0, playback.time - playback.rate * ahead), playback.position.ToSceneVector(),
            playback.hasPosition, (float)playback.heading, passed, ahead, playback.startFrame, (float)playback.blendWeight);
        bool clipChanged = clip != playback.anim || clipStart != playback.clipStart;
        if (clipChanged && !playback.isNewClip || passed is < 0 or > 500)
        {
            pose.Forget();
            humanoidInfo.ResetIK();
            humanoidInfo.ForgetFeet();
        }
        else if (clipChanged) pose.Restart(next);
        (clip, clipStart) = (playback.anim, playback.clipStart);
        pose.ApplyPoseToBones(next);
        humanoidInfo.PoseSeconds = passed / 1000;
        humanoidInfo.PlantsFeet = Body.GetPlaybackActionKind()
            is not (PlayerActionType.Sliding or PlayerActionType.Trip or PlayerActionType.Deflect);
        humanoidInfo.PoseIsFresh();
        return true;
    }
}
