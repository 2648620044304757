/*
 * Generates the clips listed in clips/list.txt, checks them and writes them as text files into the
 * build folder. Run calls Make, then Check, and touches the Animations files only once no faults
 * remain. Make and FormatKeyPose go through Read, which turns format errors into content errors.
 */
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
        // Has to come before the deletions and writes below, so that faulty clips leave the
        // earlier animation files in place. The rig has already been replaced by then.
        faults.ThrowIfAny();
        HashSet<string> names = [.. clips.Select(c => c.Name + ".txt")];
        // Removes every file that no current clip will overwrite, so a clip dropped from the list
        // also disappears from the build.
        foreach (string old in Directory.EnumerateFiles(folder))
            if (!names.Contains(Path.GetFileName(old))) File.Delete(old);
        foreach (ClipFile clip in clips) File.WriteAllText(Path.Combine(folder, clip.Name + ".txt"), clip.Text());
        // Sorted because the median and maximum are read by index: with four distances the median
        // is the third smallest, not an average.
        double[] touches = [.. check.Touches.Select(t => t.Distance).Order()];
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"{clips.Length} clips; distance from ball to limb: median {touches[touches.Length / 2]:0.00} m, maximum "
            + $"{touches[^1]:0.00} m"));
    }

    /// <summary>Loads and measures the clips, and checks that none is missing.</summary>
    public static ClipCheck Check(string content, ClipFile[] clips, out Faults faults)
    {
        faults = new();
        ClipCheck check = new(ContentFiles.ReadRig(content), ReadSpecs(content), clips, faults);
        // Needs the library that the ClipCheck constructor has loaded. Both add to the same
        // `faults`, and the caller decides whether to throw.
        ClipCoverage.Check(check.Library, faults);
        return check;
    }

    /// <summary>Returns a frame of a clip in the notation of the key poses, as a start for new ones.</summary>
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
        // Each action fills the slot of its own spec, so the clips keep the order of the list.
        Faults.RunAll(Enumerable.Range(0, specs.Count)
            .Select(i => ContentFiles.WithLocation(specs[i].Name, () => clips[i] = generator.Make(specs[i]))));
        return clips;
    });

    static List<ClipSpec> ReadSpecs(string content) => ClipSpec.Read(Path.Combine(content, "clips", "list.txt"));

    /// <summary>Runs `work`, and reports its format errors as errors of the content.</summary>
    static T Read<T>(Func<T> work)
    {
        // Catches only what is thrown while `work` runs, so `work` must return finished results,
        // not a lazy sequence.
        try { return work(); }
        catch (FormatException wrong) { throw new ContentException(wrong.Message); }
    }
}
