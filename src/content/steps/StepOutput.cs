namespace Content;

/// <summary>The files that a build step writes into folders shared with other steps. Files from earlier builds that it no longer
/// writes are deleted: players whose files differ cannot play each other.</summary>
sealed class StepOutput(string build, string step)
{
    readonly string listFile = Path.Combine(build, "stamps", step + ".files");
    readonly HashSet<string> names = [];

    /// <summary>Returns the full path for a file and creates its folder.</summary>
    public string Add(string name)
    {
        names.Add(name);
        string file = Path.Combine(build, name);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        return file;
    }

    public void DeleteStale()
    {
        if (File.Exists(listFile))
            foreach (string old in File.ReadLines(listFile).Except(names)) File.Delete(Path.Combine(build, old));
        Directory.CreateDirectory(Path.GetDirectoryName(listFile)!);
        File.WriteAllLines(listFile, names);
    }
}
