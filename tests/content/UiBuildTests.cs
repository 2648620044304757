namespace Content.Tests;

public sealed class UiBuildTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("ui").FullName;

    public void Dispose() => Directory.Delete(folder, true);

    string Content(string name) => Path.Combine(folder, "content", name);

    void Write(string name, string text)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(Content(name))!);
        File.WriteAllText(Content(name), text);
    }

    /// <summary>Files that were deleted from the content must not stay in the build: players with different files cannot play
    /// each other, and not everybody makes a clean build.</summary>
    [Fact]
    public void FilesDeletedFromTheContentAreRemovedFromTheBuild()
    {
        string build = Path.Combine(folder, "build"), icon = "Old/sign 4x4 4x4\n  fill #ffffff M0,0 L4,0 L4,4 Z\n";
        Write("controls.txt", "Pass key:S\n");
        Write("texts/english.csv", "key,text\nYes,Yes\n");
        Write("texts/old.csv", "key,text\nYes,Yes\n");
        Write("ui/icons.txt", icon + icon.Replace("Old", "New"));
        Write("ui/Old/Main.txt", "main Widget size=10,10\n");
        Write("ui/New/Main.txt", "main Widget size=10,10\n");
        Write("web/notice/old.txt", "Old");
        Write("web/notice/new.txt", "New");
        // Images of another build step, which must stay.
        Directory.CreateDirectory(Path.Combine(build, "ui", "Old"));
        File.WriteAllText(Path.Combine(build, "ui", "Old", "crest.png"), "");
        BuildAll();
        Assert.Contains("ui/Old/sign.png", PackageManifest.Files(build));

        File.Delete(Content("texts/old.csv"));
        File.Delete(Content("web/notice/old.txt"));
        File.Delete(Content("ui/Old/Main.txt"));
        Write("ui/icons.txt", icon.Replace("Old", "New"));
        BuildAll();
        Assert.Equal(["controls.txt", "texts/english.csv", "ui/New/Main.txt", "ui/New/sign.png", "ui/Old/crest.png",
            "web/notice/new.txt"], PackageManifest.Files(build));

        void BuildAll()
        {
            UiBuild.Run(Path.Combine(folder, "content"), build);
            WebBuild.Run(Path.Combine(folder, "content"), build);
        }
    }
}
