namespace Content;

/// <summary>Applies the key poses of an overlay (keyword `over`) on top of the animation of a running or standing player. Trunk
/// angles are added to those of the animation. Arms, and a foot that plays the ball, replace those of the animation, with a fade
/// in and out.</summary>
sealed class AnimationOverlay
{
    /// <summary>Durations of the fades, in frames. A foot fades out faster because it has to return to the ground.</summary>
    const double fadeIn = 11, fadeOut = 11, footFadeOut = 4;

    readonly BodyRig rig;
    readonly RootPath path;
    readonly int lastFrame;
    readonly Point ball;
    readonly MonotoneCurve height = new();
    readonly MonotoneCurve[] body = MonotoneCurve.CreateMany(4), waist = MonotoneCurve.CreateMany(4),
        neck = MonotoneCurve.CreateMany(4);
    readonly MonotoneCurve[][] arms = [MonotoneCurve.CreateMany(5), MonotoneCurve.CreateMany(5)],
        legs = [MonotoneCurve.CreateMany(6), MonotoneCurve.CreateMany(6)];

    /// <summary>Reads the key poses. `ball`: position of the ball at the touch, relative to the root.</summary>
    public AnimationOverlay(BodyRig rig, KeyPoses keyPoses, RootPath path, int touch, Point ball)
    {
        int shift = keyPoses.Touch is { } own ? touch - own : 0;
        (this.rig, this.path, lastFrame, this.ball) = (rig, path, path.Frames - 1, ball);
        foreach (var (keyFrame, columns, _) in keyPoses.Rows)
        {
            int frame = keyFrame + shift;
            if (columns[KeyPoses.Root] is { } root) Key([height], frame, [KeyPoses.ParsePoint(root).Z]);
            Trunk(body, columns[KeyPoses.Body]);
            Trunk(waist, columns[KeyPoses.Middle]);
            Trunk(neck, columns[KeyPoses.Neck]);
            for (int side = 0; side < 2; side++)
            {
                if (columns[KeyPoses.LeftArm + side] is { } arm)
                {
                    double[] n = Number.ParseList(arm);
                    Key(arms[side], frame, n.Length < 4 ? [n[0], n.Length > 1 ? n[1] : 0, -15, n.Length > 2 ? n[2] : 0, 1]
                        : [.. n, 1]);
                }
                if (columns[KeyPoses.LeftLeg + side] is { } leg)
                {
                    if (leg[0] != 'b')
                        throw new FormatException($"{keyPoses.Name}, frame {frame}: legs of an overlay can only go to the ball");
                    double[] n = [.. Number.ParseList(leg[1..]), 0, 0, 0, 0];
                    Key(legs[side], frame, [n[0] / 100, n[1] / 100, n[2] / 100, n[3], n[4], 1]);
                }
            }

            void Trunk(MonotoneCurve[] into, string? text)
            {
                if (text == null) return;
                Point angles = KeyPoses.ParsePoint(text);
                Key(into, frame, [angles.X, angles.Y, angles.Z, 1]);
            }
        }
        foreach (MonotoneCurve[] tracks in new[] { [height], body, waist, neck, arms[0], arms[1] }) Fade(tracks, fadeOut);
        foreach (MonotoneCurve[] tracks in legs) Fade(tracks, footFadeOut);
    }

    static void Key(MonotoneCurve[] into, int frame, double[] values)
    {
        for (int i = 0; i < into.Length; i++) into[i].Add(frame, values[i]);
    }

    /// <summary>Fades the overlay in before its first key and out after its last one, by adding keys to the last of the `tracks`.
    /// That one holds the weight of the key poses or, for the height, the height itself.</summary>
    void Fade(MonotoneCurve[] tracks, double fadeOut)
    {
        MonotoneCurve weight = tracks[^1];
        if (weight.Empty) return;
        double first = weight.FirstFrame, last = weight.LastFrame;
        if (first > 0) weight.Add(Math.Max(0, first - fadeIn), 0);
        if (last < this.lastFrame) weight.Add(Math.Min(this.lastFrame, last + fadeOut), 0);
    }

    public void Apply(Pose pose, double frame)
    {
        WorldPose before = rig.ToWorld(pose);
        Point[] ankles = [before[Joint.LeftAnkle], before[Joint.RightAnkle]];
        Rotation[] feet = [before.RotationOf(Joint.LeftAnkle), before.RotationOf(Joint.RightAnkle)];
        pose.Root += new Point(0, 0, height.At(frame) / 100);
        Add(Joint.Body, body);
        Add(Joint.Middle, waist);
        Add(Joint.Neck, neck);
        for (int side = 0; side < 2; side++)
        {
            MonotoneCurve[] arm = arms[side];
            double weight = arm[4].At(frame), away = side == 0 ? -1 : 1;
            if (weight > 0)
            {
                Joint shoulder = side == 0 ? Joint.LeftShoulder : Joint.RightShoulder;
                Rotation upper = Rotation.AboutX(arm[0].At(frame)) * Rotation.AboutY(away * arm[1].At(frame))
                    * Rotation.AboutZ(-away * arm[2].At(frame));
                pose[shoulder] = Rotation.Slerp(pose[shoulder], upper, weight);
                pose[shoulder + 1] = Rotation.Slerp(pose[shoulder + 1], Rotation.AboutX(arm[3].At(frame)), weight);
            }
            // A foot without the ball stays where its step has put it, however the trunk moves.
            MonotoneCurve[] leg = legs[side];
            double reach = leg[5].At(frame);
            Point ankle = ankles[side];
            Rotation foot = feet[side];
            if (reach > 0)
            {
                Point atBall = path.At(frame) + ball + new Point(leg[0].At(frame), leg[1].At(frame), leg[2].At(frame));
                ankle = Point.Lerp(ankle, atBall, reach);
                foot = Rotation.Slerp(foot, Rotation.AboutZ(leg[3].At(frame)) * Rotation.AboutX(leg[4].At(frame)), reach);
                ankle = Locomotion.KeepAboveGround(ankle, foot);
            }
            rig.BendLeg(pose, side == 0, ankle, foot);
        }

        void Add(Joint joint, MonotoneCurve[] angles)
        {
            double weight = angles[3].At(frame);
            if (weight <= 0) return;
            Rotation turn = Rotation.AboutZ(angles[2].At(frame)) * Rotation.AboutY(angles[1].At(frame))
                * Rotation.AboutX(angles[0].At(frame));
            pose[joint] *= Rotation.Slerp(Rotation.None, turn, weight);
        }
    }
}
