using Simulation;

namespace Content;

/// <summary>Loads the finished clips like the match and measures how players move in each of them.</summary>
sealed class ClipCheck
{
    readonly BodyRig rig;
    readonly Dictionary<string, ClipFile> clips;
    readonly Faults faults;

    public readonly AnimationLibrary Library = new();

    /// <summary>Distance in metres from the centre of the ball to the limb that plays it, per clip. The radius of the ball is
    /// 0.16 m.</summary>
    public readonly List<(string Clip, string Limb, double Distance)> Touches = [];
    /// <summary>How far planted feet slide in metres, per clip.</summary>
    public readonly List<(string Clip, double Slip, string Where)> Slips = [];
    /// <summary>How far the ankles jump at the transition to the next clip in metres, per clip.</summary>
    public readonly List<(string Clip, double Gap)> Transitions = [];
    /// <summary>Bones that rotate faster than the displayed body can follow.</summary>
    public readonly List<(string Clip, string Bone, int Frame, double Times)> Lags = [];
    /// <summary>The longest time without any contact with the ground, per clip.</summary>
    public readonly List<(string Clip, int Frames, int From)> Flights = [];

    public ClipCheck(Rig rig, List<ClipSpec> specs, ClipFile[] clips, Faults faults)
    {
        (this.rig, this.faults) = (new(rig), faults);
        this.clips = clips.ToDictionary(clip => clip.Name);
        Library.LoadClips(clips.OrderBy(clip => clip.Name, StringComparer.Ordinal).Select(clip => (clip.Name, clip.Text())), rig);
        foreach (ClipProblem problem in Library.Problems) faults.Add($"{problem.Clip}: {problem.Text}");
        foreach (ClipSpec spec in specs)
        {
            ClipFile clip = this.clips[spec.Name];
            CheckSettings(spec);
            CheckEnds(spec, clip);
            MeasureTouch(spec, clip);
            MeasureSlip(clip);
            FindLag(clip);
            MeasureFlight(clip);
            if (spec.Type is "sliding" or "charge") CheckReach(spec, clip);
        }
        double[] touches = [.. Touches.Select(t => t.Distance).Order()];
        if (touches.Length > 0 && touches[touches.Length / 2] > 0.2)
            faults.Add("half of all balls are further than 0.2 m from the limb that plays them");
        foreach (var (clip, limb, distance) in Touches.Where(t => t.Distance > 0.5))
            faults.Add(FormattableString.Invariant($"{clip}: the ball is {distance:0.00} m from the {limb}"));
    }

    /// <summary>Checks the settings of a clip, and whether the words that the match looks for in its name agree with
    /// them.</summary>
    void CheckSettings(ClipSpec spec)
    {
        void Forbid(bool wrong, string why) { if (wrong) faults.Add($"{spec.Name}: {why}"); }
        Forbid(spec.Frames < 24, "too short for a transition to the next clip");
        Forbid(spec.Type is "movement" or "trip" or "special" && spec.Touch >= 0, "clips of this type have no touch");
        // The match prefers clips with `baseanim` to all others, whatever their direction. A clip without it would never be used.
        Forbid(spec.Type is "ballcontrol" or "trap" or "interfere" && !spec.Properties.Contains(("baseanim", "true")),
            "clips of this type need baseanim=true");

        // The match's library does not contain the templates, so the other checks leave them out.
        if (Library.GetClips().Find(clip => clip.GetName() == spec.Name) is not { } loaded) return;
        Forbid(loaded.HasTag(ClipTags.Trip) != (spec.Type == "trip"),
            "all trips, and no other clips, need \"trip\" in their names");
        Forbid(loaded.HasTag(ClipTags.Head) != (spec.Ball == "high"),
            "all clips for high balls, and no others, need \"head\" in their names");
        Forbid(spec.Type == "ballcontrol" && loaded.HasTag(ClipTags.Close), "\"close\" in a name makes the clip fit any ball");
        Forbid(spec.Type == "deflect" && loaded.HasTag(ClipTags.Straight | ClipTags.KeepsFacing),
            "the name of a save must contain neither \"000\" nor \"holdball_front\", nor \"idle\" together with \"090\"");
    }

    /// <summary>Checks speed and direction at both ends, and the transition to the next clip.</summary>
    void CheckEnds(ClipSpec spec, ClipFile clip)
    {
        Pose first = clip.At(0), last = clip.At(clip.Frames - 1), beforeLast = clip.At(clip.Frames - 2);
        static double Speed(Pose from, Pose to) => (to.Root - from.Root).Flat.Length * 100;
        void ExpectNear(double value, double expected, double tolerance, string description)
        {
            if (Math.Abs(value - expected) > tolerance)
                faults.Add(FormattableString.Invariant($"{spec.Name}: {description} {value:0.##}, not {expected:0.##}"));
        }
        ExpectNear(Speed(first, clip.At(1)), spec.StartSpeed, 0.0101, "starts at");
        ExpectNear(Speed(beforeLast, last), spec.EndSpeed, 0.0101, "ends at");
        double turn = spec.KickAngle != null ? 0 : spec.Turn;
        ExpectNear(AngleBetween(first[Joint.Body].Yaw, spec.BodyAngle), 0, 0.5, "faces at the start");
        ExpectNear(AngleBetween(last[Joint.Body].Yaw, turn + spec.BodyAngle), 0, 0.5, "faces at the end");
        if (spec.EndSpeed > 0)
        {
            Point step = last.Root - beforeLast.Root;
            ExpectNear(AngleBetween(Math.Atan2(step.X, -step.Y) / Ease.Degree, turn), 0, 1, "turns past");
        }

        // The next clip continues one frame later, from the foot that landed last.
        (Pose, Pose) end = (AtOrigin(beforeLast, turn), AtOrigin(last, turn)),
            mirrored = (end.Item1.Mirrored(), end.Item2.Mirrored());
        string gait = spec.EndSpeed switch { 0 => "v0", 3.5 => "v3", 5 => "v5", _ => "v7" };
        double gap = Gap(spec.Steps % 2 == 1 ? mirrored : end, AtOrigin(clips[$"templates_{gait}_b000"].At(0), 0));
        // A dribble can start at whichever of its first frames fits best.
        string dribble = spec.EndSpeed switch { 0 => "idle_000", 3.5 => "walk_000jog_000", 7 => "sprint_000", _ => "walk_000" };
        if (spec.Type is "ballcontrol" or "fakeshot")
            for (int f = 0; f <= 18; f++)
            {
                Pose next = AtOrigin(clips[$"ballcontrol_{dribble}"].At(f), 0);
                gap = Math.Min(gap, Math.Min(Gap(end, next), Gap(mirrored, next)));
            }
        if (spec.BodyAngle != 0) return;
        Transitions.Add((spec.Name, gap));
        if (gap > 0.1) faults.Add(FormattableString.Invariant($"{spec.Name}: a foot jumps {gap:0.00} m to the next clip"));
    }

    static double AngleBetween(double a, double b) => Math.Abs(Math.IEEERemainder(a - b, 360));

    static Pose AtOrigin(Pose pose, double turn)
    {
        Pose home = pose.Copy();
        home.Root = new(0, 0, pose.Root.Z);
        home[Joint.Body] = Rotation.AboutZ(-turn) * pose[Joint.Body];
        return home;
    }

    double Gap((Pose Before, Pose Last) ends, Pose next)
    {
        WorldPose before = rig.ToWorld(ends.Before), last = rig.ToWorld(ends.Last), then = rig.ToWorld(next);
        double Ankle(Joint joint) => (last[joint] + (last[joint] - before[joint]) - then[joint]).Length;
        return Math.Max(Ankle(Joint.LeftAnkle), Ankle(Joint.RightAnkle));
    }

    void MeasureTouch(ClipSpec spec, ClipFile clip)
    {
        if (spec.Touch < 0) return;
        WorldPose at = rig.ToWorld(clip.At(spec.Touch));
        Point ball = clip.Ball.Values.First();
        bool hands = spec.Type == "deflect" || spec.Name == "shortpass_idle_hands";
        var (limb, distance) = rig.Boxes.Select(box =>
        {
            Point local = at.RotationOf(box.Bone).Inverse * (ball - at[box.Bone]) - box.Centre;
            Point outside = new(Math.Max(0, Math.Abs(local.X) - box.Size.X / 2),
                Math.Max(0, Math.Abs(local.Y) - box.Size.Y / 2), Math.Max(0, Math.Abs(local.Z) - box.Size.Z / 2));
            return (box.Name, outside.Length);
        }).Where(b => hands ? b.Name.Contains("lowerarm") : spec.Ball == "high" ? b.Name == "head" : b.Name.Contains("foot"))
            .MinBy(b => b.Length);
        Touches.Add((spec.Name, limb, distance));
        string node = BodyRig.Nodes[Enumerable.Range(0, Pose.Joints).MinBy(j => (at[(Joint)j] - ball).Length)];
        string wanted = hands ? "elbow" : spec.Ball == "high" ? "neck" : "ankle";
        if (!node.Contains(wanted) && !(wanted == "ankle" && node.Contains("knee")))
            faults.Add($"{spec.Name}: the {node} is nearest to the ball, not the {wanted}");
    }

    /// <summary>Measures how far the feet slide while their soles are on the grass.</summary>
    void MeasureSlip(ClipFile clip)
    {
        double worst = 0;
        string where = "";
        foreach (bool left in new[] { true, false })
        {
            Joint ankle = left ? Joint.LeftAnkle : Joint.RightAnkle;
            Point? toeDown = null, heelDown = null;
            for (int f = 0; f < clip.Frames; f++)
            {
                WorldPose at = rig.ToWorld(clip.At(f));
                Point toe = at[ankle] + at.RotationOf(ankle) * BodyRig.Toe,
                    heel = at[ankle] + at.RotationOf(ankle) * BodyRig.Heel;
                toeDown = Down(toe, toeDown, "toe");
                heelDown = Down(heel, heelDown, "heel");

                Point? Down(Point now, Point? since, string part)
                {
                    if (now.Z > 0.006) return null;
                    if (since is not { } first) return now;
                    double slip = (now - first).Flat.Length;
                    if (slip > worst) (worst, where) = (slip, $"{(left ? "left" : "right")} {part} until {f}");
                    return first;
                }
            }
        }
        Slips.Add((clip.Name, worst, where));
    }

    /// <summary>Finds the bone that rotates fastest, relative to how fast the displayed body can follow.</summary>
    void FindLag(ClipFile clip)
    {
        Pose before = clip.At(0);
        (string Bone, int Frame, double Times) worst = ("", 0, 0);
        for (int f = 1; f < clip.Frames; f++)
        {
            Pose now = clip.At(f);
            for (int i = 0; i < Pose.Joints; i++)
            {
                double limit = (Joint)i switch
                {
                    Joint.LeftAnkle or Joint.RightAnkle => 21.6,
                    Joint.LeftKnee or Joint.RightKnee or Joint.LeftElbow or Joint.RightElbow => 16.2,
                    _ => 13.5,
                };
                Rotation step = before.Rotations[i].Inverse * now.Rotations[i];
                double times = 2 * Math.Asin(Math.Min(1, new Point(step.X, step.Y, step.Z).Length)) / Ease.Degree / limit;
                if (times > worst.Times) worst = (BodyRig.Nodes[i], f, times);
            }
            before = now;
        }
        if (worst.Times > 1) Lags.Add((clip.Name, worst.Bone, worst.Frame, worst.Times));
    }

    /// <summary>Parts of the body that can touch the ground, and how thick they are around their joint.</summary>
    static readonly (Joint Joint, double Radius)[] bodyParts =
    [
        (Joint.Body, 0.13), (Joint.Middle, 0.13), (Joint.LeftShoulder, 0.1), (Joint.RightShoulder, 0.1),
        (Joint.LeftElbow, 0.06), (Joint.RightElbow, 0.06), (Joint.LeftKnee, 0.08), (Joint.RightKnee, 0.08),
    ];

    void MeasureFlight(ClipFile clip)
    {
        int since = 0, longest = 0, from = 0;
        for (int f = 0; f < clip.Frames; f++)
        {
            WorldPose at = rig.ToWorld(clip.At(f));
            double lowest = bodyParts.Min(part => at[part.Joint].Z - part.Radius);
            foreach (Joint ankle in new[] { Joint.LeftAnkle, Joint.RightAnkle })
                lowest = Math.Min(lowest, at[ankle].Z
                    + Math.Min((at.RotationOf(ankle) * BodyRig.Toe).Z, (at.RotationOf(ankle) * BodyRig.Heel).Z));
            if (lowest < 0.012) since = f + 1;
            if (f + 1 - since > longest) (longest, from) = (f + 1 - since, since);
        }
        Flights.Add((clip.Name, longest, from));
    }

    /// <summary>Checks that slide tackles and charges reach the other player.</summary>
    void CheckReach(ClipSpec spec, ClipFile clip)
    {
        bool slides = spec.Type == "sliding";
        Joint[] joints = slides ? [Joint.LeftAnkle, Joint.RightAnkle] : [Joint.LeftShoulder, Joint.RightShoulder];
        Point direction = Point.Heading(spec.Turn);
        double reach = 0;
        for (int f = 11; f <= Math.Min(27, clip.Frames - 7); f++)
            foreach (Joint joint in joints)
            {
                Point from = rig.ToWorld(clip.At(f))[joint] - clip.At(f).Root;
                reach = Math.Max(reach, slides ? Point.Dot(from, direction) : Math.Abs(from.X));
            }
        if (reach < (slides ? 0.7 : 0.2)) faults.Add(FormattableString.Invariant($"{spec.Name}: reaches only {reach:0.00} m"));
    }
}
