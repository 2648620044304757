using System.Runtime.InteropServices;

namespace Simulation;

/// <summary>All state reachable from an object, flattened to numbers: to compare two matches by checksum, and to list the fields
/// in which they differ. Leaves out [Scratch] members and snapshot rings.</summary>
sealed class StateImage
{
    long[] values = new long[1 << 16];
    int count;
    readonly List<object> objects = new(4096);
    readonly List<int> starts = new(4096);
    readonly Dictionary<object, int> numbers = new(4096, ReferenceEqualityComparer.Instance);
    /// <summary>The strings behind the hashes in `values`: texts, and names of shared content.</summary>
    readonly Dictionary<long, string> texts = new();

    public static StateImage Of(object root)
    {
        var image = new StateImage();
        image.Capture(root);
        return image;
    }

    public void Capture(object root)
    {
        count = 0;
        objects.Clear();
        starts.Clear();
        numbers.Clear();
        AddReference(root);
        count = 0;
        for (int i = 0; i < objects.Count; i++)
        {
            starts.Add(count);
            StatePlan.For(objects[i].GetType()).Write(this, objects[i]);
        }
        starts.Add(count);
    }

    public ulong Checksum()
    {
        ulong a = 0x9E3779B97F4A7C15, b = 0xC2B2AE3D27D4EB4F;
        var numbers = MemoryMarshal.Cast<long, ulong>(values.AsSpan(0, count));
        int i = 0;
        for (; i + 1 < numbers.Length; i += 2)
        {
            a = ulong.RotateLeft((a ^ numbers[i]) * 0xFF51AFD7ED558CCD, 29);
            b = ulong.RotateLeft((b ^ numbers[i + 1]) * 0xC4CEB9FE1A85EC53, 31);
        }
        if (i < numbers.Length) a = (a ^ numbers[i]) * 0xFF51AFD7ED558CCD;
        ulong sum = a ^ ulong.RotateLeft(b, 17) ^ (ulong)count;
        sum = (sum ^ sum >> 33) * 0xFF51AFD7ED558CCD;
        return sum ^ sum >> 29;
    }

    internal void Add(long value)
    {
        if (count == values.Length) Array.Resize(ref values, count * 2);
        values[count++] = value;
    }

    internal void AddReference(object? target)
    {
        if (target == null)
        {
            Add(-1);
            return;
        }
        ref int number = ref CollectionsMarshal.GetValueRefOrAddDefault(numbers, target, out bool known);
        if (!known)
        {
            number = objects.Count;
            objects.Add(target);
        }
        Add(number);
    }

    internal void AddText(string? text)
    {
        if (text == null)
        {
            Add(-1);
            return;
        }
        ulong hash = 14695981039346656037;
        foreach (char letter in text) hash = (hash ^ letter) * 1099511628211;
        texts.TryAdd((long)hash, text);
        Add((long)hash);
    }

    /// <summary>Lists up to `limit` fields that differ, those closest to the root first. Their paths begin with
    /// `rootName`.</summary>
    public List<StateDifference> DifferencesTo(StateImage other, string rootName, int limit = 20)
    {
        var found = new List<StateDifference>();
        if (!HasSameObjects(other) || !values.AsSpan(0, count).SequenceEqual(other.values.AsSpan(0, other.count)))
            new Comparison(this, other, found, limit).Run(rootName);
        return found;
    }

    bool HasSameObjects(StateImage other)
    {
        if (objects.Count != other.objects.Count) return false;
        // If not even the first objects are the same, the images come from two matches, which share none. Their objects are
        // compared in the order in which they were reached.
        if (!ReferenceEquals(objects[0], other.objects[0])) return true;
        for (int i = 0; i < objects.Count; i++)
            if (!ReferenceEquals(objects[i], other.objects[i]) && other.numbers.ContainsKey(objects[i])) return false;
        return true;
    }

    /// <summary>Walks two images in parallel. References from collections and readonly fields are followed first, so that a
    /// player is reported as `teams[0].players[3]` and not as, say, the last one to touch the ball.</summary>
    sealed class Comparison(StateImage was, StateImage now, List<StateDifference> found, int limit)
    {
        sealed record PathNode(PathNode? Parent, string Name)
        {
            public override string ToString() => Parent + Name;
        }

        readonly Queue<(int was, int now, PathNode path)> owned = new();
        readonly Queue<(int was, int now, PathNode path)> referred = new();
        readonly Dictionary<int, int> partners = new();
        readonly HashSet<int> taken = new();
        readonly Dictionary<int, PathNode> pathsBefore = new();
        readonly Dictionary<int, PathNode> pathsNow = new();

        public void Run(string rootName)
        {
            owned.Enqueue((0, 0, new PathNode(null, rootName)));
            while (found.Count < limit && (owned.TryDequeue(out var next) || referred.TryDequeue(out next)))
            {
                var (before, after, path) = next;
                if (partners.TryGetValue(before, out int partner)
                    ? partner == after
                    : !taken.Contains(after) && !Moved(before, after))
                {
                    if (!partners.TryAdd(before, after)) continue;
                    taken.Add(after);
                    pathsBefore[before] = path;
                    pathsNow[after] = path;
                    CompareObjects(before, after, path);
                }
                else
                {
                    found.Add(new(path.ToString(), NameOf(was, before, pathsBefore), NameOf(now, after, pathsNow)));
                }
            }
        }

        /// <summary>Whether a reference leads to a different object than before, and one of these two objects exists in both
        /// images.</summary>
        bool Moved(int before, int after)
        {
            object a = was.objects[before], b = now.objects[after];
            return !ReferenceEquals(a, b) && (now.numbers.ContainsKey(a) || was.numbers.ContainsKey(b));
        }

        static string NameOf(StateImage image, int number, Dictionary<int, PathNode> paths) =>
            paths.TryGetValue(number, out var path) ? path.ToString() : image.objects[number].GetType().Name;

        void CompareObjects(int before, int after, PathNode path)
        {
            Type type = was.objects[before].GetType(), typeNow = now.objects[after].GetType();
            if (type != typeNow)
            {
                found.Add(new(path.ToString(), type.Name, typeNow.Name));
                return;
            }
            var plan = StatePlan.For(type);
            int a = was.starts[before], b = now.starts[after];
            int slots = was.starts[before + 1] - a, slotsNow = now.starts[after + 1] - b;
            if (slots != slotsNow)
            {
                int size = Math.Max(1, plan.Slots.Length);
                found.Add(new(path.ToString(), $"{slots / size} entries", $"{slotsNow / size} entries"));
                return;
            }
            for (int i = 0; i < slots && found.Count < limit; i++)
            {
                long x = was.values[a + i], y = now.values[b + i];
                var slot = plan.Slots[i % plan.Slots.Length];
                string Name() => plan.IsCollection
                    ? $"[{i / plan.Slots.Length}]{slot.Name}"
                    : slot.Name;
                if (slot.Kind is SlotKind.Owned or SlotKind.Referred && x >= 0 && y >= 0)
                    (slot.Kind == SlotKind.Owned ? owned : referred).Enqueue(((int)x, (int)y, new PathNode(path, Name())));
                else if (x != y)
                {
                    string textBefore = was.Format(slot, x), textNow = now.Format(slot, y);
                    // If the texts are equal, the values only differ beyond the fourth decimal: show the raw values, too.
                    found.Add(textBefore == textNow
                        ? new(path + Name(), $"{textBefore} (raw {x})", $"{textNow} (raw {y})")
                        : new(path + Name(), textBefore, textNow));
                }
            }
        }
    }

    string Format(StateSlot slot, long value) => slot.Kind switch
    {
        SlotKind.Text => value == -1 ? "none" : texts.TryGetValue(value, out string? text) ? $"\"{text}\"" : "?",
        SlotKind.Owned or SlotKind.Referred => value < 0 ? "none" : objects[(int)value].GetType().Name,
        _ when slot.Type == typeof(SFix) => SFix.FromRaw(value).ToString(),
        _ when slot.Type == typeof(bool) => value != 0 ? "true" : "false",
        _ when slot.Type == typeof(float) => BitConverter.Int32BitsToSingle((int)value).ToString("R"),
        _ when slot.Type == typeof(double) => BitConverter.Int64BitsToDouble(value).ToString("R"),
        _ when slot.Type == typeof(ulong) => ((ulong)value).ToString(),
        _ when slot.Type.IsEnum => Enum.ToObject(slot.Type, value).ToString()!,
        _ => value.ToString(),
    };
}

/// <summary>A field that differs between two images.</summary>
readonly record struct StateDifference(string Path, string Was, string Is)
{
    public override string ToString() => $"{Path}: {Was} -> {Is}";
}
