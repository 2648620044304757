using System.Globalization;

namespace Content;

/// <summary>Builds the animation clips of the match from content/rig.txt and content/clips.</summary>
static class ClipBuild
{
    public static IEnumerable<string> Sources(string content) =>
        Directory.EnumerateFiles(Path.Combine(content, "clips"), "*.txt", SearchOption.AllDirectories)
            .Append(Path.Combine(content, "rig.txt"));

    public static void Run(string content, string build)
    {
        string rig = Path.Combine(build, "PlayerModel", "NodeInfo", "Outfield_Low_Info.txt");
        Directory.CreateDirectory(Path.GetDirectoryName(rig)!);
        File.Copy(Path.Combine(content, "rig.txt"), rig, true);

        string folder = Path.Combine(build, "Animations");
        Directory.CreateDirectory(folder);
        ClipFile[] clips = Make(content);
        ClipCheck check = Check(content, clips, out Faults faults);
        faults.Check();
        HashSet<string> names = [.. clips.Select(c => c.Name + ".txt")];
        foreach (string old in Directory.EnumerateFiles(folder))
            if (!names.Contains(Path.GetFileName(old))) File.Delete(old);
        foreach (ClipFile clip in clips) File.WriteAllText(Path.Combine(folder, clip.Name + ".txt"), clip.Text());
        double[] touches = [.. check.Touches.Select(t => t.Distance).Order()];
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"{clips.Length} clips; distance from ball to limb: median {touches[touches.Length / 2]:0.00} m, maximum "
            + $"{touches[^1]:0.00} m"));
    }

    public static ClipCheck Check(string content, ClipFile[] clips, out Faults faults)
    {
        string rig = File.ReadAllText(Path.Combine(content, "rig.txt"));
        faults = new();
        return new(new(rig.Split('\n')), rig, ReadSpecs(content), clips, faults);
    }

    /// <summary>Prints all measurements: those of the clips alone, then those of trials in a match.</summary>
    public static void Report(string content, string build)
    {
        ClipCheck check = Check(content, Make(content), out Faults faults);
        foreach (var (clip, limb, distance) in check.Touches.OrderBy(t => t.Distance))
            Console.WriteLine(FormattableString.Invariant($"touch {distance:0.00} m  {clip}, {limb}"));
        foreach (var (clip, slip, where) in check.Slips.OrderBy(t => t.Slip).Where(t => t.Slip > 0.03))
            Console.WriteLine(FormattableString.Invariant($"slip {slip:0.00} m  {clip}, {where}"));
        foreach (var (clip, bone, frame, times) in check.Lags.OrderBy(t => t.Times))
            Console.WriteLine(FormattableString.Invariant($"fast {times:0.0} times  {clip}, {bone} at {frame}"));
        foreach (var (clip, frames, from) in check.Flights.OrderBy(t => t.Frames).Where(t => t.Frames > 10))
            Console.WriteLine($"flight {frames} frames  {clip} from {from}");
        foreach (var (clip, gap) in check.Transitions.OrderBy(t => t.Gap).Where(t => t.Gap > 0.1))
            Console.WriteLine(FormattableString.Invariant($"join {gap:0.000} m  {clip}"));
        foreach (string fault in faults.All) Console.WriteLine("missing: " + fault);
        ClipTrials.Run(build, check.Library, Simulation.Rig.Parse(File.ReadAllText(Path.Combine(content, "rig.txt")))).Print();
    }

    /// <summary>Prints how quickly dribblers change direction.</summary>
    public static void Turns(string content, string build) =>
        ClipTrials.PrintTurns(build, Check(content, Make(content), out _).Library,
        Simulation.Rig.Parse(File.ReadAllText(Path.Combine(content, "rig.txt"))));

    /// <summary>A frame of a clip as a key pose, to start a new one from.</summary>
    public static string FormatKeyPose(string content, string name, int frame) => Read(() =>
    {
        var generator = new ClipGenerator(content);
        ClipSpec spec = ReadSpecs(content).Find(p => p.Name == name)
            ?? throw new ContentException($"clips/list.txt has no clip \"{name}\"");
        return KeyPoses.Format(generator.Rig, generator.Make(spec).At(frame));
    });

    public static ClipFile[] Make(string content) => Read(() =>
    {
        var generator = new ClipGenerator(content);
        List<ClipSpec> specs = ReadSpecs(content);
        var clips = new ClipFile[specs.Count];
        Faults.RunAll(Enumerable.Range(0, specs.Count)
            .Select(i => (Action)(() => clips[i] = Read(() => generator.Make(specs[i])))));
        return clips;
    });

    static List<ClipSpec> ReadSpecs(string content) => ClipSpec.Read(Path.Combine(content, "clips", "list.txt"));

    /// <summary>Turns format errors into errors of the content.</summary>
    static T Read<T>(Func<T> work)
    {
        try { return work(); }
        catch (FormatException wrong) { throw new ContentException(wrong.Message); }
    }
}
