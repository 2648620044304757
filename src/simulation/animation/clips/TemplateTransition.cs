namespace Simulation;

/// <summary>Generates a clip that blends from one template to another while turning.</summary>
sealed class TemplateTransition
{
    /// <summary>Duration of the blend in frames.</summary>
    const int blendFrames = 22;
    static readonly int[] rootFrames = [1, 2, 6, 10, 14, 18, 22, 23];
    static readonly SFix leanPerSpeed = new(1, 1000);

    readonly AnimClip start, end;
    readonly SFix turn;
    readonly int startGait, endGait;
    readonly SFix speedLevel;
    readonly FixVector3 startVelocity, endVelocity, velocityChange;
    /// <summary>Blend weights by frame, shared by all tracks except "body".</summary>
    readonly Dictionary<int, SFix> weights = new();

    public TemplateTransition(AnimClip start, AnimClip end, SFix turn)
    {
        (this.start, this.end, this.turn) = (start, end, turn);
        startGait = (int)AnimationLibrary.GetSpeedClassA(start.GetStartSpeed());
        endGait = (int)AnimationLibrary.GetSpeedClassA(end.GetEndSpeed());
        speedLevel = SFixMath.InverseLerp(startGait + endGait, 0, 6);
        startVelocity = start.GetStartVelocity();
        endVelocity = end.GetEndVelocity().RotateXY(turn);
        velocityChange = (endVelocity - startVelocity) * 4;
    }

    /// <summary>Creates the clip, with the same tracks as `pattern`.</summary>
    public AnimClip CreateClip(AnimClip pattern)
    {
        var clip = new AnimClip(pattern);
        clip.Rename($"autogen [v{startGait} b{Degrees(start.GetStartFacing())}] => " +
            $"[v{endGait} b{Degrees(end.GetEndFacingOffset())} a{Degrees(turn)}]");
        clip.Info.priority = 1;

        List<AnimClipTrack> tracks = clip.GetTracks();
        for (int t = 0; t < tracks.Count; t++)
        {
            AnimClipTrack startTrack = start.FindTrack(tracks[t].name)!, endTrack = end.FindTrack(tracks[t].name)!;
            int[] frames = MergeFrames(startTrack.keyFrames, endTrack.keyFrames, t == 0 ? rootFrames : []);
            if (t == 0) tracks[t].SetKeys(frames, BlendRoot(frames));
            else tracks[t].SetKeys(frames, BlendBone(frames, startTrack, endTrack, t == 1));
        }
        clip.UpdateFrameCount();
        clip.InvalidateCachedValues();
        return clip;
    }

    FixVector3[] BlendRoot(int[] frames)
    {
        var positions = new FixVector3[frames.Length];
        FixVector3 root = default;
        int previous = 0;
        for (int i = 0; i < frames.Length; i++)
        {
            int frame = frames[i], passed = frame - previous;
            previous = frame;
            SFix weight = WeightAt(frame), rest = SFix.kOne - weight;
            root += startVelocity * passed / 100 * rest + endVelocity * passed / 100 * weight;
            SFix height = SFix.FromInt(start.SampleRoot(frame).z) * rest + SFix.FromInt(end.SampleRoot(frame).z) * weight;
            positions[i] = root.WithZ((long)height);
        }
        return positions;
    }

    FixQuaternion[] BlendBone(int[] frames, AnimClipTrack startTrack, AnimClipTrack endTrack, bool isBody)
    {
        FixVector3 lean = velocityChange;
        var rotations = new FixQuaternion[frames.Length];
        for (int i = 0; i < frames.Length; i++)
        {
            int frame = frames[i];
            start.SampleTrackKeys(startTrack, frame, out FixQuaternion startRotation, out _, true, false);
            end.SampleTrackKeys(endTrack, frame, out FixQuaternion endRotation, out _, true, false);
            rotations[i] = isBody
                ? TurnBody(frame, startRotation, endRotation, ref lean)
                : startRotation.Slerp(WeightAt(frame), endRotation);
        }
        return rotations;
    }

    FixQuaternion TurnBody(int frame, FixQuaternion startRotation, FixQuaternion endRotation, ref FixVector3 lean)
    {
        SFix progress = Progress(frame);
        SFix weight = BlendWeight(progress, lean);
        SFix turned = turn * (weight * SFix.kDotSeven + progress * SFix.kDotThree);
        FixVector3 velocity = startVelocity * (SFix.kOne - weight) + endVelocity * weight;
        // The lean decreases from key to key.
        lean *= SFix.kHalf + SFix.kHalf * velocity.Magnitude() / 80000;
        return Lean(lean, progress)
            * (FixQuaternion.SetAngleAxis(turned, SVector3.SV001) * startRotation.Slerp(weight, endRotation));
    }

    static SFix Progress(int frame) => SFix.Clamp(frame - 1, 0, blendFrames) / blendFrames;

    SFix WeightAt(int frame) => weights.TryGetValue(frame, out SFix weight)
        ? weight
        : weights[frame] = BlendWeight(Progress(frame), velocityChange);

    /// <summary>Returns the weight of the end template. The faster the movement and the bigger the change, the later and quicker
    /// the blend.</summary>
    SFix BlendWeight(SFix progress, FixVector3 change)
    {
        SFix exponent = SFix.kDotThree + SFix.kDotFour * speedLevel
            + SFix.kDotThree * SFixMath.InverseLerpLong(change.Magnitude(), 0, 200000);
        return SFixMath.SineEaseBlend(SFix.Pow(progress, exponent), SFix.kDotSeven);
    }

    /// <summary>Merges lists of frame numbers in ascending order, without duplicates.</summary>
    static int[] MergeFrames(int[] first, int[] second, int[] extra)
    {
        if (extra.Length == 0 && first.AsSpan().SequenceEqual(second)) return first;
        int[] all = [.. first, .. second, .. extra];
        Array.Sort(all);
        int count = 0;
        foreach (int frame in all)
            if (count == 0 || all[count - 1] != frame) all[count++] = frame;
        return all[..count];
    }

    /// <summary>Returns a rotation that leans the body into a change of velocity, most strongly halfway through the
    /// blend.</summary>
    static FixQuaternion Lean(FixVector3 lean, SFix progress)
    {
        SFix angle = lean.Magnitude().ToMetres() * leanPerSpeed
            * (SFix.kHalf + SFix.kHalf * SFix.Sin(progress * SFix.kPi));
        return FixQuaternion.SetAngleAxis(angle, SVector3.SV010.GetRotated2D(lean.NormalizedOr(default).HeadingAngle()));
    }

    static SFix Degrees(SFix angle) => angle / SFix.kPi * 180;
}
