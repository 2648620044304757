using System.IO.Compression;
using System.Security.Cryptography;
using System.Text;

namespace Content.Tests;

public sealed class ReleaseTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("release").FullName;

    public void Dispose() => Directory.Delete(folder, true);

    [Fact]
    public void ReleasesAreSignedAndComplete()
    {
        string content = Path.Combine(folder, "content"), www = Path.Combine(folder, "www"),
            privateKey = Path.Combine(folder, "own.pem"), publicKey = Path.Combine(folder, "shipped.pem");
        Directory.CreateDirectory(Path.Combine(content, "stamps"));
        Directory.CreateDirectory(Path.Combine(content, "texts"));
        File.WriteAllText(Path.Combine(content, "stamps", "ui"), "no business of players");
        File.WriteAllText(Path.Combine(content, "texts", "english.csv"), "key,text\n");
        PackageManifest.Write(content, "1.0");
        ReleaseCommand.MakeKey(privateKey, publicKey);

        string release = ReleaseCommand.Release(content, www, "1.13", File.ReadAllText(privateKey));
        Assert.Equal("1.13\n", File.ReadAllText(Path.Combine(www, "VORNUpdate/AndroidQD/Update1/Version.txt")));
        byte[] list = File.ReadAllBytes(Path.Combine(release, "files.txt"));
        Assert.Equal([Line("Version.txt", "1.13\n"), Line("texts/english.csv", "key,text\n")],
            Encoding.UTF8.GetString(list).Split('\n', StringSplitOptions.RemoveEmptyEntries));
        using ECDsa key = ECDsa.Create();
        key.ImportFromPem(File.ReadAllText(publicKey));
        Assert.True(key.VerifyData(list, File.ReadAllBytes(Path.Combine(release, "files.txt.sig")), HashAlgorithmName.SHA256,
            DSASignatureFormat.Rfc3279DerSequence));

        // Users of the previous program version learn of the next one, and can download it as a single package.
        string program = Path.Combine(folder, "program");
        Directory.CreateDirectory(program);
        // After an attempt with the wrong folder, this version can still be released.
        Assert.Throws<ContentException>(() => ReleaseCommand.Release(content, www, "2.0", File.ReadAllText(privateKey), program));
        File.WriteAllText(Path.Combine(program, "Game.dll"), "game");
        ReleaseCommand.Release(content, www, "2.0", File.ReadAllText(privateKey), program);
        string updateFolder = Path.Combine(www, "VORNUpdate/AndroidQD/Update1");
        Assert.Equal("2.0\n", File.ReadAllText(Path.Combine(updateFolder, "Version.txt")));
        Assert.StartsWith("Dovoru2.0.apk|", File.ReadAllText(Path.Combine(updateFolder, "2.0", "files.txt")));
        using (ZipArchive package = ZipFile.OpenRead(Path.Combine(updateFolder, "2.0", "Dovoru2.0.apk")))
            Assert.Equal(["Vela.cmd", "Vela.sh", "build/content/Version.txt", "build/content/files.txt",
                "build/content/texts/english.csv", "build/game/Game.dll"],
                package.Entries.Select(entry => entry.FullName).Order(StringComparer.Ordinal));

        // Players who have this version would never download another one with the same number.
        Assert.Throws<ContentException>(() => ReleaseCommand.Release(content, www, "1.13", File.ReadAllText(privateKey)));
        Assert.Throws<ContentException>(() => ReleaseCommand.Release(content, www, "../2.0", File.ReadAllText(privateKey)));

        static string Line(string name, string text) =>
            $"{name}|{text.Length}|{Convert.ToHexStringLower(MD5.HashData(Encoding.UTF8.GetBytes(text)))}";
    }
}
