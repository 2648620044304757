using System.Globalization;

namespace Simulation;

readonly record struct AnimationExtensionEntry(FixQuaternion rotation, FixVector3 position, SFix scalar);

/// <summary>Positions by frame. In the table named "football", every clip stores the position of the ball while it can be
/// touched.</summary>
public sealed class AnimationExtensionTable(AnimClip clip) : AnimClipExtension(clip)
{
    SortedList<int, AnimationExtensionEntry> entries = new();

    internal int GetCount() => entries.Count;

    internal bool TryGetPosition(int frame, out FixVector3 position)
    {
        bool found = entries.TryGetValue(frame, out var entry);
        position = entry.position;
        return found;
    }

    public bool TryGetFirstEntry(out FixVector3 position, out int frame) => TryGetEntryAt(0, out position, out frame);

    /// <summary>Returns the entry with this index, in the order of the frames. False if there is none.</summary>
    internal bool TryGetEntryAt(int index, out FixVector3 position, out int frame)
    {
        position = default;
        frame = 0;
        if (index >= entries.Count) return false;
        position = entries.GetValueAtIndex(index).position;
        frame = entries.GetKeyAtIndex(index);
        return true;
    }

    internal override bool TryGetEntry(int frame, ref FixQuaternion rotation, ref FixVector3 position, ref SFix scalar)
    {
        if (!entries.TryGetValue(frame, out var entry)) return false;
        position = entry.position;
        scalar = entry.scalar;
        return true;
    }

    internal override void ParseLine(string[] items)
    {
        for (int group = 2; group < items.Length; group += 4)
        {
            if (!int.TryParse(items[group], NumberStyles.Integer, CultureInfo.InvariantCulture, out int frame))
                MatchDebugLog.Log("wrong animation extension key: " + items[group]);
            var position = FixVector3.FromMetres(
                Coordinate(items, group + 1), Coordinate(items, group + 2), Coordinate(items, group + 3));
            SetKey(frame, FixQuaternion.identity, position, default);
        }
    }

    static SFix Coordinate(string[] items, int index)
    {
        string item = index < items.Length ? items[index] : "";
        if (!SFix.TryParse(item, out SFix value))
            MatchDebugLog.Log("wrong animation extension position: " + item);
        return value;
    }

    internal override void ShiftFrames(int frame, int direction)
    {
        var shifted = new SortedList<int, AnimationExtensionEntry>(entries.Count);
        foreach (var (key, entry) in entries)
        {
            if (direction < 0 && key == frame) continue;
            shifted.Add(key > frame || direction > 0 && key == frame ? key + direction : key, entry);
        }
        entries = shifted;
    }

    internal override void Mirror() => ChangePositions(static (position, _) => position.WithX(-position.x), default);

    internal override void Rotate(SFix angle) => ChangePositions(static (position, angle) => position.RotateXY(angle), angle);

    void ChangePositions(Func<FixVector3, SFix, FixVector3> change, SFix angle)
    {
        for (int i = 0; i < entries.Count; i++)
        {
            var entry = entries.GetValueAtIndex(i);
            entries.SetValueAtIndex(i, entry with { position = change(entry.position, angle) });
        }
    }

    internal override void SetKey(int frame, FixQuaternion rotation, FixVector3 position, SFix value) =>
        entries[frame] = new AnimationExtensionEntry(rotation, position, value);

    internal override void CopyFrom(AnimClipExtension other)
    {
        foreach (var (frame, entry) in ((AnimationExtensionTable)other).entries) entries.Add(frame, entry);
    }
}
