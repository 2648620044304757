using System.Numerics;

namespace Engine.Tests;

/// <summary>Files that the engine writes and reads back.</summary>
public sealed class FileTests : IDisposable
{
    readonly string file = Path.Combine(Path.GetTempPath(), $"file-{Guid.NewGuid():N}.txt");

    public void Dispose()
    {
        Settings.File = Log.File = null;
        File.Delete(file);
        File.Delete(file + ".lock");
    }

    [Fact]
    public void SettingsAreRestoredFromTheirFile()
    {
        Settings.File = file;
        Settings.Set("rate", 30);
        Settings.Set("text", "a=b\r\nc\\n");
        Settings.Set("ease", Ease.InBack);
        Settings.Save();
        Settings.File = file;
        Assert.Equal((30, "a=b\r\nc\\n", Ease.InBack),
            (Settings.Get("rate", 60), Settings.Get("text", ""), Settings.Get("ease", Ease.Linear)));
        Assert.Equal(7, Settings.Get("text", 7));

        // Another program may have locked the file for a moment. A file that cannot be read must not be overwritten.
        string savedText = File.ReadAllText(file);
        using (File.Open(file, FileMode.Open, FileAccess.ReadWrite, FileShare.None)) Settings.File = file;
        Settings.Set("rate", 60);
        Settings.Save();
        Assert.Equal(savedText, File.ReadAllText(file));
    }

    /// <summary>Regression: settings changed in one window were lost as soon as the other one saved.</summary>
    [Fact]
    public void TwoWindowsKeepEachOthersSettings()
    {
        File.WriteAllText(file, "camera=1\nmusic=5\n");
        Settings.File = file;
        File.WriteAllText(file, "camera=2\nmusic=5\nname=Ann\n");
        Settings.Set("music", 3);
        // The other window is writing the file at the moment.
        using (FileStream fileLock = AtomicFile.Lock(file)!) Task.Delay(200).ContinueWith(_ => fileLock.Dispose());
        Settings.Save();
        Assert.Equal("camera=2\nmusic=3\nname=Ann\n", File.ReadAllText(file));
    }

    /// <summary>A game that was started from the desktop has no visible terminal.</summary>
    [Fact]
    public void CrashesAreLogged()
    {
        Log.File = file;
        Log.OnUnhandledException(null, new(new InvalidOperationException("a post moves"), true));
        Log.File = null;
        Assert.Contains("InvalidOperationException: a post moves", File.ReadAllText(file));
    }

    [Fact]
    public void AnErrorInEveryTickDoesNotFillTheDisk()
    {
        using LogFile log = new(file);
        log.Write("the first fault");
        for (int i = 0; i < 40; i++) log.Write(new string('x', 1 << 20));
        Assert.InRange(new FileInfo(file).Length, LogFile.MaxLength, LogFile.MaxLength + (2 << 20));
        Assert.EndsWith("the first fault", File.ReadLines(file).First());
    }

    /// <summary>Regression: the two windows overwrote each other's lines.</summary>
    [Fact]
    public void TwoWindowsCanShareALog()
    {
        using (LogFile first = new(file))
        {
            first.Write("one");
            using LogFile second = new(file);
            Parallel.For(0, 40, i => (i % 2 == 0 ? first : second).Write($"line {i}\n   at its place"));
        }
        string[] lines = File.ReadAllLines(file);
        Assert.Equal(81, lines.Length);
        for (int i = 0; i < 40; i++)
            Assert.Equal("   at its place", lines[Array.FindIndex(lines, line => line.EndsWith($" line {i}")) + 1]);
        new LogFile(file).Dispose();
        Assert.Empty(File.ReadAllLines(file));
    }

    /// <summary>Changes must not be lost if the game crashes a little later.</summary>
    [Fact]
    public void SettingsAreSavedShortlyAfterAChange()
    {
        using Stage stage = new();
        Settings.File = file;
        Settings.Set("rate", 30);
        for (int i = 0; i < 2 * App.Rate; i++) App.Tick();
        // Reads the file again.
        Settings.File = file;
        Assert.Equal(30, Settings.Get("rate", 60));
    }

    [Fact]
    public void MeshesAndSoundsAreRestoredFromTheirFiles()
    {
        Mesh mesh = new()
        {
            Vertices = [default, new(1, 0, 0), new(0, 1, 0)], Triangles = [0, 1, 2], Uvs = [default, default, new(0.5f)],
            Bones = [(1, 2, 3, 4), default, default],
            Weights = [new(1, 0, 0, 0), default, default], BindPoses = [Matrix4x4.CreateTranslation(1, 2, 3)],
            BoneNames = ["hips"],
        };
        MemoryStream stream = new();
        mesh.Write(stream);
        stream.Position = 0;
        Mesh restored = Mesh.Read(stream);
        Assert.Equal(mesh.Vertices, restored.Vertices);
        Assert.Equal(mesh.Bones, restored.Bones);
        Assert.Equal(mesh.BindPoses, restored.BindPoses);
        Assert.Equal(mesh.BoneNames, restored.BoneNames);

        MemoryStream wave = new();
        Sound.FromSamples([0, 0.5f, -0.5f, 1], 8000).Write(wave);
        Sound restoredSound = Sound.Read(wave.ToArray());
        Assert.Equal((4, 8000, short.MaxValue), (restoredSound.FrameCount, restoredSound.Rate, restoredSound.Samples[3]));
    }
}
