using Simulation;

namespace Game;

/// <summary>Poses a model: calculates its root position and bone rotations from a clip and a time. When the clip changes, the
/// difference from the last displayed pose fades out, so that nothing jumps.</summary>
sealed class BodyPose
{
    /// <summary>The pose to display.</summary>
    public readonly record struct Request(
        AnimClip Clip,
        /// <summary>Time in the clip, in ms.</summary>
        float Time,
        /// <summary>Start of the clip's root motion or, with `HasPosition`, the current position of the body.</summary>
        Vector3 Position, bool HasPosition = false,
        /// <summary>Heading of the whole body, in radians.</summary>
        float Heading = 0,
        /// <summary>Time since the last pose, and how far `Position` lies in the future, both in ms.</summary>
        float Elapsed = 0, float Ahead = 0,
        /// <summary>Clip frame with which the clip started.</summary>
        int StartFrame = 0,
        /// <summary>How gradually the body turns into the clip's direction, from 0 (at once) to 1.</summary>
        float BlendWeight = 0);

    /// <summary>Clip frames within which the old pose fades out; fewer if the player touches the ball earlier.</summary>
    const int blendFrames = 12;

    /// <summary>State of a bone while a clip plays: the remaining difference from the old clip, and the curve between two
    /// keys.</summary>
    struct PoseBlendState
    {
        public Quaternion startRotation;
        public int[]? keys;
        /// <summary>Index of the key at the end of the current curve.</summary>
        public int segment;
        public Quaternion tangentA, tangentB;

        public void Restart(Quaternion difference) => startRotation = difference;
    }

    SHumanoidInfo rig = null!;
    readonly PoseBlendState[] poseBlends = new PoseBlendState[SHumanoidInfo.BoneCount];
    /// <summary>Rotations displayed last, relative to the parent bones.</summary>
    readonly Quaternion[] boneRotations = new Quaternion[SHumanoidInfo.BoneCount];
    Request lastRequest;
    bool hasLast;
    float heightDifference, blendStart, blendLength;

    /// <summary>Rate at which the displayed body adapts to a new speed, per second.</summary>
    const float smoothing = 16;

    /// <summary>Root position as last displayed.</summary>
    public Vector3 DisplayedPosition { get; private set; }
    /// <summary>Offset from the simulated to the displayed position.</summary>
    public Vector3 DisplayOffset { get; private set; }
    Vector3 simulatedPosition, speed, offsetSpeed;

    public void Attach(SHumanoidInfo model)
    {
        rig = model;
        Reset();
    }

    /// <summary>Resets all blending: the next pose is displayed as it is.</summary>
    public void Reset()
    {
        hasLast = false;
        blendLength = 0;
        foreach (ref PoseBlendState blend in poseBlends.AsSpan()) blend.Restart(Quaternion.Identity);
        heightDifference = 0;
        DisplayOffset = offsetSpeed = speed = default;
    }

    /// <summary>Starts to blend from the displayed pose to another clip. `next`: the first pose in that clip.</summary>
    public void Restart(in Request next)
    {
        if (!hasLast) return;
        // Time in ms from the last pose to the start of the new clip.
        float elapsed = lastRequest.Elapsed == 0 ? 0 : next.Elapsed - (next.Time - next.StartFrame * 10);
        float old = (lastRequest.Time + Math.Max(0, elapsed)) / 10;
        float fade = GetOldWeight(old);
        SceneClip from = SceneClip.Of(lastRequest.Clip), to = SceneClip.Of(next.Clip);
        old = Math.Min(old, lastRequest.Clip.EffectiveFrameCount);
        Span<Quaternion> differences = stackalloc Quaternion[SHumanoidInfo.BoneCount];
        differences.Fill(Quaternion.Identity);
        float height = heightDifference * fade;
        foreach (SceneClip.Track track in from.Tracks)
        {
            if (track.Bone < 0) height += track.PositionAt(old).Y + lastRequest.Position.Y;
            else differences[track.Bone] = GetDifference(track.Bone, fade) * GetRotation(track, old, lastRequest.Heading);
        }
        foreach (SceneClip.Track track in to.Tracks)
        {
            if (track.Bone < 0) height -= track.PositionAt(next.StartFrame).Y + next.Position.Y;
            else
                differences[track.Bone] = Quaternion.Normalize(
                    differences[track.Bone] * Quaternion.Conjugate(GetRotation(track, next.StartFrame, next.Heading)));
        }
        for (int bone = 0; bone < differences.Length; bone++) poseBlends[bone].Restart(differences[bone]);
        heightDifference = height;
        blendStart = next.StartFrame;
        int touch = to.ContactFrame < 1 ? blendFrames : to.ContactFrame - next.StartFrame;
        blendLength = Math.Clamp(touch, 1, blendFrames);
    }

    /// <summary>Returns the remaining weight of the old pose at a clip frame, from 1 to 0 on a smoothstep curve.</summary>
    float GetOldWeight(float frame)
    {
        if (blendLength == 0) return 0;
        float t = Math.Clamp((frame - blendStart) / blendLength, 0, 1);
        return 1 - t * t * (3 - 2 * t);
    }

    Quaternion GetDifference(int bone, float part) =>
        part <= 0 ? Quaternion.Identity : Quaternion.Slerp(Quaternion.Identity, poseBlends[bone].startRotation, part);

    readonly BoneRotationSample?[] boneSamples = new BoneRotationSample?[SHumanoidInfo.BoneCount];

    /// <summary>Rotates a bone in addition to its clip (`relative`), or instead of it. `weight`: from 0, which removes the
    /// rotation, to 1.</summary>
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
        float time = request.Time / 10, fade = GetOldWeight(time);
        bool runs = request.Clip.GetActionType() == AnimActionType.movement;
        rig.Bones[SHumanoidInfo.Spine].Rotation = Quaternion.Identity;
        foreach (SceneClip.Track track in SceneClip.Of(request.Clip).Tracks)
        {
            if (track.Bone < 0)
            {
                PlaceRoot(track.PositionAt(time), heightDifference * fade, request);
                continue;
            }
            Quaternion rotation =
                Quaternion.Normalize(GetDifference(track.Bone, fade) * GetRotation(track, time, request.Heading));
            if (boneSamples[track.Bone] is { weight: > 0 } sample) rotation = sample.ApplyTo(rotation);
            if (hasLast && request.Elapsed > 0)
            {
                if (track.Bone == SHumanoidInfo.Body) rotation = TurnGently(rotation, request);
                rotation = LimitTurnSpeed(rotation, track.Bone, runs, request.Elapsed / 1000);
            }
            rig.Bones[track.Bone].Rotation = boneRotations[track.Bone] = rotation;
        }
        lastRequest = request;
        hasLast = true;
    }

    static Quaternion GetHeadingRotation(float heading) => Quaternion.CreateFromAxisAngle(Vector3.UnitY, -heading);

    void PlaceRoot(Vector3 motion, float extraHeight, in Request request)
    {
        motion = request.HasPosition ? new(0, motion.Y, 0) : Vector3.Transform(motion, GetHeadingRotation(request.Heading));
        Vector3 target = motion + request.Position + new Vector3(0, extraHeight, 0);
        if (request.Ahead > 0 && hasLast)
            target = Vector3.Lerp(simulatedPosition, target, request.Elapsed / (request.Elapsed + request.Ahead));
        if (hasLast && request.Elapsed > 0)
            SmoothSpeed((target - simulatedPosition) / (request.Elapsed / 1000), request.Elapsed / 1000);
        simulatedPosition = target;
        rig.Node.Position = DisplayedPosition = target + DisplayOffset;
    }

    /// <summary>Smooths sudden speed changes, as when a player is pushed or steered to the ball. The displayed body adapts within
    /// a tenth of a second and lags behind by at most 0.2 m.</summary>
    void SmoothSpeed(Vector3 newSpeed, float seconds)
    {
        newSpeed.Y = 0;
        offsetSpeed += speed - newSpeed;
        speed = newSpeed;
        Vector3 pull = offsetSpeed + smoothing * DisplayOffset;
        float fade = MathF.Exp(-smoothing * seconds);
        DisplayOffset = (DisplayOffset + pull * seconds) * fade;
        offsetSpeed = (offsetSpeed - smoothing * seconds * pull) * fade;
    }

    /// <summary>Keeps part of the previous body rotation in the first frames of a clip, depending on the request's
    /// `BlendWeight`.</summary>
    Quaternion TurnGently(Quaternion target, in Request request)
    {
        const float frames = 8, framesPerSecond = 30;
        float progress = Math.Clamp((request.Time / 10 - request.StartFrame) / frames, 0, 1);
        float oldWeight = MathF.Cos(progress * MathF.PI / 2) * request.BlendWeight / 2;
        return Quaternion.Slerp(target, boneRotations[SHumanoidInfo.Body],
            MathF.Pow(Math.Max(0, oldWeight), framesPerSecond * request.Elapsed / 1000));
    }

    /// <summary>Returns the maximum speed of a joint in radians per second. Running players turn their bodies more
    /// slowly.</summary>
    static float GetMaxTurnSpeed(int bone, bool runs) => MathF.PI * bone switch
    {
        SHumanoidInfo.LeftElbow or SHumanoidInfo.RightElbow or SHumanoidInfo.LeftKnee or SHumanoidInfo.RightKnee => 9,
        SHumanoidInfo.LeftAnkle or SHumanoidInfo.RightAnkle => 12,
        SHumanoidInfo.Body when runs => 3.5f,
        _ => 7.5f,
    };

    Quaternion LimitTurnSpeed(Quaternion target, int bone, bool runs, float seconds)
    {
        Quaternion before = boneRotations[bone];
        float dot = ClipQuaternionUtil.AlignQuaternion(ref before, target);
        float angle = 2 * MathF.Acos(Math.Min(dot, 1)), limit = GetMaxTurnSpeed(bone, runs) * seconds;
        return angle > limit ? Quaternion.Slerp(before, target, limit / angle) : target;
    }

    /// <summary>Returns a bone's rotation in the clip, relative to its parent bone or, for the body, relative to the
    /// pitch.</summary>
    Quaternion GetRotation(SceneClip.Track track, float time, float heading)
    {
        Quaternion rotation = BlendedTrackRotation(track, time);
        if (track.Bone == SHumanoidInfo.Body) return GetHeadingRotation(heading) * rotation;
        return track.Bone is SHumanoidInfo.LeftKnee or SHumanoidInfo.RightKnee ? LimitKnee(rotation) : rotation;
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

    /// <summary>Stops knees from bending forwards.</summary>
    static Quaternion LimitKnee(Quaternion rotation)
    {
        Vector3 angles = Maths.ToAngles(rotation);
        return angles.X > 0 ? Maths.FromAngles(new(-2, angles.Y, angles.Z)) : rotation;
    }
}
