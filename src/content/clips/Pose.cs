namespace Content;

enum Joint
{
    Body, Middle, Neck,
    LeftShoulder, LeftElbow, LeftThigh, LeftKnee, LeftAnkle,
    RightShoulder, RightElbow, RightThigh, RightKnee, RightAnkle,
}

/// <summary>A pose of a footballer: the position of the root, and the rotation of each joint relative to its parent.</summary>
sealed class Pose
{
    public const int Joints = 13;

    public Point Root;
    public readonly Rotation[] Rotations = new Rotation[Joints];

    public Pose() => Array.Fill(Rotations, Rotation.None);

    public ref Rotation this[Joint joint] => ref Rotations[(int)joint];

    public Pose Copy()
    {
        var copy = new Pose { Root = Root };
        Rotations.CopyTo(copy.Rotations, 0);
        return copy;
    }

    public Pose Mirrored()
    {
        var mirrored = new Pose { Root = new(-Root.X, Root.Y, Root.Z) };
        for (int i = 0; i < Joints; i++) mirrored.Rotations[(int)Opposite((Joint)i)] = Rotations[i].Mirrored;
        return mirrored;
    }

    public static Joint Opposite(Joint joint) =>
        joint >= Joint.RightShoulder ? joint - 5 : joint >= Joint.LeftShoulder ? joint + 5 : joint;

    public static Pose Lerp(Pose a, Pose b, double t)
    {
        var mixed = new Pose { Root = Point.Lerp(a.Root, b.Root, t) };
        for (int i = 0; i < Joints; i++) mixed.Rotations[i] = Rotation.Slerp(a.Rotations[i], b.Rotations[i], t);
        return mixed;
    }
}

/// <summary>World positions and rotations of all joints in a pose.</summary>
readonly struct WorldPose(Point[] points, Rotation[] rotations)
{
    public Point this[Joint joint] => points[(int)joint];
    public Rotation RotationOf(Joint joint) => rotations[(int)joint];
    public Point HandPosition(bool left) => this[left ? Joint.LeftElbow : Joint.RightElbow]
        + RotationOf(left ? Joint.LeftElbow : Joint.RightElbow) * new Point(0, 0, -BodyRig.Forearm);
}
