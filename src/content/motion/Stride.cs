namespace Content;

/// One gait of content/clips/strides.txt or turned.txt: a whole stride in 50 frames, the right foot down at 0, the left at 25.
sealed class Stride
{
    public const double Period = 50;

    public string Name = "";
    public double Speed, Contact, Body;

    Wave? _height;
    readonly Wave[] _hips = new Wave[3], _waist = new Wave[3], _leftArm = new Wave[3], _rightArm = new Wave[3];
    Wave[]? _neck;
    Wave _elbow = new("0");
    Loop? _heights;
    readonly Loop[] _left = Loops(6), _right = Loops(6);
    bool _both;

    static Loop[] Loops(int n) => [.. Enumerable.Range(0, n).Select(_ => new Loop(Period))];

    public static List<Stride> Read(string path)
    {
        var strides = new List<Stride>();
        foreach (string line in File.ReadLines(path))
        {
            string[] f = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            if (f.Length == 0 || f[0][0] == '#') continue;
            if (f[0] is "stride" or "turned")
            {
                strides.Add(new() { Name = f[1], Speed = Wave.Number(f[3]), _both = f[0] == "turned" });
                if (f[0] == "turned") strides[^1].Body = Wave.Number(f[1]);
                else strides[^1].Contact = Wave.Number(f[5]);
                continue;
            }
            strides[^1].Line(f);
        }
        return strides;
    }

    void Line(string[] f)
    {
        void Three(Wave[] into) { for (int i = 0; i < 3; i++) into[i] = new(f[i + 1]); }
        switch (f[0])
        {
            case "z": _height = new(f[1]); break;
            case "hips": Three(_hips); break;
            case "waist": Three(_waist); break;
            case "neck": Three(_neck = new Wave[3]); break;
            case "arm": Three(_rightArm); break;
            case "left": Three(_leftArm); break;
            case "right": Three(_rightArm); break;
            case "elbow": _elbow = new(f[1]); break;
            default:
                double[] n = [.. f.Select(Wave.Number)];
                if (_both)
                {
                    (_heights ??= new(Period)).Add(n[0], n[1]);
                    for (int i = 0; i < 6; i++) { _left[i].Add(n[0], n[2 + i]); _right[i].Add(n[0], n[8 + i]); }
                }
                else
                    for (int i = 0; i < 5; i++) _right[i].Add(n[0], n[1 + i]);
                break;
        }
    }

    /// Tilt first, then swing, then turn.
    public static Turn Angles(double swing, double tilt, double turn) =>
        Turn.AboutZ(turn) * Turn.AboutX(swing) * Turn.AboutY(tilt);

    /// Height, trunk and arms at a frame of the stride; the body's turn counts from the travel.
    public void Trunk(Pose pose, double frame)
    {
        double At(Wave w, double shift = 0) => w.At(frame + shift, Period);
        pose.Root = new(0, 0, (_height?.At(frame, Period) ?? _heights!.At(frame)) / 100);
        double ha = At(_hips[0]), hb = At(_hips[1]), hc = At(_hips[2]), wa = At(_waist[0]), wb = At(_waist[1]), wc = At(_waist[2]);
        pose[Joint.Body] = Angles(ha, hb, hc);
        pose[Joint.Middle] = Angles(wa, wb, wc);
        pose[Joint.Neck] = _neck != null
            ? Angles(At(_neck[0]), At(_neck[1]), At(_neck[2]))
            : Angles(-0.5 * ha - 0.6 * wa, -hb - wb, -0.95 * (hc - Body + wc));
        pose[Joint.RightShoulder] = Angles(At(_rightArm[0]), At(_rightArm[1]), At(_rightArm[2]));
        pose[Joint.RightElbow] = Turn.AboutX(At(_elbow));
        Wave[] left = _both ? _leftArm : _rightArm;
        double half = _both ? 0 : 25;
        pose[Joint.LeftShoulder] = Angles(At(left[0], half), -At(left[1], half), -At(left[2], half));
        pose[Joint.LeftElbow] = Turn.AboutX(At(_elbow, half));
    }

    /// One leg; "frame" counts from the moment when this foot came down (in turned strides from the right one's).
    public void Leg(Pose pose, bool left, double frame)
    {
        Loop[] leg = _both && left ? _left : _right;
        double side = left && !_both ? -1 : 1;
        Joint thigh = left ? Joint.LeftThigh : Joint.RightThigh;
        pose[thigh] = Angles(leg[0].At(frame), side * leg[1].At(frame), side * leg[2].At(frame));
        pose[thigh + 1] = Turn.AboutX(leg[3].At(frame));
        pose[thigh + 2] = Angles(leg[4].At(frame), _both ? leg[5].At(frame) : 0, 0);
    }
}
