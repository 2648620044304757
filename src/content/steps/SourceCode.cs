using System.Text.RegularExpressions;

namespace Content;

/// <summary>Finds the source code that determines what a build step writes.</summary>
sealed partial class SourceCode
{
    readonly string[] files;
    /// <summary>The text of each file of this tool, and the files that declare a type.</summary>
    readonly Dictionary<string, string> texts;
    readonly ILookup<string, string> declarations;

    public SourceCode(string folder)
    {
        files = [.. Directory.EnumerateFiles(folder, "*.cs", SearchOption.AllDirectories)
            .Where(file => !file.Contains($"{Path.DirectorySeparatorChar}obj{Path.DirectorySeparatorChar}"))];
        string tool = Path.Combine(folder, "content") + Path.DirectorySeparatorChar;
        texts = files.Where(file => file.StartsWith(tool, StringComparison.Ordinal)).ToDictionary(file => file, File.ReadAllText);
        declarations = texts
            .SelectMany(text => Declaration().Matches(text.Value).Select(match => (Type: match.Groups[1].Value, File: text.Key)))
            .ToLookup(declaration => declaration.Type, declaration => declaration.File);
    }

    /// <summary>Returns the files of this tool that a class uses, directly or indirectly, and its own. Looks for the names of
    /// types, even in comments: steps may run more often than necessary, but never too rarely.</summary>
    public IEnumerable<string> UsedBy(Type type)
    {
        HashSet<string> used = [.. declarations[type.Name]];
        if (used.Count == 0) return files;
        Queue<string> unread = new(used);
        while (unread.TryDequeue(out string? file))
            foreach (Match word in TypeName().Matches(texts[file]))
                foreach (string other in declarations[word.Value])
                    if (used.Add(other)) unread.Enqueue(other);
        return used;
    }

    /// <summary>Returns the files named after a class of another project. If there are none, returns all code.</summary>
    public string[] FilesOf(Type type)
    {
        string[] own = Array.FindAll(files, file => Path.GetFileName(file).StartsWith(type.Name + ".", StringComparison.Ordinal));
        return own.Length > 0 ? own : files;
    }

    /// <summary>Returns all files in the folder of a class.</summary>
    public IEnumerable<string> FolderOf(Type type)
    {
        HashSet<string?> folders = [.. FilesOf(type).Select(Path.GetDirectoryName)];
        return files.Where(file => folders.Contains(Path.GetDirectoryName(file)));
    }

    /// <summary>Matches the declaration of a type that is not inside another one: the line is not indented.</summary>
    [GeneratedRegex(@"^(?:\w+ )*(?:class|struct|record|enum|delegate \w+) (\w+)", RegexOptions.Multiline)]
    private static partial Regex Declaration();

    /// <summary>Matches the names of types. A name after a dot is a member, except after the namespace of this tool.</summary>
    [GeneratedRegex(@"(?<!(?<!\bContent)\.)\b[A-Z]\w*")]
    private static partial Regex TypeName();
}
