/*
 * Builds the pose of a body at any frame of a clip from sparse key poses. The constructor sets up
 * the trunk and ball, reads the keys of the four limbs, and turns them into joint angle curves,
 * alternating with corrections of the height of lying bodies. At then samples the curves, corrects
 * the height of the root, and moves pinned feet and hands to their targets by inverse kinematics.
 * It applies the ball hold after that, since the hold may move the arms again. The constructor's
 * steps depend on each other and can't be reordered freely.
 */
namespace Content;

/// <summary>Turns key poses into a pose for every frame. Planted feet and hands stay in place.</summary>
sealed class KeyPoseAnimator
{
    /// <summary>A key of one limb: its joint angles, or the position to which the hand or foot is pinned.</summary>
    sealed class LimbKey
    {
        public int Frame;
        public double[]? Angles;
        public Point Target;
        public double Yaw, HeelAngle;
        /// <summary>
        /// IsPinned fixes the limb to a place in the clip. IsUnmoved marks a pinned key that keeps
        /// the place of the key before, so no step is drawn. IsAtBall keys carry a target too, but
        /// are not pinned: they shape the curves only through their solved angles.
        /// </summary>
        public bool IsPinned, IsUnmoved, IsAtBall;
    }

    readonly BodyRig rig;
    readonly KeyPoses keyPoses;
    readonly RootPath path;
    readonly int frames;
    readonly Point ball;
    readonly double touch;
    readonly TrunkMotion trunk;
    readonly BallHold hold;
    /// <summary>The keys of each limb. Limbs are numbered in this order: left arm, right arm, left leg, right leg.</summary>
    readonly List<LimbKey>[] limbs = new List<LimbKey>[4];
    /// <summary>
    /// Seven curves per limb: three angles for the upper joint, one for the elbow or knee, and
    /// three for the foot, which stay 0 for arms. Solve replaces the whole set each time.
    /// </summary>
    readonly MonotoneCurve[][] angles = new MonotoneCurve[4][];

    /// <summary>Prepares the animation of a clip. `ball` returns the position of the ball at the touch, given position and speed
    /// of the root.</summary>
    public KeyPoseAnimator(BodyRig rig, KeyPoses keyPoses, RootPath path, int touch, Func<Point, double, Point> ball)
    {
        (this.rig, this.keyPoses, this.path, frames, this.touch) = (rig, keyPoses, path, path.Frames, touch);
        trunk = new(keyPoses, path, touch);
        // The ball must be known before `hold` is created and the limb keys are read, as both use
        // it. The speed is the distance covered in the last frame times 100, so 0.05 m per frame
        // counts as 5. Without a touch the ball stays at the origin.
        if (touch >= 0) this.ball = ball(trunk.Root(touch), (trunk.Root(touch) - trunk.Root(touch - 1)).Length * 100);
        hold = new(rig, keyPoses, trunk, this.ball);
        for (int limb = 0; limb < 4; limb++) limbs[limb] = ReadKeys(limb);
        // The height of a lying body depends on its limbs, and the angles of a planted foot depend on the body. Three iterations
        // are enough to settle both.
        for (int round = 0; round < 3; round++)
        {
            for (int limb = 0; limb < 4; limb++) Solve(limb);
            foreach (int frame in trunk.LyingFrames) trunk.Lower(frame, LowestHeight(FreePose(frame), frame));
        }
        // The last round moved the trunk once more, so the pinned angles are solved again for its
        // final height.
        for (int limb = 0; limb < 4; limb++) Solve(limb);
    }

    List<LimbKey> ReadKeys(int limb)
    {
        List<LimbKey> keys = [];
        // Keys beyond the end of the clip are dropped. An empty column adds no key, so the limb
        // moves on between its neighbouring keys. KeysAround relies on the rows coming by rising
        // frame.
        foreach (var (frame, columns, _) in keyPoses.Rows)
            if (frame < frames && columns[KeyPoses.LeftArm + limb] is { } text)
                keys.Add(text[0] switch
                {
                    '=' => KeepPinned(frame, text[1..], keys.LastOrDefault()),
                    '%' or '@' => ReadPinned(limb, frame, text, keys.LastOrDefault()),
                    'b' => ReadAtBall(frame, text[1..]),
                    _ => new() { Frame = frame, Angles = ReadAngles(text, isArm: limb < 2) },
                });
        return keys;
    }

    /// <summary>Reads a key that leaves the limb where it was in the key before.</summary>
    LimbKey KeepPinned(int frame, string text, LimbKey? before)
    {
        if (before is not { IsPinned: true })
            throw new FormatException($"{keyPoses.Name}, frame {frame}: \"=\" needs a planted limb in the key before");
        // The numbers after "=" are the heel angle and an optional yaw. The yaw is ignored when
        // the ball is played to the side, so that the foot keeps the turn it already has.
        double[] n = text != "" ? Number.ParseList(text) : [0];
        return new()
        {
            Frame = frame, Target = before.Target, IsPinned = true, IsUnmoved = true, HeelAngle = n[0],
            Yaw = n.Length > 1 && keyPoses.BallAngle == 0 ? n[1] : before.Yaw,
        };
    }

    /// <summary>Reads a key that pins the limb to a position, relative to the root (%) or to the start of the clip (@).</summary>
    LimbKey ReadPinned(int limb, int frame, string text, LimbKey? before)
    {
        bool isArm = limb < 2;
        // Lengths are in centimetres. An arm needs three numbers; for a leg the third and fourth
        // are the yaw, relative to the heading, and the heel angle.
        double[] n = Number.ParseList(text[1..]);
        double heading = path.Heading(frame);
        LimbKey key = new()
        {
            Frame = frame, IsPinned = true,
            Target = Rotation.AboutZ(heading) * new Point(n[0] / 100, n[1] / 100, isArm ? n[2] / 100 : 0)
                + (text[0] == '%' ? trunk.Root(frame).Flat : default),
        };
        if (!isArm)
        {
            key.Yaw = heading + (n.Length > 2 ? n[2] : 0);
            key.HeelAngle = n.Length > 3 ? n[3] : 0;
        }
        // A foot that is already in place does not take another step.
        if (before is { IsPinned: true } && (before.Target - key.Target).Length < 0.04)
            (key.Target, key.IsUnmoved) = (before.Target, true);
        // The standing foot turns with a ball that is played to the side.
        if (limb == 2 && frame > touch - 18 && frame <= touch + 2) key.Yaw += 0.6 * keyPoses.BallAngle;
        return key;
    }

    LimbKey ReadAtBall(int frame, string text)
    {
        // The offset turns with the direction of the ball, so the same numbers fit a ball played
        // to the side. Yaw and heel angle are optional and default to 0.
        double[] n = Number.ParseList(text);
        double heading = path.Heading(frame);
        return new()
        {
            Frame = frame, IsAtBall = true,
            Target = ball + Rotation.AboutZ(heading + keyPoses.BallAngle) * new Point(n[0] / 100, n[1] / 100, n[2] / 100),
            Yaw = heading + (n.Length > 3 ? n[3] : 0) + keyPoses.BallAngle,
            HeelAngle = n.Length > 4 ? n[4] : 0,
        };
    }

    static double[] ReadAngles(string text, bool isArm)
    {
        double[] n = Number.ParseList(text);
        // The short form of an arm leaves out the twist: "30,10,45" becomes 30, 10, -15, 45. Other
        // keys are padded with zeros, so short leg keys leave the foot straight.
        return isArm && n.Length < 4 ? [n[0], n.Length > 1 ? n[1] : 0, -15, n.Length > 2 ? n[2] : 0] : [.. n, .. new double[5]];
    }

    static (Rotation Upper, Rotation Bend, Rotation End) GetRotations(int limb, Func<int, double> angle)
    {
        // The sign flips for the left side, so equal numbers on both sides give mirrored limbs.
        // Turns about x are alike on both sides and need no sign.
        double side = limb % 2 == 0 ? -1 : 1;
        Rotation upper = Rotation.AboutX(angle(0)) * Rotation.AboutY(side * angle(1)) * Rotation.AboutZ(-side * angle(2));
        return (upper, Rotation.AboutX(angle(3)),
            Rotation.AboutX(angle(4)) * Rotation.AboutY(side * angle(5)) * Rotation.AboutZ(-side * angle(6)));
    }

    /// <summary>
    /// SetLimb, PinnedAngles and PlaceLeg reach the next joints by adding 1 or 2, so the joints of
    /// a limb must stay consecutive in Joint.
    /// </summary>
    static Joint FirstJoint(int limb) =>
        limb switch { 0 => Joint.LeftShoulder, 1 => Joint.RightShoulder, 2 => Joint.LeftThigh, _ => Joint.RightThigh };

    static void SetLimb(Pose pose, int limb, Func<int, double> angle)
    {
        var (upper, bend, end) = GetRotations(limb, angle);
        Joint first = FirstJoint(limb);
        pose[first] = upper;
        pose[first + 1] = bend;
        if (limb > 1) pose[first + 2] = end;
    }

    /// <summary>Computes the joint angles at each key of a limb, for pinned ones by inverse kinematics.</summary>
    void Solve(int limb)
    {
        MonotoneCurve[] tracks = MonotoneCurve.CreateMany(7);
        foreach (LimbKey key in limbs[limb])
        {
            double[] angles = key.Angles ?? PinnedAngles(limb, key);
            // Arms deliver four angles when solved. Filling up to seven gives each track the same
            // frames.
            for (int i = 0; i < 7; i++) tracks[i].Add(key.Frame, i < angles.Length ? angles[i] : 0);
        }
        this.angles[limb] = tracks;
    }

    /// <summary>
    /// Reaches the target by inverse kinematics on a pose with only the trunk set, then reads the
    /// joints back as angles. Pinned and free keys can thus share the same curves.
    /// </summary>
    double[] PinnedAngles(int limb, LimbKey key)
    {
        Pose pose = trunk.At(key.Frame);
        Pin(pose, limb, key.Target, key.Yaw, key.HeelAngle, key.IsAtBall);
        Joint first = FirstJoint(limb);
        double side = limb % 2 == 0 ? -1 : 1;
        (double x, double y, double z) = EulerAngles(pose[first]);
        double bend = 2 * Math.Atan2(pose[first + 1].X, pose[first + 1].W) / Ease.Degree;
        // Opposite signs of the same quaternion can give 350 degrees instead of -10. The curves
        // need the small angle, or the joint would swing the long way round.
        if (bend > 180) bend -= 360;
        if (limb < 2) return [x, side * y, -side * z, bend];
        (double ex, double ey, double ez) = EulerAngles(pose[first + 2]);
        // The same signs as in GetRotations undo the mirroring there, so SetLimb restores the
        // solved joints.
        return [x, side * y, -side * z, bend, ex, side * ey, -side * ez];
    }

    /// <summary>The angles a, b and c in degrees for which the rotation is X(a) * Y(b) * Z(c).</summary>
    public static (double, double, double) EulerAngles(Rotation t)
    {
        Point x = t * new Point(1, 0, 0), y = t * new Point(0, 1, 0), z = t * new Point(0, 0, 1);
        // Rounding can push the sine slightly past 1, for which Asin would return NaN.
        double b = Math.Asin(Math.Clamp(z.X, -1, 1));
        return (Math.Atan2(-z.Y, z.Z) / Ease.Degree, b / Ease.Degree, Math.Atan2(-y.X, x.X) / Ease.Degree);
    }

    void Pin(Pose pose, int limb, Point spot, double yaw, double heel, bool touch)
    {
        bool left = limb % 2 == 0;
        if (limb < 2)
        {
            // During solving the arm has no rotation yet, so it gets a bent pose before it is
            // pulled to its target.
            if (pose[FirstJoint(limb)] == Rotation.None)
                SetLimb(pose, limb, i => i switch { 0 => -40, 1 => 20, 2 => -15, 3 => -30, _ => 0 });
            rig.BendArm(pose, left, spot);
            return;
        }
        Rotation body = pose[Joint.Body];
        double difference = yaw - body.Yaw;
        // Wraps the difference to half a turn at most. A foot at 170 and a body at -170 differ by
        // 340, which becomes -20.
        difference -= 360 * Math.Round(difference / 360);
        // The knee follows three quarters of the foot's turn against the body, limited to 60
        // degrees either way.
        Rotation knee = body * Rotation.AboutZ(0.75 * Math.Clamp(difference, -80, 80));
        (Point ankle, Rotation foot) = touch ? (spot, Rotation.AboutZ(yaw) * Rotation.AboutX(heel))
            : BodyRig.GetStandingFoot(spot, yaw, heel);
        rig.BendLeg(pose, left, ankle, foot, knee);
    }

    Pose FreePose(double frame)
    {
        Pose pose = trunk.At(frame);
        for (int limb = 0; limb < 4; limb++)
        {
            // The arms trail by up to two frames. The delay fades near both ends: frame 4 is read
            // one frame late, and the first and last frames without delay.
            double delay = limb < 2 ? 2 * Math.Min(1, Math.Min(frame, frames - 1 - frame) / 8) : 0;
            SetLimb(pose, limb, i => angles[limb][i].At(frame - delay));
        }
        return pose;
    }

    /// <summary>
    /// True only between two pinned keys, or from the last key on if that is pinned.
    /// </summary>
    bool IsPinned(int limb, double frame) => KeysAround(limb, frame) is ({ IsPinned: true }, { IsPinned: true });

    (LimbKey?, LimbKey?) KeysAround(int limb, double frame)
    {
        LimbKey? before = null;
        foreach (LimbKey key in limbs[limb])
        {
            if (key.Frame > frame) return (before, key);
            before = key;
        }
        // After the last key both sides are that key; without keys both are null.
        return (before, before);
    }

    /// <summary>Height of the lowest part of trunk, head and unpinned limbs above the ground.</summary>
    double LowestHeight(Pose pose, double frame)
    {
        WorldPose at = rig.ToWorld(pose);
        Rotation body = at.RotationOf(Joint.Body), chest = at.RotationOf(Joint.Middle);
        // Approximates the body by spheres and keeps the lowest point of their surfaces.
        double lowest = double.MaxValue;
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
            // Pinned limbs are placed by their targets afterwards, so their provisional position
            // must not lift the body.
            if (IsPinned(limb, frame)) continue;
            Joint first = FirstJoint(limb);
            Part(at[first], limb < 2 ? 0.08 : 0.1);
            Part(at[first + 1], limb < 2 ? 0.045 : 0.06);
        }
        return lowest;
    }

    public Pose At(double frame)
    {
        Pose pose = FreePose(frame);
        // Lying bodies touch the grass, and no other body sinks into it.
        double lowest = LowestHeight(pose, frame);
        // Moving the root by -`lowest` brings the lowest part to height 0: -0.03 lifts the body by
        // 3 cm. This has to come before the limbs are placed, as moving the root later would carry
        // them off their targets.
        if (lowest < 0 || trunk.IsLying(frame)) pose.Root -= new Point(0, 0, lowest);
        for (int limb = 2; limb < 4; limb++) PlaceLeg(pose, limb, frame);
        for (int limb = 0; limb < 2; limb++) PlaceArm(pose, limb, frame);
        hold.Apply(pose, frame);
        foreach (bool left in new[] { true, false })
        {
            Point hand = rig.ToWorld(pose).HandPosition(left);
            // The hold can move a hand as well, so the minimum height of 3 cm is enforced last.
            if (hand.Z < 0.03) rig.BendArm(pose, left, hand with { Z = 0.03 });
        }
        return pose;
    }

    void PlaceLeg(Pose pose, int limb, double frame)
    {
        var (a, b) = KeysAround(limb, frame);
        // Before its first key, the leg keeps the pose from the curves.
        if (a == null || b == null) return;
        double progress = a == b ? 0 : (frame - a.Frame) / (b.Frame - a.Frame);
        if (a.IsPinned && b.IsPinned)
        {
            double step = Ease.SmoothStep(progress), length = (b.Target - a.Target).Length;
            // A foot that stays in place rolls its heel evenly; a stepping foot eases it together
            // with its movement.
            double yaw = Ease.Lerp(a.Yaw, b.Yaw, step), heel = Ease.Lerp(a.HeelAngle, b.HeelAngle, b.IsUnmoved ? progress : step);
            Point spot = Point.Lerp(a.Target, b.Target, step);
            if (!b.IsUnmoved && a != b)
            {
                double lift = Math.Sin(Math.PI * progress);
                // The squared sine leaves and meets the ground without a jerk. A step of 0.5 m
                // peaks at 0.05 + 0.08 = 0.13 m, with 32 degrees of extra heel angle.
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
        // At 45 percent of the gap or less, the two blends can't overlap: 10 frames between the
        // keys leave 4.5 for each.
        double blendFrames = Math.Min(6, 0.45 * (b.Frame - a.Frame));
        double minHeight = 0.05;
        if (a.IsPinned)
        {
            // The clearance grows from 1 cm at the planted key to 5 cm within three frames, so the
            // foot does not jump up.
            minHeight = Math.Min(minHeight, 0.01 + 0.015 * (frame - a.Frame));
            BlendTowards(a, Ease.SmoothStep(1 - (frame - a.Frame) / blendFrames));
        }
        if (b.IsPinned)
        {
            minHeight = Math.Min(minHeight, 0.01 + 0.015 * (b.Frame - frame));
            BlendTowards(b, Ease.SmoothStep(1 - (b.Frame - frame) / blendFrames));
        }
        if (a.IsAtBall || b.IsAtBall || trunk.LyingFrames.Count > 0 && frame > trunk.LyingFrames.Min - 12)
            minHeight = Math.Min(minHeight, 0.01);
        // The ankle is not the lowest point, so the clearance is measured at the toe or heel,
        // whichever hangs lower in the current rotation.
        double lowest = anklePosition.Z + Math.Min((foot * BodyRig.Toe).Z, (foot * BodyRig.Heel).Z);
        if (lowest < minHeight) anklePosition += new Point(0, 0, minHeight - lowest);
        rig.BendLeg(pose, limb % 2 == 0, anklePosition, foot);

        void BlendTowards(LimbKey key, double weight)
        {
            if (weight <= 0) return;
            (Point stand, Rotation flat) = BodyRig.GetStandingFoot(key.Target, key.Yaw, key.HeelAngle);
            anklePosition = Point.Lerp(anklePosition, stand, weight);
            foot = Rotation.Slerp(foot, flat, weight);
        }
    }

    /// <summary>
    /// Away from a pair of pinned keys, the arm keeps its curves. Otherwise the hand slides
    /// straight from target to target, without the lift of a stepping foot.
    /// </summary>
    void PlaceArm(Pose pose, int limb, double frame)
    {
        var (a, b) = KeysAround(limb, frame);
        if (a is { IsPinned: true } && b is { IsPinned: true })
            rig.BendArm(pose, limb % 2 == 0,
                Point.Lerp(a.Target, b.Target, a == b ? 0 : Ease.SmoothStep((frame - a.Frame) / (b.Frame - a.Frame))));
    }
}
