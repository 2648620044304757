namespace Content;

/// Makes the clips of content/clips/list.txt from the strides and key poses beside it.
sealed class ClipMaker
{
    public readonly Figure Figure;
    readonly List<Stride> _strides, _turned;
    readonly Dictionary<string, Score> _scores;

    public ClipMaker(string content)
    {
        Figure = new(File.ReadLines(Path.Combine(content, "rig.txt")));
        _strides = Stride.Read(Path.Combine(content, "clips", "strides.txt"));
        _turned = Stride.Read(Path.Combine(content, "clips", "turned.txt"));
        _scores = Score.Read(Directory.EnumerateFiles(Path.Combine(content, "clips", "poses"), "*.txt").Order(StringComparer.Ordinal));
    }

    public ClipFile Make(ClipPlan plan)
    {
        if (_scores.GetValueOrDefault(plan.Name) is { Over: false } score) return Played(plan, score);
        RootPath path = WayOf(plan);
        Pose[] poses = plan.Body != 0 ? Turned(plan, path) : Running(plan, path);
        if (Over(plan) is { } over)
        {
            Point ball = plan.Touch < 0 ? default : Ball(plan, poses).First().Item2 - path.At(plan.Touch);
            var gesture = new Gesture(Figure, over, path, plan.Touch, ball);
            for (int f = 0; f < poses.Length; f++) gesture.Apply(poses[f], f);
        }
        else if (plan.Touch >= 0) Reach(plan, path, poses);
        if (plan.Type == "trip" && plan.Frames > 100) Fall(plan, poses);
        if (plan.Held) Hold(poses);
        Exact(plan, path, poses);
        return ClipFile.From(plan, poses, Ball(plan, poses));
    }

    /// The gesture with the longest name that the clip's name begins with.
    Score? Over(ClipPlan plan) => _scores.Values.Where(s => s.Over && plan.Name.StartsWith(s.Name, StringComparison.Ordinal))
        .MaxBy(s => s.Name.Length);

    ClipFile Played(ClipPlan plan, Score score)
    {
        RootPath path = score.Speeds.Empty
            ? new(plan.Frames, _ => 0, _ => 0)
            : new(plan.Frames, score.Speeds.At, _ => 0);
        var player = new ScorePlayer(Figure, score, path, plan.Touch, (root, speed) => plan.Ball switch
        {
            "low3" or "low5" => root + AtFoot(plan, speed, 0.16),
            "high" => root + new Point(0, -0.15, 1.6),
            _ => Place(plan.Ball) + (plan.Type == "deflect" ? default : root),
        });
        Pose[] poses = [.. Enumerable.Range(0, plan.Frames).Select(f => player.At(f))];
        Exact(plan, path, poses);
        return ClipFile.From(plan, poses, Ball(plan, poses));
    }

    /// Speed and heading: ball clips keep both until just before the touch, so that the foot is where the ball will be.
    static RootPath WayOf(ClipPlan plan)
    {
        int n = plan.Frames;
        bool keeper = plan.Type == "deflect";
        double from = keeper ? plan.Touch : plan.Early ? 4 : plan.Touch - 4, to = plan.Early && !keeper ? n - 6 : n - 2;
        if (plan.Type == "movement" && plan.Frames == 25) (from, to) = (1, 23);
        if (keeper) to = Math.Min(n - 6, from + 40);
        double turn = plan.Kick != null ? 0 : plan.Turn;
        Func<double, Point>? aside = null;
        if (keeper && plan.Start == 0)
        {
            Point ball = Place(plan.Ball);
            double dive = plan.Name.Contains("2side") ? 0.5 : plan.Name.Contains("3dive") ? 0.45 : ball.X > 1.8 ? 0.65 : 0;
            aside = f => new(ball.X * dive * Ease.Smooth((f - 6) / 36), 0, 0);
        }
        else if (plan.Start == 0 && plan.Touch >= 0)
        {
            double step = plan.Type switch { "interfere" => 0.25, "trap" => 0.27, "ballcontrol" => 0, _ => plan.Ball == "low3" ? 0.15 : 0 };
            aside = f => new(0, -step * Ease.Smooth((f - 4) / (plan.Touch + 2)), 0);
        }
        return new(n, f => Ease.Mix(plan.Start, plan.End, Ease.Smooth((f - from) / (to - from))),
            f => turn * Ease.Smooth((f - from) / (to - from)), aside);
    }

    Pose[] Running(ClipPlan plan, RootPath path)
    {
        int strides = plan.Frames / 50 + 4;
        double[] left = plan.Left, right = plan.Right;
        if (left.Length == 0) left = [.. Enumerable.Range(-1, strides).Select(i => i * 50.0 + 25)];
        if (right.Length == 0) right = [.. Enumerable.Range(-1, strides).Select(i => i * 50.0)];
        double? lift = plan.Touch >= 0 ? plan.Touch - 14 : null;
        var runner = new Runner(Figure, _strides, path, left, right, lift);
        return [.. Enumerable.Range(0, plan.Frames).Select(f => runner.At(f))];
    }

    Pose[] Turned(ClipPlan plan, RootPath path)
    {
        Stride stride = _turned.First(s => s.Body == Math.Abs(plan.Body) && s.Speed == plan.Start);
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

    static Point Place(string text)
    {
        string[] f = text.Split(',');
        return new(Wave.Number(f[0]), Wave.Number(f[1]), Wave.Number(f[2]));
    }

    /// Where a footballer likes the ball at his right foot: further ahead the faster he runs.
    static Point AtFoot(ClipPlan plan, double speed, double height) => new(plan.LeftFoot ? 0.10 : -0.10, -Math.Min(0.34 + 0.066 * speed, 0.70), height);

    static IEnumerable<(int, Point)> Ball(ClipPlan plan, Pose[] poses)
    {
        if (plan.Touch < 0) yield break;
        double[] heights = [0.16, 0.55, 1.0, 1.35, 1.65];
        int touch = plan.Touch;
        Point Root(int f) => poses[f].Root.Flat;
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
                Point place = Place(plan.Ball);
                int keys = plan.Ball.Split(',') is [_, _, _, var count] ? int.Parse(count) : 1;
                for (int i = 0; i < keys; i++)
                    yield return (touch + i, place + (plan.Type == "deflect" ? default : Root(touch + i)));
                break;
        }
    }

    void Reach(ClipPlan plan, RootPath path, Pose[] poses)
    {
        Point ball = Ball(plan, poses).First().Item2;
        Point way = ball - path.At(plan.Touch);
        bool hands = plan.Type == "deflect" || plan.Name.EndsWith("hands") && plan.Type == "shortpass";
        for (int f = Math.Max(0, plan.Touch - 16); f < Math.Min(poses.Length, plan.Touch + 14); f++)
        {
            double weight = Ease.Bell(f - plan.Touch, f < plan.Touch ? 16 : 14);
            Pose pose = poses[f];
            Point target = path.At(f) + way;
            if (hands)
            {
                Point chest = path.At(f) + new Point(0, 0, 1.0);
                Point side = (target - chest).Unit;
                if (way.Length > 1.6 || way.Z < 0.8)
                {
                    Turn lean = Turn.Mix(Turn.None, Turn.Between(new(0, 0, 1), side), weight * 0.9);
                    pose[Joint.Body] = lean * pose[Joint.Body];
                    pose.Root -= new Point(0, 0, Math.Max(0, 0.9 - target.Z) * 0.7 * weight);
                }
                foreach (bool left in new[] { true, false })
                {
                    Placed at = Figure.Place(pose);
                    Figure.Arm(pose, left, Point.Mix(at.Hand(left), target, weight));
                }
            }
            else if (plan.Ball != "high")
            {
                Placed at = Figure.Place(pose);
                Point ankle = Point.Mix(at[Joint.RightAnkle], target + new Point(0.02, 0.31, -0.04), weight);
                Figure.Leg(pose, false, ankle, Turn.Mix(at.Facing(Joint.RightAnkle), Turn.AboutZ(path.Heading(f)), weight));
            }
        }
    }

    static void Fall(ClipPlan plan, Pose[] poses)
    {
        double way = plan.Name.Contains("front") ? 80 : -80, up = plan.Frames * 0.75;
        for (int f = 0; f < poses.Length; f++)
        {
            double down = Ease.Smooth((f - 8) / 30.0) * Ease.Smooth((up - f) / 40);
            poses[f][Joint.Body] = poses[f][Joint.Body] * Turn.AboutX(way * down);
            poses[f].Root -= new Point(0, 0, 0.8 * down);
        }
    }

    static void Hold(Pose[] poses)
    {
        foreach (Pose pose in poses)
        {
            pose[Joint.LeftShoulder] = Turn.AboutX(-4) * Turn.AboutY(-4) * Turn.AboutZ(-15);
            pose[Joint.RightShoulder] = Turn.AboutX(-4) * Turn.AboutY(4) * Turn.AboutZ(15);
            pose[Joint.LeftElbow] = pose[Joint.RightElbow] = Turn.AboutX(-88);
        }
    }

    /// The match reads speed and facing off the first and last keys, so these are exact.
    static void Exact(ClipPlan plan, RootPath path, Pose[] poses)
    {
        double turn = plan.Kick != null ? 0 : plan.Turn;
        Face(poses[0], plan.Body);
        Face(poses[^1], turn + plan.Body);

        static void Face(Pose pose, double yaw)
        {
            for (int round = 0; round < 4; round++)
                pose[Joint.Body] = (Turn.AboutZ(yaw - pose[Joint.Body].Yaw) * pose[Joint.Body]).Unit;
        }
    }
}
