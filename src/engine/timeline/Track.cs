namespace Engine;

/// <summary>A track of a timeline, with clips or further tracks below it. In its text form a line with a clip class is a clip.
/// Any other line is a track, which may have a class, too:
///     Welcome
///       click    ClickControlTrack
///         play   ClickTrackControlAsset start=1 length=0.3 btnindex=0</summary>
public class Track
{
    public string Name { get; set; } = "";
    public List<Track> Tracks { get; } = [];
    public List<ClipAsset> Clips { get; } = [];

    public IEnumerable<ClipAsset> All => Clips.Concat(Tracks.SelectMany(track => track.All));

    public Track? Find(string name) => Tracks.Find(track => track.Name == name);

    internal virtual bool Accepts(ClipAsset clip) => true;

    /// <summary>Parses a timeline. Throws an InvalidDataException that names the faulty line.</summary>
    public static Track Parse(string text, string address = "timeline")
    {
        Layout layout = Layout.Parse(text, address);
        if (layout.Lines is not [var top])
            throw new InvalidDataException($"{address}: a timeline must have a single top-level line.");
        return Read(top, address);
    }

    static Track Read(Layout.Line line, string address)
    {
        Track track = FindTrackType(line) is { } type ? (Track)Activator.CreateInstance(type)! : new();
        track.Name = line.Name;
        foreach (Layout.Line child in line.Children)
        {
            if (child.Parts.Count < 2 || FindTrackType(child) != null) track.Tracks.Add(Read(child, address));
            else track.Clips.Add(ReadClip(child, address, track));
        }
        return track;
    }

    static Type? FindTrackType(Layout.Line line) =>
        line.Parts.Count < 2 ? null : PropertyAccessor.FindType<Track>(line.Parts[1].Component!);

    static ClipAsset ReadClip(Layout.Line line, string address, Track track)
    {
        var (name, settings) = line.Parts[1];
        if (PropertyAccessor.FindType<ClipAsset>(name!) is not { } type)
            throw new InvalidDataException($"{address}, line {line.Number}: there is no clip \"{name}\".");
        var clip = (ClipAsset)Activator.CreateInstance(type, true)!;
        if (!track.Accepts(clip))
            throw new InvalidDataException($"{address}, line {line.Number}: the track \"{track.Name}\" does not accept {name}.");
        clip.Name = line.Name;
        clip.Track = track;
        foreach (var (key, value) in settings)
        {
            try
            {
                PropertyAccessor member = PropertyAccessor.Find(clip, key) ?? throw new FormatException();
                member.Set(member.Parse(value, App.Detached));
            }
            catch (Exception fault) when (fault is FormatException or OverflowException or ArgumentException)
            {
                throw new InvalidDataException($"{address}, line {line.Number}: \"{key}={value}\" is not valid for {name}.");
            }
        }
        return clip;
    }
}

/// <summary>A track that accepts only one kind of clip.</summary>
public abstract class Track<T> : Track where T : ClipAsset
{
    internal override bool Accepts(ClipAsset clip) => clip is T;
}
