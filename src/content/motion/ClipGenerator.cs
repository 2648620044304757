namespace Content;

/// <summary>Generates the clips of content/clips/list.txt from the strides and key poses in the same folder.</summary>
sealed class ClipGenerator
{
    public readonly BodyRig Figure;
    readonly List<Stride> strides, turned;
    readonly Dictionary<string, KeyPoses> scores;

    public ClipGenerator(string content)
    {
        Figure = new(File.ReadLines(Path.Combine(content, "rig.txt")));
        strides = Stride.Read(Path.Combine(content, "clips", "strides.txt"));
        turned = Stride.Read(Path.Combine(content, "clips", "turned.txt"));
        scores = KeyPoses.Read(Directory.EnumerateFiles(Path.Combine(content, "clips", "poses"), "*.txt")
            .Order(StringComparer.Ordinal));
    }

    public ClipFile Make(ClipSpec plan)
    {
        if (scores.GetValueOrDefault(plan.Name) is { IsOverlay: false } score) return FromKeyPoses(plan, score);
        RootPath path = PathOf(plan);
        Pose[] poses = plan.Body != 0 ? Turned(plan, path) : Running(plan, path);
        if (OverlayFor(plan) is { } over)
        {
            Point ball = plan.Touch < 0 ? default : Ball(plan, poses).First().Item2 - path.At(plan.Touch);
            var gesture = new AnimationOverlay(Figure, over, path, plan.Touch, ball);
            for (int f = 0; f < poses.Length; f++) gesture.Apply(poses[f], f);
        }
        else if (plan.Touch >= 0 || plan.Type is not "movement") throw new FormatException($"{plan.Name} has no key poses");
        FixFacing(plan, poses);
        return ClipFile.From(plan, poses, Ball(plan, poses));
    }

    /// <summary>The overlay whose name is the longest beginning of the clip's name.</summary>
    KeyPoses? OverlayFor(ClipSpec plan) => scores.Values.Where(s => s.IsOverlay && plan.Name.StartsWith(s.Name, StringComparison.Ordinal))
        .MaxBy(s => s.Name.Length);

    ClipFile FromKeyPoses(ClipSpec plan, KeyPoses score)
    {
        // A slide tackle turns towards the ball within its first step.
        double turn = plan.Type == "sliding" ? plan.Turn : 0;
        var path = new RootPath(plan.Frames, score.Speeds.Empty ? _ => 0 : score.Speeds.At, f => turn * Ease.Smooth(f / 10));
        var player = new KeyPosePlayer(Figure, score, path, plan.Touch, (root, speed) => plan.Ball switch
        {
            "low3" or "low5" => root + AtFoot(plan, speed, 0.16),
            "high" => root + new Point(0, -0.15, 1.6),
            _ => BallPosition(plan) + (plan.Type == "deflect" ? default : root),
        });
        Pose[] poses = [.. Enumerable.Range(0, plan.Frames).Select(f => player.At(f))];
        FixFacing(plan, poses);
        return ClipFile.From(plan, poses, Ball(plan, poses));
    }

    /// <summary>Computes speed and heading. Clips with a ball keep both until just before the touch, so that the foot meets the
    /// ball.</summary>
    static RootPath PathOf(ClipSpec plan)
    {
        double from = plan.Touch >= 0 ? plan.Touch - 4 : 4, to = plan.Touch >= 0 ? plan.Frames - 2 : plan.Frames - 6;
        double Progress(double frame) => Ease.Smooth((frame - from) / (to - from));
        // Players brake into a sharp turn and accelerate out of it.
        double brake = plan.Type == "ballcontrol" && plan.StartSpeed > 0 && plan.EndSpeed > 0 && plan.Turn >= 90
            ? 0.65 * (1 - Math.Cos(plan.Turn * Ease.Radians)) / 2 : 0;
        double Speed(double frame)
        {
            double share = Progress(frame);
            // The match blends a player's own speed into that of the clip with the same curve: a jogging player keeps his pace.
            if (plan.HasEarlySpeedChange) return plan.EndSpeed + (plan.StartSpeed - plan.EndSpeed) * Math.Max(0, 1 - frame * frame / 81)
                - 4 * brake * share * (1 - share) * plan.EndSpeed;
            return Ease.Mix(plan.StartSpeed, plan.EndSpeed, share) * (1 - 4 * brake * share * (1 - share));
        }
        return new(plan.Frames, Speed, f => plan.Turn * Progress(f),
            f => new(0, -plan.Step * Ease.Smooth((f - 4) / (plan.Touch + 2)), 0),
            plan.HasEarlySpeedChange ? f => Math.Min(Speed(f), plan.EndSpeed) : null);
    }

    Pose[] Running(ClipSpec plan, RootPath path)
    {
        int strides = plan.Frames / 50 + 4;
        double[] left = plan.Left, right = plan.Right;
        if (left.Length == 0) left = [.. Enumerable.Range(-1, strides).Select(i => i * 50.0 + 25)];
        if (right.Length == 0) right = [.. Enumerable.Range(-1, strides).Select(i => i * 50.0)];
        double? lift = plan.Touch >= 0 && !plan.LeftFoot ? plan.Touch - 14 : null;
        var runner = new Locomotion(Figure, this.strides, path, left, right, lift);
        return [.. Enumerable.Range(0, plan.Frames).Select(f => runner.At(f))];
    }

    Pose[] Turned(ClipSpec plan, RootPath path)
    {
        Stride stride = turned.First(s => s.Body == Math.Abs(plan.Body) && s.Speed == plan.StartSpeed);
        return [.. Enumerable.Range(0, plan.Frames).Select(f =>
        {
            var pose = new Pose();
            double at = plan.Body < 0 ? f + 25 : f;
            stride.Trunk(pose, at);
            stride.Leg(pose, true, at);
            stride.Leg(pose, false, at);
            if (plan.Body < 0) pose = pose.Mirrored();
            pose.Root += path.At(f);
            return pose;
        })];
    }

    static Point BallPosition(ClipSpec plan)
    {
        string[] f = plan.Ball.Split(',');
        var place = new Point(Wave.Number(f[0]), Wave.Number(f[1]), Wave.Number(f[2]));
        return plan.Type == "sliding" ? Rotation.AboutZ(plan.Turn) * place : place;
    }

    /// <summary>Where a player wants the ball at his kicking foot, relative to the root: further ahead the faster he
    /// runs.</summary>
    static Point AtFoot(ClipSpec plan, double speed, double height) =>
        new(plan.LeftFoot ? 0.10 : -0.10, plan.HasEarlySpeedChange ? -0.70 : -Math.Min(0.34 + 0.066 * speed, 0.70), height);

    static IEnumerable<(int, Point)> Ball(ClipSpec plan, Pose[] poses)
    {
        if (plan.Touch < 0) yield break;
        double[] heights = [0.16, 0.55, 1.0, 1.35, 1.65];
        int touch = plan.Touch;
        Point Root(int f) => f >= 0 && f < poses.Length ? poses[f].Root.Flat
            : throw new FormatException($"{plan.Name}: the ball is touched in frame {f} of {poses.Length}");
        double speed = (Root(touch) - Root(touch - 1)).Length * 100;
        switch (plan.Ball)
        {
            case "low3" or "low5":
                for (int i = 0; i < (plan.Ball == "low3" ? 3 : 5); i++)
                    yield return (touch + i, Root(touch + i) + AtFoot(plan, speed, heights[i]));
                break;
            case "high":
                yield return (touch, Root(touch) + new Point(0, -0.15, 1.6));
                yield return (touch + 2, Root(touch + 2) + new Point(0, -0.15, 2.1));
                break;
            default:
                Point place = BallPosition(plan);
                int keys = plan.Ball.Split(',') is [_, _, _, var count] ? int.Parse(count) : 1;
                for (int i = 0; i < keys; i++)
                    yield return (touch + i, place + (plan.Type == "deflect" ? default : Root(touch + i)));
                break;
        }
    }

    /// <summary>Makes the facing in the first and last frame exact, because the match derives the direction of the clip from
    /// them.</summary>
    static void FixFacing(ClipSpec plan, Pose[] poses)
    {
        // A half-turn is made slightly smaller and starts slightly turned to its side; otherwise its direction would be
        // ambiguous.
        double turn = plan.KickAngle != null ? 0 : Math.Clamp(plan.Turn, -179.7, 179.7);
        double startAngle = Math.Abs(turn) > 179 ? 0.2 * Math.Sign(turn) : 0;
        Face(poses[0], plan.Body + startAngle);
        Face(poses[^1], turn + plan.Body);

        static void Face(Pose pose, double yaw)
        {
            for (int round = 0; round < 4; round++)
                pose[Joint.Body] = (Rotation.AboutZ(yaw - pose[Joint.Body].Yaw) * pose[Joint.Body]).Unit;
        }
    }
}
