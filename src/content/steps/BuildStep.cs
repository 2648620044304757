using System.Security.Cryptography;
using System.Text;

namespace Content;

/// <summary>A step of the build. Runs only when its sources have changed, including the source code of the tool that determines
/// its output.</summary>
static class BuildStep
{
    public static bool Run(string build, string name, IEnumerable<string> sources, Action work)
    {
        string stampFile = Path.Combine(build, "stamps", name);
        string fingerprint = Fingerprint(build, sources);
        if (File.Exists(stampFile) && File.ReadAllText(stampFile) == fingerprint) return false;
        if (File.Exists(stampFile)) File.Delete(stampFile);
        work();
        Directory.CreateDirectory(Path.GetDirectoryName(stampFile)!);
        File.WriteAllText(stampFile, fingerprint);
        return true;
    }

    /// <summary>Returns a hash of the files. It includes their paths, so that moving a file also removes it from its old place in
    /// the build.</summary>
    static string Fingerprint(string build, IEnumerable<string> files)
    {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        foreach (string file in files.Order(StringComparer.Ordinal))
        {
            hash.AppendData(Encoding.UTF8.GetBytes(Path.GetRelativePath(build, file)));
            hash.AppendData(File.ReadAllBytes(file));
        }
        return Convert.ToHexString(hash.GetHashAndReset());
    }
}
