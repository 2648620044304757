namespace Content;

/// <summary>A gait from content/clips/strides.txt or turned.txt: one full stride in 50 frames. The right foot lands at frame 0,
/// the left one at 25.</summary>
sealed class Stride
{
    public const double Period = 50;

    public readonly double Speed, ContactFrames, BodyAngle;

    Wave? height;
    readonly Wave[] hips = new Wave[3], waist = new Wave[3], leftArm = new Wave[3], rightArm = new Wave[3];
    Wave[]? neck;
    Wave elbow = new("0");
    PeriodicCurve? heights;
    readonly PeriodicCurve[] left = CreateCurves(6), right = CreateCurves(6);
    readonly bool hasBothLegs;

    static PeriodicCurve[] CreateCurves(int n) => [.. Enumerable.Range(0, n).Select(_ => new PeriodicCurve(Period))];

    public static List<Stride> Read(string path)
    {
        var strides = new List<Stride>();
        int number = 0;
        foreach (string line in File.ReadLines(path))
        {
            number++;
            string[] f = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            if (f.Length == 0 || f[0][0] == '#') continue;
            Action parse = f[0] is "stride" or "turned" ? () => strides.Add(new(f)) : () => strides[^1].ParseLine(f);
            ContentFiles.WithLocation($"clips/{Path.GetFileName(path)}, line {number}", parse)();
        }
        return strides;
    }

    /// <summary>Creates a gait from the words of its first line.</summary>
    Stride(string[] f)
    {
        (Speed, hasBothLegs) = (Number.Parse(f[3]), f[0] == "turned");
        if (hasBothLegs) BodyAngle = Number.Parse(f[1]);
        else ContactFrames = Number.Parse(f[5]);
    }

    void ParseLine(string[] f)
    {
        void Three(Wave[] into) { for (int i = 0; i < 3; i++) into[i] = new(f[i + 1]); }
        switch (f[0])
        {
            case "z": height = new(f[1]); break;
            case "hips": Three(hips); break;
            case "waist": Three(waist); break;
            case "neck": Three(neck = new Wave[3]); break;
            case "arm": Three(rightArm); break;
            case "left": Three(leftArm); break;
            case "right": Three(rightArm); break;
            case "elbow": elbow = new(f[1]); break;
            default:
                double[] n = [.. f.Select(Number.Parse)];
                if (hasBothLegs)
                {
                    (heights ??= new(Period)).Add(n[0], n[1]);
                    for (int i = 0; i < 6; i++) { left[i].Add(n[0], n[2 + i]); right[i].Add(n[0], n[8 + i]); }
                }
                else
                    for (int i = 0; i < 5; i++) right[i].Add(n[0], n[1 + i]);
                break;
        }
    }

    /// <summary>Returns the rotation of a joint. Applies the tilt first, then the swing, then the turn, all in degrees.</summary>
    public static Rotation Angles(double swing, double tilt, double turn) =>
        Rotation.AboutZ(turn) * Rotation.AboutX(swing) * Rotation.AboutY(tilt);

    /// <summary>Sets height, trunk and arms at a frame of the stride. The body's rotation is relative to the direction of
    /// travel.</summary>
    public void SetTrunk(Pose pose, double frame)
    {
        double At(Wave w, double shift = 0) => w.At(frame + shift, Period);
        pose.Root = new(0, 0, (height?.At(frame, Period) ?? heights!.At(frame)) / 100);
        double ha = At(hips[0]), hb = At(hips[1]), hc = At(hips[2]), wa = At(waist[0]), wb = At(waist[1]), wc = At(waist[2]);
        pose[Joint.Body] = Angles(ha, hb, hc);
        pose[Joint.Middle] = Angles(wa, wb, wc);
        pose[Joint.Neck] = neck != null
            ? Angles(At(neck[0]), At(neck[1]), At(neck[2]))
            : Angles(-0.5 * ha - 0.6 * wa, -hb - wb, -0.95 * (hc - BodyAngle + wc));
        pose[Joint.RightShoulder] = Angles(At(rightArm[0]), At(rightArm[1]), At(rightArm[2]));
        pose[Joint.RightElbow] = Rotation.AboutX(At(elbow));
        Wave[] left = hasBothLegs ? leftArm : rightArm;
        double half = hasBothLegs ? 0 : 25;
        pose[Joint.LeftShoulder] = Angles(At(left[0], half), -At(left[1], half), -At(left[2], half));
        pose[Joint.LeftElbow] = Rotation.AboutX(At(elbow, half));
    }

    /// <summary>Sets one leg. `frame` counts from the landing of this foot; in strides from turned.txt, from that of the right
    /// one.</summary>
    public void SetLeg(Pose pose, bool left, double frame)
    {
        PeriodicCurve[] leg = hasBothLegs && left ? this.left : right;
        double side = left && !hasBothLegs ? -1 : 1;
        Joint thigh = left ? Joint.LeftThigh : Joint.RightThigh;
        pose[thigh] = Angles(leg[0].At(frame), side * leg[1].At(frame), side * leg[2].At(frame));
        pose[thigh + 1] = Rotation.AboutX(leg[3].At(frame));
        pose[thigh + 2] = Angles(leg[4].At(frame), hasBothLegs ? leg[5].At(frame) : 0, 0);
    }
}
