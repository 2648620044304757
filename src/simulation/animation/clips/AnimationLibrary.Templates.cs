namespace Simulation;

/// Clips that join one way of running to another are made here, from pairs of templates.
public sealed partial class AnimationLibrary
{
    /// Frames over which one template gives way to the other.
    const int blendFrames = 22;
    static readonly int[] rootFrames = [1, 2, 6, 10, 14, 18, 22, 23];
    static readonly SFix margin = new(1, 100);
    static readonly SFix leanPerSpeed = new(1, 1000);

    /// 0, then an eighth, a quarter, three eighths and nearly half of a turn, each to the left and to the right.
    public static SFix GetTurnAngle(int index)
    {
        SFix angle = ((index + 1) / 2) switch
        {
            1 => SFix.Lerp(SFix.kPi, 25, 100),
            2 => SFix.kPiOver2,
            3 => SFix.Lerp(SFix.kPi, 75, 100),
            4 => SFix.Lerp(SFix.kPi, 99, 100),
            _ => default,
        };
        return SFixMath.IsOdd(index) ? angle : -angle;
    }

    /// Every start with every end and every turn that a body can do in a quarter of a second.
    public static List<AnimClip> GenerateTemplateClips(IReadOnlyList<AnimClip> templates)
    {
        const int turns = 9;
        var joints = new List<(AnimClip Start, AnimClip End, SFix Turn)>();
        // The second template is the pattern of all that are made.
        if (templates.Count >= 2)
            foreach (AnimClip start in templates)
                foreach (AnimClip end in templates)
                    for (int i = 0; i < turns; i++)
                        if (CanJoin(start, end, GetTurnAngle(i))) joints.Add((start, end, GetTurnAngle(i)));

        var result = new AnimClip[joints.Count];
        Parallel.For(0, result.Length, i => result[i] = Join(templates[1], joints[i].Start, joints[i].End, joints[i].Turn));
        return [.. result];
    }

    static int StartGait(AnimClip clip) => (int)GetSpeedClassA(clip.GetStartSpeed());
    static int EndGait(AnimClip clip) => (int)GetSpeedClassA(clip.GetEndSpeed());

    static bool CanJoin(AnimClip start, AnimClip end, SFix turn)
    {
        int from = StartGait(start), to = EndGait(end);
        SFix quarter = SFix.kPi / 4 + margin;
        SFix offset = end.GetEndFacingOffset(), size = SFix.Abs(turn);
        if (to - from > 1) return false;
        if (from == (int)Gait.Sprint && to == (int)Gait.Dribble && (SFix.Abs(offset) > quarter || size > quarter)) return false;
        if (from > 0 && to > 0 && size > SFix.kPiOver2 + margin) return false;
        if (from + to >= 5 && size > quarter) return false;
        SFix bodyTurn = SFixMath.Wrap(-SFix.kPi, SFix.kPi, offset - start.GetStartFacing());
        return SFix.Abs(turn + bodyTurn) <= SFix.kPi + margin;
    }

    static AnimClip Join(AnimClip pattern, AnimClip start, AnimClip end, SFix turn)
    {
        int from = StartGait(start), to = EndGait(end);
        var clip = new AnimClip(pattern);
        clip.Rename($"autogen [v{from} b{Degrees(start.GetStartFacing())}] => " +
            $"[v{to} b{Degrees(end.GetEndFacingOffset())} a{Degrees(turn)}]");
        clip.Info.priority = 1;

        FixVector3 startVelocity = start.GetStartVelocity();
        FixVector3 endVelocity = end.GetEndVelocity().RotateXY(turn);
        SFix speedLevel = SFixMath.InverseLerp(from + to, 0, 6);
        FixVector3 change = (endVelocity - startVelocity) * 4;
        // Every bone but the body blends alike.
        var weights = new Dictionary<int, SFix>();
        SFix WeightAt(int frame) => weights.TryGetValue(frame, out SFix weight)
            ? weight
            : weights[frame] = BlendWeight(Progress(frame), speedLevel, change);

        List<AnimClipTrack> tracks = clip.GetTracks();
        for (int t = 0; t < tracks.Count; t++)
        {
            AnimClipTrack startTrack = start.FindTrack(tracks[t].name)!, endTrack = end.FindTrack(tracks[t].name)!;
            int[] frames = UniteFrames(startTrack.keyFrames, endTrack.keyFrames, t == 0 ? rootFrames : []);
            if (t == 0)
            {
                tracks[t].SetKeys(frames, JoinRoots(frames));
                continue;
            }
            FixVector3 lean = change;
            var rotations = new FixQuaternion[frames.Length];
            for (int i = 0; i < frames.Length; i++)
            {
                int frame = frames[i];
                start.SampleTrackKeys(startTrack, frame, out FixQuaternion startRotation, out _, true, false);
                end.SampleTrackKeys(endTrack, frame, out FixQuaternion endRotation, out _, true, false);
                if (t != 1)
                {
                    rotations[i] = startRotation.Slerp(WeightAt(frame), endRotation);
                    continue;
                }
                SFix progress = Progress(frame);
                SFix weight = BlendWeight(progress, speedLevel, lean);
                SFix turned = turn * (weight * SFix.kDotSeven + progress * SFix.kDotThree);
                FixVector3 velocity = startVelocity * (SFix.kOne - weight) + endVelocity * weight;
                // Less and less, from key to key.
                lean *= SFix.kHalf + SFix.kHalf * velocity.Magnitude() / 80000;
                rotations[i] = Lean(lean, progress)
                    * (FixQuaternion.SetAngleAxis(turned, SVector3.SV001) * startRotation.Slerp(weight, endRotation));
            }
            tracks[t].SetKeys(frames, rotations);
        }
        clip.Lengthen();
        clip.InvalidateCachedValues();
        return clip;

        FixVector3[] JoinRoots(int[] frames)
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
    }

    static SFix Progress(int frame) => SFix.Clamp(frame - 1, 0, blendFrames) / blendFrames;

    /// How much of the second clip shows. Faster and bigger changes start later and go quicker.
    static SFix BlendWeight(SFix progress, SFix speedLevel, FixVector3 change)
    {
        SFix exponent = SFix.kDotThree + SFix.kDotFour * speedLevel
            + SFix.kDotThree * SFixMath.InverseLerpLong(change.Magnitude(), 0, 200000);
        return SFixMath.SineEaseBlend(SFix.Pow(progress, exponent), SFix.kDotSeven);
    }

    /// Ascending, each frame once.
    static int[] UniteFrames(int[] first, int[] second, int[] extra)
    {
        if (extra.Length == 0 && first.AsSpan().SequenceEqual(second)) return first;
        int[] all = [.. first, .. second, .. extra];
        Array.Sort(all);
        int count = 0;
        foreach (int frame in all)
            if (count == 0 || all[count - 1] != frame) all[count++] = frame;
        return all[..count];
    }

    /// The body leans into a change of velocity, most in the middle of it.
    static FixQuaternion Lean(FixVector3 lean, SFix progress)
    {
        SFix angle = SFix.FromInt(lean.Magnitude()) / 10000 * leanPerSpeed
            * (SFix.kHalf + SFix.kHalf * SFix.Sin(progress * SFix.kPi));
        return FixQuaternion.SetAngleAxis(angle, SVector3.SV010.GetRotated2D(lean.NormalizedOr(default).HeadingAngle()));
    }

    static SFix Degrees(SFix angle) => angle / SFix.kPi * 180;
}
