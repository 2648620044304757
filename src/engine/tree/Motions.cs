/*
 * Holds the motions of a node as lines of words and plays them with tweens. `Play` gets the lines
 * from `Find`, which parses a motion on its first use, and `BuildTrack` turns the lines of each
 * property into segments ordered by time. One tween spans the whole motion, and on each call every
 * track applies the segment that is due. `node.PlayingMotions` keeps the tween under the motion's
 * name, where `Stop` finds it.
 */
using System.Globalization;

namespace Engine;

/// <summary>Animations of a node, defined in its layout and played by name. Each line is `node.property from &gt; to seconds ease
/// after seconds`; from, ease and after are optional. Without a node the line changes the node that plays it.</summary>
public sealed class Motions
{
    /// <summary>
    /// Parsed lines are cached and shared by later plays, so they must not change after `Read`.
    /// Values that belong to one play are kept in `Segment`.
    /// </summary>
    sealed class MotionLine
    {
        internal required string Node, Property, To;
        internal string? From;
        internal float Seconds, After;
        internal Ease Ease = Ease.OutQuad;
    }

    /// <summary>
    /// The order matters: the first definition is the one played for an empty name, and the first
    /// match wins if a name occurs twice.
    /// </summary>
    readonly List<(string Name, List<string[]> Lines)> definitions = [];
    readonly Dictionary<string, MotionLine[]> parsed = [];

    public string Name { get; set; } = "";
    public IEnumerable<string> Names => definitions.Select(definition => definition.Name);

    internal void Add(string name, List<string[]> lines) => definitions.Add((name, lines));

    /// <summary>
    /// Replaces an empty name with that of the first motion, through `ref`, so that `Play` stops
    /// and stores the tween under the real name. Returns `null` for an unknown name.
    /// </summary>
    MotionLine[]? Find(ref string name)
    {
        if (name == "" && definitions.Count > 0) name = definitions[0].Name;
        if (parsed.TryGetValue(name, out MotionLine[]? known)) return known;
        // A lambda cannot capture a `ref` parameter, hence the copy.
        string wantedName = name;
        int at = definitions.FindIndex(definition => definition.Name == wantedName);
        return at < 0 ? null : parsed[name] = [.. definitions[at].Lines.Select(Read).OfType<MotionLine>()];
    }

    MotionLine? Read(string[] words)
    {
        // The arrow is the second word, or the third if there is a `from` value. "alpha > 1 0.5"
        // has it at index 1, with the end value and the seconds after it.
        int arrow = Array.IndexOf(words, ">");
        if (arrow is not (1 or 2) || words.Length < arrow + 3
            || !float.TryParse(words[arrow + 2], CultureInfo.InvariantCulture, out float seconds))
        {
            Log.WarnOnce($"{Name}: \"{string.Join(' ', words)}\" is not a valid line of a motion.");
            return null;
        }
        // Only a dot after the last slash separates node and property: "list/title.color.w" gives
        // "list/title" and "color.w". Without a dot the whole word is the property.
        int slash = words[0].LastIndexOf('/'), dot = words[0].IndexOf('.', slash + 1);
        MotionLine line = new()
        {
            Node = dot < 0 ? "" : words[0][..dot], Property = words[0][(dot + 1)..], To = words[arrow + 1],
            From = arrow == 2 ? words[1] : null, Seconds = seconds,
        };
        // Ease and `after` may come in either order; `after` also consumes the word that follows
        // it.
        for (int i = arrow + 3; i < words.Length; i++)
            if (words[i] == "after" && i + 1 < words.Length) line.After = float.Parse(words[++i], CultureInfo.InvariantCulture);
            else if (Enum.TryParse(words[i], true, out Ease ease)) line.Ease = ease;
            else Log.WarnOnce($"{Name}: there is no easing function \"{words[i]}\".");
        return line;
    }

    /// <summary>One line while it plays, with its start and end values.</summary>
    sealed class Segment
    {
        internal required PropertyAccessor Member;
        internal required MotionLine Line;
        internal object? From, To;

        internal void Apply(float time)
        {
            // With `After` 0.2 and `Seconds` 0.4, a time of 0.3 gives 0.25. A line of no duration
            // would divide by zero, so it jumps to its end at `After`, with a small tolerance for
            // rounding.
            float progress;
            if (Line.Seconds > 0) progress = Math.Clamp((time - Line.After) / Line.Seconds, 0, 1);
            else progress = time + 1e-5f >= Line.After ? 1 : 0;
            // Rounding must not keep progress just below 1, because values that cannot be
            // interpolated change only at 1.
            if (progress > 0.9999f) progress = 1;
            Member.Set(Interpolate(From, To, Tween.Evaluate(Line.Ease, progress), progress >= 1));
        }
    }

    internal static Tween Play(Node node, string name, int times, float delay)
    {
        MotionLine[]? lines = node.Motions?.Find(ref name);
        if (lines == null)
        {
            Log.WarnOnce($"{node.Path} has no motion \"{name}\".");
            // An empty tween spares callers a check for `null`.
            return Tween.Run(node, 0, static _ => { });
        }
        // `PlayingMotions` holds one tween per name, so an earlier play of this motion stops
        // first. Motions with other names go on.
        Stop(node, name);
        Segment[][] tracks =
            [.. lines.GroupBy(line => (line.Node, line.Property)).Select(group => BuildTrack(node, name, group))];
        // The motion lasts until its latest line ends: one that takes 0.5 seconds after 0.2 makes
        // it at least 0.7 long.
        float length = lines.Length == 0 ? 0 : lines.Max(line => line.After + line.Seconds);
        // The tween is linear because each segment applies its own ease to the elapsed time.
        Tween tween = Tween.Run(node, length, Apply, Ease.Linear).Loop(times).Delay(delay);
        (node.PlayingMotions ??= [])[name] = tween;
        // Without a delay, the start values are in place before `Play` returns.
        if (delay <= 0) Apply(0);
        return tween;

        void Apply(float t)
        {
            float time = t * length;
            foreach (Segment[] track in tracks)
            {
                // Picks the latest segment that has begun. Before the first one begins, that
                // segment still applies and holds its start value. An empty track gives -1 and is
                // skipped.
                int last = track.Length - 1;
                while (last > 0 && track[last].Line.After > time + 1e-5f) last--;
                if (last >= 0) track[last].Apply(time);
            }
        }
    }

    /// <summary>Creates the segments that animate one property, in order of time. Without a `from` value, a segment starts at the
    /// end value of the previous one. Returns an empty array if the property does not exist.</summary>
    static Segment[] BuildTrack(Node node, string name, IGrouping<(string Node, string Property), MotionLine> lines)
    {
        var (path, property) = lines.Key;
        Node? target = FindTarget(node, path);
        // The first part of a path may be a property of this node instead of a child's name, as in "color.w".
        PropertyAccessor? member = target == null ? null : PropertyAccessor.Find(target, property);
        member ??= PropertyAccessor.Find(node, path == "" ? property : path + "." + property);
        if (member == null)
        {
            Log.WarnOnce($"{node.Path} has no {path}.{property} for the motion \"{name}\".");
            return [];
        }
        // `last` passes from segment to segment, so `From` must be set before `To` in the
        // initializer. From a current value of 0, "> 1" and a later "> 0" become 0 to 1 and 1 to
        // 0.
        object? last = member.Read();
        return [.. lines.OrderBy(line => line.After).Select(line => new Segment
        {
            Member = member, Line = line, From = line.From == null ? last : member.Parse(line.From, node),
            To = last = member.Parse(line.To, node),
        })];
    }

    /// <summary>
    /// An empty name stops all motions of the node. The entries stay in the dictionary, and `Play`
    /// overwrites the one with its name.
    /// </summary>
    internal static void Stop(Node node, string name)
    {
        if (node.PlayingMotions == null) return;
        foreach (var (playing, tween) in node.PlayingMotions)
            if (name == "" || playing == name) tween.Stop();
    }

    /// <summary>
    /// The node itself comes first, then the path, and last the first node from `All` with that
    /// name.
    /// </summary>
    static Node? FindTarget(Node node, string path) =>
        path == "" || path == node.Name
            ? node : node.Find<Node>(path) ?? node.All<Node>().FirstOrDefault(child => child.Name == path);

    /// <summary>
    /// Pairs of other or differing types keep `from` until `isOver`, then switch to `to`. `isOver`
    /// is separate because `t` is already eased. Integers round halves to even: 0 to 5 at 0.5 gives
    /// 2.
    /// </summary>
    static object? Interpolate(object? from, object? to, float t, bool isOver) => (from, to) switch
    {
        (float a, float b) => a + (b - a) * t,
        (double a, double b) => a + (b - a) * t,
        (int a, int b) => (int)MathF.Round(a + (b - a) * t),
        (Vector2 a, Vector2 b) => a + (b - a) * t,
        (Vector3 a, Vector3 b) => a + (b - a) * t,
        (Vector4 a, Vector4 b) => a + (b - a) * t,
        (Quaternion a, Quaternion b) => Quaternion.Slerp(a, b, t),
        _ => isOver ? to : from,
    };
}
