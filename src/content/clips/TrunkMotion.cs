namespace Content;

/// <summary>How root and trunk move between the key poses of a clip.</summary>
sealed class TrunkMotion
{
    readonly KeyPoses keyPoses;
    readonly RootPath path;
    readonly int frames;
    /// <summary>Offset from the path, and height, in metres.</summary>
    readonly MonotoneCurve[] root = MonotoneCurve.CreateMany(3);
    /// <summary>Angles about the three axes in degrees.</summary>
    readonly MonotoneCurve[] body = MonotoneCurve.CreateMany(3), middle = MonotoneCurve.CreateMany(3),
        neck = MonotoneCurve.CreateMany(3);
    readonly MonotoneCurve hipTurn = new();
    /// <summary>Keys in which the body lies on the ground. Their height depends on the limbs.</summary>
    public readonly SortedSet<int> LyingFrames = [];

    public TrunkMotion(KeyPoses keyPoses, RootPath path, int touch)
    {
        (this.keyPoses, this.path, frames) = (keyPoses, path, path.Frames);
        Point sequenceStart = default, previous = default;
        bool inSequence = false;
        foreach (var (frame, columns, isRelative) in keyPoses.Rows)
        {
            if (frame >= frames) continue;
            try { AddRow(frame, columns, isRelative); }
            catch (FormatException wrong) { throw new FormatException($"{keyPoses.Name}, frame {frame}: {wrong.Message}"); }
        }
        AddHipTurn(touch);

        void AddRow(int frame, string[] columns, bool isRelative)
        {
            if (isRelative && !inSequence) sequenceStart = previous;
            inSequence = isRelative;
            if (columns[KeyPoses.Root] is { } root)
            {
                string[] f = root.Split(',');
                Point position = new(Number.Parse(f[0]) / 100, f.Length > 1 ? Number.Parse(f[1]) / 100 : 0, 0);
                if (isRelative) position += sequenceStart;
                previous = position;
                this.root[0].Add(frame, position.X);
                this.root[1].Add(frame, position.Y);
                if (f.Length > 2 && f[2] == "g") { LyingFrames.Add(frame); this.root[2].Add(frame, -0.7); }
                else this.root[2].Add(frame, f.Length > 2 ? Number.Parse(f[2]) / 100 : 0);
            }
            Add(body, frame, columns[KeyPoses.Body]);
            Add(middle, frame, columns[KeyPoses.Middle]);
            Add(neck, frame, columns[KeyPoses.Neck]);
        }
    }

    static void Add(MonotoneCurve[] into, int frame, string? text)
    {
        if (text == null) return;
        Point angles = KeyPoses.ParsePoint(text);
        into[0].Add(frame, angles.X);
        into[1].Add(frame, angles.Y);
        into[2].Add(frame, angles.Z);
    }

    /// <summary>Turns the hips along with a ball that is played to the side, and then back.</summary>
    void AddHipTurn(int touch)
    {
        if (keyPoses.BallAngle == 0) return;
        double d = keyPoses.BallAngle;
        hipTurn.Add(touch - 12, 0.22 * d);
        hipTurn.Add(touch - 6, 0.4 * d);
        hipTurn.Add(touch, 0.68 * d);
        hipTurn.Add(touch + 5, 0.8 * d);
        hipTurn.Add(Math.Min(frames - 2, touch + 22), 0);
        hipTurn.Add(0, 0);
    }

    /// <summary>Position of the root over the ground.</summary>
    public Point Root(double frame) =>
        path.At(frame) + Rotation.AboutZ(path.Heading(frame)) * new Point(Offset(0, frame), Offset(1, frame), 0);

    /// <summary>Offset of the root from the path, in metres. It is constant over the first two and the last two frames, from
    /// which the match derives the speed: there, only the path moves the root.</summary>
    double Offset(int axis, double frame)
    {
        if (frame <= 1) frame = 0;
        if (frame >= frames - 2) frame = frames - 1;
        return root[axis].At(frame);
    }

    /// <summary>Height of the root: in the air, on a parabola from take-off to landing.</summary>
    double Height(double frame)
    {
        const double halfGravity = 4.905;
        foreach (var (from, to) in keyPoses.Flights)
            if (frame > from && frame < to)
            {
                double a = root[2].At(from), b = root[2].At(to), t = (frame - from) / 100, all = (to - from) / 100;
                return Ease.Lerp(a, b, t / all) + halfGravity * t * (all - t);
            }
        return root[2].At(frame);
    }

    /// <summary>A pose of root and trunk, without limbs.</summary>
    public Pose At(double frame)
    {
        var pose = new Pose { Root = Root(frame) + new Point(0, 0, Height(frame)) };
        double delay = Math.Min(1, Math.Min(frame, frames - 1 - frame) / 6);
        pose[Joint.Body] = Rotation.AboutZ(path.Heading(frame) + hipTurn.At(frame)) * Turn(body, frame);
        pose[Joint.Middle] = Turn(middle, frame - delay);
        pose[Joint.Neck] = Turn(neck, frame - delay);
        return pose;

        static Rotation Turn(MonotoneCurve[] angles, double frame) =>
            Rotation.AboutZ(angles[2].At(frame)) * Rotation.AboutY(angles[1].At(frame)) * Rotation.AboutX(angles[0].At(frame));
    }

    /// <summary>Lowers the root at a key.</summary>
    public void Lower(int frame, double metres) => root[2].Add(frame, root[2].At(frame) - metres);

    /// <summary>Whether the body lies on the ground in the keys before and after a frame.</summary>
    public bool IsLying(double frame)
    {
        int before = LyingFrames.Where(f => f <= frame).DefaultIfEmpty(-1).Max(),
            after = LyingFrames.Where(f => f >= frame).DefaultIfEmpty(-1).Min();
        return before >= 0 && after >= 0
            && !keyPoses.Rows.Any(row => row.Frame > before && row.Frame < after && row.Columns[KeyPoses.Root] != null);
    }
}
