using System.Security.Cryptography;
using System.Text;

namespace Content;

/// <summary>A step of the build. Runs only when its sources have changed, including the source code of the tool that determines
/// its output.</summary>
static class Step
{
    public static bool Run(string build, string name, IEnumerable<string> sources, Action work)
    {
        string stamp = Path.Combine(build, "stamps", name);
        string now = Fingerprint(build, sources);
        if (File.Exists(stamp) && File.ReadAllText(stamp) == now) return false;
        if (File.Exists(stamp)) File.Delete(stamp);
        work();
        Directory.CreateDirectory(Path.GetDirectoryName(stamp)!);
        File.WriteAllText(stamp, now);
        return true;
    }

    /// <summary>Includes the paths, so that moving a file also removes it from its old place in the build.</summary>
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
