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
    public async Task AnUpdateOfEveryFileIsPlayed()
    {
        await Serve();
        Begin();
        ReachLogin();
        App.Stop();
        // Pretend that an older version of every file is installed.
        string list = Path.Combine(Data, PackageList.Name);
        PackageFile[] files = [.. PackageList.Parse(File.ReadAllBytes(list)).Files];
        foreach (PackageFile file in files) File.AppendAllText(Path.Combine(Data, file.Name), "\n");
        File.WriteAllLines(list, files.Select(file => $"{file.Name}|{file.Size + 1}|older"));
        Release("1.1");
        Begin();
        Answer();
        ReachLogin();
        Assert.Equal(("1.1", Data), (App.Find("Version")!.Need<Text>().Value, GameContent.Instance.Folder));
        OpenMatch(new());
        Assert.True(Launch.Instance is { IsPlaying: true });
        AssertOnlyNewsAreMissing();
    }

    [Fact, Trait("Speed", "slow")]
    public async Task ANewerProgramPlays()
    {
        await Serve();
        Release("2.0", AppContext.BaseDirectory);
        Action<string> before = GameManager.ShowFolder;
        string shown = "";
        GameManager.ShowFolder = folder => shown = folder;
        try
        {
            Begin();
            ReachLogin();
            MainManager.Instance.GameManager!.DownLoadApk();
            Assert.Contains("2.0", Answer());
        }
        finally { GameManager.ShowFolder = before; }
        using Process game = Process.Start(new ProcessStartInfo("sh", [Path.Combine(shown, "Vela.sh"), "simulate"])
        {
            RedirectStandardOutput = true,
        })!;
        Assert.NotEqual("", game.StandardOutput.ReadToEnd());
        game.WaitForExit();
        Assert.Equal(0, game.ExitCode);
    }
}
