namespace Simulation;

/// <summary>One movement of a footballer's body, 100 frames a second. Forward is -y, left +x, up +z; 10000 is a metre.
/// The first track moves the root over the ground, the second turns the body, the others turn its bones.
/// Once the library has taken a clip in, nothing changes it any more: all matches of a process share it.</summary>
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
    public FootSide Foot { get; private set; } = FootSide.Right;
    public IReadOnlyList<AnimIkClipEntry> IkClips => ikClips;

    public AnimClip() { }

    public AnimClip(string name) => Rename(name);

    /// <summary>A copy that shares nothing which could change.</summary>
    public AnimClip(AnimClip source)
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

    /// <summary>Stores a key, over one that stands there already. `BuildKeyFrameLists` has to follow before anything is
    /// sampled.</summary>
    public void AddKey(string trackName, int frame, FixQuaternion rotation, FixVector3 position)
    {
        if (frame >= frameCount) frameCount = frame + 1;
        AnimClipTrack? track = FindTrack(trackName);
        if (track == null) tracks.Add(track = new AnimClipTrack(trackName));
        track.AddKey(frame, new AnimTrackKey(rotation, position));
    }

    public void BuildKeyFrameLists()
    {
        foreach (AnimClipTrack track in tracks) track.BuildKeyFrameList();
    }

    public AnimClipTrack? FindTrack(string trackName)
    {
        foreach (AnimClipTrack track in tracks)
            if (track.name == trackName) return track;
        return null;
    }

    public List<AnimClipTrack> GetTracks() => tracks;

    public void AddExtension(string extensionName, AnimClipExtension extension) => extensions.Add(extensionName, extension);

    /// <summary>After tracks were given keys directly.</summary>
    public void Lengthen()
    {
        foreach (AnimClipTrack track in tracks)
            if (track.keyFrames.Length > 0) frameCount = Math.Max(frameCount, track.keyFrames[^1] + 1);
    }

    public void Rename(string newName)
    {
        name = newName;
        Words = ReadWords(name);
    }

    /// <summary>To be called after keys or the name were changed.</summary>
    public void InvalidateCachedValues() => motion = null;
}
