namespace Simulation;

public sealed partial class AnimClip
{
    Rig? rig;
    AnklePose[]? ankles;
    List<FixVector3> clipPoints = [];
    SFix[] rootYaws = [];
    SFix[] bodyYaws = [];

    public string GetName() => name;
    public AnimActionType GetActionType() => actionType;
    public int GetFrameCount() => frameCount;
    /// <summary>Index of the last frame.</summary>
    public int EffectiveFrameCount => frameCount - 1;

    /// <summary>Returns the position of the root at each frame. The list is shared: do not modify it.</summary>
    public List<FixVector3> GetClipPoints() => clipPoints;

    internal SFix GetBodyYaw(int frame) => (uint)frame < (uint)bodyYaws.Length ? bodyYaws[frame] : SampleYaw("body", frame);
    internal SFix GetRootYaw(int frame) => rootYaws[frame];

    /// <summary>Returns the pose of both ankles at a frame. All poses are calculated on first use. Several matches may do so at
    /// the same time: their results are equal.</summary>
    internal ref readonly AnklePose GetAnkles(int frame)
    {
        var poses = ankles ??= BuildAnkleData(rig!);
        return ref poses[Math.Min(frame, poses.Length - 1)];
    }

    AnklePose[] BuildAnkleData(Rig rig)
    {
        // Three extra frames, because a body may play on past the end of its clip before it starts the next one.
        var poses = new AnklePose[frameCount + 3];
        var left = new FixVector3[poses.Length + 1];
        var right = new FixVector3[left.Length];
        for (int frame = 0; frame < left.Length; frame++)
        {
            left[frame] = BallBodyContact.GetAnklePosition(rig, true, this, frame);
            right[frame] = BallBodyContact.GetAnklePosition(rig, false, this, frame);
        }
        for (int frame = 0; frame < poses.Length; frame++)
            poses[frame] = new(left[frame], right[frame], BallBodyContact.GetAnkleVelocity(left, frame, EffectiveFrameCount),
                BallBodyContact.GetAnkleVelocity(right, frame, EffectiveFrameCount));
        return poses;
    }

    internal AnimClipExtension GetExtension(string extensionName) => extensions[extensionName];
    internal AnimClipExtension? FindExtension(string extensionName) => extensions.GetValueOrDefault(extensionName);

    /// <summary>Position of the ball at each frame in which the clip can touch it.</summary>
    public AnimationExtensionTable BallPoints => (AnimationExtensionTable)GetExtension(AnimationLibrary.BallPointsExtension);

    internal SFix GetVariable(string variable)
    {
        switch (variable)
        {
            case "idlelevel": return Info.idleLevel;
            case "priority": return Info.priority;
        }
        MatchDebugLog.Log("unknown variable");
        return default;
    }

    /// <summary>Whether the clip ends on the right foot. Because feet alternate, an odd number of steps ends on the other foot
    /// than the one it started on.</summary>
    internal bool EndsOnRightFoot() => SFixMath.IsOdd(Info.steps) ? Foot == FootSide.Left : Foot == FootSide.Right;
}
