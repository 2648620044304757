using Simulation;

namespace Game;

/// <summary>Turns a clip at a moment of its playback into the place of a body and the turn of its bones. Between keys it follows
/// smooth curves. A new clip begins in the pose that the last one left; what is different then fades away, so that clips which
/// fit each other are shown as they are and feet stay where they stand.</summary>
sealed class BodyPose
{
    /// <summary>What is to be shown.</summary>
    public readonly record struct Request(
        AnimClip Clip,
        /// <summary>ms into the clip.</summary>
        float Time,
        /// <summary>Where the clip's way begins, or with HasPosition where the body is.</summary>
        Vector3 Position, bool HasPosition = false,
        /// <summary>Radians; turns the whole body.</summary>
        float Heading = 0,
        /// <summary>ms since the last pose, and how far ahead of now `Position` is.</summary>
        float Passed = 0, float Ahead = 0,
        /// <summary>The clip frame that was played first.</summary>
        int StartFrame = 0,
        /// <summary>How gently the body turns into the clip, from 0 to 1.</summary>
        float BlendWeight = 0);

    /// <summary>Frames in which the old pose fades, if no ball has to be met earlier.</summary>
    const int blendFrames = 12;

    /// <summary>What is kept of a bone while a clip plays: what the old clip left over, and the curve between two keys.</summary>
    struct PoseBlendState
    {
        public Quaternion startRotation;
        public int[]? keys;
        /// <summary>The key that the tangents lead to.</summary>
        public int segment;
        public Quaternion tangentA, tangentB;

        public void Restart(Quaternion left) => startRotation = left;
    }

    SHumanoidInfo rig = null!;
    readonly PoseBlendState[] poseBlends = new PoseBlendState[SHumanoidInfo.BoneCount];
    /// <summary>As they were shown last.</summary>
    readonly Quaternion[] boneRotations = new Quaternion[SHumanoidInfo.BoneCount];
    Request last;
    bool hasLast;
    float leftHeight, blendStart, blendLength;

    /// <summary>How fast a body takes over another speed, per second.</summary>
    const float settling = 16;

    /// <summary>Where the root was shown last.</summary>
    public Vector3 Presented { get; private set; }
    /// <summary>How far it was shown from where the match has it.</summary>
    public Vector3 Lag { get; private set; }
    Vector3 place, speed, lagSpeed;

    public void Attach(SHumanoidInfo model)
    {
        rig = model;
        Forget();
    }

    /// <summary>The next pose owes nothing to the last one.</summary>
    public void Forget()
    {
        hasLast = false;
        blendLength = 0;
        foreach (ref PoseBlendState blend in poseBlends.AsSpan()) blend.Restart(Quaternion.Identity);
        leftHeight = 0;
        Lag = lagSpeed = speed = default;
    }

    /// <summary>Another clip begins with the next pose.</summary>
    public void Restart(in Request next)
    {
        if (!hasLast) return;
        // Where the old clip would be at the moment in which the new one began.
        float old = (last.Time + Math.Max(0, last.Passed == 0 ? 0 : next.Passed - (next.Time - next.StartFrame * 10))) / 10;
        float fading = Fading(old);
        SceneClip from = SceneClip.Of(last.Clip), to = SceneClip.Of(next.Clip);
        old = Math.Min(old, last.Clip.EffectiveFrameCount);
        Span<Quaternion> kept = stackalloc Quaternion[SHumanoidInfo.BoneCount];
        kept.Fill(Quaternion.Identity);
        float height = leftHeight * fading;
        foreach (SceneClip.Track track in from.Tracks)
        {
            if (track.Bone < 0) height += track.PositionAt(old).Y + last.Position.Y;
            else kept[track.Bone] = Fade(track.Bone, fading) * TurnAt(track, old, last.Heading);
        }
        foreach (SceneClip.Track track in to.Tracks)
        {
            if (track.Bone < 0) height -= track.PositionAt(next.StartFrame).Y + next.Position.Y;
            else
                kept[track.Bone] =
                    Quaternion.Normalize(kept[track.Bone] * Quaternion.Conjugate(TurnAt(track, next.StartFrame, next.Heading)));
        }
        for (int bone = 0; bone < kept.Length; bone++) poseBlends[bone].Restart(kept[bone]);
        leftHeight = height;
        blendStart = next.StartFrame;
        int touch = to.ContactFrame < 1 ? blendFrames : to.ContactFrame - next.StartFrame;
        blendLength = Math.Clamp(touch, 1, blendFrames);
    }

    /// <summary>How much of the old pose is left at a frame: it goes slowly, then quickly, then slowly.</summary>
    float Fading(float frame)
    {
        if (blendLength == 0) return 0;
        float t = Math.Clamp((frame - blendStart) / blendLength, 0, 1);
        return 1 - t * t * (3 - 2 * t);
    }

    Quaternion Fade(int bone, float part) =>
        part <= 0 ? Quaternion.Identity : Quaternion.Slerp(Quaternion.Identity, poseBlends[bone].startRotation, part);

    readonly BoneRotationSample?[] boneSamples = new BoneRotationSample?[SHumanoidInfo.BoneCount];

    /// <summary>Lays a turn over what the clips do with this bone. `relative`: on top of theirs, otherwise in its place. With
    /// weight 0 the clip alone counts.</summary>
    public void SetBoneOverride(HumanoidNode bone, float weight, Quaternion rotation, bool relative)
    {
        ref BoneRotationSample? sample = ref boneSamples[(int)bone];
        if (weight == 0)
        {
            if (sample != null) sample.weight = 0;
            return;
        }
        sample ??= new();
        (sample.weight, sample.rotation, sample.relative) = (weight, rotation, relative);
    }

    public void ApplyPoseToBones(in Request request)
    {
        float time = request.Time / 10, fading = Fading(time);
        bool runs = request.Clip.GetActionType() == AnimActionType.movement;
        rig.Bones[SHumanoidInfo.Spine].Rotation = Quaternion.Identity;
        foreach (SceneClip.Track track in SceneClip.Of(request.Clip).Tracks)
        {
            if (track.Bone < 0)
            {
                PlaceRoot(track.PositionAt(time), leftHeight * fading, request);
                continue;
            }
            Quaternion rotation = Quaternion.Normalize(Fade(track.Bone, fading) * TurnAt(track, time, request.Heading));
            if (boneSamples[track.Bone] is { weight: > 0 } sample) rotation = sample.LayOver(rotation);
            if (hasLast && request.Passed > 0)
            {
                if (track.Bone == SHumanoidInfo.Body) rotation = TurnGently(rotation, request);
                rotation = Restrain(rotation, track.Bone, runs, request.Passed / 1000);
            }
            rig.Bones[track.Bone].Rotation = boneRotations[track.Bone] = rotation;
        }
        last = request;
        hasLast = true;
    }

    static Quaternion Around(float heading) => Quaternion.CreateFromAxisAngle(Vector3.UnitY, -heading);

    void PlaceRoot(Vector3 way, float extraHeight, in Request request)
    {
        way = request.HasPosition ? new(0, way.Y, 0) : Vector3.Transform(way, Around(request.Heading));
        Vector3 wanted = way + request.Position + new Vector3(0, extraHeight, 0);
        if (request.Ahead > 0 && hasLast) wanted = Vector3.Lerp(place, wanted, request.Passed / (request.Passed + request.Ahead));
        if (hasLast && request.Passed > 0) Soften((wanted - place) / (request.Passed / 1000), request.Passed / 1000);
        place = wanted;
        rig.Node.Position = Presented = wanted + Lag;
    }

    /// <summary>Who is led to the ball, or pushed, changes his speed from one step to the next. A body has weight: it is shown to
    /// do so within a tenth of a second, and lags behind by a hand's breadth at most.</summary>
    void Soften(Vector3 now, float seconds)
    {
        now.Y = 0;
        lagSpeed += speed - now;
        speed = now;
        Vector3 pull = lagSpeed + settling * Lag;
        float fade = MathF.Exp(-settling * seconds);
        (Lag, lagSpeed) = ((Lag + pull * seconds) * fade, (lagSpeed - settling * seconds * pull) * fade);
    }

    /// <summary>In the first frames of a clip a body keeps some of its last turn; who is thrown out of his stride keeps
    /// more.</summary>
    Quaternion TurnGently(Quaternion wanted, in Request request)
    {
        const float frames = 8, picturesPerSecond = 30;
        float begun = Math.Clamp((request.Time / 10 - request.StartFrame) / frames, 0, 1);
        float kept = MathF.Cos(begun * MathF.PI / 2) * request.BlendWeight / 2;
        return Quaternion.Slerp(wanted, boneRotations[SHumanoidInfo.Body],
            MathF.Pow(Math.Max(0, kept), picturesPerSecond * request.Passed / 1000));
    }

    /// <summary>No joint turns faster than this, in radians a second; who runs needs a moment to turn round.</summary>
    static float FastestTurn(int bone, bool runs) => MathF.PI * bone switch
    {
        SHumanoidInfo.LeftElbow or SHumanoidInfo.RightElbow or SHumanoidInfo.LeftKnee or SHumanoidInfo.RightKnee => 9,
        SHumanoidInfo.LeftAnkle or SHumanoidInfo.RightAnkle => 12,
        SHumanoidInfo.Body when runs => 3.5f,
        _ => 7.5f,
    };

    Quaternion Restrain(Quaternion wanted, int bone, bool runs, float seconds)
    {
        Quaternion before = boneRotations[bone];
        float alike = ClipQuaternionUtil.AlignQuaternion(ref before, wanted);
        float angle = 2 * MathF.Acos(Math.Min(alike, 1)), limit = FastestTurn(bone, runs) * seconds;
        return angle > limit ? Quaternion.Slerp(before, wanted, limit / angle) : wanted;
    }

    /// <summary>In its parent; the body as it stands on the pitch.</summary>
    Quaternion TurnAt(SceneClip.Track track, float time, float heading)
    {
        Quaternion rotation = BlendedTrackRotation(track, time);
        if (track.Bone == SHumanoidInfo.Body) return Around(heading) * rotation;
        return track.Bone is SHumanoidInfo.LeftKnee or SHumanoidInfo.RightKnee ? KeepKnee(rotation) : rotation;
    }

    Quaternion BlendedTrackRotation(SceneClip.Track track, float time)
    {
        int[] frames = track.Frames;
        Quaternion[] keys = track.Rotations;
        if (frames.Length == 0) return Quaternion.Identity;
        int next = 1;
        while (next < frames.Length && frames[next] < time) next++;
        if (next >= frames.Length) return keys[^1];
        float t = Math.Max(0, (time - frames[next - 1]) / (frames[next] - frames[next - 1]));

        Quaternion q3 = keys[Math.Min(next + 1, frames.Length - 1)], q2 = keys[next], q1 = keys[next - 1],
            q0 = keys[Math.Max(next - 2, 0)];
        ClipQuaternionUtil.AlignQuaternion(ref q2, q3);
        ClipQuaternionUtil.AlignQuaternion(ref q1, q2);
        ClipQuaternionUtil.AlignQuaternion(ref q0, q1);
        ref PoseBlendState blend = ref poseBlends[track.Bone];
        if (blend.keys == frames && blend.segment == next)
            return Quaternion.Normalize(ClipQuaternionUtil.Squad(q1, blend.tangentA, blend.tangentB, q2, t));
        (blend.keys, blend.segment) = (frames, next);
        return Quaternion.Normalize(
            ClipQuaternionUtil.SquadWithTangents(out blend.tangentA, out blend.tangentB, q0, q1, q2, q3, t));
    }

    /// <summary>Knees bend backwards only.</summary>
    static Quaternion KeepKnee(Quaternion rotation)
    {
        Vector3 angles = Maths.ToAngles(rotation);
        return angles.X > 0 ? Maths.FromAngles(new(-2, angles.Y, angles.Z)) : rotation;
    }
}
