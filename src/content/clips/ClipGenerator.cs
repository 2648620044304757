/*
 * Turns a `ClipSpec` into a finished `ClipFile` by computing one pose for each frame. `Make`
 * prefers complete key poses with the clip's name; otherwise it computes a root path from the
 * speeds and the turn, moves the legs along it with running or turned strides, and lays an overlay
 * on top if the spec names one. Either way, `FixFacing` then corrects the first and last pose, and
 * `GetBallKeys` places the ball relative to the finished roots. The constructor loads the rig,
 * strides and key poses that all calls of `Make` share.
 */
namespace Content;

/// <summary>Generates the clips of content/clips/list.txt from the strides and key poses in the same folder.</summary>
sealed class ClipGenerator
{
    public readonly BodyRig Rig;
    readonly List<Stride> strides, turnedStrides;
    /// <summary>
    /// Contains both complete clips and overlays; `IsOverlay` tells them apart, and `Make` checks
    /// it in both lookups.
    /// </summary>
    readonly Dictionary<string, KeyPoses> keyPosesByName;

    public ClipGenerator(string content)
    {
        Rig = new(ContentFiles.ReadRig(content));
        strides = Stride.Read(Path.Combine(content, "clips", "strides.txt"));
        turnedStrides = Stride.Read(Path.Combine(content, "clips", "turned.txt"));
        // Ordinal sorting makes the reading order independent of the file system and the culture.
        keyPosesByName = KeyPoseReader.Read(Directory.EnumerateFiles(Path.Combine(content, "clips", "poses"), "*.txt")
            .Order(StringComparer.Ordinal));
    }

    public ClipFile Make(ClipSpec spec)
    {
        if (keyPosesByName.GetValueOrDefault(spec.Name) is { IsOverlay: false } keyPoses) return FromKeyPoses(spec, keyPoses);
        RootPath path = PathOf(spec);
        Pose[] poses = spec.BodyAngle != 0 ? MakeTurnedPoses(spec, path) : MakeRunningPoses(spec, path);
        // Without an overlay, only a movement without a touch can be made from strides alone;
        // everything else throws a `FormatException`.
        if (spec.Overlay != "")
        {
            if (keyPosesByName.GetValueOrDefault(spec.Overlay) is not { IsOverlay: true } overlayPoses)
                throw new FormatException($"clips/poses has no key poses \"over {spec.Overlay}\"");
            // The overlay needs the ball relative to the path at the touch. `First` runs the
            // iterator just up to its first key, which is the one in the touch frame.
            Point ball = spec.Touch < 0 ? default : GetBallKeys(spec, poses).First().Item2 - path.At(spec.Touch);
            var overlay = new AnimationOverlay(Rig, overlayPoses, path, spec.Touch, ball);
            for (int f = 0; f < poses.Length; f++) overlay.Apply(poses[f], f);
        }
        else if (spec.Touch >= 0 || spec.Type is not "movement") throw new FormatException("clips/poses has no key poses for it");
        // Has to come after the overlay, which may still move the body, and before the poses are
        // rounded into keys.
        FixFacing(spec, poses);
        return ClipFile.From(spec, poses, GetBallKeys(spec, poses));
    }

    ClipFile FromKeyPoses(ClipSpec spec, KeyPoses keyPoses)
    {
        // A slide tackle turns towards the ball within its first step.
        double turn = spec.Type == "sliding" ? spec.Turn : 0;
        // Without speeds the player stays on the spot. The turn of a slide tackle is spread over
        // the first 10 frames.
        var path = new RootPath(spec.Frames, keyPoses.Speeds.Empty ? _ => 0 : keyPoses.Speeds.At,
            f => turn * Ease.SmoothStep(f / 10));
        // Tells the animator where the ball is. These positions must agree with the first key of
        // `GetBallKeys`, including the heights 0.16 and 1.6, or the limb misses the ball. A
        // deflected ball has a fixed position, so the root is not added.
        var player = new KeyPoseAnimator(Rig, keyPoses, path, spec.Touch, (root, speed) => spec.Ball switch
        {
            "low3" or "low5" => root + GetBallAtFoot(spec, speed, 0.16),
            "high" => root + new Point(0, -0.15, 1.6),
            _ => ReadBallPosition(spec) + (spec.Type == "deflect" ? default : root),
        });
        Pose[] poses = [.. Enumerable.Range(0, spec.Frames).Select(f => player.At(f))];
        FixFacing(spec, poses);
        return ClipFile.From(spec, poses, GetBallKeys(spec, poses));
    }

    /// <summary>Computes speed and heading. Clips with a ball keep both until just before the touch, so that the foot meets the
    /// ball.</summary>
    static RootPath PathOf(ClipSpec spec)
    {
        // The change lasts from 4 frames before the touch to 2 before the end. With a touch in
        // frame 10 of 50 that is 6 to 48. Without a touch it lasts from frame 4 to `Frames` - 6,
        // so such a clip needs more than 10 frames.
        double from = spec.Touch >= 0 ? spec.Touch - 4 : 4, to = spec.Touch >= 0 ? spec.Frames - 2 : spec.Frames - 6;
        double Progress(double frame) => Ease.SmoothStep((frame - from) / (to - from));
        // Players brake into a sharp turn and accelerate out of it.
        double brake = spec.Type == "ballcontrol" && spec.StartSpeed > 0 && spec.EndSpeed > 0 && spec.Turn >= 90
            ? 0.65 * (1 - Math.Cos(spec.Turn * Ease.Degree)) / 2 : 0;
        // The term 4p(1 - p) is 0 at both ends of the change and 1 in its middle, so braking
        // leaves the start and end speeds alone. `brake` is 0.325 for a turn of 90 degrees and
        // 0.65 for 180, where the speed drops to 35 percent midway. An early speed change is over
        // in frame 9, where 1 - 81/81 reaches 0.
        double Speed(double frame)
        {
            double progress = Progress(frame);
            // The match uses the same curve to blend from a player's actual speed to that of the clip, so a jogging player keeps
            // his pace.
            if (spec.HasEarlySpeedChange)
                return spec.EndSpeed + (spec.StartSpeed - spec.EndSpeed) * Math.Max(0, 1 - frame * frame / 81)
                - 4 * brake * progress * (1 - progress) * spec.EndSpeed;
            return Ease.Lerp(spec.StartSpeed, spec.EndSpeed, progress) * (1 - 4 * brake * progress * (1 - progress));
        }
        // The step to the ball starts in frame 4 and ends 6 frames after the touch. With a touch
        // in frame 10, half of it is done by then: (10 - 4) / 12.
        return new(spec.Frames, Speed, f => spec.Turn * Progress(f),
            f => new(0, -spec.StepToBall * Ease.SmoothStep((f - 4) / (spec.Touch + 2)), 0),
            spec.HasEarlySpeedChange ? f => Math.Min(Speed(f), spec.EndSpeed) : null);
    }

    Pose[] MakeRunningPoses(ClipSpec spec, RootPath path)
    {
        // A stride cycle has 50 frames. The default times start one cycle before the clip and run
        // past its end, so that each frame lies between two of them. For 100 frames, the right
        // foot gets -50 to 200 and the left, half a cycle later, -25 to 225.
        int strides = spec.Frames / 50 + 4;
        double[] left = spec.Left, right = spec.Right;
        if (left.Length == 0) left = [.. Enumerable.Range(-1, strides).Select(i => i * 50.0 + 25)];
        if (right.Length == 0) right = [.. Enumerable.Range(-1, strides).Select(i => i * 50.0)];
        // Only a touch with the right foot passes a lift time, 14 frames before the touch.
        double? lift = spec.Touch >= 0 && !spec.LeftFoot ? spec.Touch - 14 : null;
        var locomotion = new Locomotion(Rig, this.strides, path, left, right, lift);
        return [.. Enumerable.Range(0, spec.Frames).Select(f => locomotion.At(f))];
    }

    Pose[] MakeTurnedPoses(ClipSpec spec, RootPath path)
    {
        // Angle and speed must equal those of a stride exactly; otherwise `First` throws.
        Stride stride = turnedStrides.First(s => s.BodyAngle == Math.Abs(spec.BodyAngle) && s.Speed == spec.StartSpeed);
        return [.. Enumerable.Range(0, spec.Frames).Select(f =>
        {
            var pose = new Pose();
            // Strides exist for positive angles only, so negative ones are mirrored. Mirroring
            // swaps the legs, and the shift by half a cycle of 50 frames restores their timing.
            double at = spec.BodyAngle < 0 ? f + 25 : f;
            stride.SetTrunk(pose, at);
            stride.SetLeg(pose, true, at);
            stride.SetLeg(pose, false, at);
            if (spec.BodyAngle < 0) pose = pose.Mirrored();
            // Added after mirroring, because the path already has its real direction.
            pose.Root += path.At(f);
            return pose;
        })];
    }

    /// <summary>
    /// Reads "x,y,z" and ignores a fourth field, which `GetBallKeys` uses as the number of keys.
    /// For a slide tackle the position turns with the player.
    /// </summary>
    static Point ReadBallPosition(ClipSpec spec)
    {
        string[] f = spec.Ball.Split(',');
        var position = new Point(Number.Parse(f[0]), Number.Parse(f[1]), Number.Parse(f[2]));
        return spec.Type == "sliding" ? Rotation.AboutZ(spec.Turn) * position : position;
    }

    /// <summary>Position of a ball that is played with the foot, relative to the root. The faster the player runs, the further
    /// ahead it is.</summary>
    static Point GetBallAtFoot(ClipSpec spec, double speed, double height) =>
        new(spec.LeftFoot ? 0.10 : -0.10, spec.HasEarlySpeedChange ? -0.70 : -Math.Min(0.34 + 0.066 * speed, 0.70), height);

    /// <summary>
    /// Runs lazily, so its exceptions appear while the keys are enumerated, and it uses the roots
    /// that the poses have at that time.
    /// </summary>
    static IEnumerable<(int, Point)> GetBallKeys(ClipSpec spec, Pose[] poses)
    {
        if (spec.Touch < 0) yield break;
        double[] heights = [0.16, 0.55, 1.0, 1.35, 1.65];
        int touch = spec.Touch;
        // Guards each key, not just the touch: "low5" with a touch in frame 47 of 50 fails at
        // frame 50.
        Point Root(int f) => f >= 0 && f < poses.Length ? poses[f].Root.Flat
            : throw new FormatException($"the ball is touched in frame {f} of {poses.Length}");
        // The distance covered in one frame times 100 frames per second. It needs the frame before
        // the touch, so a touch in frame 0 throws. At 5 m/s, `GetBallAtFoot` puts the ball 0.67 m
        // ahead; at 6 m/s the limit of 0.70 m applies.
        double speed = (Root(touch) - Root(touch - 1)).Length * 100;
        switch (spec.Ball)
        {
            case "low3" or "low5":
                for (int i = 0; i < (spec.Ball == "low3" ? 3 : 5); i++)
                    yield return (touch + i, Root(touch + i) + GetBallAtFoot(spec, speed, heights[i]));
                break;
            case "high":
                yield return (touch, Root(touch) + new Point(0, -0.15, 1.6));
                yield return (touch + 2, Root(touch + 2) + new Point(0, -0.15, 2.1));
                break;
            default:
                Point position = ReadBallPosition(spec);
                // Three fields give one key; a fourth, as in "0,-0.5,1,3", gives three in
                // consecutive frames, which follow the root unless the ball is deflected.
                int keys = spec.Ball.Split(',') is [_, _, _, var count] ? int.Parse(count) : 1;
                for (int i = 0; i < keys; i++)
                    yield return (touch + i, position + (spec.Type == "deflect" ? default : Root(touch + i)));
                break;
        }
    }

    /// <summary>Makes the facing in the first and last frame exact, because the match derives the direction of the clip from
    /// them.</summary>
    static void FixFacing(ClipSpec spec, Pose[] poses)
    {
        // A half-turn is made slightly smaller and starts slightly turned to its side; otherwise its direction would be
        // ambiguous.
        double turn = spec.KickAngle != null ? 0 : Math.Clamp(spec.Turn, -179.7, 179.7);
        // A turn of 180 degrees ends at 179.7 and starts at 0.2, which leaves 179.5 and thus a
        // clear side. The body angle is added at both ends and cancels out.
        double startAngle = Math.Abs(turn) > 179 ? 0.2 * Math.Sign(turn) : 0;
        Face(poses[0], spec.BodyAngle + startAngle);
        Face(poses[^1], turn + spec.BodyAngle);

        static void Face(Pose pose, double yaw)
        {
            // Each round turns the body about the vertical axis by what its yaw still lacks, so
            // later rounds remove what an earlier one left over.
            for (int round = 0; round < 4; round++)
                pose[Joint.Body] = (Rotation.AboutZ(yaw - pose[Joint.Body].Yaw) * pose[Joint.Body]).Unit;
        }
    }
}
