using System.Diagnostics;
using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>Builds real releases and installs them. Regression: for a day no release could be built, and nobody
/// noticed.</summary>
partial class StartTests
{
    string Release(string version, string? program = null) =>
        Content.ReleaseCommand.Release(GameFolders.Packaged, Www, version, key.ExportPkcs8PrivateKeyPem(), program);

    [Fact]
    public async Task InstallsAnUpdateOfEveryFile()
    {
        await StartServer();
        StartGame();
        WaitForLogin();
        App.Stop();
        // Pretend that an older version of every file is installed.
        string list = Path.Combine(Data, PackageList.Name);
        PackageFile[] files = [.. PackageList.Parse(File.ReadAllBytes(list)).Files];
        foreach (PackageFile file in files) File.AppendAllText(Path.Combine(Data, file.Name), "\n");
        File.WriteAllLines(list, files.Select(file => $"{file.Name}|{file.Size + 1}|older"));
        Release("1.1");
        StartGame();
        ConfirmMessage();
        WaitForLogin();
        Assert.Equal(("1.1", Data), (App.Find("Version")!.Require<Text>().Value, GameContent.Instance.Folder));
        OpenMatch(new());
        Assert.True(Launch.Instance is { IsPlaying: true });
        AssertOnlyNewsIsMissing();
    }

    [Fact, Trait("Speed", "slow")]
    public async Task ADownloadedProgramRuns()
    {
        await StartServer();
        Release("2.0", AppContext.BaseDirectory);
        Action<string> before = ProgramUpdate.ShowFolder;
        string shown = "";
        ProgramUpdate.ShowFolder = folder => shown = folder;
        try
        {
            StartGame();
            WaitForLogin();
            MainManager.Instance.GameManager!.DownLoadApk();
            Assert.Contains("2.0", ConfirmMessage());
        }
        finally { ProgramUpdate.ShowFolder = before; }
        using Process game = Process.Start(new ProcessStartInfo("sh", [Path.Combine(shown, "Vela.sh"), "simulate"])
        {
            RedirectStandardOutput = true,
        })!;
        Assert.NotEqual("", game.StandardOutput.ReadToEnd());
        game.WaitForExit();
        Assert.Equal(0, game.ExitCode);
    }
}
