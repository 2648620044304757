namespace Simulation;

/// <summary>Where a bone is turned to, or where the root stands, at one frame.</summary>
public readonly record struct AnimTrackKey(FixQuaternion rotation, FixVector3 position);

/// <summary>The keys of one bone, or of the root. The root has positions only, a bone rotations only.
/// The three arrays are replaced, never written to: copies of a clip share them.</summary>
public sealed class AnimClipTrack
{
    public const string rootName = "player";

    public readonly string name;
    /// <summary>Ascending.</summary>
    public int[] keyFrames { get; private set; } = [];
    FixVector3[] positions = [];
    FixQuaternion[] rotations = [];
    /// <summary>What `AddKey` brought since the list was built.</summary>
    List<(int Frame, AnimTrackKey Key)>? added;

    /// <summary>One text for each bone: finding a track then mostly compares references.</summary>
    public AnimClipTrack(string name) => this.name = string.Intern(name);

    public AnimClipTrack(AnimClipTrack source) : this(source.name)
    {
        keyFrames = source.keyFrames;
        positions = source.positions;
        rotations = source.rotations;
    }

    public bool IsRoot => name == rootName;

    public AnimTrackKey KeyAt(int index) => new(RotationAt(index), PositionAt(index));
    public FixQuaternion RotationAt(int index) => IsRoot ? FixQuaternion.identity : rotations[index];
    public FixVector3 PositionAt(int index) => IsRoot ? positions[index] : default;

    public void AddKey(int frame, AnimTrackKey key) => (added ??= new()).Add((frame, key));

    /// <summary>Sorts new keys in; of two at one frame the later one stays.</summary>
    public void BuildKeyFrameList()
    {
        if (added == null) return;
        var keys = new SortedList<int, AnimTrackKey>(keyFrames.Length + added.Count);
        for (int i = 0; i < keyFrames.Length; i++) keys.Add(keyFrames[i], KeyAt(i));
        foreach (var (frame, key) in added) keys[frame] = key;
        added = null;

        int[] frames = [.. keys.Keys];
        if (IsRoot) SetKeys(frames, [.. keys.Values.Select(key => key.position)]);
        else SetKeys(frames, [.. keys.Values.Select(key => key.rotation)]);
    }

    /// <summary>Takes the arrays over.</summary>
    public void SetKeys(int[] frames, FixVector3[] newPositions)
    {
        keyFrames = frames;
        positions = newPositions;
    }

    public void SetKeys(int[] frames, FixQuaternion[] newRotations)
    {
        keyFrames = frames;
        rotations = newRotations;
    }

    public void ChangePositions(Converter<FixVector3, FixVector3> change) => positions = Array.ConvertAll(positions, change);

    public void ChangeRotations(Converter<FixQuaternion, FixQuaternion> change) =>
        rotations = Array.ConvertAll(rotations, change);

    public void SwapKeys(AnimClipTrack other)
    {
        (keyFrames, other.keyFrames) = (other.keyFrames, keyFrames);
        (rotations, other.rotations) = (other.rotations, rotations);
    }
}
