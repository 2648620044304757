namespace Content;

/// <summary>What a step of the build puts into folders that others use, too. What it does not make again goes: two players whose
/// files differ cannot play each other.</summary>
sealed class MadeFiles(string build, string step)
{
    readonly string list = Path.Combine(build, "stamps", step + ".files");
    readonly HashSet<string> names = [];

    /// <summary>Where the file belongs; its folder is there.</summary>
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
