using System.Security.Cryptography;

namespace Content;

/// <summary>Writes the manifest of a folder: `files.txt` with a line `name|size|md5` for each file, and the version in
/// `Version.txt`. The game uses it to copy its files to a folder where they can be updated, and to see which of them an update
/// changes.</summary>
static class PackageManifest
{
    public static void Write(string folder, string version)
    {
        BuildPackageVersion(folder, version);
        WriteIfChanged(Path.Combine(folder, Engine.UpdatePaths.FileList),
            string.Concat(Files(folder).Select(name => $"{Line(folder, name)}\n")));
    }

    /// <summary>Writes the file with the version.</summary>
    static void BuildPackageVersion(string folder, string version) =>
        WriteIfChanged(Path.Combine(folder, Engine.UpdatePaths.Version), version + "\n");

    /// <summary>All files that players need, in the same order on every system.</summary>
    public static IEnumerable<string> Files(string folder) =>
        Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories)
            .Select(file => Path.GetRelativePath(folder, file).Replace('\\', '/'))
            .Where(name => name != Engine.UpdatePaths.FileList && !name.StartsWith("stamps/", StringComparison.Ordinal))
            .Order(StringComparer.Ordinal);

    static string Line(string folder, string name)
    {
        byte[] bytes = File.ReadAllBytes(Path.Combine(folder, name));
        return $"{name}|{bytes.Length}|{Convert.ToHexStringLower(MD5.HashData(bytes))}";
    }

    static void WriteIfChanged(string file, string text)
    {
        if (!File.Exists(file) || File.ReadAllText(file) != text) File.WriteAllText(file, text);
    }
}
