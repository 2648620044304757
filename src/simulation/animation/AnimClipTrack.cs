namespace Simulation;

/// Where a bone is turned to, or where the root stands, at one frame.
public readonly record struct AnimTrackKey(FixQuaternion rotation, FixVector3 position);

/// The keys of one bone, or of the root.
public sealed class AnimClipTrack
{
    /// The name of the bone; "player" is the track of the root.
    public string name = "";
    /// Key by frame, ascending.
    public SortedList<int, AnimTrackKey> keys;
    /// The frames of `keys`, as the samplers search them.
    public int[] keyFrames = [];

    public AnimClipTrack(string name)
    {
        // One text for each bone: finding a track then mostly compares references.
        this.name = string.Intern(name);
        keys = new();
    }

    public AnimClipTrack(AnimClipTrack source)
    {
        name = source.name;
        keys = new(source.keys);
        keyFrames = source.keyFrames;
    }

    public AnimTrackKey KeyAt(int index) => keys.GetValueAtIndex(index);

    public void SwapKeys(AnimClipTrack other)
    {
        (keys, other.keys) = (other.keys, keys);
        (keyFrames, other.keyFrames) = (other.keyFrames, keyFrames);
    }

    public void BuildKeyFrameList() => keyFrames = [.. keys.Keys];
}
