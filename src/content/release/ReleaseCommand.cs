using System.Globalization;
using System.Reflection;
using System.Security.Cryptography;

namespace Content;

/// <summary>`release VERSION --key FILE` turns the built content into an update: a folder that any web server can host, because
/// the game accepts only what was signed with the private key. `--program FOLDER` adds the whole game, packed, for players with
/// an older program: 2.0 is offered to everybody on 1.x. `release new-key FILE` creates the key.</summary>
static class ReleaseCommand
{
    /// <summary>The public key. It is embedded in the game.</summary>
    const string publicKeyFile = "src/game/updates/release-key.pem";

    /// <summary>Version of this tool and of the game, and therefore of the content that a new installation starts with.</summary>
    public static string OwnVersion =>
        typeof(ReleaseCommand).Assembly.GetCustomAttribute<AssemblyInformationalVersionAttribute>()!.InformationalVersion;

    public static int Run(string root, string[] arguments)
    {
        try
        {
            switch (arguments)
            {
                case ["new-key", var file]:
                    MakeKey(file, Path.Combine(root, publicKeyFile));
                    Console.WriteLine(
                        $"{file} signs the updates from now on. Keep it secret. Only games built from now on "
                        + "accept them.");
                    return 0;
                case [var version, "--key", var file, .. [] or ["--program", _]]:
                    string folder = Release(Path.Combine(root, "build", "content"), Path.Combine(root, "build", "www"), version,
                        File.ReadAllText(file), arguments is [.., "--program", var program] ? program : null);
                    Console.WriteLine($"Version {version} is in {folder}. Copy build/www to the folder of your web server.");
                    return 0;
            }
        }
        catch (Exception fault) when (fault is IOException or ContentException or CryptographicException or ArgumentException
            or UnauthorizedAccessException)
        {
            Console.Error.WriteLine(fault.Message);
            return 1;
        }
        Console.Error.WriteLine("release VERSION --key FILE [--program FOLDER], or: release new-key FILE");
        return 2;
    }

    /// <summary>Writes the folder of a version and announces the version only when the folder is complete.</summary>
    public static string Release(string content, string www, string version, string privateKey,
        string? program = null)
    {
        string[] parts = version.Split('.');
        if (parts.Length != 2 || !parts.All(part => int.TryParse(part, NumberStyles.None, CultureInfo.InvariantCulture, out _)))
            throw new ContentException($"\"{version}\" is not a version. Use two numbers, like 1.13.");
        using ECDsa key = ECDsa.Create();
        key.ImportFromPem(privateKey);
        string updates = Path.Combine(www, Engine.UpdatePaths.FolderPrefix + parts[0]), target = Path.Combine(updates, version),
            staging = target + ".new";
        if (Directory.Exists(target))
            throw new ContentException($"Version {version} is already released: players who have it would not get the changes.");
        if (Directory.Exists(staging)) Directory.Delete(staging, true);
        foreach (string name in PackageManifest.Files(content))
        {
            // Servers only deliver files whose names consist of these characters.
            if (!name.All(letter => char.IsAsciiLetterOrDigit(letter) || letter is '.' or '_' or '-' or '/'))
                throw new ContentException(
                    $"Players cannot download \"{name}\": use only letters, digits, \".\", \"_\" and \"-\" in its name.");
            string copy = Path.Combine(staging, name);
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(Path.Combine(content, name), copy);
        }
        Sign(staging, version, key);
        // The program comes first: if it is missing, the version is not published yet and can be made again.
        if (program != null)
            for (int older = 1; older < int.Parse(parts[0], CultureInfo.InvariantCulture); older++)
                PublishProgram(Path.Combine(www, $"{Engine.UpdatePaths.FolderPrefix}{older}"), version, program, staging, key);
        Directory.Move(staging, target);
        Engine.AtomicFile.Write(Path.Combine(updates, Engine.UpdatePaths.Version), version + "\n");
        return target;
    }

    /// <summary>Writes the manifest of a folder and signs it.</summary>
    static void Sign(string folder, string version, ECDsa key)
    {
        PackageManifest.Write(folder, version);
        byte[] list = File.ReadAllBytes(Path.Combine(folder, Engine.UpdatePaths.FileList));
        File.WriteAllBytes(Path.Combine(folder, Engine.UpdatePaths.Signature),
            key.SignData(list, HashAlgorithmName.SHA256, DSASignatureFormat.Rfc3279DerSequence));
    }

    /// <summary>Announces the new program to players with an older one, and offers it as a single file.</summary>
    static void PublishProgram(string olderUpdates, string version, string program, string content, ECDsa key)
    {
        string target = Path.Combine(olderUpdates, version), staging = target + ".new";
        if (Directory.Exists(staging)) Directory.Delete(staging, true);
        Directory.CreateDirectory(staging);
        ProgramPackage.Write(Path.Combine(staging,
            string.Format(CultureInfo.InvariantCulture, Engine.UpdatePaths.ProgramFormat, version)), program, content);
        Sign(staging, version, key);
        if (Directory.Exists(target)) Directory.Delete(target, true);
        Directory.Move(staging, target);
        Engine.AtomicFile.Write(Path.Combine(olderUpdates, Engine.UpdatePaths.Version), version + "\n");
    }

    public static void MakeKey(string privateFile, string publicFile)
    {
        using ECDsa key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        SaveKeyPair(key, privateFile, publicFile);
    }

    /// <summary>Saves a key pair. Only the current user can read the private key.</summary>
    public static void SaveKeyPair(AsymmetricAlgorithm key, string privateFile, string publicFile)
    {
        FileStreamOptions options = new() { Mode = FileMode.CreateNew, Access = FileAccess.Write };
        if (!OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        using (StreamWriter file = new(privateFile, options)) file.WriteLine(key.ExportPkcs8PrivateKeyPem());
        File.WriteAllText(publicFile, key.ExportSubjectPublicKeyInfoPem() + "\n");
    }
}
