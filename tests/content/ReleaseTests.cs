using System.IO.Compression;
using System.Security.Cryptography;
using System.Text;

namespace Content.Tests;

public sealed class ReleaseTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("release").FullName;

    public void Dispose() => Directory.Delete(folder, true);

    [Fact]
    public void AReleaseIsSignedWholeAndAnnouncedLast()
    {
        string content = Path.Combine(folder, "content"), www = Path.Combine(folder, "www"),
            own = Path.Combine(folder, "own.pem"), shipped = Path.Combine(folder, "shipped.pem");
        Directory.CreateDirectory(Path.Combine(content, "stamps"));
        Directory.CreateDirectory(Path.Combine(content, "texts"));
        File.WriteAllText(Path.Combine(content, "stamps", "ui"), "no business of players");
        File.WriteAllText(Path.Combine(content, "texts", "english.csv"), "key,text\n");
        PackageList.Write(content, "1.0");
        ReleaseCommand.MakeKey(own, shipped);

        string to = ReleaseCommand.Release(content, www, "1.13", File.ReadAllText(own));
        Assert.Equal("1.13\n", File.ReadAllText(Path.Combine(www, "VORNUpdate/AndroidQD/Update1/Version.txt")));
        byte[] list = File.ReadAllBytes(Path.Combine(to, "files.txt"));
        Assert.Equal([Line("Version.txt", "1.13\n"), Line("texts/english.csv", "key,text\n")],
            Encoding.UTF8.GetString(list).Split('\n', StringSplitOptions.RemoveEmptyEntries));
        using ECDsa key = ECDsa.Create();
        key.ImportFromPem(File.ReadAllText(shipped));
        Assert.True(key.VerifyData(list, File.ReadAllBytes(Path.Combine(to, "files.txt.sig")), HashAlgorithmName.SHA256,
            DSASignatureFormat.Rfc3279DerSequence));

        // Users of the previous program version learn of the next one, and can download it as a single package.
        string program = Path.Combine(folder, "program");
        Directory.CreateDirectory(program);
        // After an attempt with the wrong folder, this version can still be released.
        Assert.Throws<ContentException>(() => ReleaseCommand.Release(content, www, "2.0", File.ReadAllText(own), program));
        File.WriteAllText(Path.Combine(program, "Game.dll"), "game");
        ReleaseCommand.Release(content, www, "2.0", File.ReadAllText(own), program);
        string offered = Path.Combine(www, "VORNUpdate/AndroidQD/Update1");
        Assert.Equal("2.0\n", File.ReadAllText(Path.Combine(offered, "Version.txt")));
        Assert.StartsWith("Dovoru2.0.apk|", File.ReadAllText(Path.Combine(offered, "2.0", "files.txt")));
        using (ZipArchive package = ZipFile.OpenRead(Path.Combine(offered, "2.0", "Dovoru2.0.apk")))
            Assert.Equal(["Vela.cmd", "Vela.sh", "build/content/Version.txt", "build/content/files.txt",
                "build/content/texts/english.csv", "build/game/Game.dll"],
                package.Entries.Select(entry => entry.FullName).Order(StringComparer.Ordinal));

        // Players who have this version would never download another one with the same number.
        Assert.Throws<ContentException>(() => ReleaseCommand.Release(content, www, "1.13", File.ReadAllText(own)));
        Assert.Throws<ContentException>(() => ReleaseCommand.Release(content, www, "../2.0", File.ReadAllText(own)));

        static string Line(string name, string text) =>
            $"{name}|{text.Length}|{Convert.ToHexStringLower(MD5.HashData(Encoding.UTF8.GetBytes(text)))}";
    }
}
