using System.Globalization;
using System.Text;
using Simulation;

namespace Content;

/// <summary>A clip in the file format of the match: keys of all joints, ball positions, foot plants and properties. All numbers
/// have the precision of the file, so that measurements show what the match gets.</summary>
sealed class ClipFile
{
    public string Name = "";
    public readonly SortedDictionary<int, Point> Root = [];
    public readonly List<(string Joint, SortedDictionary<int, Rotation> Keys)> Tracks = [];
    public readonly SortedDictionary<int, Point> Ball = [];
    public string FootPlant = "";
    public readonly List<(string Name, string Value)> Properties = [];

    public int Frames => Root.Keys.Last() + 1;

    public static ClipFile From(ClipSpec spec, Pose[] poses, IEnumerable<(int Frame, Point Position)> ball)
    {
        var clip = new ClipFile { Name = spec.Name, FootPlant = spec.FootPlant };
        int last = poses.Length - 1;
        for (int f = 0; f <= last; f++)
            if (f % 2 == 0 || f == 1 || f >= last - 1) clip.Root[f] = Rounded(poses[f].Root);
        for (int joint = 0; joint < Pose.Joints; joint++)
        {
            var keys = new SortedDictionary<int, Rotation>();
            foreach (int f in FindKeyFrames([.. poses.Select(pose => pose.Rotations[joint])]))
                keys[f] = Rounded(poses[f].Rotations[joint]);
            clip.Tracks.Add((BodyRig.Nodes[joint], keys));
        }
        foreach (var (frame, position) in ball) clip.Ball[frame] = Rounded(position);
        clip.Properties.Add(("type", spec.Type));
        clip.Properties.Add(("steps", spec.Steps.ToString(CultureInfo.InvariantCulture)));
        clip.Properties.AddRange(spec.Properties);
        return clip;
    }

    static Point Rounded(Point p) => new(Math.Round(p.X, 4), Math.Round(p.Y, 4), Math.Round(p.Z, 4));
    static Rotation Rounded(Rotation t) => new(Math.Round(t.X, 4), Math.Round(t.Y, 4), Math.Round(t.Z, 4), Math.Round(t.W, 4));

    /// <summary>The frames in which a joint needs a key: every second one and the last, except for those that can be interpolated
    /// from their neighbours, at most seven in a row.</summary>
    static List<int> FindKeyFrames(Rotation[] rotations)
    {
        int[] frames = [.. Enumerable.Range(0, rotations.Length).Where(f => f % 2 == 0 || f == rotations.Length - 1)];
        List<int> needed = [0];
        int from = 0;
        while (from < frames.Length - 1)
        {
            int to = from + 1;
            while (to + 1 < frames.Length && to - from < 8 && CanInterpolate(from, to + 1)) to++;
            needed.Add(frames[to]);
            from = to;
        }
        return needed;

        bool CanInterpolate(int a, int b)
        {
            // Maximum difference from the real rotation: the sine of half the angle between both, here 0.17 degrees.
            const double tolerance = 0.0015;
            for (int i = a + 1; i < b; i++)
            {
                Rotation between = Rotation.Slerp(rotations[frames[a]], rotations[frames[b]],
                    (double)(frames[i] - frames[a]) / (frames[b] - frames[a]));
                Rotation difference = between.Inverse * rotations[frames[i]];
                if (new Point(difference.X, difference.Y, difference.Z).Length > tolerance) return false;
            }
            return true;
        }
    }

    public string Text()
    {
        var text = new StringBuilder("player");
        foreach (var (frame, p) in Root) text.Append($",{frame},{FormatMetres(p.X)},{FormatMetres(p.Y)},{FormatMetres(p.Z)}");
        text.Append('\n');
        foreach (var (joint, keys) in Tracks)
        {
            text.Append(joint);
            foreach (var (frame, t) in keys)
            {
                text.Append($",{frame}");
                foreach (double value in (double[])[t.X, t.Y, t.Z, t.W]) text.Append(',').Append(FormatComponent(value));
            }
            text.Append('\n');
        }
        if (Ball.Count > 0)
        {
            text.Append("extension,football");
            foreach (var (frame, p) in Ball) text.Append($",{frame},{FormatMetres(p.X)},{FormatMetres(p.Y)},{FormatMetres(p.Z)}");
            text.Append('\n');
        }
        if (FootPlant != "") text.Append("ikclip,").Append(FootPlant).Append('\n');
        text.Append("<prop>");
        foreach (var (name, value) in Properties) text.Append($"<{name}>{value}</{name}>");
        return text.Append("</prop>\n").ToString();
    }

    static string FormatComponent(double value)
    {
        string text = value.ToString("0.####", CultureInfo.InvariantCulture);
        return text == "-0" ? "0" : text;
    }

    /// <summary>Formats a length for the match, which truncates it to tenths of a millimetre. A fifth digit protects the fourth
    /// from rounding errors.</summary>
    static string FormatMetres(double value)
    {
        long tenths = (long)Math.Round(value * 10000);
        return tenths == 0 ? "0" : ((tenths + 0.2 * Math.Sign(tenths)) / 10000).ToString("0.#####", CultureInfo.InvariantCulture);
    }

    /// <summary>Converts a clip from the match's library, which also contains generated ones.</summary>
    public static ClipFile From(AnimClip source)
    {
        var clip = new ClipFile { Name = source.GetName() };
        foreach (var track in source.GetTracks())
        {
            var keys = new SortedDictionary<int, Rotation>();
            for (int i = 0; i < track.keyFrames.Length; i++)
            {
                var (rotation, position) = track.KeyAt(i);
                if (track.IsRoot) clip.Root[track.keyFrames[i]] = Point.From(position);
                else keys[track.keyFrames[i]] = new Rotation(rotation.x, rotation.y, rotation.z, rotation.w).Unit;
            }
            if (!track.IsRoot) clip.Tracks.Add((track.name, keys));
        }
        return clip;
    }

    /// <summary>The pose at a frame, interpolated between keys as in the match.</summary>
    public Pose At(double frame)
    {
        var pose = new Pose { Root = Sample(Root, frame, Point.Lerp) };
        foreach (var (joint, keys) in Tracks)
            pose.Rotations[Array.IndexOf(BodyRig.Nodes, joint)] = Sample(keys, frame, Rotation.Slerp).Unit;
        return pose;
    }

    static T Sample<T>(SortedDictionary<int, T> keys, double frame, Func<T, T, double, T> mix)
    {
        KeyValuePair<int, T> before = default;
        bool any = false;
        foreach (var key in keys)
        {
            if (key.Key >= frame) return any ? mix(before.Value, key.Value, (frame - before.Key) / (key.Key - before.Key))
                : key.Value;
            before = key;
            any = true;
        }
        return before.Value;
    }
}
