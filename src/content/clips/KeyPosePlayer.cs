/*
 * Computes a body pose for any frame from rows of key poses. The constructor turns the rows into
 * curves for the root and trunk, locates the ball at the touch, and reads the limb keys. It then
 * alternates between solving the joint angles of pinned limbs and lowering lying bodies to the
 * ground. At samples these curves, fixes the height, places legs and arms, and finally moves the
 * hands to a held ball. Ball gives the position of that ball, and needs at least one held key.
 * Once constructed, the curves are only read.
 */
namespace Content;

/// <summary>Turns key poses into a pose for every frame. Planted feet and hands stay in place.</summary>
sealed class KeyPosePlayer
{
    /// <summary>A key of one limb: its joint angles, or the position to which the hand or foot is pinned.</summary>
    sealed class LimbKey
    {
        public int Frame;
        public double[]? Angles;
        public Point Target;
        public double Yaw, HeelAngle;
        public bool IsPinned, IsUnmoved, IsAtBall;
    }

    readonly BodyRig rig;
    readonly KeyPoses keyPoses;
    readonly RootPath path;
    readonly int frames;
    readonly Point ball;
    readonly double touch;
    /// <summary>
    /// Each joint has one curve per axis. The root's first two are offsets from the path in metres,
    /// and the third is the height.
    /// </summary>
    readonly MonotoneCurve[] root = Tracks(3), body = Tracks(3), middle = Tracks(3), neck = Tracks(3);
    /// <summary>
    /// Frames whose root height is not given but found from the body's lowest point. The sorted
    /// order lets the constructor visit them by rising frame and gives the first one as Min.
    /// </summary>
    readonly SortedSet<int> lyingFrames = [];
    readonly List<LimbKey>[] limbs = [[], [], [], []];
    readonly MonotoneCurve[][] angles = [Tracks(7), Tracks(7), Tracks(7), Tracks(7)];

    static MonotoneCurve[] Tracks(int n) => [.. Enumerable.Range(0, n).Select(_ => new MonotoneCurve())];

    /// <summary>`ball` returns the position of the ball at the touch, given position and speed of the root.</summary>
    public KeyPosePlayer(BodyRig rig, KeyPoses keyPoses, RootPath path, int touch, Func<Point, double, Point> ball)
    {
        (this.rig, this.keyPoses, this.path, frames, this.touch) = (rig, keyPoses, path, path.Frames, touch);
        Point sequenceStart = default, previous = default;
        // These locals carry the running position from row to row. They work only while the rows
        // are added in order.
        bool inSequence = false;
        foreach (var (frame, columns, isRelative) in keyPoses.Rows)
        {
            if (frame >= frames) continue;
            try { AddRow(frame, columns, isRelative); }
            catch (FormatException wrong) { throw new FormatException($"{keyPoses.Name}, frame {frame}: {wrong.Message}"); }
        }

        void AddRow(int frame, string[] columns, bool isRelative)
        {
            // A run of relative rows counts from the last position before it. After an absolute 50
            // cm, relative rows of 10 and 20 stand for 60 and 70, not 60 and 80.
            if (isRelative && !inSequence) sequenceStart = previous;
            inSequence = isRelative;
            if (columns[KeyPoses.Root] is { } root)
            {
                string[] f = root.Split(',');
                // Columns are in centimetres; a missing second number counts as 0.
                Point position = new(Wave.Number(f[0]) / 100, f.Length > 1 ? Wave.Number(f[1]) / 100 : 0, 0);
                if (isRelative) position += sequenceStart;
                previous = position;
                this.root[0].Add(frame, position.X);
                this.root[1].Add(frame, position.Y);
                // The height -0.7 is only a first guess. The rounds below replace it with the
                // height at which the lowest part touches the ground.
                if (f.Length > 2 && f[2] == "g") { lyingFrames.Add(frame); this.root[2].Add(frame, -0.7); }
                else this.root[2].Add(frame, f.Length > 2 ? Wave.Number(f[2]) / 100 : 0);
            }
            Add(body, frame, columns[KeyPoses.Body]);
            Add(middle, frame, columns[KeyPoses.Middle]);
            Add(neck, frame, columns[KeyPoses.Neck]);
        }
        // Root already needs the rows read above, and ReadKeys needs the ball for keys placed
        // relative to it. A root that moves 0.06 m in the frame before the touch is reported with
        // a speed of 6.
        if (touch >= 0) this.ball = ball(Root(touch), (Root(touch) - Root(touch - 1)).Length * 100);
        AddHipTurn();
        for (int limb = 0; limb < 4; limb++) ReadKeys(limb);
        // The height of a lying body depends on its limbs, and the angles of a planted foot depend on the body. Three iterations
        // are enough to settle both.
        for (int round = 0; round < 3; round++)
        {
            // Add overwrites the key at the same frame. With a height of -0.7 and the lowest part
            // at -0.55, the key becomes -0.15.
            for (int limb = 0; limb < 4; limb++) Solve(limb);
            foreach (int frame in lyingFrames)
                this.root[2].Add(frame, this.root[2].At(frame) - LowestHeight(FreePose(frame), frame));
        }
        // Lying frames were moved after the last solution, so the limbs are fitted to the final
        // heights.
        for (int limb = 0; limb < 4; limb++) Solve(limb);
    }

    /// <summary>
    /// Without text no key is added, and the curve passes smoothly over this row. An axis left
    /// without keys reads as 0.
    /// </summary>
    static void Add(MonotoneCurve[] into, int frame, string? text)
    {
        if (text == null) return;
        Point angles = KeyPoses.ParsePoint(text);
        into[0].Add(frame, angles.X);
        into[1].Add(frame, angles.Y);
        into[2].Add(frame, angles.Z);
    }

    /// <summary>
    /// In degrees, on top of the path's heading. It stays empty, and so 0, for a ball played
    /// straight.
    /// </summary>
    readonly MonotoneCurve hipTurn = new();

    /// <summary>The hips turn along with a ball that is played to the side, and then turn back.</summary>
    void AddHipTurn()
    {
        if (keyPoses.BallAngle == 0) return;
        double d = keyPoses.BallAngle;
        hipTurn.Add(touch - 12, 0.22 * d);
        hipTurn.Add(touch - 6, 0.4 * d);
        // For a ball at 30 degrees the hips have turned 20.4 degrees at the touch and 24 five
        // frames later.
        hipTurn.Add(touch, 0.68 * d);
        hipTurn.Add(touch + 5, 0.8 * d);
        // The turn is back at 0 at the last frame but one at the latest, even if the touch comes
        // late.
        hipTurn.Add(Math.Min(frames - 2, touch + 22), 0);
        // Comes last because a later key replaces an earlier one at the same frame: with a touch
        // at frame 12, the first key falls on frame 0 too and must give way.
        hipTurn.Add(0, 0);
    }

    void ReadKeys(int limb)
    {
        bool arm = limb < 2;
        // The preceding key of this limb, of whatever kind. A pinned key can pass its place on
        // only to the very next one.
        LimbKey? before = null;
        foreach (var (frame, columns, _) in keyPoses.Rows)
        {
            string? text = columns[KeyPoses.LeftArm + limb];
            if (text == null || frame >= frames) continue;
            double heading = path.Heading(frame);
            var key = new LimbKey { Frame = frame };
            Point root = Root(frame).Flat;
            if (text[0] == '=')
            {
                // Without a planted key just before, there is no position to keep. The message
                // names the row so that the key pose can be found.
                if (before is not { IsPinned: true })
                    throw new FormatException($"{keyPoses.Name}, frame {frame}: \"=\" needs a planted limb in the key before");
                double[] n = text.Length > 1 ? KeyPoses.ParseNumbers(text[1..]) : [0];
                (key.Target, key.IsPinned, key.IsUnmoved) = (before.Target, true, true);
                key.HeelAngle = n[0];
                // A ball to the side has already changed the yaw of the key before, and an
                // explicit number would drop that turn.
                key.Yaw = n.Length > 1 && keyPoses.BallAngle == 0 ? n[1] : before.Yaw;
            }
            else if (text[0] is '%' or '@')
            {
                double[] n = KeyPoses.ParseNumbers(text[1..]);
                key.IsPinned = true;
                // With heading 0, "%20,-10" lies 20 cm to the left of the root and 10 cm ahead.
                // With "@" it is measured from the origin, though still turned by the heading.
                // Feet always get height 0.
                key.Target = Rotation.AboutZ(heading) * new Point(n[0] / 100, n[1] / 100, arm ? n[2] / 100 : 0)
                    + (text[0] == '%' ? root : default);
                if (!arm) { key.Yaw = heading + (n.Length > 2 ? n[2] : 0); key.HeelAngle = n.Length > 3 ? n[3] : 0; }
                // A foot that is already in place does not take another step.
                if (before is { IsPinned: true } && (before.Target - key.Target).Length < 0.04)
                    (key.Target, key.IsUnmoved) = (before.Target, true);
                // The left foot turns by 60 percent of the ball's angle if its key lies from 17
                // frames before the touch to 2 after it: 30 degrees add 18.
                if (limb == 2 && frame > touch - 18 && frame <= touch + 2) key.Yaw += 0.6 * keyPoses.BallAngle;
            }
            else if (text[0] == 'b')
            {
                double[] n = KeyPoses.ParseNumbers(text[1..]);
                key.IsAtBall = true;
                // Offset and yaw turn by the full ball angle, so the limb meets the ball from the
                // same side whatever its direction.
                key.Target = ball + Rotation.AboutZ(heading + keyPoses.BallAngle) * new Point(n[0] / 100, n[1] / 100, n[2] / 100);
                key.Yaw = heading + (n.Length > 3 ? n[3] : 0) + keyPoses.BallAngle;
                key.HeelAngle = n.Length > 4 ? n[4] : 0;
            }
            else
            {
                double[] n = KeyPoses.ParseNumbers(text);
                // Three numbers for an arm are two shoulder angles and the elbow, with a fixed
                // twist of -15 between them. Zeros make up for numbers left out of other keys.
                key.Angles = arm && n.Length < 4 ? [n[0], n.Length > 1 ? n[1] : 0, -15, n.Length > 2 ? n[2] : 0]
                    : [.. n, .. new double[5]];
            }
            limbs[limb].Add(before = key);
        }
    }

    /// <summary>
    /// The offsets are relative to the direction of movement, so they turn with the path. The
    /// height is left out; Trunk adds it.
    /// </summary>
    Point Root(double frame) =>
        path.At(frame) + Rotation.AboutZ(path.Heading(frame)) * new Point(Offset(0, frame), Offset(1, frame), 0);

    /// <summary>Constant over the first two and the last two frames: there, only the path moves the root, so that the match
    /// derives the right speed from them.</summary>
    double Offset(int axis, double frame)
    {
        if (frame <= 1) frame = 0;
        // In a clip of 40 frames, frames 38 and 39 both read the offset of frame 39, and frames 0
        // and 1 that of frame 0.
        if (frame >= frames - 2) frame = frames - 1;
        return root[axis].At(frame);
    }

    double Height(double frame)
    {
        foreach (var (from, to) in keyPoses.Flights)
            if (frame > from && frame < to)
            {
                double a = root[2].At(from), b = root[2].At(to), t = (frame - from) / 100, all = (to - from) / 100;
                // In flight the root follows a thrown body's parabola above the straight line
                // between take-off and landing, at 100 frames per second. From frame 10 to 50 that
                // is 0.4 s, with a peak of 4.905 * 0.2 * 0.2 = 0.196 m. Height keys inside the
                // flight have no effect.
                return Ease.Lerp(a, b, t / all) + 4.905 * t * (all - t);
            }
        return root[2].At(frame);
    }

    /// <summary>A pose of root and trunk, without limbs.</summary>
    Pose Trunk(double frame)
    {
        var pose = new Pose { Root = Root(frame) + new Point(0, 0, Height(frame)) };
        // Chest and neck follow up to one frame late. The delay grows over the first six frames
        // and shrinks over the last six, so the ends match their keys exactly.
        double delay = Math.Min(1, Math.Min(frame, frames - 1 - frame) / 6);
        // Heading and hip turn are applied last, about the vertical axis, so the body's own angles
        // count from the direction of movement.
        pose[Joint.Body] = Rotation.AboutZ(path.Heading(frame) + hipTurn.At(frame)) * At(body, frame);
        pose[Joint.Middle] = At(middle, frame - delay);
        pose[Joint.Neck] = At(neck, frame - delay);
        return pose;

        static Rotation At(MonotoneCurve[] angles, double frame) =>
            Rotation.AboutZ(angles[2].At(frame)) * Rotation.AboutY(angles[1].At(frame)) * Rotation.AboutX(angles[0].At(frame));
    }

    static (Rotation Upper, Rotation Bend, Rotation End) Rotations(int limb, Func<int, double> angle)
    {
        // Left limbs get the opposite sign about y and z, so one set of numbers describes the same
        // pose on either side.
        double side = limb % 2 == 0 ? -1 : 1;
        Rotation upper = Rotation.AboutX(angle(0)) * Rotation.AboutY(side * angle(1)) * Rotation.AboutZ(-side * angle(2));
        return (upper, Rotation.AboutX(angle(3)),
            Rotation.AboutX(angle(4)) * Rotation.AboutY(side * angle(5)) * Rotation.AboutZ(-side * angle(6)));
    }

    static Joint FirstJoint(int limb) =>
        limb switch { 0 => Joint.LeftShoulder, 1 => Joint.RightShoulder, 2 => Joint.LeftThigh, _ => Joint.RightThigh };

    static void SetLimb(Pose pose, int limb, Func<int, double> angle)
    {
        var (upper, bend, end) = Rotations(limb, angle);
        Joint first = FirstJoint(limb);
        pose[first] = upper;
        pose[first + 1] = bend;
        // Arms have no third joint here, so their last three angles go unused.
        if (limb > 1) pose[first + 2] = end;
    }

    /// <summary>Computes the joint angles at each key of a limb, for pinned ones by inverse kinematics.</summary>
    void Solve(int limb)
    {
        // Fresh curves replace the old ones only after all keys are solved. PinnedAngles does not
        // read them, so a round depends only on the trunk.
        MonotoneCurve[] tracks = Tracks(7);
        foreach (LimbKey key in limbs[limb])
        {
            // Keys with given angles are taken as they are; the others are solved again each
            // round, because the trunk may have moved.
            double[] angles = key.Angles ?? PinnedAngles(limb, key);
            for (int i = 0; i < 7; i++) tracks[i].Add(key.Frame, i < angles.Length ? angles[i] : 0);
        }
        this.angles[limb] = tracks;
    }

    double[] PinnedAngles(int limb, LimbKey key)
    {
        Pose pose = Trunk(key.Frame);
        Pin(pose, limb, key.Target, key.Yaw, key.HeelAngle, key.IsAtBall);
        Joint first = FirstJoint(limb);
        double side = limb % 2 == 0 ? -1 : 1;
        (double x, double y, double z) = EulerAngles(pose[first]);
        // The elbow or knee turns about x alone, so X and W are enough. For -30 degrees with the
        // quaternion's signs flipped, this gives 330, and the next line restores -30.
        double bend = 2 * Math.Atan2(pose[first + 1].X, pose[first + 1].W) / Ease.Degree;
        if (bend > 180) bend -= 360;
        if (limb < 2) return [x, side * y, -side * z, bend];
        (double ex, double ey, double ez) = EulerAngles(pose[first + 2]);
        // Multiplying by the same signs as in Rotations cancels them, so the stored angles are
        // free of the side.
        return [x, side * y, -side * z, bend, ex, side * ey, -side * ez];
    }

    /// <summary>The angles a, b and c in degrees for which the rotation is X(a) * Y(b) * Z(c).</summary>
    public static (double, double, double) EulerAngles(Rotation t)
    {
        // For X(a) * Y(b) * Z(c), the turned z axis is (sin b, -sin a cos b, cos a cos b), and the
        // x parts of the other two are cos b cos c and -cos b sin c. The angles follow directly
        // from these.
        Point x = t * new Point(1, 0, 0), y = t * new Point(0, 1, 0), z = t * new Point(0, 0, 1);
        double b = Math.Asin(Math.Clamp(z.X, -1, 1));
        return (Math.Atan2(-z.Y, z.Z) / Ease.Degree, b / Ease.Degree, Math.Atan2(-y.X, x.X) / Ease.Degree);
    }

    void Pin(Pose pose, int limb, Point spot, double yaw, double heel, bool touch)
    {
        bool left = limb % 2 == 0;
        if (limb < 2)
        {
            // Applies to a shoulder that has not been posed. An arm that already has a pose keeps
            // it as its starting point.
            if (pose[FirstJoint(limb)] == Rotation.None)
                SetLimb(pose, limb, i => i switch { 0 => -40, 1 => 20, 2 => -15, 3 => -30, _ => 0 });
            rig.Arm(pose, left, spot);
            return;
        }
        Rotation body = pose[Joint.Body];
        double difference = yaw - body.Yaw;
        // Takes the shorter way round: a foot at 350 and a body at 10 differ by -20, not 340, and
        // the knee then turns by -15.
        difference -= 360 * Math.Round(difference / 360);
        Rotation knee = body * Rotation.AboutZ(0.75 * Math.Clamp(difference, -80, 80));
        (Point ankle, Rotation foot) = touch ? (spot, Rotation.AboutZ(yaw) * Rotation.AboutX(heel))
            : BodyRig.Stand(spot, yaw, heel);
        rig.Leg(pose, left, ankle, foot, knee);
    }

    /// <summary>
    /// Samples the limb curves without regard to ground or targets. At corrects the result, while
    /// the constructor uses it to measure lying bodies.
    /// </summary>
    Pose FreePose(double frame)
    {
        Pose pose = Trunk(frame);
        for (int limb = 0; limb < 4; limb++)
        {
            // The arms lag up to two frames behind the trunk, and less within eight frames of
            // either end. Two frames from the start, the lag is half a frame.
            double delay = limb < 2 ? 2 * Math.Min(1, Math.Min(frame, frames - 1 - frame) / 8) : 0;
            SetLimb(pose, limb, i => angles[limb][i].At(frame - delay));
        }
        return pose;
    }

    bool Pinned(int limb, double frame) => Segment(limb, frame) is ({ IsPinned: true }, { IsPinned: true });

    (LimbKey?, LimbKey?) Segment(int limb, double frame)
    {
        LimbKey? before = null;
        foreach (LimbKey key in limbs[limb])
        {
            // A frame that falls exactly on a key belongs to the stretch that begins there.
            if (key.Frame > frame) return (before, key);
            before = key;
        }
        return (before, before);
    }

    /// <summary>Height of the lowest part of trunk, head and unpinned limbs above the ground.</summary>
    double LowestHeight(Pose pose, double frame)
    {
        WorldPose at = rig.ToWorld(pose);
        Rotation body = at.RotationOf(Joint.Body), chest = at.RotationOf(Joint.Middle);
        double lowest = double.MaxValue;
        // Treats a body part as a sphere, whose lowest point is its centre less the radius.
        void Part(Point p, double radius) => lowest = Math.Min(lowest, p.Z - radius);
        foreach (double side in new[] { -0.09, 0.09 })
        {
            Part(at[Joint.Body] + body * new Point(side, 0.02, 0), 0.11);
            Part(at[Joint.Middle] + chest * new Point(side, 0, 0.1), 0.115);
            Part(at[Joint.Middle] + chest * new Point(side, 0, 0.32), 0.115);
        }
        Part(at[Joint.Neck] + at.RotationOf(Joint.Neck) * new Point(0, -0.01, 0.15), 0.11);
        for (int limb = 0; limb < 4; limb++)
        {
            // A planted limb is moved to its target later, so where the curves put it says nothing
            // about the height of the body.
            if (Pinned(limb, frame)) continue;
            Joint first = FirstJoint(limb);
            Part(at[first], limb < 2 ? 0.08 : 0.1);
            Part(at[first + 1], limb < 2 ? 0.045 : 0.06);
        }
        return lowest;
    }

    public Pose At(double frame)
    {
        Pose pose = FreePose(frame);
        // The height has to be settled first, because the limb targets are fixed in the clip and
        // would be missed if the root moved afterwards.
        PutOnGround(pose, frame);
        for (int limb = 2; limb < 4; limb++) Leg(pose, limb, frame);
        for (int limb = 0; limb < 2; limb++) Arm(pose, limb, frame);
        HoldBall(pose, frame);
        foreach (bool left in new[] { true, false })
        {
            // The pose is converted anew for each hand, after the grip has moved the arms. Hands
            // below 3 cm are raised to that height.
            Point hand = rig.ToWorld(pose).HandPosition(left);
            if (hand.Z < 0.03) rig.Arm(pose, left, hand with { Z = 0.03 });
        }
        return pose;
    }

    /// <summary>Puts a lying body onto the grass, and lifts any body that would sink into it.</summary>
    void PutOnGround(Pose pose, double frame)
    {
        double lowest = LowestHeight(pose, frame);
        int before = lyingFrames.Count == 0 ? -1 : lyingFrames.Where(f => f <= frame).DefaultIfEmpty(-1).Max();
        int after = lyingFrames.Count == 0 ? -1 : lyingFrames.Where(f => f >= frame).DefaultIfEmpty(-1).Min();
        // A frame counts as lying on a lying key, or between two of them without another root key
        // between. With lying keys at 20 and 40, a root key at 30 lets the body rise in between.
        bool isLying = before >= 0 && after >= 0
            && !keyPoses.Rows.Any(r => r.Frame > before && r.Frame < after && r.Columns[KeyPoses.Root] != null);
        // Subtracting works both ways: a lying body floating 5 cm up comes down, and one that is 5
        // cm deep comes up.
        if (isLying || lowest < 0) pose.Root -= new Point(0, 0, lowest);
    }

    void Leg(Pose pose, int limb, double frame)
    {
        var (a, b) = Segment(limb, frame);
        // No key lies at or before this frame, so the curves alone decide.
        if (a == null || b == null) return;
        double progress = a == b ? 0 : (frame - a.Frame) / (b.Frame - a.Frame);
        if (a.IsPinned && b.IsPinned)
        {
            double step = Ease.SmoothStep(progress), length = (b.Target - a.Target).Length;
            // Yaw eases with the step. The heel of a foot that stays put moves at an even pace
            // instead, so it doesn't pause at each key.
            double yaw = Ease.Lerp(a.Yaw, b.Yaw, step), heel = Ease.Lerp(a.HeelAngle, b.HeelAngle, b.IsUnmoved ? progress : step);
            Point spot = Point.Lerp(a.Target, b.Target, step);
            if (!b.IsUnmoved && a != b)
            {
                double lift = Math.Sin(Math.PI * progress);
                // Longer steps rise higher: 1 m lifts the foot by up to 0.21 m. The extra heel
                // angle stops growing at 35 degrees.
                spot += new Point(0, 0, lift * lift * (0.05 + 0.16 * length));
                heel += lift * lift * Math.Min(35, 12 + length * 40);
            }
            Pin(pose, limb, spot, yaw, heel, false);
            return;
        }
        // Blend out of the last planted position and into the next one, and keep the foot above the grass in between.
        Joint ankle = FirstJoint(limb) + 2;
        WorldPose at = rig.ToWorld(pose);
        Point anklePosition = at[ankle];
        Rotation foot = at.RotationOf(ankle);
        // Each blend covers less than half the stretch, so leaving one plant is over before
        // reaching for the next begins. The limit of six frames takes effect from a gap of 14
        // frames on.
        double blendFrames = Math.Min(6, 0.45 * (b.Frame - a.Frame));
        double minHeight = 0.05;
        if (a.IsPinned)
        {
            // One frame after a plant the foot needs only 2.5 cm of clearance. Asking for the full
            // 5 cm at once would make it hop.
            minHeight = Math.Min(minHeight, 0.01 + 0.015 * (frame - a.Frame));
            BlendTowards(a, Ease.SmoothStep(1 - (frame - a.Frame) / blendFrames));
        }
        if (b.IsPinned)
        {
            minHeight = Math.Min(minHeight, 0.01 + 0.015 * (b.Frame - frame));
            BlendTowards(b, Ease.SmoothStep(1 - (b.Frame - frame) / blendFrames));
        }
        // Near the ball or the ground a foot may pass as low as 1 cm. The count is checked first
        // because Min says nothing about an empty set.
        if (a.IsAtBall || b.IsAtBall || lyingFrames.Count > 0 && frame > lyingFrames.Min - 12)
            minHeight = Math.Min(minHeight, 0.01);
        double lowest = anklePosition.Z + Math.Min((foot * BodyRig.Toe).Z, (foot * BodyRig.Heel).Z);
        if (lowest < minHeight) anklePosition += new Point(0, 0, minHeight - lowest);
        rig.Leg(pose, limb % 2 == 0, anklePosition, foot);

        // Changes the ankle and foot of the enclosing method, so the second blend builds on the
        // result of the first.
        void BlendTowards(LimbKey key, double weight)
        {
            if (weight <= 0) return;
            (Point stand, Rotation flat) = BodyRig.Stand(key.Target, key.Yaw, key.HeelAngle);
            anklePosition = Point.Lerp(anklePosition, stand, weight);
            foot = Rotation.Slerp(foot, flat, weight);
        }
    }

    void Arm(Pose pose, int limb, double frame)
    {
        var (a, b) = Segment(limb, frame);
        if (a is { IsPinned: true } && b is { IsPinned: true })
            rig.Arm(pose, limb % 2 == 0,
                Point.Lerp(a.Target, b.Target, a == b ? 0 : Ease.SmoothStep((frame - a.Frame) / (b.Frame - a.Frame))));
    }

    /// <summary>Moves the hands to a ball that they hold or reach for.</summary>
    void HoldBall(Pose pose, double frame)
    {
        // Without held keys Ball has nothing to return, so this check must come first.
        if (keyPoses.Held.Count == 0) return;
        WorldPose at = rig.ToWorld(pose);
        Point ball = Ball(frame, at);
        Point side = at.RotationOf(Joint.Middle) * new Point(0.13, 0, 0);
        int first = keyPoses.Held[0].Frame, last = keyPoses.Held[^1].Frame;
        bool isReleased = keyPoses.Held[^1].From == 'P';
        foreach (bool left in new[] { true, false })
        {
            // A ball held from frame 0 is gripped from the start. Otherwise the hands reach for it
            // during the 12 frames before the first key: with a first key at 30, they are halfway
            // at frame 24.
            double weight = first == 0 ? 1 : Ease.SmoothStep((frame - first + 12) / 12);
            // After a release the hands return to their own movement within six frames. Without
            // one they stay with the ball to the end.
            if (isReleased && frame > last) weight = Ease.SmoothStep(1 - (frame - last) / 6);
            // Explicit grips replace the weight above. Each hand takes its strongest grip: 1 from
            // `from` to `to`, fading on either side. A fade of 0 switches at once and avoids
            // dividing by zero.
            if (keyPoses.Grips.Count > 0)
            {
                weight = 0;
                foreach (var (hand, from, to, fadeIn, fadeOut) in keyPoses.Grips)
                    if (hand == left)
                        weight = Math.Max(weight, frame < from ? fadeIn == 0 ? 0 : Ease.SmoothStep(1 - (from - frame) / fadeIn)
                            : frame > to ? fadeOut == 0 ? 0 : Ease.SmoothStep(1 - (frame - to) / fadeOut) : 1);
            }
            if (weight <= 0) continue;
            Point palm = ball + (left ? side : -side);
            // With a single grip, the palm lies on the side of the ball facing that arm's
            // shoulder, 13 cm from its centre, instead of to the left or right of it.
            if (keyPoses.Grips.Count == 1) palm = ball + (at[left ? Joint.LeftShoulder : Joint.RightShoulder] - ball).Unit * 0.13;
            rig.Arm(pose, left, Point.Lerp(at.HandPosition(left), palm, weight));
        }
    }

    /// <summary>Position of a ball in the hands.</summary>
    public Point Ball(double frame, WorldPose at)
    {
        var held = keyPoses.Held;
        // Finds the first key after this frame. Before the first key and after the last, the ball
        // stays with the nearest one.
        int next = held.FindIndex(h => h.Frame > frame);
        if (next == 0) return PositionOf(held[0]);
        if (next < 0) return PositionOf(held[^1]);
        return Point.Lerp(PositionOf(held[next - 1]), PositionOf(held[next]),
            Ease.SmoothStep((frame - held[next - 1].Frame) / (held[next].Frame - held[next - 1].Frame)));

        // Key positions are resolved at the requested frame, not at the key's own. A ball held
        // relative to the chest or root therefore moves along with the body even between keys. For
        // 'R' the height counts from the ground, since Root leaves out the body's height.
        Point PositionOf((int Frame, char From, Point Position) key) => key.From switch
        {
            'C' => at[Joint.Middle] + at.RotationOf(Joint.Middle) * key.Position,
            'W' => key.Position,
            'R' => Root(frame) + key.Position,
            _ => ball + key.Position,
        };
    }
}
