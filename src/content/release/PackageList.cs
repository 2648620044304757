using System.Security.Cryptography;

namespace Content;

/// <summary>Names every file of a folder in "files.txt", "name|size|md5" one a line, and the version in "Version.txt".
/// By the list the game copies its files to where they can be updated, and sees later which of them an update changes.</summary>
static class PackageList
{
    public static void Write(string folder, string version)
    {
        BuildPackageVersion(folder, version);
        WriteIfNew(Path.Combine(folder, Engine.Releases.List),
            string.Concat(Files(folder).Select(name => $"{Line(folder, name)}\n")));
    }

    static void BuildPackageVersion(string folder, string version) =>
        WriteIfNew(Path.Combine(folder, Engine.Releases.Version), version + "\n");

    /// <summary>What the players need, in an order that is the same everywhere.</summary>
    public static IEnumerable<string> Files(string folder) =>
        Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories)
            .Select(file => Path.GetRelativePath(folder, file).Replace('\\', '/'))
            .Where(name => name != Engine.Releases.List && !name.StartsWith("stamps/", StringComparison.Ordinal))
            .Order(StringComparer.Ordinal);

    static string Line(string folder, string name)
    {
        byte[] bytes = File.ReadAllBytes(Path.Combine(folder, name));
        return $"{name}|{bytes.Length}|{Convert.ToHexStringLower(MD5.HashData(bytes))}";
    }

    static void WriteIfNew(string file, string text)
    {
        if (!File.Exists(file) || File.ReadAllText(file) != text) File.WriteAllText(file, text);
    }
}
