namespace Content;

/// <summary>The key poses of one clip, read from content/clips/poses (common.txt explains the notation).</summary>
sealed class KeyPoses
{
    public const int Root = 0, Body = 1, Middle = 2, Neck = 3, LeftArm = 4, RightArm = 5, LeftLeg = 6, RightLeg = 7, Columns = 8;

    public string Name = "";
    public readonly List<(int Frame, string[] Columns, bool IsRelative)> Rows = [];
    public readonly MonotoneCurve Speeds = new();
    public readonly List<(double From, double To)> Flights = [];
    public readonly List<(int Frame, char From, Point Position)> Held = [];
    public readonly List<(bool Left, double From, double To, double FadeIn, double FadeOut)> Grips = [];
    /// <summary>Degrees by which the ball leaves further to the left than in the original key poses.</summary>
    public double BallAngle;
    /// <summary>Whether these keys move only some limbs, on top of a running or standing player.</summary>
    public bool IsOverlay;
    /// <summary>The frame in which an overlay meets the ball. In each clip, it is shifted to the frame of the clip's own
    /// touch.</summary>
    public int? Touch;

    /// <summary>Writes a pose in the notation of the key poses.</summary>
    public static string Format(BodyRig rig, Pose pose)
    {
        WorldPose at = rig.ToWorld(pose);
        string N(params double[] n) =>
            string.Join(',', n.Select(v => Math.Round(v).ToString(System.Globalization.CultureInfo.InvariantCulture)
            .Replace("-0", "0")));
        string Trunk(Rotation t)
        {
            Point x = t * new Point(1, 0, 0), y = t * new Point(0, 1, 0), z = t * new Point(0, 0, 1);
            return N(Math.Atan2(y.Z, z.Z) / Ease.Degree, Math.Asin(-x.Z) / Ease.Degree, Math.Atan2(x.Y, x.X) / Ease.Degree);
        }
        string Limb(Joint first, double side)
        {
            var (a, b, c) = KeyPoseAnimator.EulerAngles(pose[first]);
            double bend = 2 * Math.Atan2(pose[first + 1].X, pose[first + 1].W) / Ease.Degree;
            bool isLeg = first is Joint.LeftThigh or Joint.RightThigh;
            var (end, _, _) = KeyPoseAnimator.EulerAngles(isLeg ? pose[first + 2] : Rotation.None);
            return isLeg ? N(a, side * b, -side * c, bend, end)
                : N(a, side * b, -side * c, bend);
        }
        Point right = (at[Joint.RightAnkle] - pose.Root) * 100;
        return $"{N(0, 0, pose.Root.Z * 100)} {Trunk(pose[Joint.Body])} {Trunk(pose[Joint.Middle])} {Trunk(pose[Joint.Neck])} "
            + $"{Limb(Joint.LeftShoulder, -1)} {Limb(Joint.RightShoulder, 1)} {Limb(Joint.LeftThigh, -1)} "
            + $"{Limb(Joint.RightThigh, 1)}  # right ankle {N(right.X, right.Y, right.Z)}";
    }

    public static Point ParsePoint(string text)
    {
        double[] n = Number.ParseList(text);
        return new(n[0], n.Length > 1 ? n[1] : 0, n.Length > 2 ? n[2] : 0);
    }
}
