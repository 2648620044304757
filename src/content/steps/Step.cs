using System.Security.Cryptography;
using System.Text;

namespace Content;

/// <summary>One step of the build: does its work only when its sources have changed. The part of the tool that does the work is
/// one of them.</summary>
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

    /// <summary>With their places: a file that was only moved has to leave its old one.</summary>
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
