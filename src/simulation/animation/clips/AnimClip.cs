namespace Simulation;

/// <summary>An animation clip with 100 frames per second. Forward is -y, left +x, up +z; 10000 is one metre. The first track
/// moves the root over the ground, the second rotates the body, the others rotate its bones. Never changes after the library has
/// loaded it, because all matches of a process share it.</summary>
[Scratch]
[Shared]
public sealed partial class AnimClip
{
    readonly List<AnimClipTrack> tracks = new();
    readonly Dictionary<string, AnimClipExtension> extensions = new();
    readonly List<AnimIkClipEntry> ikClips = new();
    string name = "";
    AnimActionType actionType;
    int frameCount;

    public AnimClipInfo Info { get; private set; } = new();
    /// <summary>The foot that the clip starts on.</summary>
    internal FootSide Foot { get; set; } = FootSide.Right;
    public IReadOnlyList<AnimIkClipEntry> IkClips => ikClips;

    internal AnimClip() { }

    public AnimClip(string name) => Rename(name);

    /// <summary>Fills an empty clip from its file. Throws a `FormatException` for anything that would fail later in a match.
    /// Minor problems are added to `warnings`.</summary>
    public void ParseFromTextAsset(string clipName, string text, List<string>? warnings = null) =>
        new ClipParser(this, warnings).Parse(clipName, text);

    /// <summary>Creates a copy that shares no mutable data with `source`.</summary>
    internal AnimClip(AnimClip source)
    {
        foreach (AnimClipTrack track in source.tracks) tracks.Add(new AnimClipTrack(track));
        foreach (var (key, extension) in source.extensions)
        {
            var copy = new AnimationExtensionTable(this);
            copy.CopyFrom(extension);
            extensions.Add(key, copy);
        }
        ikClips.AddRange(source.ikClips);
        actionType = source.actionType;
        frameCount = source.frameCount;
        Rename(source.name);
        Foot = source.Foot;
        Info = source.Info.Copy();
        nearestEndDirection = source.nearestEndDirection;
        motion = source.motion;
    }

    /// <summary>Adds a key, or replaces the one at the same frame. Call `BuildKeyFrameLists` before sampling.</summary>
    internal void AddKey(string trackName, int frame, FixQuaternion rotation, FixVector3 position)
    {
        if (frame >= frameCount) frameCount = frame + 1;
        AnimClipTrack? track = FindTrack(trackName);
        if (track == null) tracks.Add(track = new AnimClipTrack(trackName));
        track.AddKey(frame, new AnimTrackKey(rotation, position));
    }

    internal void BuildKeyFrameLists()
    {
        foreach (AnimClipTrack track in tracks) track.BuildKeyFrameList();
    }

    internal AnimClipTrack? FindTrack(string trackName)
    {
        foreach (AnimClipTrack track in tracks)
            if (track.name == trackName) return track;
        return null;
    }

    public List<AnimClipTrack> GetTracks() => tracks;

    public void AddExtension(string extensionName, AnimClipExtension extension) => extensions.Add(extensionName, extension);

    internal void AddIkClip(AnimIkClipEntry entry) => ikClips.Add(entry);

    internal void SetActionType(AnimActionType type) => actionType = type;

    /// <summary>Updates the frame count after keys have been set on tracks directly.</summary>
    internal void UpdateFrameCount()
    {
        foreach (AnimClipTrack track in tracks)
            if (track.keyFrames.Length > 0) frameCount = Math.Max(frameCount, track.keyFrames[^1] + 1);
    }

    internal void Rename(string newName)
    {
        name = newName;
        Tags = ParseTags(name);
    }

    /// <summary>Discards the values calculated from the clip, after its keys or its name have changed.</summary>
    internal void InvalidateCachedValues() => motion = null;
}
