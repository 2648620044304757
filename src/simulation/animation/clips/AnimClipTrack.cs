namespace Simulation;

/// <summary>Rotation of a bone, or position of the root, at one frame.</summary>
public readonly record struct AnimTrackKey(FixQuaternion rotation, FixVector3 position);

/// <summary>Keyframes of one bone (rotations only) or of the root (positions only). The arrays are replaced, never modified,
/// because copies of a clip share them.</summary>
public sealed class AnimClipTrack
{
    internal const string rootName = "player";

    public readonly string name;
    /// <summary>Frame numbers in ascending order.</summary>
    public int[] keyFrames { get; private set; } = [];
    FixVector3[] positions = [];
    FixQuaternion[] rotations = [];
    /// <summary>Keys added since the last call of `BuildKeyFrameList`.</summary>
    List<(int Frame, AnimTrackKey Key)>? pendingKeys;

    /// <summary>Creates an empty track. Interns the name, so that searches for a track mostly compare references.</summary>
    internal AnimClipTrack(string name) => this.name = string.Intern(name);

    internal AnimClipTrack(AnimClipTrack source) : this(source.name)
    {
        keyFrames = source.keyFrames;
        positions = source.positions;
        rotations = source.rotations;
    }

    public bool IsRoot => name == rootName;

    public AnimTrackKey KeyAt(int index) => new(RotationAt(index), PositionAt(index));
    public FixQuaternion RotationAt(int index) => IsRoot ? FixQuaternion.identity : rotations[index];
    internal FixVector3 PositionAt(int index) => IsRoot ? positions[index] : default;

    internal void AddKey(int frame, AnimTrackKey key) => (pendingKeys ??= new()).Add((frame, key));

    /// <summary>Merges the added keys into the sorted ones. Of several keys at the same frame, the last one wins.</summary>
    internal void BuildKeyFrameList()
    {
        if (pendingKeys == null) return;
        var keys = new SortedList<int, AnimTrackKey>(keyFrames.Length + pendingKeys.Count);
        for (int i = 0; i < keyFrames.Length; i++) keys.Add(keyFrames[i], KeyAt(i));
        foreach (var (frame, key) in pendingKeys) keys[frame] = key;
        pendingKeys = null;

        int[] frames = [.. keys.Keys];
        if (IsRoot) SetKeys(frames, [.. keys.Values.Select(key => key.position)]);
        else SetKeys(frames, [.. keys.Values.Select(key => key.rotation)]);
    }

    /// <summary>Replaces all keys. Do not change the arrays afterwards.</summary>
    internal void SetKeys(int[] frames, FixVector3[] newPositions)
    {
        keyFrames = frames;
        positions = newPositions;
    }

    internal void SetKeys(int[] frames, FixQuaternion[] newRotations)
    {
        keyFrames = frames;
        rotations = newRotations;
    }

    internal void ChangePositions(Converter<FixVector3, FixVector3> change) => positions = Array.ConvertAll(positions, change);

    internal void ChangeRotations(Converter<FixQuaternion, FixQuaternion> change) =>
        rotations = Array.ConvertAll(rotations, change);

    internal void SwapKeys(AnimClipTrack other)
    {
        (keyFrames, other.keyFrames) = (other.keyFrames, keyFrames);
        (rotations, other.rotations) = (other.rotations, rotations);
    }
}
