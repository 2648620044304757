namespace Content;

/// <summary>The frames in which a foot lands, lifts off, and lands again.</summary>
readonly record struct Footfall(bool Left, double Land, double Lift, double Next);

/// <summary>Animates a run along a path. The gaits provide the movement; each foot stays planted from its landing until it lifts
/// off.</summary>
sealed class Locomotion
{
    readonly BodyRig rig;
    readonly List<Stride> gaits;
    readonly RootPath path;
    readonly List<Footfall> left = [], right = [];
    readonly Dictionary<Footfall, (Point Spot, double Yaw)> plants = [];

    /// <summary>Plans all steps. The gaits must be sorted by speed, the landings by frame. `rightLift`: if the right foot plays
    /// the ball, the last frame in which it can lift off.</summary>
    public Locomotion(BodyRig rig, List<Stride> gaits, RootPath path, double[] leftLandings, double[] rightLandings,
        double? rightLift = null)
    {
        this.rig = rig;
        this.gaits = gaits;
        this.path = path;
        AddFootfalls(left, true, leftLandings);
        AddFootfalls(right, false, rightLandings, rightLift);
        foreach (Footfall fall in left.Concat(right)) plants[fall] = FindPlant(fall);
    }

    void AddFootfalls(List<Footfall> falls, bool left, double[] landings, double? lift = null)
    {
        for (int i = 0; i + 1 < landings.Length; i++)
        {
            double land = landings[i], next = landings[i + 1];
            double leave = land + (next - land) * ContactFramesAt(path.Speed(land + 0.4 * (next - land))) / Stride.Period;
            if (lift is { } early && land < early && early < next) leave = Math.Min(leave, early);
            falls.Add(new(left, land, leave, next));
        }
    }

    (Stride Slow, Stride Fast, double Blend) GaitsAt(double speed)
    {
        int i = 1;
        while (i < gaits.Count - 1 && gaits[i].Speed < speed) i++;
        return (gaits[i - 1], gaits[i], Ease.InverseLerp(gaits[i - 1].Speed, gaits[i].Speed, speed));
    }

    double ContactFramesAt(double speed)
    {
        var (slow, fast, blend) = GaitsAt(speed);
        return Ease.Lerp(slow.ContactFrames, fast.ContactFrames, blend);
    }

    Footfall FootfallAt(bool left, double frame)
    {
        List<Footfall> falls = left ? this.left : right;
        foreach (Footfall fall in falls)
            if (frame < fall.Next) return fall;
        return falls[^1];
    }

    /// <summary>Converts a frame to the phase of one foot in the stride of a gait.</summary>
    static double Phase(Footfall fall, double frame, double contact) => frame < fall.Lift
        ? (frame - fall.Land) / (fall.Lift - fall.Land) * contact
        : contact + (frame - fall.Lift) / (fall.Next - fall.Lift) * (Stride.Period - contact);

    /// <summary>The pose according to the gaits alone, before the feet are planted.</summary>
    Pose GaitPose(double frame)
    {
        var (slow, fast, blend) = GaitsAt(path.Speed(frame));
        Pose a = Of(slow), b = Of(fast), pose = Pose.Lerp(a, b, blend);
        double heading = path.Heading(frame);

        // Shoulders and head turn first, the hips follow.
        double shoulders = path.Heading(frame + 4) - heading, head = path.Heading(frame + 8) - heading - shoulders;
        double ends = EndFade(frame);
        pose[Joint.Middle] = Rotation.AboutZ(shoulders * ends) * pose[Joint.Middle];
        pose[Joint.Neck] = Rotation.AboutZ(head * ends) * pose[Joint.Neck];
        Rotation body = Rotation.AboutZ(heading) * pose[Joint.Body];

        // Lean into changes of speed and direction, half from the hips and half from the waist.
        var (axis, lean) = Lean(frame + 2);
        Rotation half = Rotation.About(axis, lean / 2 * ends);
        pose[Joint.Middle] = body.Inverse * half * body * pose[Joint.Middle];
        pose[Joint.Body] = half * body;
        Rotation above = pose[Joint.Body] * pose[Joint.Middle];
        pose[Joint.Neck] = above.Inverse * Rotation.About(axis, -lean * 0.6 * ends) * above * pose[Joint.Neck];
        pose.Root += path.At(frame);
        return pose;

        Pose Of(Stride gait)
        {
            var p = new Pose();
            gait.SetTrunk(p, TrunkPhase(frame));
            foreach (bool left in new[] { true, false })
                gait.SetLeg(p, left, Phase(FootfallAt(left, frame), frame, gait.ContactFrames));
            return p;
        }
    }

    /// <summary>Phase of the trunk in the stride: 0 when the right foot lands, 25 when the left one does.</summary>
    double TrunkPhase(double frame)
    {
        Footfall right = FootfallAt(false, frame), left = FootfallAt(true, frame);
        return right.Land >= left.Land
            ? 25 * (frame - right.Land) / (left.Next - right.Land)
            : 25 + 25 * (frame - left.Land) / (right.Next - left.Land);
    }

    double EndFade(double frame) => Ease.SmoothStep(Math.Min(frame, path.Frames - 1 - frame) / 8);

    (Point Axis, double Degrees) Lean(double frame)
    {
        Point acceleration = path.Acceleration(frame).Flat;
        return (Point.Cross(new(0, 0, 1), acceleration),
            Math.Min(20, 0.75 * Math.Atan(acceleration.Length / 9.81) / Ease.Degree));
    }

    /// <summary>Position and yaw of a planted foot: where the gait has it in the middle of the ground contact, or in the first or
    /// last frame of a clip that cuts the contact off.</summary>
    (Point, double) FindPlant(Footfall fall)
    {
        double middle = (fall.Land + fall.Lift) / 2, last = path.Frames - 1;
        double moment = fall.Land <= 0 && fall.Lift >= 0 ? 0 : fall.Land <= last && fall.Lift >= last ? last : middle;
        WorldPose at = rig.ToWorld(GaitPose(moment));
        Joint ankle = fall.Left ? Joint.LeftAnkle : Joint.RightAnkle;
        Rotation foot = at.RotationOf(ankle);
        Point forward = foot * new Point(0, -1, 0);
        double yaw = Math.Atan2(forward.X, -forward.Y) / Ease.Degree;
        double heel = HeelAngle(foot);
        Point pivot = heel > 0 ? BodyRig.Toe : BodyRig.Heel;
        Point ground = at[ankle] + foot * pivot;
        Point spot = ground.Flat - Rotation.AboutZ(yaw) * pivot;
        return (spot.Flat, yaw);
    }

    static double HeelAngle(Rotation foot) => -Math.Asin(Math.Clamp((foot * new Point(0, -1, 0)).Z, -1, 1)) / Ease.Degree;

    public Pose At(double frame)
    {
        Pose pose = GaitPose(frame);
        LowerHips(pose, frame);
        foreach (bool left in new[] { true, false }) PlaceFoot(pose, left, frame);
        return pose;
    }

    /// <summary>Lowers the hips until the legs reach both planted feet.</summary>
    void LowerHips(Pose pose, double frame)
    {
        for (int round = 0; round < 3; round++)
        {
            WorldPose at = rig.ToWorld(pose);
            double lower = 0;
            foreach (bool left in new[] { true, false })
            {
                Footfall fall = FootfallAt(left, frame);
                if (frame > fall.Lift) continue;
                Joint ankle = left ? Joint.LeftAnkle : Joint.RightAnkle;
                (Point target, _) = GetPlantedFoot(fall, at.RotationOf(ankle));
                Point hip = at[ankle - 2];
                double flat = (target - hip).Flat.Length, reach = rig.Thigh + rig.Shin - 0.004;
                double highest = target.Z + Math.Sqrt(Math.Max(0, reach * reach - flat * flat));
                lower = Math.Max(lower, hip.Z - highest);
            }
            if (lower < 0.001) break;
            pose.Root -= new Point(0, 0, Math.Min(lower, 0.12));
        }
    }

    (Point Ankle, Rotation Foot) GetPlantedFoot(Footfall fall, Rotation free)
    {
        (Point spot, double yaw) = plants[fall];
        return BodyRig.GetStandingFoot(spot, yaw, Math.Clamp(HeelAngle(free), -25, 75));
    }

    void PlaceFoot(Pose pose, bool left, double frame)
    {
        Joint ankle = left ? Joint.LeftAnkle : Joint.RightAnkle;
        Footfall fall = FootfallAt(left, frame);
        WorldPose at = rig.ToWorld(pose);
        Rotation free = at.RotationOf(ankle);
        if (frame <= fall.Lift)
        {
            (Point stand, Rotation foot) = GetPlantedFoot(fall, free);
            rig.BendLeg(pose, left, stand, foot);
            return;
        }
        // In the air the foot follows the gait; near the ground it blends into its planted positions.
        double progress = (frame - fall.Lift) / (fall.Next - fall.Lift);
        double leaving = Ease.SmoothStep(1 - progress * 2), landing = Ease.SmoothStep(progress * 2 - 1);
        Point position = at[ankle];
        Rotation turn = free;
        if (leaving > 0)
        {
            (Point liftOffset, Rotation liftTurn) = Offset(fall, fall.Lift, left);
            position += liftOffset * leaving;
            turn = Rotation.Slerp(Rotation.None, liftTurn, leaving) * turn;
        }
        List<Footfall> falls = left ? this.left : right;
        int next = falls.IndexOf(fall) + 1;
        if (landing > 0 && next < falls.Count)
        {
            (Point landOffset, Rotation landTurn) = Offset(falls[next], fall.Next, left);
            position += landOffset * landing;
            turn = Rotation.Slerp(Rotation.None, landTurn, landing) * turn;
        }
        rig.BendLeg(pose, left, KeepAboveGround(position, turn), turn);
    }

    /// <summary>Difference between a planted foot and where the gait alone would have it.</summary>
    (Point, Rotation) Offset(Footfall fall, double frame, bool left)
    {
        Pose pose = GaitPose(frame);
        LowerHips(pose, frame);
        WorldPose at = rig.ToWorld(pose);
        Joint ankle = left ? Joint.LeftAnkle : Joint.RightAnkle;
        (Point stand, Rotation foot) = GetPlantedFoot(fall, at.RotationOf(ankle));
        return (stand - at[ankle], foot * at.RotationOf(ankle).Inverse);
    }

    /// <summary>Returns the position of the ankle, raised if the foot would otherwise sink into the grass.</summary>
    public static Point KeepAboveGround(Point ankle, Rotation foot)
    {
        double lowest = Math.Min((foot * BodyRig.Toe).Z, (foot * BodyRig.Heel).Z) + ankle.Z;
        return lowest < 0.01 ? ankle + new Point(0, 0, 0.01 - lowest) : ankle;
    }
}
