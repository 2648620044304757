namespace Content;

/// <summary>The files that a build step writes into folders shared with other steps. Files from earlier builds that it no longer
/// writes are deleted: players whose files differ cannot play each other.</summary>
sealed class MadeFiles(string build, string step)
{
    readonly string list = Path.Combine(build, "stamps", step + ".files");
    readonly HashSet<string> names = [];

    /// <summary>Returns the full path for a file and creates its folder.</summary>
    public string Add(string name)
    {
        names.Add(name);
        string file = Path.Combine(build, name);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        return file;
    }

    public void DeleteOldOnes()
    {
        if (File.Exists(list))
            foreach (string old in File.ReadLines(list).Except(names)) File.Delete(Path.Combine(build, old));
        Directory.CreateDirectory(Path.GetDirectoryName(list)!);
        File.WriteAllLines(list, names);
    }
}
