using Simulation;

namespace Game;

/// <summary>Base class for the models of players and officials, which are created from a template and posed for each
/// frame.</summary>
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
    /// <summary>Displayed position, on the ground below the body.</summary>
    public Vector3 GroundPosition => humanoidInfo.Node.WorldPosition;
    /// <summary>Offset from the simulated to the displayed position.</summary>
    protected Vector3 DisplayOffset => pose.DisplayOffset;
    protected HumanoidBase Body => Figure.GetBody();
    private protected BodyPose ModelPose => pose;

    public override int Order => 10;

    protected BodyView() => pose = new BodyPose();

    bool isHiddenForFrame;

    /// <summary>Hides the model in the current frame.</summary>
    public void HideModel()
    {
        isHiddenForFrame |= humanoidInfo.Node.Active;
        humanoidInfo.Node.Active = false;
    }

    /// <summary>Undoes `HideModel` before the next frame is posed: replays record which players are visible, and during a pause
    /// nothing else would show them again.</summary>
    internal void RestoreModel()
    {
        if (isHiddenForFrame) humanoidInfo.Node.Active = true;
        isHiddenForFrame = false;
    }

    protected void SetModelName(string name) => Node.Name = name;

    /// <summary>Suffix of the template's name for the current graphics quality.</summary>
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

    /// <summary>Poses the model at a match time in ms, which may lie between two steps. Returns false if nothing
    /// changed.</summary>
    protected bool PoseModel(float now)
    {
        HumanoidAnimPlayback playback = Body.ViewPlayback;
        // Only the lowest quality poses distant players in every second frame: they visibly stutter when the camera turns.
        bool isDue = Engine.Quality.Level > 0 || Body.ShouldRefreshView();
        if (playback.anim == null || !isDue) return false;
        float elapsed = now - lastPoseTime;
        lastPoseTime = now;
        float ahead = playback.stamp - now;
        BodyPose.Request next =
            new(playback.anim, Math.Max(0, playback.time - playback.rate * ahead), playback.position.ToSceneVector(),
            playback.hasPosition, (float)playback.heading, elapsed, ahead, playback.startFrame, (float)playback.blendWeight);
        bool clipChanged = clip != playback.anim || clipStart != playback.clipStart;
        if (clipChanged && !playback.isNewClip || elapsed is < 0 or > 500)
        {
            pose.Reset();
            humanoidInfo.ResetIK();
            humanoidInfo.ResetFeet();
        }
        else if (clipChanged) pose.Restart(next);
        (clip, clipStart) = (playback.anim, playback.clipStart);
        pose.ApplyPoseToBones(next);
        humanoidInfo.PoseSeconds = elapsed / 1000;
        humanoidInfo.PlantsFeet = Body.GetPlaybackActionKind()
            is not (PlayerActionType.Sliding or PlayerActionType.Trip or PlayerActionType.Deflect);
        humanoidInfo.OnPosed();
        return true;
    }
}
