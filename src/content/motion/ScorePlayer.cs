/*
 * Interpolates the rows of a score into a pose of the whole body at any frame, on top of the path
 * of the root. The constructor prepares this in a fixed order: root and trunk tracks, the ball,
 * which needs the root, the limb keys, which need both, and then the joint angles at those keys.
 * `At` samples these tracks, sets the height of the body, and bends legs and arms again so that
 * planted feet and hands do not slide between keys. Only `At` and `Ball` are meant for each frame;
 * the tracks stay as the constructor left them.
 */
namespace Content;

/// <summary>Turns key poses into a pose for every frame. Planted feet and hands stay in place.</summary>
sealed class ScorePlayer
{
    /// <summary>A key of one limb: its joint angles, or the position to which the hand or foot is pinned.</summary>
    sealed class LimbKey
    {
        public int Frame;
        public double[]? Angles;
        public Point Spot;
        public double Yaw, Heel;
        /// <summary>
        /// `Same` means that the foot takes no step to get here from the key before. A `Touch` key
        /// reaches for the ball and is not `Pinned`.
        /// </summary>
        public bool Pinned, Same, Touch;
    }

    readonly Figure figure;
    readonly Score score;
    readonly RootPath path;
    readonly int frames;
    readonly Point ball;
    readonly double touch;
    /// <summary>
    /// `root` holds metres to the side, ahead and up, relative to the path; the others hold degrees
    /// about X, Y and Z.
    /// </summary>
    readonly Track[] root = Tracks(3), body = Tracks(3), middle = Tracks(3), neck = Tracks(3);
    readonly SortedSet<int> lying = [];
    /// <summary>
    /// Left arm, right arm, left leg, right leg. The methods below rely on this order: even numbers
    /// are left, and those under 2 are arms.
    /// </summary>
    readonly List<LimbKey>[] limbs = [[], [], [], []];
    readonly Track[][] angles = [Tracks(7), Tracks(7), Tracks(7), Tracks(7)];

    static Track[] Tracks(int n) => [.. Enumerable.Range(0, n).Select(_ => new Track())];

    /// <summary>`ball` returns the position of the ball at the touch, given position and speed of the root.</summary>
    public ScorePlayer(Figure figure, Score score, RootPath path, int touch, Func<Point, double, Point> ball)
    {
        (this.figure, this.score, this.path, frames, this.touch) = (figure, score, path, path.Frames, touch);
        Point from = default, last = default;
        bool onward = false;
        foreach (var (frame, columns, follows) in score.Rows)
        {
            if (frame >= frames) continue;
            try { Row(frame, columns, follows); }
            catch (FormatException wrong) { throw new FormatException($"{score.Name}, frame {frame}: {wrong.Message}"); }
        }

        void Row(int frame, string[] columns, bool follows)
        {
            // Where an inserted sequence begins, its root positions start to count from the last
            // one before it: after a key at 50, sequence keys at 0 and 30 land at 0.5 m and 0.8 m.
            if (follows && !onward) from = last;
            onward = follows;
            if (columns[Score.Root] is { } root)
            {
                string[] f = root.Split(',');
                Point place = new(Wave.Number(f[0]) / 100, f.Length > 1 ? Wave.Number(f[1]) / 100 : 0, 0);
                if (follows) place += from;
                last = place;
                this.root[0].Add(frame, place.X);
                this.root[1].Add(frame, place.Y);
                // A first guess, which the rounds below correct until the body touches the ground.
                if (f.Length > 2 && f[2] == "g") { lying.Add(frame); this.root[2].Add(frame, -0.7); }
                else this.root[2].Add(frame, f.Length > 2 ? Wave.Number(f[2]) / 100 : 0);
            }
            Add(body, frame, columns[Score.Body]);
            Add(middle, frame, columns[Score.Middle]);
            Add(neck, frame, columns[Score.Neck]);
        }
        // Needs the root tracks filled above. The way of one frame times 100 is the speed: 0.06 m
        // gives 6 m/s. A negative touch means that there is none, and the ball stays at the
        // origin.
        if (touch >= 0) this.ball = ball(Root(touch), (Root(touch) - Root(touch - 1)).Length * 100);
        Turned();
        for (int limb = 0; limb < 4; limb++) Keys(limb);
        // The height of a lying body depends on its limbs, and the angles of a planted foot depend on the body. Three iterations
        // are enough to settle both.
        for (int round = 0; round < 3; round++)
        {
            for (int limb = 0; limb < 4; limb++) Solve(limb);
            foreach (int frame in lying) this.root[2].Add(frame, this.root[2].At(frame) - Lowest(Loose(frame), frame));
        }
        // The last round has still moved the lying keys, so the limbs are solved once more.
        for (int limb = 0; limb < 4; limb++) Solve(limb);
    }

    static void Add(Track[] into, int frame, string? text)
    {
        if (text == null) return;
        Point angles = Score.Place(text);
        into[0].Add(frame, angles.X);
        into[1].Add(frame, angles.Y);
        into[2].Add(frame, angles.Z);
    }

    readonly Track aimed = new();

    /// <summary>The hips turn along with a ball that is played to the side, and then turn back.</summary>
    void Turned()
    {
        if (score.Aim == 0) return;
        double d = score.Aim;
        // With an aim of 30 degrees, the hips have turned by 6.6 here, by 20.4 at the touch and by
        // 24 five frames later.
        aimed.Add(touch - 12, 0.22 * d);
        aimed.Add(touch - 6, 0.4 * d);
        aimed.Add(touch, 0.68 * d);
        aimed.Add(touch + 5, 0.8 * d);
        aimed.Add(Math.Min(frames - 2, touch + 22), 0);
        aimed.Add(0, 0);
    }

    void Keys(int limb)
    {
        bool arm = limb < 2;
        LimbKey? before = null;
        foreach (var (frame, columns, _) in score.Rows)
        {
            string? text = columns[Score.LeftArm + limb];
            if (text == null || frame >= frames) continue;
            double heading = path.Heading(frame);
            var key = new LimbKey { Frame = frame };
            Point root = Root(frame).Flat;
            if (text[0] == '=')
            {
                if (before is not { Pinned: true })
                    throw new FormatException($"{score.Name}, frame {frame}: \"=\" needs a planted limb in the key before");
                // "=" alone sets the heel to 0 and "=20" to 20 degrees. A second number sets the
                // yaw, except in an aimed clip, where the foot keeps the yaw it was planted with.
                double[] n = text.Length > 1 ? Score.Numbers(text[1..]) : [0];
                (key.Spot, key.Pinned, key.Same) = (before.Spot, true, true);
                key.Heel = n[0];
                key.Yaw = n.Length > 1 && score.Aim == 0 ? n[1] : before.Yaw;
            }
            else if (text[0] is '%' or '@')
            {
                double[] n = Score.Numbers(text[1..]);
                key.Pinned = true;
                key.Spot = Turn.AboutZ(heading) * new Point(n[0] / 100, n[1] / 100, arm ? n[2] / 100 : 0)
                    + (text[0] == '%' ? root : default);
                if (!arm) { key.Yaw = heading + (n.Length > 2 ? n[2] : 0); key.Heel = n.Length > 3 ? n[3] : 0; }
                // A foot that is already in place does not take another step.
                if (before is { Pinned: true } && (before.Spot - key.Spot).Length < 0.04)
                    (key.Spot, key.Same) = (before.Spot, true);
                // A left foot planted around the touch turns part of the way with the aim: 18
                // degrees for 30.
                if (limb == 2 && frame > touch - 18 && frame <= touch + 2) key.Yaw += 0.6 * score.Aim;
            }
            else if (text[0] == 'b')
            {
                double[] n = Score.Numbers(text[1..]);
                key.Touch = true;
                key.Spot = ball + Turn.AboutZ(heading + score.Aim) * new Point(n[0] / 100, n[1] / 100, n[2] / 100);
                key.Yaw = heading + (n.Length > 3 ? n[3] : 0) + score.Aim;
                key.Heel = n.Length > 4 ? n[4] : 0;
            }
            else
            {
                double[] n = Score.Numbers(text);
                // An arm with three numbers gets a fixed third angle: "-40,20,-30" becomes -40,
                // 20, -15 and a bend of -30. Otherwise zeros stand in for what is left out, and
                // `Solve` reads no more than seven values.
                key.Angles = arm && n.Length < 4 ? [n[0], n.Length > 1 ? n[1] : 0, -15, n.Length > 2 ? n[2] : 0]
                    : [.. n, .. new double[5]];
            }
            limbs[limb].Add(before = key);
        }
    }

    Point Root(double frame) =>
        path.At(frame) + Turn.AboutZ(path.Heading(frame)) * new Point(Offset(0, frame), Offset(1, frame), 0);

    /// <summary>Constant over the first two and the last two frames: there, only the path moves the root, so that the match
    /// derives the right speed from them.</summary>
    double Offset(int axis, double frame)
    {
        if (frame <= 1) frame = 0;
        if (frame >= frames - 2) frame = frames - 1;
        return root[axis].At(frame);
    }

    double Height(double frame)
    {
        foreach (var (from, to) in score.Flights)
            if (frame > from && frame < to)
            {
                // Free fall, with 4.905 as half of 9.81 m/s². A flight of 40 frames between equal
                // heights rises by 4.905 * 0.2 * 0.2 = 0.196 m at its middle and meets the keyed
                // heights at both ends.
                double a = root[2].At(from), b = root[2].At(to), t = (frame - from) / 100, all = (to - from) / 100;
                return Ease.Mix(a, b, t / all) + 4.905 * t * (all - t);
            }
        return root[2].At(frame);
    }

    /// <summary>A pose of root and trunk, without limbs.</summary>
    Pose Trunk(double frame)
    {
        var pose = new Pose { Root = Root(frame) + new Point(0, 0, Height(frame)) };
        // Waist and neck follow the hips up to one frame late. The lag shrinks to 0 over the first
        // and last 6 frames, so that the clip begins and ends exactly in its keyed pose.
        double late = Math.Min(1, Math.Min(frame, frames - 1 - frame) / 6);
        pose[Joint.Body] = Turn.AboutZ(path.Heading(frame) + aimed.At(frame)) * At(body, frame);
        pose[Joint.Middle] = At(middle, frame - late);
        pose[Joint.Neck] = At(neck, frame - late);
        return pose;

        static Turn At(Track[] angles, double frame) =>
            Turn.AboutZ(angles[2].At(frame)) * Turn.AboutY(angles[1].At(frame)) * Turn.AboutX(angles[0].At(frame));
    }

    static (Turn Upper, Turn Bend, Turn End) Of(int limb, Func<int, double> angle)
    {
        // Mirrors the left side, so that the same numbers give the same gesture on either side.
        double side = limb % 2 == 0 ? -1 : 1;
        Turn upper = Turn.AboutX(angle(0)) * Turn.AboutY(side * angle(1)) * Turn.AboutZ(-side * angle(2));
        return (upper, Turn.AboutX(angle(3)),
            Turn.AboutX(angle(4)) * Turn.AboutY(side * angle(5)) * Turn.AboutZ(-side * angle(6)));
    }

    static Joint First(int limb) =>
        limb switch { 0 => Joint.LeftShoulder, 1 => Joint.RightShoulder, 2 => Joint.LeftThigh, _ => Joint.RightThigh };

    static void Put(Pose pose, int limb, Func<int, double> angle)
    {
        var (upper, bend, end) = Of(limb, angle);
        Joint first = First(limb);
        pose[first] = upper;
        // Relies on the order within `Joint`: elbow or knee comes right after the first joint, and
        // the ankle after the knee.
        pose[first + 1] = bend;
        if (limb > 1) pose[first + 2] = end;
    }

    /// <summary>Computes the joint angles at each key of a limb, for pinned ones by inverse kinematics.</summary>
    void Solve(int limb)
    {
        Track[] into = Tracks(7);
        foreach (LimbKey key in limbs[limb])
        {
            double[] angles = key.Angles ?? Reached(limb, key);
            for (int i = 0; i < 7; i++) into[i].Add(key.Frame, i < angles.Length ? angles[i] : 0);
        }
        this.angles[limb] = into;
    }

    double[] Reached(int limb, LimbKey key)
    {
        Pose pose = Trunk(key.Frame);
        Pin(pose, limb, key.Spot, key.Yaw, key.Heel, key.Touch);
        Joint first = First(limb);
        double side = limb % 2 == 0 ? -1 : 1;
        (double x, double y, double z) = Split(pose[first]);
        // Reads the bend about X from the quaternion. The same turn can come out as 330 degrees,
        // which has to become -30, or the track would swing the limb the long way round.
        double bend = 2 * Math.Atan2(pose[first + 1].X, pose[first + 1].W) / Ease.Radians;
        if (bend > 180) bend -= 360;
        if (limb < 2) return [x, side * y, -side * z, bend];
        (double ex, double ey, double ez) = Split(pose[first + 2]);
        return [x, side * y, -side * z, bend, ex, side * ey, -side * ez];
    }

    /// <summary>The angles a, b and c in degrees for which the rotation is X(a) * Y(b) * Z(c).</summary>
    public static (double, double, double) Split(Turn t)
    {
        // The images of the axes are the columns of the rotation matrix, where z.X is the sine of
        // b. Rounding can push it just past 1, and without the clamp Asin would then return NaN.
        Point x = t * new Point(1, 0, 0), y = t * new Point(0, 1, 0), z = t * new Point(0, 0, 1);
        double b = Math.Asin(Math.Clamp(z.X, -1, 1));
        return (Math.Atan2(-z.Y, z.Z) / Ease.Radians, b / Ease.Radians, Math.Atan2(-y.X, x.X) / Ease.Radians);
    }

    void Pin(Pose pose, int limb, Point spot, double yaw, double heel, bool touch)
    {
        bool left = limb % 2 == 0;
        if (limb < 2)
        {
            // An arm without a pose is bent first, so that `Figure.Arm` does not start from a
            // straight one.
            if (pose[First(limb)] == Turn.None) Put(pose, limb, i => i switch { 0 => -40, 1 => 20, 2 => -15, 3 => -30, _ => 0 });
            figure.Arm(pose, left, spot);
            return;
        }
        Turn body = pose[Joint.Body];
        double apart = yaw - body.Yaw;
        // Takes the short way round: 350 degrees become -10. The knee then follows the foot for
        // three quarters of the angle, at most 60 degrees.
        apart -= 360 * Math.Round(apart / 360);
        Turn knee = body * Turn.AboutZ(0.75 * Math.Clamp(apart, -80, 80));
        (Point ankle, Turn foot) = touch ? (spot, Turn.AboutZ(yaw) * Turn.AboutX(heel)) : Figure.Stand(spot, yaw, heel);
        // At a touch the spot is the ankle itself; otherwise it is on the ground, and
        // `Figure.Stand` derives the ankle from it.
        figure.Leg(pose, left, ankle, foot, knee);
    }

    Pose Loose(double frame)
    {
        Pose pose = Trunk(frame);
        for (int limb = 0; limb < 4; limb++)
        {
            // Arms trail by up to 2 frames, less near both ends of the clip. Legs do not, or they
            // would miss their steps.
            double late = limb < 2 ? 2 * Math.Min(1, Math.Min(frame, frames - 1 - frame) / 8) : 0;
            Put(pose, limb, i => angles[limb][i].At(frame - late));
        }
        return pose;
    }

    bool Pinned(int limb, double frame) => Segment(limb, frame) is ({ Pinned: true }, { Pinned: true });

    (LimbKey?, LimbKey?) Segment(int limb, double frame)
    {
        // Yields the keys around the frame; a key exactly on it counts as the earlier one. Before
        // the first key the first part is null, after the last one both parts are that key, and
        // without keys both are null.
        LimbKey? before = null;
        foreach (LimbKey key in limbs[limb])
        {
            if (key.Frame > frame) return (before, key);
            before = key;
        }
        return (before, before);
    }

    /// <summary>Height of the lowest part of trunk, head and unpinned limbs above the ground.</summary>
    double Lowest(Pose pose, double frame)
    {
        Placed at = figure.Place(pose);
        Turn body = at.Facing(Joint.Body), chest = at.Facing(Joint.Middle);
        double low = double.MaxValue;
        void Part(Point p, double radius) => low = Math.Min(low, p.Z - radius);
        foreach (double side in new[] { -0.09, 0.09 })
        {
            Part(at[Joint.Body] + body * new Point(side, 0.02, 0), 0.11);
            Part(at[Joint.Middle] + chest * new Point(side, 0, 0.1), 0.115);
            Part(at[Joint.Middle] + chest * new Point(side, 0, 0.32), 0.115);
        }
        Part(at[Joint.Neck] + at.Facing(Joint.Neck) * new Point(0, -0.01, 0.15), 0.11);
        for (int limb = 0; limb < 4; limb++)
        {
            // Planted limbs are bent into place later, so their angles here say nothing about the
            // height.
            if (Pinned(limb, frame)) continue;
            Joint first = First(limb);
            Part(at[first], limb < 2 ? 0.08 : 0.1);
            Part(at[first + 1], limb < 2 ? 0.045 : 0.06);
        }
        return low;
    }

    /// <summary>
    /// The order matters. `Ground` moves the whole body, so it has to come before feet and hands
    /// are pinned to the ground, and `Carry` then overrules the arms. Last, a hand less than 3 cm
    /// above the ground is raised to that height.
    /// </summary>
    public Pose At(double frame)
    {
        Pose pose = Loose(frame);
        Ground(pose, frame);
        for (int limb = 2; limb < 4; limb++) Leg(pose, limb, frame);
        for (int limb = 0; limb < 2; limb++) Arm(pose, limb, frame);
        Carry(pose, frame);
        foreach (bool left in new[] { true, false })
        {
            Point hand = figure.Place(pose).Hand(left);
            if (hand.Z < 0.03) figure.Arm(pose, left, hand with { Z = 0.03 });
        }
        return pose;
    }

    /// <summary>Puts a lying body onto the grass, and lifts any body that would sink into it.</summary>
    void Ground(Pose pose, double frame)
    {
        double low = Lowest(pose, frame);
        int before = lying.Count == 0 ? -1 : lying.Where(f => f <= frame).DefaultIfEmpty(-1).Max();
        int after = lying.Count == 0 ? -1 : lying.Where(f => f >= frame).DefaultIfEmpty(-1).Min();
        // The body rests only between two lying keys without another root key in between, or
        // exactly on a lying key. Then it is moved down as well as up; at other times it is only
        // lifted, so a jump keeps its height.
        bool rests = before >= 0 && after >= 0
            && !score.Rows.Any(r => r.Frame > before && r.Frame < after && r.Columns[Score.Root] != null);
        if (rests || low < 0) pose.Root -= new Point(0, 0, low);
    }

    void Leg(Pose pose, int limb, double frame)
    {
        var (a, b) = Segment(limb, frame);
        if (a == null || b == null) return;
        double share = a == b ? 0 : (frame - a.Frame) / (b.Frame - a.Frame);
        if (a.Pinned && b.Pinned)
        {
            double step = Ease.Smooth(share), length = (b.Spot - a.Spot).Length;
            double yaw = Ease.Mix(a.Yaw, b.Yaw, step), heel = Ease.Mix(a.Heel, b.Heel, b.Same ? share : step);
            Point spot = Point.Mix(a.Spot, b.Spot, step);
            if (!b.Same && a != b)
            {
                // Squared, so that the foot leaves and lands gently. Halfway through a step of 0.5
                // m it is 0.05 + 0.08 = 0.13 m up, with the heel turned 32 degrees further.
                double lift = Math.Sin(Math.PI * share);
                spot += new Point(0, 0, lift * lift * (0.05 + 0.16 * length));
                heel += lift * lift * Math.Min(35, 12 + length * 40);
            }
            Pin(pose, limb, spot, yaw, heel, false);
            return;
        }
        // Blend out of the last planted position and into the next one, and keep the foot above the grass in between.
        Joint ankle = First(limb) + 2;
        Placed at = figure.Place(pose);
        Point place = at[ankle];
        Turn foot = at.Facing(ankle);
        // Frames for blending at each end. Being less than half of the gap, the two blends cannot
        // overlap: 4.5 frames for a gap of 10, and 6 from a gap of 14 on.
        double gentle = Math.Min(6, 0.45 * (b.Frame - a.Frame));
        double room = 0.05;
        if (a.Pinned)
        {
            // The clearance grows from 1 cm at the planted key to 4 cm after two frames and stops
            // at 5 cm, so the foot does not jump off the ground.
            room = Math.Min(room, 0.01 + 0.015 * (frame - a.Frame));
            Near(a, Ease.Smooth(1 - (frame - a.Frame) / gentle));
        }
        if (b.Pinned)
        {
            room = Math.Min(room, 0.01 + 0.015 * (b.Frame - frame));
            Near(b, Ease.Smooth(1 - (b.Frame - frame) / gentle));
        }
        if (a.Touch || b.Touch || lying.Count > 0 && frame > lying.Min - 12) room = Math.Min(room, 0.01);
        double low = place.Z + Math.Min((foot * Figure.Toe).Z, (foot * Figure.Heel).Z);
        if (low < room) place += new Point(0, 0, room - low);
        figure.Leg(pose, limb % 2 == 0, place, foot);

        void Near(LimbKey key, double share)
        {
            if (share <= 0) return;
            (Point stand, Turn flat) = Figure.Stand(key.Spot, key.Yaw, key.Heel);
            place = Point.Mix(place, stand, share);
            foot = Turn.Mix(foot, flat, share);
        }
    }

    void Arm(Pose pose, int limb, double frame)
    {
        var (a, b) = Segment(limb, frame);
        // Between any other keys the arm keeps the interpolated angles.
        if (a is { Pinned: true } && b is { Pinned: true })
            figure.Arm(pose, limb % 2 == 0,
                Point.Mix(a.Spot, b.Spot, a == b ? 0 : Ease.Smooth((frame - a.Frame) / (b.Frame - a.Frame))));
    }

    /// <summary>Moves the hands to a ball that they hold or reach for.</summary>
    void Carry(Pose pose, double frame)
    {
        if (score.Held.Count == 0) return;
        Placed at = figure.Place(pose);
        Point ball = Ball(frame, at);
        Point side = at.Facing(Joint.Middle) * new Point(0.13, 0, 0);
        int first = score.Held[0].Frame, last = score.Held[^1].Frame;
        bool letGo = score.Held[^1].From == 'P';
        foreach (bool left in new[] { true, false })
        {
            // The hands approach during the 12 frames before the first held key, or are on the
            // ball from the start if that key is at 0.
            double weight = first == 0 ? 1 : Ease.Smooth((frame - first + 12) / 12);
            if (letGo && frame > last) weight = Ease.Smooth(1 - (frame - last) / 6);
            if (score.Grips.Count > 0)
            {
                // Grips replace the weight found so far. Where grips of one hand overlap, the
                // strongest counts, and a fade of 0 frames switches at once instead of dividing by
                // zero.
                weight = 0;
                foreach (var (hand, from, to, comes, goes) in score.Grips)
                    if (hand == left)
                        weight = Math.Max(weight, frame < from ? comes == 0 ? 0 : Ease.Smooth(1 - (from - frame) / comes)
                            : frame > to ? goes == 0 ? 0 : Ease.Smooth(1 - (frame - to) / goes) : 1);
            }
            if (weight <= 0) continue;
            Point palm = ball + (left ? side : -side);
            // A single hand holds the ball on the side that faces its shoulder, 13 cm from the
            // centre.
            if (score.Grips.Count == 1) palm = ball + (at[left ? Joint.LeftShoulder : Joint.RightShoulder] - ball).Unit * 0.13;
            figure.Arm(pose, left, Point.Mix(at.Hand(left), palm, weight));
        }
    }

    /// <summary>Position of a ball in the hands.</summary>
    public Point Ball(double frame, Placed at)
    {
        var held = score.Held;
        // Needs at least one held key, and the keys in order of their frames. Before the first and
        // after the last one, that key alone counts.
        int next = held.FindIndex(h => h.Frame > frame);
        if (next == 0) return Of(held[0]);
        if (next < 0) return Of(held[^1]);
        return Point.Mix(Of(held[next - 1]), Of(held[next]),
            Ease.Smooth((frame - held[next - 1].Frame) / (held[next].Frame - held[next - 1].Frame)));

        // The letter selects what the place is relative to: the chest, the world, the root on the
        // ground or, for any other letter, the ball at the touch. Chest and root are those of the
        // current frame, so a held ball moves along with the body.
        Point Of((int Frame, char From, Point Place) key) => key.From switch
        {
            'C' => at[Joint.Middle] + at.Facing(Joint.Middle) * key.Place,
            'W' => key.Place,
            'R' => Root(frame) + key.Place,
            _ => ball + key.Place,
        };
    }
}
