using System.Globalization;
using System.Security.Cryptography;
using System.Text;

namespace LuaFramework;

/// <summary>A line of "files.txt": the name, size and MD5 hash of a file.</summary>
readonly record struct PackageFile(string Name, long Size, string MD5)
{
    /// <summary>Whether the file at `path` is complete. Files that cannot be read are not. `verifyContents`: compares the
    /// contents, too, since the size alone proves little.</summary>
    public bool Matches(string path, bool verifyContents = true)
    {
        FileInfo file = new(path);
        if (!file.Exists || file.Length != Size) return false;
        if (!verifyContents) return true;
        try
        {
            using FileStream stream = file.OpenRead();
            return Convert.ToHexStringLower(System.Security.Cryptography.MD5.HashData(stream)) == MD5;
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException) { return false; }
    }
}

/// <summary>The list of files in a version.</summary>
sealed class PackageList
{
    public const string Name = UpdatePaths.FileList, SignatureName = UpdatePaths.Signature, VersionName = UpdatePaths.Version;

    /// <summary>The public key with which updates are verified.</summary>
    internal static string ReleaseKey { get; set; } = ShippedKey();

    static string ShippedKey()
    {
        using Stream key = typeof(PackageList).Assembly.GetManifestResourceStream("release-key.pem")!;
        return new StreamReader(key).ReadToEnd();
    }

    readonly List<PackageFile> files = [];

    public IReadOnlyList<PackageFile> Files => files;
    public IEnumerable<string> Names => files.Select(static file => file.Name);
    /// <summary>The exact bytes that were signed.</summary>
    public byte[] SignedBytes { get; private init; } = [];

    /// <summary>Reads a file list. Throws an exception if it is damaged, or if a name would lead out of the folder.</summary>
    public static PackageList Parse(byte[] text)
    {
        PackageList list = new() { SignedBytes = text };
        HashSet<string> names = new(StringComparer.OrdinalIgnoreCase);
        const StringSplitOptions splitOptions = StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries;
        foreach (string line in Encoding.UTF8.GetString(text).Split('\n', splitOptions))
        {
            if (line.Split('|') is not [var name, var size, var md5]
                || !long.TryParse(size, NumberStyles.None, CultureInfo.InvariantCulture, out long bytes))
                throw new InvalidDataException($"\"{line}\" is not a valid line of a file list");
            if (!StaysInside(name)) throw new InvalidDataException($"\"{name}\" is not a valid path of a game file");
            bool isForPlayers = !ConfigMgr.ServerOnly.ContainsKey(Path.GetFileName(name));
            if (names.Add(name) && isForPlayers) list.files.Add(new(name, bytes, md5));
        }
        return list;
    }

    static bool StaysInside(string name) =>
        name.Length > 0 && name.IndexOfAny(['\\', ':', '\0']) < 0
            && name.Split('/').All(part => part.Trim() is not ("" or "." or ".."));

    /// <summary>Whether the holder of the private key has signed exactly these bytes.</summary>
    public static bool IsSigned(byte[] text, byte[] signature, string publicKey)
    {
        using ECDsa key = ECDsa.Create();
        key.ImportFromPem(publicKey);
        return key.VerifyData(text, signature, HashAlgorithmName.SHA256, DSASignatureFormat.Rfc3279DerSequence);
    }

    /// <summary>Whether the list belongs to this version, and to a program or to game files as `isProgram` says. Without this
    /// check, a server could offer an old signed list as a new version.</summary>
    public bool BelongsTo(string version, bool isProgram) => files.Exists(file =>
        file.Name == VersionName && file.MD5 == Convert.ToHexStringLower(MD5.HashData(Encoding.UTF8.GetBytes(version + "\n"))))
        && files.Exists(file => file.Name == string.Format(AppConst.APKNameFormat, version)) == isProgram;

    /// <summary>Downloads the list of a version's files, which must be signed by the developers of the game.</summary>
    public static async Task<PackageList> Download(string from, string version, bool isProgram)
    {
        string stamp = "?v=" + GameManager.TimeStamp();
        Task<byte[]> text = ServerWeb.DownloadBytes(from + Name + stamp),
            signature = ServerWeb.DownloadBytes(from + SignatureName + stamp);
        await Task.WhenAll(text, signature).ConfigureAwait(false);
        if (!IsSigned(await text, await signature, ReleaseKey))
            throw new InvalidDataException("it is not signed by the developers of the game");
        PackageList list = Parse(await text);
        return list.BelongsTo(version, isProgram) ? list : throw new InvalidDataException("it belongs to another release");
    }

    /// <summary>Returns the error message of a failed task, or null if it has succeeded. If the server stops responding, the task
    /// has no exception.</summary>
    public static string? GetError(Task answer) => answer.IsCompletedSuccessfully ? null
        : answer.Exception?.InnerException?.Message ?? "the server has stopped responding";
}
