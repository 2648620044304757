using Simulation;

namespace Content;

readonly record struct HitBox(string Name, Joint Bone, Point Centre, Point Size);

/// <summary>The rig from content/rig.txt: bone lengths and hitboxes, with forward and inverse kinematics.</summary>
sealed class BodyRig
{
    /// <summary>Metres from the elbow to the hand. The match uses the same number.</summary>
    public const double Forearm = 0.353;
    public const double SoleHeight = 0.08;
    public static readonly Point Toe = new(0, -0.165, -SoleHeight), Heel = new(0, 0.045, -SoleHeight);

    public static readonly string[] Nodes =
    [
        "body", "middle", "neck",
        "left_shoulder", "left_elbow", "left_thigh", "left_knee", "left_ankle",
        "right_shoulder", "right_elbow", "right_thigh", "right_knee", "right_ankle",
    ];

    public static readonly int[] Parents = [-1, 0, 1, 1, 3, 0, 5, 6, 1, 8, 0, 10, 11];

    readonly Point[] offsets;
    public readonly HitBox[] Boxes;
    public readonly double Thigh, Shin, UpperArm;

    public BodyRig(Rig rig)
    {
        offsets = [.. Nodes.Select(Offset)];
        // The spine never rotates, so the neck is attached to the waist.
        offsets[(int)Joint.Neck] += Offset("spine");
        Thigh = offsets[(int)Joint.LeftKnee].Length;
        Shin = offsets[(int)Joint.LeftAnkle].Length;
        UpperArm = offsets[(int)Joint.LeftElbow].Length;
        Boxes = [.. rig.GetColliders().Select(box => new HitBox(box.name, (Joint)Array.IndexOf(Nodes, box.boneName),
            Point.From(box.position + box.center), Point.From(box.size)))];

        Point Offset(string node) => Point.From(rig.GetNodeInfo(node).offset);
    }

    public WorldPose ToWorld(Pose pose)
    {
        var points = new Point[Pose.Joints];
        var turns = new Rotation[Pose.Joints];
        for (int i = 0; i < Pose.Joints; i++)
        {
            int parent = Parents[i];
            Rotation above = parent < 0 ? Rotation.None : turns[parent];
            points[i] = (parent < 0 ? pose.Root : points[parent]) + above * offsets[i];
            turns[i] = above * pose.Rotations[i];
        }
        return new(points, turns);
    }

    /// <summary>Returns the position of the ankle and the rotation of a foot on the ground. `spot`: the point of the ground below
    /// the ankle if the foot is flat. `yaw`: direction of the foot, in degrees. `heel`: degrees by which the heel is raised over
    /// the toes; below 0, the toes are raised.</summary>
    public static (Point Ankle, Rotation Foot) GetStandingFoot(Point spot, double yaw, double heel)
    {
        Point pivot = heel > 0 ? Toe : Heel;
        Rotation flat = Rotation.AboutZ(yaw), foot = flat * Rotation.AboutX(heel);
        Point ground = new Point(spot.X, spot.Y, spot.Z + SoleHeight) + flat * pivot;
        return (ground - foot * pivot, foot);
    }

    /// <summary>Bends hip and knee so that the ankle reaches a position. The knee keeps pointing in the same direction, and the
    /// foot gets the given rotation.</summary>
    public void BendLeg(Pose pose, bool left, Point ankle, Rotation foot, Rotation? knee = null)
    {
        Joint thigh = left ? Joint.LeftThigh : Joint.RightThigh;
        WorldPose world = ToWorld(pose);
        Rotation body = world.RotationOf(Joint.Body);
        Rotation hinge = knee ?? world.RotationOf(thigh);
        (Rotation upper, double bend) = Reach(world[thigh], ankle, Thigh, Shin, 1, hinge * new Point(1, 0, 0));
        pose[thigh] = (body.Inverse * upper).Unit;
        pose[thigh + 1] = Rotation.AboutX(bend);
        pose[thigh + 2] = ((upper * Rotation.AboutX(bend)).Inverse * foot).Unit;
    }

    /// <summary>Bends shoulder and elbow so that the hand reaches a position. The elbow keeps pointing in the same
    /// direction.</summary>
    public void BendArm(Pose pose, bool left, Point hand)
    {
        Joint shoulder = left ? Joint.LeftShoulder : Joint.RightShoulder;
        WorldPose world = ToWorld(pose);
        (Rotation upper, double bend) =
            Reach(world[shoulder], hand, UpperArm, Forearm, -1, world.RotationOf(shoulder) * new Point(1, 0, 0));
        pose[shoulder] = (world.RotationOf(Joint.Middle).Inverse * upper).Unit;
        pose[shoulder + 1] = Rotation.AboutX(bend);
    }

    static (Rotation Upper, double Bend) Reach(Point from, Point to, double first, double second, int sign, Point hinge)
    {
        Point offset = to - from;
        double distance = Math.Clamp(offset.Length, Math.Abs(first - second) + 0.02, first + second - 0.0005);
        double inner = Math.Acos(Math.Clamp((first * first + second * second - distance * distance) / (2 * first * second),
            -1, 1));
        double bend = sign * (Math.PI - inner);
        Point local = new Point(0, second * Math.Sin(bend), -first - second * Math.Cos(bend)).Unit;
        Point aim = offset.Unit;
        Point axis = (hinge - aim * Point.Dot(hinge, aim)).Unit;
        if (axis == default) axis = Point.Cross(aim, new(0, 1, 0)).Unit;
        Rotation onto = Rotation.FromAxes(axis, aim, Point.Cross(axis, aim));
        Rotation home = Rotation.FromAxes(new(1, 0, 0), local, Point.Cross(new(1, 0, 0), local));
        return ((onto * home.Inverse).Unit, bend / Ease.Degree);
    }
}
