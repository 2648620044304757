using System.IO.Compression;
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using Engine;
using LuaFramework;
using Server;

namespace Game.Tests;

/// <summary>Installation and updates, from an empty folder to the login panel: without a window, but with everything that can go
/// wrong on the way.</summary>
public sealed partial class StartTests : CleanInstallTest
{
    const string updateFolder = "VORNUpdate/AndroidQD/Update1/", textFile = "texts/english.csv";

    readonly string shippedKey = PackageList.ReleaseKey;
    readonly ECDsa key = ECDsa.Create(ECCurve.NamedCurves.nistP256);

    public StartTests() => PackageList.ReleaseKey = key.ExportSubjectPublicKeyInfoPem();

    public override void Dispose()
    {
        base.Dispose();
        PackageList.ReleaseKey = shippedKey;
        key.Dispose();
    }

    static void StartGame()
    {
        App.Start(false);
        StartCommand.CreateBootScene();
    }

    void WaitForLogin()
    {
        WaitUntil(() => MainManager.Instance is { LoadEnd: true }, "The login panel did not appear.");
        Assert.True(LoginPanelView.Instance!.Node.ActiveInTree);
        Assert.Empty(errors);
    }

    /// <summary>Publishes a version with other texts in one file, signed with this key. `without` is missing in its list,
    /// `longer` has an additional line.</summary>
    void Publish(string version, ECDsa signer, string texts = "key,text\nConfirm,Fine\n", string without = "", string longer = "")
    {
        string to = Path.Combine(Www, updateFolder, version);
        List<string> lines = [];
        void Add(string name, string text)
        {
            string file = Path.Combine(to, name);
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            File.WriteAllText(file, text);
            lines.Add(Line(name, File.ReadAllBytes(file)));
        }
        if (longer != "") Add(longer, File.ReadAllText(Path.Combine(GameFolders.Packaged, longer)) + "\n");
        Add(textFile, texts);
        IEnumerable<string> others = File.ReadLines(Path.Combine(GameFolders.Packaged, "files.txt"))
            .Where(line => line.Split('|')[0] is var name && name != textFile && name != without && name != longer
                && name != "Version.txt");
        byte[] list = Encoding.UTF8.GetBytes(string.Join('\n',
            [.. others, .. lines, Line("Version.txt", Encoding.UTF8.GetBytes(version + "\n"))]));
        OfferVersion(version, list, signer);
    }

    /// <summary>Makes the server offer this version, with the signed list of its files.</summary>
    void OfferVersion(string version, byte[] list, ECDsa signer)
    {
        string to = Path.Combine(Www, updateFolder, version);
        File.WriteAllBytes(Path.Combine(to, "files.txt"), list);
        File.WriteAllBytes(Path.Combine(to, "files.txt.sig"),
            signer.SignData(list, HashAlgorithmName.SHA256, DSASignatureFormat.Rfc3279DerSequence));
        File.WriteAllText(Path.Combine(Www, updateFolder, "Version.txt"), version);
    }

    static string Line(string name, byte[] bytes) => $"{name}|{bytes.Length}|{Convert.ToHexStringLower(MD5.HashData(bytes))}";

    /// <summary>Waits for a message from the game, clicks its button and returns its text.</summary>
    string ConfirmMessage()
    {
        WaitUntil(() => LoadTipsView.Instance is { IsShown: true }, "No message appeared.");
        Node window = LoadTipsView.Instance!.Node;
        string text = window.Require<Text>("Tips/Win/Text").Value;
        window.Require<Widget>("Tips/Win/BtnGroup/Btn_1").Click();
        // Log entries arrive in the next tick.
        App.Tick();
        return text;
    }

    [Fact]
    public void TheFirstStartInstallsTheGameAndReachesTheLoginPanelWithoutAServer()
    {
        // Another program has the port and never responds.
        using TcpListener silent = new(IPAddress.Loopback, 0);
        silent.Start();
        AppConst.LoginServerPort = ((IPEndPoint)silent.LocalEndpoint).Port;
        StartGame();
        // Press a key in the very first frame. It skips everything that the user would have to wait for.
        Input.Set("key:Enter", 1);
        for (int i = 0; i < 2; i++) Tick();
        Input.Set("key:Enter", 0);
        WaitForLogin();
        WaitUntil(() => LoginVideo.Instance == null, "The opening video could not be skipped.", 10);
        Assert.Equal(File.ReadAllBytes(Path.Combine(GameFolders.Packaged, textFile)),
            File.ReadAllBytes(Path.Combine(Data, textFile)));
        Assert.Equal("1.0", App.Find("Version")!.Require<Text>().Value);
        Assert.True(GameCopy.IsCurrent());
    }

    [Fact]
    public async Task AnUpdateIsOfferedDownloadedAndKept()
    {
        await StartServer();
        Publish("1.10", key);
        StartGame();
        Assert.Contains("0.00MB", ConfirmMessage());
        WaitForLogin();
        Assert.Equal("Fine", LTLocalization.GetText("Confirm"));
        string versionFile = Path.Combine(Data, "Version.txt");
        Assert.Equal("1.10", File.ReadAllText(versionFile).Trim());
        Assert.False(Directory.Exists(Path.Combine(Data, "arriving")));

        // The next start does not ask again, even if the disk was too full to save the version number.
        App.Stop();
        File.WriteAllText(versionFile, "1.0\n");
        StartGame();
        WaitForLogin();
        Assert.Equal("1.10", App.Find("Version")!.Require<Text>().Value);

        // When a file is missing, the whole update is lost.
        App.Stop();
        File.Delete(Path.Combine(Data, "SceneMain.txt"));
        StartGame();
        // Version 1.10 only contains the text `Confirm`, so the message shows the key `BootUpdate` instead of its text.
        Assert.EndsWith("BootUpdate", ConfirmMessage());
        WaitForLogin();
        Assert.Equal("1.10", App.Find("Version")!.Require<Text>().Value);
    }

    /// <summary>Regression: each of the two programs deleted what the other one had copied, and neither could be started
    /// again.</summary>
    [Fact]
    public void TwoProgramsInstallTheGameOneAfterTheOther()
    {
        Directory.CreateDirectory(Path.GetDirectoryName(Data)!);
        using (File.Open(Data + ".lock", FileMode.Create, FileAccess.Write, FileShare.None))
        {
            StartGame();
            WaitUntil(() => LoadResource.Instance is { ExtractResourceFinish: false }, "The installation did not begin.");
            for (int i = 0; i < 30; i++) Tick();
            Assert.False(Directory.Exists(Data + ".new"));
        }
        WaitForLogin();
    }

    /// <summary>Telemetry is sent over HTTPS although the server's certificate is self-signed. A repeated error is only sent
    /// once.</summary>
    [Fact]
    public async Task RecordsAreSentToTheConfiguredServer()
    {
        string recordsFile = Path.Combine(folder, "records.txt");
        await StartServer(records: recordsFile);
        Settings.Set(AppConst.AppPrefix + "LogAddress", $"https://127.0.0.1:{server!.Port}");
        StartGame();
        WaitForLogin();
        MainManager.Instance.SetLogUserInfo(new() { userName = "Salt & Sons", userLevel = 3 });
        for (int i = 0; i < 3; i++) Log.Error("No net");
        Log.Error("A corner", new InvalidOperationException("no flag"));
        JsonElement[] records = [];
        string[] messages = ["No net", "A corner: no flag"];
        WaitUntil(() => (records = ReadRecords()).Count(record => record.TryGetProperty("Message", out JsonElement said)
            && messages.Contains(said.GetString())) >= 2, "The errors were not sent.");
        JsonElement Find(string name, string value) =>
            Assert.Single(records, record => record.TryGetProperty(name, out JsonElement said) && said.GetString() == value);
        Assert.Equal("NoName", Find("event", "gamestart").GetProperty("user_name").GetString());
        Assert.Equal("Salt & Sons", Find("Message", messages[0]).GetProperty("user_name").GetString());
        Assert.Equal("Exception", Find("Message", messages[1]).GetProperty("Level").GetString());
        Assert.Contains(nameof(InvalidOperationException), Find("Message", messages[1]).GetProperty("Stack_Trace").GetString());

        JsonElement[] ReadRecords()
        {
            if (!File.Exists(recordsFile)) return [];
            using StreamReader file = new(new FileStream(recordsFile, FileMode.Open, FileAccess.Read, FileShare.ReadWrite));
            return [.. file.ReadToEnd().Split('\n')[..^1].Select(line => JsonDocument.Parse(line).RootElement)];
        }
    }

    /// <summary>Regression: when a library for scripts was missing, the game waited forever at a full progress bar.</summary>
    [Theory, InlineData("LuaJIT"), InlineData("cjson")]
    public async Task MissingScriptLibrariesAreReported(string library)
    {
        await StartServer();
        var (names, json) = (Lua.Names, Lua.Json);
        AppFacade.Instance.RegisterCommand<CheckEnvironmentCommand>(NotiConst.START_UP);
        if (library == "LuaJIT") Lua.Names = ["nowhere"];
        else Lua.Json = "nowhere";
        try
        {
            StartGame();
            Assert.Contains("lua-cjson", ConfirmMessage());
            Assert.Contains("lua-cjson", ConfirmMessage());
        }
        finally { (Lua.Names, Lua.Json) = (names, json); }
        // The user has installed it meanwhile.
        WaitForLogin();
    }

    [Fact]
    public async Task ANewerProgramIsOfferedOnceDownloadedAndShown()
    {
        const string name = "Dovoru2.0.apk";
        await StartServer();
        string target = Path.Combine(Www, updateFolder, "2.0"), shownFolder = "";
        Directory.CreateDirectory(target);
        using (ZipArchive package = ZipFile.Open(Path.Combine(target, name), ZipArchiveMode.Create))
        using (StreamWriter start = new(package.CreateEntry("Vela.sh").Open())) start.Write("play");
        byte[] packageBytes = File.ReadAllBytes(Path.Combine(target, name)),
            list = Encoding.UTF8.GetBytes($"{Line(name, packageBytes)}\n{Line("Version.txt", "2.0\n"u8.ToArray())}");
        OfferVersion("2.0", list, key);
        Action<string> before = ProgramUpdate.ShowFolder;
        ProgramUpdate.ShowFolder = folder => shownFolder = folder;
        try
        {
            StartGame();
            WaitForLogin();
            GameManager manager = MainManager.Instance.GameManager!;
            ProgramUpdate update = manager.Program;
            Assert.Equal(("2.0", null, "2.0"), (update.GetNewVersion(), update.GetNewVersion(), update.GetNewVersion(true)));
            // A byte was changed on the way.
            File.WriteAllBytes(Path.Combine(target, name), [.. packageBytes[..^1], (byte)(packageBytes[^1] + 1)]);
            manager.DownLoadApk();
            Assert.True(MainManager.Instance.PanelManager!.IsCovered);
            Assert.Equal(string.Format(LTLocalization.GetText("BootNoProgram"), "2.0"), ConfirmMessage());
            Assert.Equal("", shownFolder);
            File.WriteAllBytes(Path.Combine(target, name), packageBytes);
            errors.Clear();
            manager.DownLoadApk();
            Assert.Contains(shownFolder, ConfirmMessage());
            Assert.Equal("play", File.ReadAllText(Path.Combine(shownFolder, "Vela.sh")));
            Assert.Empty(errors);
            Assert.Equal("1.0", App.Find("Version")!.Require<Text>().Value);
        }
        finally { ProgramUpdate.ShowFolder = before; }
    }

    /// <summary>After the update, everything that came from the old files is loaded again, including scripts and
    /// panels.</summary>
    [Fact]
    public async Task ALaterUpdateIsInstalledWhenSigningInAgain()
    {
        await StartServer();
        StartGame();
        WaitForLogin();
        Publish("1.1", key);
        LevelManager.inst!.CheckHotFix();
        WaitUntil(() => CmWaitView.Instance!.IsAsking, "The update was not announced.");
        WaitUntilRead();
        CmWaitView.Instance!.Node.Require<Widget>("n7/btn_2").Click();
        Assert.Contains("0.00MB", ConfirmMessage());
        WaitUntil(
            () => LoginPanelView.Instance is { InitResFinished: true } login && login.Node.Require<Widget>("n12/n13").Visible,
            "The user could not sign in again.");
        Assert.Equal(("1.1", "Fine"), (App.Find("Version")!.Require<Text>().Value, LTLocalization.GetText("Confirm")));
        AssertOnlyNewsIsMissing();
    }

    /// <summary>Regression: users who checked for updates were never told that there are none.</summary>
    [Fact]
    public async Task UsersWhoCheckForUpdatesLearnTheResult()
    {
        await StartServer();
        Directory.CreateDirectory(Path.Combine(Www, updateFolder));
        File.WriteAllText(Path.Combine(Www, updateFolder, "Version.txt"), "1.0");
        StartGame();
        WaitForLogin();
        Assert.Equal(string.Format(LTLocalization.GetText("UpdateNone"), "1.0"), CheckForUpdates());
        StopServer();
        Assert.Equal(LTLocalization.GetText("ConnectTips"), CheckForUpdates());

        string CheckForUpdates()
        {
            Text tip = CmWaitView.Instance!.Node.Require<Text>("tips/title");
            tip.Value = "";
            MainManager.Instance.CheckHotFix(true);
            WaitUntil(() => tip.Value != "", "There was no answer.");
            return tip.Value;
        }
    }

    /// <summary>The server of these tests offers no news.</summary>
    void AssertOnlyNewsIsMissing() =>
        Assert.DoesNotContain(errors, text => !text.StartsWith("读取公告", StringComparison.Ordinal));

    /// <summary>Whatever a server offers, the game can still be played.</summary>
    [Fact]
    public async Task AnUpdateThatCannotBeDownloadedIsGivenUp()
    {
        await StartServer();
        Publish("1.1", key);
        string served = Path.Combine(Www, updateFolder, "1.1", textFile);
        File.WriteAllText(served, File.ReadAllText(served).Replace("Fine", "Evil"));
        StartGame();
        ConfirmMessage();
        Assert.Contains(textFile, ConfirmMessage());
        Assert.Equal(LTLocalization.GetText("BootUpdateLeft"), ConfirmMessage());
        errors.Clear();
        WaitForLogin();
        Assert.Equal("1.0", App.Find("Version")!.Require<Text>().Value);
    }

    /// <summary>A single clip from an abandoned update would change matches, and no opponent would have the same clips.</summary>
    [Fact]
    public async Task FilesOfAnAbandonedUpdateAreNotUsed()
    {
        ulong before = GameContent.Instance.Options(1).ContentChecksum;
        await StartServer();
        Publish("1.1", key, longer: "Animations/000_idlelevel1.txt");
        File.Delete(Path.Combine(Www, updateFolder, "1.1", textFile));
        StartGame();
        for (int i = 0; i < 3; i++) ConfirmMessage();
        errors.Clear();
        WaitForLogin();
        Assert.Equal(Data, GameContent.Instance.Folder);
        Assert.Equal(before, GameContent.Instance.Options(1).ContentChecksum);
    }

    [Fact]
    public async Task ADamagedUpdateIsRejectedAndOfferedAgain()
    {
        await StartServer();
        Publish("1.1", key);
        string served = Path.Combine(Www, updateFolder, "1.1", textFile), good = File.ReadAllText(served);
        File.WriteAllText(served, good.Replace("Fine", "Evil"));
        StartGame();
        ConfirmMessage();
        Assert.Contains(textFile, ConfirmMessage());
        Assert.Equal("1.0", File.ReadAllText(Path.Combine(Data, "Version.txt")).Trim());
        Assert.NotEqual(good.Length, new FileInfo(Path.Combine(Data, textFile)).Length);
        File.WriteAllText(served, good);
        errors.Clear();
        WaitForLogin();
        Assert.Equal("Fine", LTLocalization.GetText("Confirm"));
    }

    /// <summary>With some files new and some old, no opponent would have the same content.</summary>
    [Fact]
    public async Task AnIncompleteUpdateIsNotUsed()
    {
        const string deletedFile = "texts/chinese.csv";
        await StartServer();
        Publish("1.1", key, without: deletedFile);
        StartGame();
        WaitUntil(() => LoadTipsView.Instance is { IsShown: true }, "The update was not offered.");
        // The update cannot delete this folder like a file, so it fails.
        File.Delete(Path.Combine(Data, deletedFile));
        Directory.CreateDirectory(Path.Combine(Data, deletedFile));
        ConfirmMessage();
        WaitUntil(() => errors.Count > 0, "The update did not fail.");
        App.Stop();
        await server!.DisposeAsync();
        server = null;
        Directory.Delete(Www, true);
        errors.Clear();

        StartGame();
        WaitForLogin();
        foreach (string file in new[] { textFile, deletedFile })
            Assert.Equal(File.ReadAllText(Path.Combine(GameFolders.Packaged, file)), File.ReadAllText(Path.Combine(Data, file)));
    }

    /// <summary>Regression: a server could fill the disk, with 3 GB for a file of 24 bytes.</summary>
    [Fact]
    public async Task AFileThatIsTooLargeIsNotDownloaded()
    {
        await StartServer();
        Publish("1.1", key);
        using (FileStream endless = File.Create(Path.Combine(Www, updateFolder, "1.1", textFile))) endless.SetLength(200 << 20);
        StartGame();
        ConfirmMessage();
        long maxSize = 0;
        WaitUntil(() =>
        {
            FileInfo arrival = new(Path.Combine(Data, "arriving", textFile));
            if (arrival.Exists) maxSize = Math.Max(maxSize, arrival.Length);
            return LoadTipsView.Instance is { IsShown: true };
        }, "No message appeared.");
        Assert.InRange(maxSize, 0, 1 << 20);
    }

    /// <summary>Regression: when a download was cancelled, what had arrived was never deleted.</summary>
    [Fact]
    public async Task CancellingADownloadDeletesItsFile()
    {
        const string name = "Dovoru2.0.apk";
        const int size = 200 << 20;
        await StartServer();
        string target = Path.Combine(Www, updateFolder, "2.0"), arrival = Path.Combine(Data, "arriving", name);
        Directory.CreateDirectory(target);
        using (FileStream large = File.Create(Path.Combine(target, name))) large.SetLength(size);
        byte[] list = Encoding.UTF8.GetBytes($"{name}|{size}|x\n{Line("Version.txt", "2.0\n"u8.ToArray())}");
        OfferVersion("2.0", list, key);
        StartGame();
        WaitForLogin();
        MainManager.Instance.GameManager!.DownLoadApk();
        WaitUntil(() => File.Exists(arrival), "The download did not start.");
        Assert.True(MainManager.Instance.GameManager.Program.Cancel());
        WaitUntil(() => !File.Exists(arrival), "The partial download was not deleted.", 10);
        Assert.DoesNotContain(errors, text => text.Contains(name));
    }

    /// <summary>A server must not be able to fill the user's memory.</summary>
    [Fact]
    public async Task ATextThatIsTooLargeIsNotDownloaded()
    {
        await StartServer();
        Directory.CreateDirectory(Www);
        using (FileStream endless = File.Create(Path.Combine(Www, "endless.txt"))) endless.SetLength(200 << 20);
        await Assert.ThrowsAsync<HttpRequestException>(
            () => ServerWeb.DownloadText($"http://127.0.0.1:{AppConst.LoginServerPort}/endless.txt"));
    }

    [Theory]
    [InlineData("another key")]
    [InlineData("an old list")]
    public async Task OnlyASignedListOfThisVersionIsAccepted(string offered)
    {
        await StartServer();
        using ECDsa stranger = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        Publish("1.1", offered == "another key" ? stranger : key);
        if (offered == "an old list")
        {
            Directory.Move(Path.Combine(Www, updateFolder, "1.1"), Path.Combine(folder, "www", updateFolder, "1.2"));
            File.WriteAllText(Path.Combine(Www, updateFolder, "Version.txt"), "1.2");
        }
        StartGame();
        ConfirmMessage();
        Assert.Contains(errors, text => text.Contains("was rejected"));
        Assert.Equal("1.0", File.ReadAllText(Path.Combine(Data, "Version.txt")).Trim());
    }

    /// <summary>Regression: a server could offer the signed file list of a new program as an update of the game's files. All
    /// other files were then deleted, and the game never started again.</summary>
    [Fact]
    public async Task AProgramCannotBeOfferedAsAnUpdateOfFiles()
    {
        await StartServer();
        StartGame();
        WaitForLogin();
        App.Stop();
        string to = Path.Combine(Www, updateFolder, "1.1"), name = string.Format(UpdatePaths.ProgramFormat, "1.1");
        Directory.CreateDirectory(to);
        File.WriteAllText(Path.Combine(to, name), "program");
        byte[] list = Encoding.UTF8.GetBytes($"{Line(name, "program"u8.ToArray())}\n{Line("Version.txt", "1.1\n"u8.ToArray())}");
        OfferVersion("1.1", list, key);
        StartGame();
        ConfirmMessage();
        Assert.Contains(errors, text => text.Contains("was rejected"));
        Assert.True(File.Exists(Path.Combine(Data, textFile)));
    }

    /// <summary>With version 0, a server tells the game to wait until it opens. Regression: games waited forever for a friend's
    /// server, before users could select another one.</summary>
    [Fact]
    public async Task AFriendsClosedServerDoesNotBlockTheStart()
    {
        await StartServer();
        IPAddress address = IPAddress.Parse("127.0.0.2");
        await using GameServer friend = (await GameServer.Start(new()
        {
            Address = address, Port = server!.Port, DataFile = Path.Combine(folder, "friend.db"),
            FallbackFiles = new Dictionary<string, string> { [updateFolder + "Version.txt"] = "0" },
        }))!;
        AppConst.UseServer($"{address}");
        StartGame();
        WaitForLogin();
    }

    [Fact]
    public async Task ASecondWindowBecomesTheServerWhenTheFirstIsClosed()
    {
        await StartServer();
        await LocalServer.Start();
        Assert.False(LocalServer.IsRunning);
        await server!.DisposeAsync();
        server = null;
        LocalServer.TakeOver();
        WaitUntil(() => LocalServer.IsRunning, "This copy did not take over the server.");
        LocalServer.Stop();
    }

    /// <summary>Regression: if files were missing, the game no longer opened a window, and the next start did not repair
    /// it.</summary>
    [Fact]
    public void AnIncompleteInstallationIsRepaired()
    {
        StartGame();
        WaitForLogin();
        App.Stop();
        string damaged = Path.Combine(Data, textFile);
        File.WriteAllText(damaged, "");
        StartGame();
        WaitForLogin();
        Assert.NotEqual(0, new FileInfo(damaged).Length);
    }

    /// <summary>A power cut can leave files of the right length that are empty inside. Regression: if the game needed one of
    /// them, it could never be started again.</summary>
    [Fact]
    public void ADamagedInstallationIsReplacedAtTheNextStart()
    {
        StartGame();
        WaitForLogin();
        App.Stop();
        string damaged = Path.Combine(Data, Config.Table.FileName);
        byte[] original = File.ReadAllBytes(damaged);
        File.WriteAllBytes(damaged, new byte[original.Length]);
        StartGame();
        WaitUntil(() => LoadTipsView.Instance is { IsShown: true }, "No message appeared.");
        Assert.Equal(LTLocalization.GetText("BootDamaged"), LoadTipsView.Instance!.Node.Require<Text>("Tips/Win/Text").Value);
        App.Stop();
        errors.Clear();
        StartGame();
        WaitForLogin();
        Assert.Equal(original, File.ReadAllBytes(damaged));
    }

    [Fact]
    public void AFailedInstallationIsRepeated()
    {
        // The folder cannot be created, as there is a file with its name.
        File.WriteAllText(Data + ".new", "");
        GameFolders.Data = Path.Combine(Data + ".new", "data");
        StartGame();
        ConfirmMessage();
        Assert.False(GameCopy.IsCurrent());
        GameFolders.Data = Data;
        File.Delete(Data + ".new");
        errors.Clear();
        WaitForLogin();
    }

    /// <summary>Otherwise a second window would wait for the first one's user, without an explanation.</summary>
    [Fact]
    public void AFailedInstallationDoesNotBlockASecondWindow()
    {
        // The folder for the new files cannot be created, as there is a file with its name.
        File.WriteAllText(Data + ".new", "");
        StartGame();
        WaitUntil(() => LoadTipsView.Instance is { IsShown: true }, "No message appeared.");
        using FileStream? folderLock = AtomicFile.TryLock(Data);
        Assert.NotNull(folderLock);
    }

    [Theory]
    [InlineData("../settings.txt|1|x")]
    [InlineData("texts/../../settings.txt|1|x")]
    [InlineData("/etc/passwd|1|x")]
    [InlineData(@"C:\game.dll|1|x")]
    [InlineData(@"texts\..\..\x|1|x")]
    [InlineData("texts//x|1|x")]
    [InlineData("texts/x|-1|x")]
    public void AFileListCannotNameFilesOutsideOfTheGame(string line) =>
        Assert.Throws<InvalidDataException>(() => PackageList.Parse(Encoding.UTF8.GetBytes(line)));

    [Theory]
    [InlineData("1.2", "1.3", 2)]
    [InlineData("1.3", "1.2", 1)]
    [InlineData("1.9", "2.0", 3)]
    [InlineData("2.0", "1.9", 1)]
    [InlineData("1.9", "1.10", 2)]
    [InlineData("", "1.0", 3)]
    [InlineData("1.2.0", "1.3.0", 1)]
    [InlineData(" 1.2", "1.3", 2)]
    [InlineData("1.x", "1.1", 2)]
    [InlineData("1.0", "9.0 can be had from Eve", 1)]
    public void VersionsAreComparedByTheirTwoNumbers(string local, string remote, int difference) =>
        Assert.Equal(difference, VersionManager.GetDiffVersionType(local, remote));

    [Fact]
    public void EveryJobReportsItsOwnResultOrFailure()
    {
        ThreadManager jobs = new Node("jobs", App.Root).Add<ThreadManager>();
        List<string> results = [];
        using CountdownEvent all = new(3);
        void Add(string key, string url, string name) =>
            jobs.AddEvent(new() { key = key, url = url, file = Path.Combine(folder, name) }, data =>
        {
            lock (results) results.Add($"{name} {data.eventName} {data.table != null}");
            all.Signal();
        });
        Add("ReadConfigBin", Path.Combine(folder, "missing.bin"), "a");
        Add("ReadConfigBin", Path.Combine(GameFolders.Packaged, Config.Table.FileName), "b");
        Add("UpdateDownload", "http://127.0.0.1:1/x", "c");
        Assert.True(all.Wait(TimeSpan.FromSeconds(20)));
        Assert.Equal(["a ReadConfigBin False", "b ReadConfigBin True", "c UpdateDownloadFailed False"], results.Order());
    }
}
