namespace LuaFramework;

/// Small texts that scripts keep on this machine, by name: the copy of the club.
public static class TeamdataFileMgr
{
    static string FileOf(string name)
    {
        if (name == "" || name != Path.GetFileName(name) || name.IndexOfAny(Path.GetInvalidFileNameChars()) >= 0)
            throw new ArgumentException($"\"{name}\" is no name for a file.", nameof(name));
        return Path.Combine(Directory.CreateDirectory(Path.Combine(GameFolders.Data, "teamdata")).FullName, name + ".txt");
    }

    /// The old one stands until the new one is whole.
    public static void WriteOnFile(string name, string[] lines)
    {
        string file = FileOf(name), fresh = file + ".new";
        File.WriteAllText(fresh, string.Concat(lines.Select(line => line + "\n")));
        File.Move(fresh, file, true);
    }

    /// Null when nothing was ever kept under this name.
    public static string[]? ReadFromFile(string name) => FileOf(name) is var file && File.Exists(file) ? File.ReadAllLines(file) : null;

    public static void DeleteFile(string name) => File.Delete(FileOf(name));
}
