namespace Content;

/// What a running or standing footballer does on top of his steps: "over" scores. Trunk angles are added to what the steps
/// give; arms and the foot at the ball take over, and fade in and out.
sealed class Gesture
{
    /// Frames in which it fades in and out; a foot is wanted on the ground again at once.
    const double Comes = 11, Goes = 11, FootGoes = 4;

    readonly Figure _figure;
    readonly RootPath _path;
    readonly int _touch, _last;
    readonly Point _ball;
    readonly Track _height = new();
    readonly Track[] _body = Tracks(4), _waist = Tracks(4), _neck = Tracks(4);
    readonly Track[][] _arms = [Tracks(5), Tracks(5)], _legs = [Tracks(6), Tracks(6)];

    static Track[] Tracks(int n) => [.. Enumerable.Range(0, n).Select(_ => new Track())];

    /// "ball" is the ball's place at the touch, from the root.
    public Gesture(Figure figure, Score score, RootPath path, int touch, Point ball)
    {
        (_figure, _path, _touch, _last, _ball) = (figure, path, touch, path.Frames - 1, ball);
        foreach (var (frame, columns, _) in score.Rows)
        {
            if (columns[Score.Root] is { } root) Key([_height], frame, [Score.Place(root).Z]);
            Trunk(_body, columns[Score.Body]);
            Trunk(_waist, columns[Score.Middle]);
            Trunk(_neck, columns[Score.Neck]);
            for (int side = 0; side < 2; side++)
            {
                if (columns[Score.LeftArm + side] is { } arm)
                {
                    double[] n = Score.Numbers(arm);
                    Key(_arms[side], frame, n.Length < 4 ? [n[0], n.Length > 1 ? n[1] : 0, -15, n.Length > 2 ? n[2] : 0, 1] : [.. n, 1]);
                }
                if (columns[Score.LeftLeg + side] is { } leg)
                {
                    if (leg[0] != 'b') throw new FormatException($"{score.Name}, frame {frame}: over the steps a foot can only go to the ball");
                    double[] n = [.. Score.Numbers(leg[1..]), 0, 0, 0, 0];
                    Key(_legs[side], frame, [n[0] / 100, n[1] / 100, n[2] / 100, n[3], n[4], 1]);
                }
            }

            void Trunk(Track[] into, string? text)
            {
                if (text == null) return;
                Point angles = Score.Place(text);
                Key(into, frame, [angles.X, angles.Y, angles.Z, 1]);
            }
        }
        foreach (Track[] tracks in new[] { [_height], _body, _waist, _neck, _arms[0], _arms[1], _legs[0], _legs[1] }) Fade(tracks, _legs.Contains(tracks) ? FootGoes : Goes);
    }

    static void Key(Track[] into, int frame, double[] values)
    {
        for (int i = 0; i < into.Length; i++) into[i].Add(frame, values[i]);
    }

    /// The last track is the share of the gesture, or, for a height, the height itself.
    void Fade(Track[] tracks, double goes)
    {
        Track share = tracks[^1];
        if (share.Empty) return;
        double first = share.FirstFrame, last = share.LastFrame;
        if (first > 0) share.Add(Math.Max(0, first - Comes), 0);
        if (last < _last) share.Add(Math.Min(_last, last + goes), 0);
    }

    public void Apply(Pose pose, double frame)
    {
        Placed before = _figure.Place(pose);
        Point[] ankles = [before[Joint.LeftAnkle], before[Joint.RightAnkle]];
        Turn[] feet = [before.Facing(Joint.LeftAnkle), before.Facing(Joint.RightAnkle)];
        pose.Root += new Point(0, 0, _height.At(frame) / 100);
        Add(Joint.Body, _body);
        Add(Joint.Middle, _waist);
        Add(Joint.Neck, _neck);
        for (int side = 0; side < 2; side++)
        {
            Track[] arm = _arms[side];
            double share = arm[4].At(frame), away = side == 0 ? -1 : 1;
            if (share > 0)
            {
                Joint shoulder = side == 0 ? Joint.LeftShoulder : Joint.RightShoulder;
                Turn upper = Turn.AboutX(arm[0].At(frame)) * Turn.AboutY(away * arm[1].At(frame)) * Turn.AboutZ(-away * arm[2].At(frame));
                pose[shoulder] = Turn.Mix(pose[shoulder], upper, share);
                pose[shoulder + 1] = Turn.Mix(pose[shoulder + 1], Turn.AboutX(arm[3].At(frame)), share);
            }
            // The other foot stays where its step has put it, whatever the trunk does.
            Track[] leg = _legs[side];
            double reach = leg[5].At(frame);
            Point spot = ankles[side];
            Turn foot = feet[side];
            if (reach > 0)
            {
                Point place = _path.At(frame) + _ball + new Point(leg[0].At(frame), leg[1].At(frame), leg[2].At(frame));
                spot = Point.Mix(spot, place, reach);
                foot = Turn.Mix(foot, Turn.AboutZ(leg[3].At(frame)) * Turn.AboutX(leg[4].At(frame)), reach);
                spot = Runner.Clear(spot, foot);
            }
            _figure.Leg(pose, side == 0, spot, foot);
        }

        void Add(Joint joint, Track[] angles)
        {
            double share = angles[3].At(frame);
            if (share <= 0) return;
            Turn turn = Turn.AboutZ(angles[2].At(frame)) * Turn.AboutY(angles[1].At(frame)) * Turn.AboutX(angles[0].At(frame));
            pose[joint] *= Turn.Mix(Turn.None, turn, share);
        }
    }
}
