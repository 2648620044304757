namespace Content;

/// <summary>Adds "over" key poses to the animation of a running or standing player. Trunk angles are added to those of the
/// animation; arms, and a foot at the ball, replace it and fade in and out.</summary>
sealed class Gesture
{
    /// <summary>Frames that it takes to fade in and out. A foot fades out faster because it has to return to the
    /// ground.</summary>
    const double comes = 11, goes = 11, footGoes = 4;

    readonly Figure figure;
    readonly RootPath path;
    readonly int last;
    readonly Point ball;
    readonly Track height = new();
    readonly Track[] body = Tracks(4), waist = Tracks(4), neck = Tracks(4);
    readonly Track[][] arms = [Tracks(5), Tracks(5)], legs = [Tracks(6), Tracks(6)];

    static Track[] Tracks(int n) => [.. Enumerable.Range(0, n).Select(_ => new Track())];

    /// <summary>`ball` is the position of the ball at the touch, relative to the root.</summary>
    public Gesture(Figure figure, Score score, RootPath path, int touch, Point ball)
    {
        int later = score.Touch is { } own ? touch - own : 0;
        (this.figure, this.path, last, this.ball) = (figure, path, path.Frames - 1, ball);
        foreach (var (written, columns, _) in score.Rows)
        {
            int frame = written + later;
            if (columns[Score.Root] is { } root) Key([height], frame, [Score.Place(root).Z]);
            Trunk(body, columns[Score.Body]);
            Trunk(waist, columns[Score.Middle]);
            Trunk(neck, columns[Score.Neck]);
            for (int side = 0; side < 2; side++)
            {
                if (columns[Score.LeftArm + side] is { } arm)
                {
                    double[] n = Score.Numbers(arm);
                    Key(arms[side], frame, n.Length < 4 ? [n[0], n.Length > 1 ? n[1] : 0, -15, n.Length > 2 ? n[2] : 0, 1]
                        : [.. n, 1]);
                }
                if (columns[Score.LeftLeg + side] is { } leg)
                {
                    if (leg[0] != 'b')
                        throw new FormatException($"{score.Name}, frame {frame}: legs of an overlay can only go to the ball");
                    double[] n = [.. Score.Numbers(leg[1..]), 0, 0, 0, 0];
                    Key(legs[side], frame, [n[0] / 100, n[1] / 100, n[2] / 100, n[3], n[4], 1]);
                }
            }

            void Trunk(Track[] into, string? text)
            {
                if (text == null) return;
                Point angles = Score.Place(text);
                Key(into, frame, [angles.X, angles.Y, angles.Z, 1]);
            }
        }
        foreach (Track[] tracks in new[] { [height], body, waist, neck, arms[0], arms[1] }) Fade(tracks, goes);
        foreach (Track[] tracks in legs) Fade(tracks, footGoes);
    }

    static void Key(Track[] into, int frame, double[] values)
    {
        for (int i = 0; i < into.Length; i++) into[i].Add(frame, values[i]);
    }

    /// <summary>Fades the last track. It holds the weight of the overlay, or, for the height, the height itself.</summary>
    void Fade(Track[] tracks, double goes)
    {
        Track share = tracks[^1];
        if (share.Empty) return;
        double first = share.FirstFrame, last = share.LastFrame;
        if (first > 0) share.Add(Math.Max(0, first - comes), 0);
        if (last < this.last) share.Add(Math.Min(this.last, last + goes), 0);
    }

    public void Apply(Pose pose, double frame)
    {
        Placed before = figure.Place(pose);
        Point[] ankles = [before[Joint.LeftAnkle], before[Joint.RightAnkle]];
        Turn[] feet = [before.Facing(Joint.LeftAnkle), before.Facing(Joint.RightAnkle)];
        pose.Root += new Point(0, 0, height.At(frame) / 100);
        Add(Joint.Body, body);
        Add(Joint.Middle, waist);
        Add(Joint.Neck, neck);
        for (int side = 0; side < 2; side++)
        {
            Track[] arm = arms[side];
            double share = arm[4].At(frame), away = side == 0 ? -1 : 1;
            if (share > 0)
            {
                Joint shoulder = side == 0 ? Joint.LeftShoulder : Joint.RightShoulder;
                Turn upper = Turn.AboutX(arm[0].At(frame)) * Turn.AboutY(away * arm[1].At(frame))
                    * Turn.AboutZ(-away * arm[2].At(frame));
                pose[shoulder] = Turn.Mix(pose[shoulder], upper, share);
                pose[shoulder + 1] = Turn.Mix(pose[shoulder + 1], Turn.AboutX(arm[3].At(frame)), share);
            }
            // A foot without the ball stays where its step has put it, however the trunk moves.
            Track[] leg = legs[side];
            double reach = leg[5].At(frame);
            Point spot = ankles[side];
            Turn foot = feet[side];
            if (reach > 0)
            {
                Point place = path.At(frame) + ball + new Point(leg[0].At(frame), leg[1].At(frame), leg[2].At(frame));
                spot = Point.Mix(spot, place, reach);
                foot = Turn.Mix(foot, Turn.AboutZ(leg[3].At(frame)) * Turn.AboutX(leg[4].At(frame)), reach);
                spot = Runner.Clear(spot, foot);
            }
            figure.Leg(pose, side == 0, spot, foot);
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
