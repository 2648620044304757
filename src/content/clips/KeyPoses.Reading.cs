/*
 * Builds the dictionary of clips from text files with a nested reader that lives for one call of
 * Read. Lines are handled strictly in order: a clip or sequence line selects where the following
 * keys go, and names are looked up at once, so they must be defined earlier. Sorting and default
 * first poses wait until all files are read.
 */
namespace Content;

partial class KeyPoses
{
    public static Dictionary<string, KeyPoses> Read(IEnumerable<string> files)
    {
        Reader reader = new();
        foreach (string file in files) reader.ReadFile(file);
        return reader.Finish();
    }

    /// <summary>Reads the files line by line. Once defined, poses and sequences can be used by name in everything that
    /// follows.</summary>
    sealed class Reader
    {
        readonly Dictionary<string, KeyPoses> clips = [];
        readonly Dictionary<string, string[]> poses = [];
        readonly Dictionary<string, List<(int Frame, string[] Columns)>> sequences = [];
        /// <summary>The clip or the sequence that the next keys belong to.</summary>
        KeyPoses? current;
        List<(int, string[])>? sequence;

        internal void ReadFile(string file)
        {
            (current, sequence) = (null, null);
            int number = 0;
            foreach (string line in File.ReadLines(file))
            {
                number++;
                string[] words = line.Split('#')[0].Split(' ', StringSplitOptions.RemoveEmptyEntries);
                // Unknown names, missing words, malformed numbers and duplicate clips surface as
                // these exceptions; rethrowing them here adds the file, line number and text.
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
                    poses[f[1]] = ParseColumns(f[2..], new string[Columns], poses);
                    break;
                case "sequence":
                    // A repeated name starts a new list, while clips that used the old one keep
                    // the rows they were given.
                    sequences[f[1]] = sequence = [];
                    current = null;
                    break;
                case "clip" or "over":
                    sequence = null;
                    current = new() { Name = f[1], IsOverlay = f[0] == "over" };
                    // Add rejects a name already taken, whereas poses and sequences may be
                    // redefined. The clip is registered before its settings are applied.
                    clips.Add(f[1], current);
                    foreach (string setting in f[2..]) current.Set(setting, clips);
                    break;
                case "held":
                    // Positions are written in hundredths, so 50 becomes 0.5; without a fourth
                    // word the position is zero.
                    current!.Held.Add((int.Parse(f[1]), f[2][0], ParsePoint(f.Length > 3 ? f[3] : "0") * 0.01));
                    break;
                case "grip":
                    current!.Grips.Add((f[1] == "left", Wave.Number(f[2]), Wave.Number(f[3]), Wave.Number(f[4]),
                        Wave.Number(f[5])));
                    break;
                default:
                    AddKey(int.Parse(f[0]), f[1..]);
                    break;
            }
        }

        void AddKey(int frame, string[] columns)
        {
            // A word such as ">name" inserts that sequence, shifted by this line's frame, and
            // marks its rows as relative. The column arrays are shared with the sequence, not
            // copied.
            if (columns is [['>', .. var name], ..])
                foreach (var (later, key) in sequences[name]) current!.Rows.Add((frame + later, key, true));
            else if (sequence != null) sequence.Add((frame, ParseColumns(columns, new string[Columns], poses)));
            else
            {
                // Keys copied from another clip apply until the first key of this one.
                if (!current!.hasOwnKeys) current.Rows.RemoveAll(row => row.Frame >= frame);
                // The flag sits on the clip, so each clip discards copied rows once, at its first
                // own key.
                current.hasOwnKeys = true;
                current.Rows.Add((frame, ParseColumns(columns, new string[Columns], poses), false));
            }
        }

        internal Dictionary<string, KeyPoses> Finish()
        {
            foreach (KeyPoses keyPoses in clips.Values)
            {
                // Rows can arrive out of order from copies and sequences; the check below relies
                // on Rows[0] being the earliest.
                keyPoses.Rows.Sort((a, b) => a.Frame.CompareTo(b.Frame));
                // Overlays may begin at a later frame, but other clips get a pose at frame 0:
                // STAND without speeds, RUN with them. The files must define whichever is needed.
                if (!keyPoses.IsOverlay && (keyPoses.Rows.Count == 0 || keyPoses.Rows[0].Frame != 0))
                    keyPoses.Rows.Insert(0, (0, poses[keyPoses.Speeds.Empty ? "STAND" : "RUN"], false));
            }
            return clips;
        }
    }
}
