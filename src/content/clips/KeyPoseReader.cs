/*
 * Parses text files of key poses into a dictionary of clips by name. Read sends all files through
 * one reader, so a name defined in one file can be used in the files after it, and their order
 * matters. ReadLine acts on the first word of a line; a clip or sequence it opens stays the target
 * of the key lines below. Finish has to come last, because it sorts the collected rows and
 * supplies missing first poses.
 */
namespace Content;

/// <summary>Reads the key poses of all clips line by line. Once defined, poses and sequences can be used by name in everything
/// that follows.</summary>
sealed class KeyPoseReader
{
    readonly Dictionary<string, KeyPoses> clips = [];
    readonly Dictionary<string, string[]> poses = [];
    readonly Dictionary<string, List<(int Frame, string[] Columns)>> sequences = [];
    /// <summary>The clip or the sequence that the next keys belong to.</summary>
    KeyPoses? clip;
    List<(int, string[])>? sequence;
    /// <summary>Whether the clip has keys beside those that it copies from another one.</summary>
    bool hasOwnKeys;

    /// <summary>
    /// Turns a line that needs an open clip but has none into a FormatException, which ReadFile
    /// reports with file name and line number.
    /// </summary>
    KeyPoses Clip => clip ?? throw new FormatException("this line belongs to no clip");

    public static Dictionary<string, KeyPoses> Read(IEnumerable<string> files)
    {
        KeyPoseReader reader = new();
        foreach (string file in files) reader.ReadFile(file);
        return reader.Finish();
    }

    /// <summary>
    /// Closes the open clip or sequence first, so keys at the top of a file cannot end up in the
    /// last clip of the previous one.
    /// </summary>
    void ReadFile(string file)
    {
        (clip, sequence) = (null, null);
        int number = 0;
        foreach (string line in File.ReadLines(file))
        {
            number++;
            string[] words = line.Split('#')[0].Split(' ', StringSplitOptions.RemoveEmptyEntries);
            try { if (words.Length > 0) ReadLine(words); }
            catch (Exception e)
                when (e is FormatException or KeyNotFoundException or IndexOutOfRangeException or ArgumentException)
            {
                throw new FormatException($"{Path.GetFileName(file)}, line {number}: {e.Message}\n{line}");
            }
        }
    }

    void ReadLine(string[] f)
    {
        switch (f[0])
        {
            case "pose":
                poses[f[1]] = ParseColumns(f[2..]);
                break;
            case "sequence":
                // The dictionary and the field share one list, so keys that AddKey appends later
                // are found under the name.
                sequences[f[1]] = sequence = [];
                clip = null;
                break;
            case "clip" or "over":
                sequence = null;
                hasOwnKeys = false;
                clips.Add(f[1], clip = new() { Name = f[1], IsOverlay = f[0] == "over" });
                foreach (string setting in f[2..]) Set(clip, setting);
                break;
            case "held":
                Clip.Held.Add((int.Parse(f[1]), f[2][0], KeyPoses.ParsePoint(f.Length > 3 ? f[3] : "0") * 0.01));
                break;
            case "grip":
                Clip.Grips.Add((f[1] == "left", Number.Parse(f[2]), Number.Parse(f[3]), Number.Parse(f[4]), Number.Parse(f[5])));
                break;
            default:
                AddKey(int.Parse(f[0]), f[1..]);
                break;
        }
    }

    void AddKey(int frame, string[] columns)
    {
        // Frames of a sequence count from the frame of this line: at frame 10, its keys 0 and 5
        // become rows 10 and 15. Such rows leave hasOwnKeys as it is.
        if (columns is [['>', .. var name], ..])
            foreach (var (later, key) in sequences[name]) Clip.Rows.Add((frame + later, key, true));
        else if (sequence != null) sequence.Add((frame, ParseColumns(columns)));
        else
        {
            // Keys copied from another clip apply until the first key of this one.
            if (!hasOwnKeys) Clip.Rows.RemoveAll(row => row.Frame >= frame);
            // Later keys now remove nothing. With copied rows at 0, 10 and 20, a first own key at
            // 12 drops just the 20.
            hasOwnKeys = true;
            Clip.Rows.Add((frame, ParseColumns(columns), false));
        }
    }

    Dictionary<string, KeyPoses> Finish()
    {
        foreach (KeyPoses keyPoses in clips.Values)
        {
            keyPoses.Rows.Sort((a, b) => a.Frame.CompareTo(b.Frame));
            if (!keyPoses.IsOverlay && (keyPoses.Rows.Count == 0 || keyPoses.Rows[0].Frame != 0))
                keyPoses.Rows.Insert(0, (0, poses[keyPoses.Speeds.Empty ? "STAND" : "RUN"], false));
        }
        return clips;
    }

    /// <summary>Applies a setting from the line that begins a clip.</summary>
    void Set(KeyPoses keyPoses, string setting)
    {
        string[] f = setting.Split('=');
        switch (f[0])
        {
            case "like":
                // The other clip must already be defined. Its rows have not passed through Finish
                // yet, so no default first pose is copied along; neither are Touch, BallAngle and
                // IsOverlay.
                KeyPoses other = clips[f[1]];
                keyPoses.Rows.AddRange(other.Rows);
                keyPoses.Speeds.AddAll(other.Speeds);
                keyPoses.Flights.AddRange(other.Flights);
                keyPoses.Held.AddRange(other.Held);
                keyPoses.Grips.AddRange(other.Grips);
                break;
            case "touch": keyPoses.Touch = int.Parse(f[1]); break;
            case "aim": keyPoses.BallAngle = Number.Parse(f[1]); break;
            case "speed":
                foreach (string key in f[1].Split(','))
                    keyPoses.Speeds.Add(Number.Parse(key.Split(':')[0]), Number.Parse(key.Split(':')[1]));
                break;
            case "air": keyPoses.Flights.Add((Number.Parse(f[1].Split(':')[0]), Number.Parse(f[1].Split(':')[1]))); break;
            default: throw new FormatException($"unknown setting {f[0]}");
        }
    }

    /// <summary>
    /// Fills eight slots from left to right; slots that nothing sets stay null. A ":name" word
    /// copies a whole pose over all slots without advancing, so it belongs before the single
    /// columns. A "." keeps the slot's content and "~" repeats the left arm. For example, ":RUN . .
    /// 5" is RUN with slot 2 replaced by 5.
    /// </summary>
    string[] ParseColumns(string[] given)
    {
        string[] columns = new string[KeyPoses.Columns];
        int column = 0;
        foreach (string text in given)
        {
            if (text[0] == ':') poses[text[1..]].CopyTo(columns, 0);
            else
            {
                if (text != ".") columns[column] = text == "~" ? columns[KeyPoses.LeftArm] : text;
                column++;
            }
        }
        return columns;
    }
}
