namespace Content;

/// <summary>Finds the source files of classes, so that build steps can depend on them wherever they are.</summary>
sealed class SourceCode(string folder)
{
    readonly string[] files = [.. Directory.EnumerateFiles(folder, "*.cs", SearchOption.AllDirectories)
        .Where(file => !file.Contains($"{Path.DirectorySeparatorChar}obj{Path.DirectorySeparatorChar}"))];

    /// <summary>The files named after a class. If there are none, returns all code: steps then run more often than necessary, but
    /// never too rarely.</summary>
    public string[] FilesOf(Type type)
    {
        string[] own = Array.FindAll(files, file => Path.GetFileName(file).StartsWith(type.Name + ".", StringComparison.Ordinal));
        return own.Length > 0 ? own : files;
    }

    /// <summary>All files in the folder of a class.</summary>
    public IEnumerable<string> FolderOf(Type type)
    {
        HashSet<string?> folders = [.. FilesOf(type).Select(Path.GetDirectoryName)];
        return files.Where(file => folders.Contains(Path.GetDirectoryName(file)));
    }
}
