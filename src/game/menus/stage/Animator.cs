using Simulation;

namespace Game;

/// <summary>Poses a footballer in the menus: the standing animation, with breathing, and the controller's poses on top. His head
/// has an `Animator` of its own, which only turns the neck.</summary>
public sealed class Animator : Component
{
    const string standing = "000_idlelevel1";

    readonly Quaternion[] startRotations = new Quaternion[SHumanoidInfo.BoneCount],
        currentRotations = new Quaternion[SHumanoidInfo.BoneCount];
    /// <summary>Arm rotations of the standing animation without breathing: folded arms must not slide over each other.</summary>
    readonly Quaternion[] withoutBreathing = new Quaternion[SHumanoidInfo.BoneCount];
    readonly BodyPose pose = new();
    AnimatorController.State? state;
    AnimClip? clip;
    string trigger = "";
    float time, stateTime;
    bool attached;

    public Animator()
    {
        Array.Fill(startRotations, Quaternion.Identity);
        Array.Fill(currentRotations, Quaternion.Identity);
    }

    /// <summary>The skeleton to pose.</summary>
    public SHumanoidInfo? Rig { get; set; }
    /// <summary>Whether to play the standing animation. Otherwise only the joints of the pose are rotated.</summary>
    public bool Stands { get; set; } = true;
    /// <summary>Seconds that this footballer's standing animation is ahead, so that not all breathe in sync.</summary>
    public float Phase { get; set; }

    /// <summary>The states to choose from. After a change, the current pose stays until a state of the new controller is
    /// entered.</summary>
    public AnimatorController? Controller { get; set; }

    /// <summary>Poses bodies before the heads on them.</summary>
    public override int Order => Stands ? 10 : 11;

    /// <summary>Enters the state without blending.</summary>
    public void Play(string name)
    {
        Enter(name);
        stateTime = float.MaxValue;
    }

    /// <summary>The state to blend to. A property, so that `Motions` can animate it.</summary>
    public string Pose
    {
        get => field;
        set
        {
            if (field != value) SetTrigger(value);
            field = value;
        }
    } = "";

    /// <summary>Blends to the state of this name from the next update on.</summary>
    public void SetTrigger(string name) => trigger = name;

    public void ResetTrigger(string name)
    {
        if (trigger == name) trigger = "";
    }

    void Enter(string name)
    {
        if (Controller?.Find(name) is not { } found) return;
        currentRotations.CopyTo(startRotations, 0);
        (state, stateTime) = (found, 0);
        foreach (Node thing in Node.Find("things")?.Children ?? []) thing.Active = thing.Name == found.HeldObject;
    }

    protected override void OnLateUpdate() => Evaluate(App.Delta);

    /// <summary>Advances by this many seconds and applies the pose.</summary>
    public void Evaluate(float seconds)
    {
        if (Rig.Alive() is not { } rig || rig.Bones.Length == 0) return;
        if (trigger != "") Enter(trigger);
        else if (state is { NextState: not "" } done && stateTime >= done.Seconds) Enter(done.NextState);
        trigger = "";
        time += seconds;
        stateTime = MathF.Min(stateTime + seconds, float.MaxValue / 2);
        if (Stands)
        {
            ApplyStandingClip(rig);
            rig.SecondaryMotion.Grip = state?.Grip ?? 0;
        }
        float progress = state is not { Seconds: > 0 } ? 1 : Math.Clamp(stateTime / state.Seconds, 0, 1);
        progress = progress * progress * (3 - 2 * progress);
        for (int bone = 1; bone < currentRotations.Length; bone++)
        {
            Quaternion target = Quaternion.Identity;
            foreach (var (joint, turn) in state?.Joints ?? [])
                if (joint == bone) target = turn;
            currentRotations[bone] = Quaternion.Slerp(startRotations[bone], target, progress);
            if (currentRotations[bone] == Quaternion.Identity) continue;
            // The further the pose turns a joint, the less of the breathing remains.
            Quaternion baseRotation = rig.Bones[bone].Rotation;
            float stillness = MathF.Min(1, 4 * (1 - MathF.Abs(currentRotations[bone].W)));
            if (Stands) baseRotation = Quaternion.Slerp(baseRotation, withoutBreathing[bone], stillness);
            rig.Bones[bone].Rotation = baseRotation * currentRotations[bone];
        }
    }

    void ApplyStandingClip(SHumanoidInfo rig)
    {
        clip ??= GameContent.Instance.Animations.GetClips().Find(candidate => candidate.GetName() == standing);
        if (clip == null) return;
        if (!attached)
        {
            pose.Attach(rig);
            pose.ApplyPoseToBones(new(clip, 0, default, true));
            for (int bone = 0; bone < withoutBreathing.Length; bone++) withoutBreathing[bone] = rig.Bones[bone].Rotation;
        }
        attached = true;
        pose.ApplyPoseToBones(new(clip, (time + Phase) * 1000 % (clip.EffectiveFrameCount * 10), default, true));
    }
}
