using Simulation;

namespace Game;

/// Turns a clip at a moment of its playback into the place of a body and the turn of its bones. Between frames it follows
/// smooth curves, a new clip begins in the pose that the last one left, and no bone turns faster than a person can.
sealed class BodyPose
{
    /// What is to be shown.
    public readonly record struct Request(
        AnimClip Clip,
        /// ms into the clip.
        float Time,
        /// Where the clip's way begins, or with HasPosition where the body is.
        Vector3 Position, bool HasPosition,
        /// Radians; turns the whole body.
        float Heading,
        /// ms since the last pose, and how far ahead of now `Position` is.
        float Passed = 0, float Ahead = 0,
        /// The clip frame that was played first.
        int StartFrame = 0,
        /// Goes on from the last pose.
        bool Follows = false,
        /// How much of the last pose the beginning keeps.
        float Smoothing = 0);

    const int blendFrames = 12;

    SHumanoidInfo rig = null!;
    readonly PoseBlendState[] blends = new PoseBlendState[SHumanoidInfo.BoneCount];
    readonly Quaternion[] last = new Quaternion[SHumanoidInfo.BoneCount];
    bool hasLast;

    /// Where the root was shown last.
    public Vector3 Presented { get; private set; }

    public void Attach(SHumanoidInfo model)
    {
        rig = model;
        Forget();
    }

    /// The next pose owes nothing to the last one.
    public void Forget()
    {
        hasLast = false;
        foreach (ref PoseBlendState blend in blends.AsSpan()) blend.Clear();
    }

    /// Another clip begins where this one is.
    public void Restart()
    {
        foreach (ref PoseBlendState blend in blends.AsSpan()) blend.Restart();
    }

    public void Apply(in Request request)
    {
        SceneClip clip = SceneClip.Of(request.Clip);
        if (clip.Tracks.Length == 0) return;
        int frame = (int)(request.Time / 10);
        float time = request.Time / 10;
        // From 1 when the clip begins to 0 eight frames later.
        float fresh = request.Follows ? 1 - Math.Clamp((frame - request.StartFrame) / 8f, 0, 1) : 0;
        fresh = MathF.Sqrt(MathF.Max(0, MathF.Sin((fresh - 0.5f) * MathF.PI) * 0.5f + 0.5f));
        int window = clip.ContactFrame < 1 ? blendFrames : Math.Min(blendFrames, clip.ContactFrame - request.StartFrame);
        Quaternion turn = Quaternion.CreateFromAxisAngle(Vector3.UnitY, -request.Heading);

        rig.Bones[SHumanoidInfo.Spine].Rotation = Quaternion.Identity;
        foreach (SceneClip.Track track in clip.Tracks)
        {
            if (track.Bone < 0)
            {
                PlaceRoot(track.PositionAt(time), turn, fresh, request);
                continue;
            }
            Quaternion rotation = TurnAt(track, clip, ref blends[track.Bone], request.StartFrame, window, time);
            bool isBody = track.Bone == SHumanoidInfo.Body;
            if (isBody) rotation = Quaternion.Normalize(turn * rotation);
            if (request.Follows && hasLast && request.Passed > 0)
                rotation = Restrain(rotation, track.Bone, isBody ? fresh : 0, request);
            last[track.Bone] = rotation;
            rig.Bones[track.Bone].Rotation = rotation;
        }
        hasLast = true;
    }

    void PlaceRoot(Vector3 way, Quaternion turn, float fresh, in Request request)
    {
        way = request.HasPosition ? new(0, way.Y, 0) : Vector3.Transform(way, turn);
        Vector3 wanted = way + request.Position;
        if (request.Follows && hasLast && request.Passed > 0 && fresh > 0.01f)
        {
            // Whoever falls or gets up in a new clip does not jump to its height.
            float kept = fresh * request.Smoothing * 0.5f;
            float height = wanted.Y * (1 - kept) + Presented.Y * kept;
            float most = (request.Clip.Info.outgoingSpecialState != "" ? 6f : 2.8f) * request.Passed / 1000;
            float change = height - Presented.Y;
            float limited = Presented.Y + Math.Clamp(change, -most, most);
            wanted.Y = (1 - fresh) * height + fresh * limited;
        }
        if (request.Ahead > 0 && hasLast)
            wanted = Vector3.Lerp(Presented, wanted, request.Passed / (request.Passed + request.Ahead));
        Presented = wanted;
        rig.Node.Position = wanted;
    }

    /// Fractions of a turn that joints manage in a second, in radians.
    static float FastestTurn(int bone) => bone switch
    {
        SHumanoidInfo.LeftElbow or SHumanoidInfo.RightElbow or SHumanoidInfo.LeftKnee or SHumanoidInfo.RightKnee => 9 * MathF.PI,
        SHumanoidInfo.LeftAnkle or SHumanoidInfo.RightAnkle => 12 * MathF.PI,
        _ => 7.5f * MathF.PI,
    };

    Quaternion Restrain(Quaternion wanted, int bone, float fresh, in Request request)
    {
        Quaternion before = last[bone];
        ClipQuaternionUtil.Align(ref before, wanted);
        float kept = fresh * request.Smoothing * 0.5f;
        if (kept > 0) wanted = Quaternion.Slerp(wanted, before, kept);
        float alike = ClipQuaternionUtil.Align(ref wanted, before);
        float speed = 2 * MathF.Acos(Math.Clamp(alike, -1, 1)) / (request.Passed / 1000);
        float limit = FastestTurn(bone) * (0.1f + 0.9f * (1 - fresh));
        return speed > limit ? Quaternion.Slerp(before, wanted, limit / speed) : wanted;
    }

    static Quaternion TurnAt(SceneClip.Track track, SceneClip clip, ref PoseBlendState state, int startFrame, int window, float time)
    {
        int[] frames = track.Frames;
        Quaternion[] keys = track.Rotations;
        if (frames.Length == 0) return Quaternion.Identity;
        bool blending = startFrame + window > time && state.restart && track.Bone != SHumanoidInfo.Body;
        time = Math.Min(time, clip.Clip.EffectiveFrameCount);

        int next = 1;
        float goal = blending ? startFrame + window : time;
        while (next < frames.Length && frames[next] < goal) next++;
        float t = 0;
        Quaternion q2;
        if (next < frames.Length)
        {
            float gap = frames[next] - frames[next - 1];
            q2 = blending ? Quaternion.Slerp(keys[next - 1], keys[next], (goal - frames[next - 1]) / gap) : keys[next];
            t = blending ? (time - startFrame + 1) / (window + 1) : (time - frames[next - 1]) / gap;
        }
        else
        {
            next = frames.Length - 1;
            q2 = keys[next];
            // The last key stands before the end of the blend.
            if (blending) t = (time - startFrame + 1) / (window + 1);
            else if (next > 0) t = 1;
        }
        Quaternion q3 = keys[Math.Min(next + 1, frames.Length - 1)];
        Quaternion q1 = blending ? state.start1 : keys[Math.Max(next - 1, 0)];
        Quaternion q0 = blending ? state.start0 : keys[Math.Max(next - 2, 0)];
        ClipQuaternionUtil.Align(ref q2, q3);
        ClipQuaternionUtil.Align(ref q1, q2);
        ClipQuaternionUtil.Align(ref q0, q1);

        if (state.segment == 0 || state.segment != next || blending != state.blendingIn)
        {
            state.tangentA = ClipQuaternionUtil.SquadTangent(q0, q1, q2);
            state.tangentB = ClipQuaternionUtil.SquadTangent(q1, q2, q3);
            state.segment = next;
        }
        Quaternion rotation = Quaternion.Normalize(ClipQuaternionUtil.Squad(q1, state.tangentA, state.tangentB, q2, t));
        if (track.Bone is SHumanoidInfo.LeftKnee or SHumanoidInfo.RightKnee) rotation = KeepKnee(rotation);
        state.last0 = q1;
        state.last1 = rotation;
        state.blendingIn = blending;
        return rotation;
    }

    /// Knees bend backwards only.
    static Quaternion KeepKnee(Quaternion rotation)
    {
        Vector3 angles = Maths.ToAngles(rotation);
        return angles.X > 0 ? Maths.FromAngles(new(-2, angles.Y, angles.Z)) : rotation;
    }
}
