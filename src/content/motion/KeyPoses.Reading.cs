/*
 * Parses text files of key poses into named clips and overlays. `Read` passes the files in the
 * given order to one `Reader`, whose dictionaries live on from file to file, so the order of the
 * files matters. A header line selects the clip or sequence to which the numbered key lines below
 * it are added. `Finish` has to come last: it sorts the keys and supplies missing first ones.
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
        readonly Dictionary<string, KeyPoses> scores = [];
        readonly Dictionary<string, string[]> poses = [];
        readonly Dictionary<string, List<(int Frame, string[] Columns)>> sequences = [];
        /// <summary>The clip or the sequence that the next keys belong to.</summary>
        KeyPoses? score;
        List<(int, string[])>? sequence;

        internal void ReadFile(string file)
        {
            (score, sequence) = (null, null);
            int number = 0;
            foreach (string line in File.ReadLines(file))
            {
                number++;
                string[] words = line.Split('#')[0].Split(' ', StringSplitOptions.RemoveEmptyEntries);
                try { if (words.Length > 0) ReadLine(words); }
                catch (Exception e)
                    when (e is FormatException or KeyNotFoundException or IndexOutOfRangeException or ArgumentException)
                {
                    // Adds file and line to the message. A clip name used twice ends up here too,
                    // because `Add` throws an ArgumentException.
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
                    sequences[f[1]] = sequence = [];
                    score = null;
                    break;
                case "clip" or "over":
                    sequence = null;
                    score = new() { Name = f[1], IsOverlay = f[0] == "over" };
                    scores.Add(f[1], score);
                    foreach (string setting in f[2..]) score.Set(setting, scores);
                    break;
                case "held":
                    // Written in centimetres, kept in metres; without a third value the place is
                    // zero.
                    score!.Held.Add((int.Parse(f[1]), f[2][0], Place(f.Length > 3 ? f[3] : "0") * 0.01));
                    break;
                case "grip":
                    score!.Grips.Add((f[1] == "left", Wave.Number(f[2]), Wave.Number(f[3]), Wave.Number(f[4]),
                        Wave.Number(f[5])));
                    break;
                default:
                    AddKey(int.Parse(f[0]), f[1..]);
                    break;
            }
        }

        void AddKey(int frame, string[] columns)
        {
            // Inserts a sequence, shifted to this frame: its key at 5, called from 20, lands at
            // 25. The flag marks root positions that count from where the clip has got to.
            if (columns is [['>', .. var name], ..])
                foreach (var (later, key) in sequences[name]) score!.Rows.Add((frame + later, key, true));
            else if (sequence != null) sequence.Add((frame, ParseColumns(columns, new string[Columns], poses)));
            else
            {
                // Keys copied from another clip apply until the first key of this one.
                if (!score!.hasOwnKeys) score.Rows.RemoveAll(row => row.Frame >= frame);
                // With copied keys at 0, 10 and 20, a first own key at 12 leaves those at 0 and
                // 10.
                score.hasOwnKeys = true;
                score.Rows.Add((frame, ParseColumns(columns, new string[Columns], poses), false));
            }
        }

        internal Dictionary<string, KeyPoses> Finish()
        {
            foreach (KeyPoses score in scores.Values)
            {
                score.Rows.Sort((a, b) => a.Frame.CompareTo(b.Frame));
                // A clip needs a pose to start from, so `STAND`, or `RUN` for a clip with speeds,
                // must be among the poses.
                if (!score.IsOverlay && (score.Rows.Count == 0 || score.Rows[0].Frame != 0))
                    score.Rows.Insert(0, (0, poses[score.Speeds.Empty ? "STAND" : "RUN"], false));
            }
            return scores;
        }
    }
}
