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
public sealed partial class StartTests : FreshPlayer
{
    const string update = "VORNUpdate/AndroidQD/Update1/", changed = "texts/english.csv";

    readonly string shippedKey = GameManager.ReleaseKey;
    readonly ECDsa key = ECDsa.Create(ECCurve.NamedCurves.nistP256);

    public StartTests() => GameManager.ReleaseKey = key.ExportSubjectPublicKeyInfoPem();

    public override void Dispose()
    {
        base.Dispose();
        GameManager.ReleaseKey = shippedKey;
        key.Dispose();
    }

    static void Begin()
    {
        App.Start(false);
        StartCommand.Begin();
    }

    void ReachLogin()
    {
        Until(() => MainManager.Instance is { LoadEnd: true }, "The login panel did not appear.");
        Assert.True(LoginPanelView.Instance!.Node.ActiveInTree);
        Assert.Empty(errors);
    }

    /// <summary>Publishes a version with other texts in one file, signed with this key. `without` is missing in its list,
    /// `longer` has an additional line.</summary>
    void Publish(string version, ECDsa signer, string words = "key,text\nConfirm,Fine\n", string without = "", string longer = "")
    {
        string to = Path.Combine(Www, update, version);
        List<string> lines = [];
        void Add(string name, string text)
        {
            string file = Path.Combine(to, name);
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            File.WriteAllText(file, text);
            lines.Add(Line(name, File.ReadAllBytes(file)));
        }
        if (longer != "") Add(longer, File.ReadAllText(Path.Combine(GameFolders.Packaged, longer)) + "\n");
        Add(changed, words);
        IEnumerable<string> others = File.ReadLines(Path.Combine(GameFolders.Packaged, "files.txt"))
            .Where(line => line.Split('|')[0] is var name && name != changed && name != without && name != longer
                && name != "Version.txt");
        byte[] list = Encoding.UTF8.GetBytes(string.Join('\n',
            [.. others, .. lines, Line("Version.txt", Encoding.UTF8.GetBytes(version + "\n"))]));
        Offer(version, list, signer);
    }

    /// <summary>Makes the server offer this version, with the signed list of its files.</summary>
    void Offer(string version, byte[] list, ECDsa signer)
    {
        string to = Path.Combine(Www, update, version);
        File.WriteAllBytes(Path.Combine(to, "files.txt"), list);
        File.WriteAllBytes(Path.Combine(to, "files.txt.sig"),
            signer.SignData(list, HashAlgorithmName.SHA256, DSASignatureFormat.Rfc3279DerSequence));
        File.WriteAllText(Path.Combine(Www, update, "Version.txt"), version);
    }

    static string Line(string name, byte[] bytes) => $"{name}|{bytes.Length}|{Convert.ToHexStringLower(MD5.HashData(bytes))}";

    /// <summary>Waits for a message from the game, clicks its button and returns its text.</summary>
    string Answer()
    {
        Until(() => LoadTipsView.Instance is { IsShown: true }, "No message appeared.");
        Node window = LoadTipsView.Instance!.Node;
        string text = window.Need<Text>("Tips/Win/Text").Value;
        window.Need<Widget>("Tips/Win/BtnGroup/Btn_1").Click();
        // Log entries arrive in the next tick.
        App.Tick();
        return text;
    }

    [Fact]
    public void TheFirstStartCopiesTheGameAndShowsTheLoginPanelThoughNoServerAnswers()
    {
        // Another program has the port and never responds.
        using TcpListener silent = new(IPAddress.Loopback, 0);
        silent.Start();
        AppConst.LoginServerPort = ((IPEndPoint)silent.LocalEndpoint).Port;
        Begin();
        // Press a key in the very first frame. It skips everything that the user would have to wait for.
        Input.Set("key:Enter", 1);
        for (int i = 0; i < 2; i++) Tick();
        Input.Set("key:Enter", 0);
        ReachLogin();
        Until(() => LoginVideo.Instance == null, "The opening video could not be skipped.", 10);
        Assert.Equal(File.ReadAllBytes(Path.Combine(GameFolders.Packaged, changed)),
            File.ReadAllBytes(Path.Combine(Data, changed)));
        Assert.Equal("1.0", App.Find("Version")!.Need<Text>().Value);
        Assert.True(GameManager.CopyIsCurrent());
    }

    [Fact]
    public async Task AnUpdateIsOfferedFetchedAndKept()
    {
        await Serve();
        Publish("1.10", key);
        Begin();
        Assert.Contains("0.00MB", Answer());
        ReachLogin();
        Assert.Equal("Fine", LTLocalization.GetText("Confirm"));
        string noted = Path.Combine(Data, "Version.txt");
        Assert.Equal("1.10", File.ReadAllText(noted).Trim());
        Assert.False(Directory.Exists(Path.Combine(Data, "arriving")));

        // The next start does not ask again, even if the disk was too full to save the version number.
        App.Stop();
        File.WriteAllText(noted, "1.0\n");
        Begin();
        ReachLogin();
        Assert.Equal("1.10", App.Find("Version")!.Need<Text>().Value);

        // When a file is missing, the whole update is lost.
        App.Stop();
        File.Delete(Path.Combine(Data, "SceneMain.txt"));
        Begin();
        // Version 1.10 only has one text, so the message shows its key.
        Assert.EndsWith("BootUpdate", Answer());
        ReachLogin();
        Assert.Equal("1.10", App.Find("Version")!.Need<Text>().Value);
    }

    /// <summary>Regression: each of the two programs deleted what the other one had copied, and neither could be started
    /// again.</summary>
    [Fact]
    public void WhoStartsTheGameTwiceHasItCopiedByOneAfterTheOther()
    {
        Directory.CreateDirectory(Path.GetDirectoryName(Data)!);
        using (File.Open(Data + ".lock", FileMode.Create, FileAccess.Write, FileShare.None))
        {
            Begin();
            Until(() => LoadResource.Instance is { ExtractResourceFinish: false }, "The installation did not begin.");
            for (int i = 0; i < 30; i++) Tick();
            Assert.False(Directory.Exists(Data + ".new"));
        }
        ReachLogin();
    }

    /// <summary>Records are sent over HTTPS with the server's own certificate. Repeated errors are only sent once.</summary>
    [Fact]
    public async Task WhoeverHasAskedForRecordsGetsThem()
    {
        string kept = Path.Combine(folder, "records.txt");
        await Serve(records: kept);
        Settings.Set(AppConst.AppPrefix + "LogAddress", $"https://127.0.0.1:{server!.Port}");
        Begin();
        ReachLogin();
        MainManager.Instance.SetLogUserInfo(new() { userName = "Salt & Sons", userLevel = 3 });
        for (int i = 0; i < 3; i++) Log.Error("No net");
        Log.Error("A corner", new InvalidOperationException("no flag"));
        JsonElement[] records = [];
        string[] told = ["No net", "A corner: no flag"];
        Until(() => (records = Kept()).Count(one => one.TryGetProperty("Message", out JsonElement said)
            && told.Contains(said.GetString())) >= 2, "The errors were not sent.");
        JsonElement Of(string name, string value) =>
            Assert.Single(records, one => one.TryGetProperty(name, out JsonElement said) && said.GetString() == value);
        Assert.Equal("NoName", Of("event", "gamestart").GetProperty("user_name").GetString());
        Assert.Equal("Salt & Sons", Of("Message", told[0]).GetProperty("user_name").GetString());
        Assert.Equal("Exception", Of("Message", told[1]).GetProperty("Level").GetString());
        Assert.Contains(nameof(InvalidOperationException), Of("Message", told[1]).GetProperty("Stack_Trace").GetString());

        JsonElement[] Kept()
        {
            if (!File.Exists(kept)) return [];
            using StreamReader file = new(new FileStream(kept, FileMode.Open, FileAccess.Read, FileShare.ReadWrite));
            return [.. file.ReadToEnd().Split('\n')[..^1].Select(line => JsonDocument.Parse(line).RootElement)];
        }
    }

    /// <summary>Regression: the game waited forever at a full progress bar.</summary>
    [Theory, InlineData("LuaJIT"), InlineData("cjson")]
    public async Task WhoLacksWhatScriptsRunOnReadsWhatToInstall(string lacks)
    {
        await Serve();
        var (names, json) = (Lua.Names, Lua.Json);
        AppFacade.Instance.RegisterCommand<CheckEnvironmentCommand>(NotiConst.START_UP);
        if (lacks == "LuaJIT") Lua.Names = ["nowhere"];
        else Lua.Json = "nowhere";
        try
        {
            Begin();
            Assert.Contains("lua-cjson", Answer());
            Assert.Contains("lua-cjson", Answer());
        }
        finally { (Lua.Names, Lua.Json) = (names, json); }
        // The user has installed it meanwhile.
        ReachLogin();
    }

    [Fact]
    public async Task ANewerProgramIsOfferedOnceFetchedAndShown()
    {
        const string name = "Dovoru2.0.apk";
        await Serve();
        string to = Path.Combine(Www, update, "2.0"), shown = "";
        Directory.CreateDirectory(to);
        using (ZipArchive package = ZipFile.Open(Path.Combine(to, name), ZipArchiveMode.Create))
        using (StreamWriter start = new(package.CreateEntry("Vela.sh").Open())) start.Write("play");
        byte[] whole = File.ReadAllBytes(Path.Combine(to, name)),
            list = Encoding.UTF8.GetBytes($"{Line(name, whole)}\n{Line("Version.txt", "2.0\n"u8.ToArray())}");
        Offer("2.0", list, key);
        Action<string> before = GameManager.ShowFolder;
        GameManager.ShowFolder = folder => shown = folder;
        try
        {
            Begin();
            ReachLogin();
            GameManager manager = MainManager.Instance.GameManager!;
            Assert.Equal(("2.0", null, "2.0"), (manager.NewProgram(), manager.NewProgram(), manager.NewProgram(true)));
            // A byte was changed on the way.
            File.WriteAllBytes(Path.Combine(to, name), [.. whole[..^1], (byte)(whole[^1] + 1)]);
            manager.DownLoadApk();
            Assert.True(MainManager.Instance.PanelManager!.IsCovered);
            Assert.Equal(string.Format(LTLocalization.GetText("BootNoProgram"), "2.0"), Answer());
            Assert.Equal("", shown);
            File.WriteAllBytes(Path.Combine(to, name), whole);
            errors.Clear();
            manager.DownLoadApk();
            Assert.Contains(shown, Answer());
            Assert.Equal("play", File.ReadAllText(Path.Combine(shown, "Vela.sh")));
            Assert.Empty(errors);
            Assert.Equal("1.0", App.Find("Version")!.Need<Text>().Value);
        }
        finally { GameManager.ShowFolder = before; }
    }

    /// <summary>Everything that was loaded from the old files is loaded again from the new ones, including scripts and
    /// panels.</summary>
    [Fact]
    public async Task AnUpdateThatComesLaterIsFetchedBySigningInAgain()
    {
        await Serve();
        Begin();
        ReachLogin();
        Publish("1.1", key);
        LevelManager.inst!.CheckHotFix();
        Until(() => CmWaitView.Instance!.IsAsking, "The update was not announced.");
        Read();
        CmWaitView.Instance!.Node.Need<Widget>("n7/btn_2").Click();
        Assert.Contains("0.00MB", Answer());
        Until(() => LoginPanelView.Instance is { InitResFinished: true } login && login.Node.Need<Widget>("n12/n13").Visible,
            "The user could not sign in again.");
        Assert.Equal(("1.1", "Fine"), (App.Find("Version")!.Need<Text>().Value, LTLocalization.GetText("Confirm")));
        AssertOnlyNewsAreMissing();
    }

    /// <summary>The server of these tests offers no news.</summary>
    void AssertOnlyNewsAreMissing() =>
        Assert.DoesNotContain(errors, text => !text.StartsWith("读取公告", StringComparison.Ordinal));

    /// <summary>Whatever a server offers, the game can still be played.</summary>
    [Fact]
    public async Task AnUpdateThatNobodyCanFetchIsGivenUp()
    {
        await Serve();
        Publish("1.1", key);
        string served = Path.Combine(Www, update, "1.1", changed);
        File.WriteAllText(served, File.ReadAllText(served).Replace("Fine", "Evil"));
        Begin();
        Answer();
        Assert.Contains(changed, Answer());
        Assert.Equal(LTLocalization.GetText("BootUpdateLeft"), Answer());
        errors.Clear();
        ReachLogin();
        Assert.Equal("1.0", App.Find("Version")!.Need<Text>().Value);
    }

    /// <summary>A single additional clip would change matches, and nobody else would have the same ones.</summary>
    [Fact]
    public async Task WhatHasComeOfAnUpdateThatWasGivenUpIsNotPlayedWith()
    {
        ulong before = GameContent.Instance.Options(1).ContentSum;
        await Serve();
        Publish("1.1", key, longer: "Animations/000_idlelevel1.txt");
        File.Delete(Path.Combine(Www, update, "1.1", changed));
        Begin();
        for (int i = 0; i < 3; i++) Answer();
        errors.Clear();
        ReachLogin();
        Assert.Equal(Data, GameContent.Instance.Folder);
        Assert.Equal(before, GameContent.Instance.Options(1).ContentSum);
    }

    [Fact]
    public async Task ADamagedUpdateIsRefusedAndOfferedAgain()
    {
        await Serve();
        Publish("1.1", key);
        string served = Path.Combine(Www, update, "1.1", changed), good = File.ReadAllText(served);
        File.WriteAllText(served, good.Replace("Fine", "Evil"));
        Begin();
        Answer();
        Assert.Contains(changed, Answer());
        Assert.Equal("1.0", File.ReadAllText(Path.Combine(Data, "Version.txt")).Trim());
        Assert.NotEqual(good.Length, new FileInfo(Path.Combine(Data, changed)).Length);
        File.WriteAllText(served, good);
        errors.Clear();
        ReachLogin();
        Assert.Equal("Fine", LTLocalization.GetText("Confirm"));
    }

    /// <summary>With some files new and some old, no opponent would have the same content.</summary>
    [Fact]
    public async Task AnUpdateThatWasCutShortIsNotPlayedWith()
    {
        const string gone = "texts/chinese.csv";
        await Serve();
        Publish("1.1", key, without: gone);
        Begin();
        Until(() => LoadTipsView.Instance is { IsShown: true }, "The update was not offered.");
        // A folder in place of the file cannot be deleted like a file, so the update fails.
        File.Delete(Path.Combine(Data, gone));
        Directory.CreateDirectory(Path.Combine(Data, gone));
        Answer();
        Until(() => errors.Count > 0, "The update did not fail.");
        App.Stop();
        await server!.DisposeAsync();
        server = null;
        Directory.Delete(Www, true);
        errors.Clear();

        Begin();
        ReachLogin();
        foreach (string file in new[] { changed, gone })
            Assert.Equal(File.ReadAllText(Path.Combine(GameFolders.Packaged, file)), File.ReadAllText(Path.Combine(Data, file)));
    }

    /// <summary>Regression: a server could fill the disk, with 3 GB for a file of 24 bytes.</summary>
    [Fact]
    public async Task AFileWithoutEndIsGivenUp()
    {
        await Serve();
        Publish("1.1", key);
        using (FileStream endless = File.Create(Path.Combine(Www, update, "1.1", changed))) endless.SetLength(200 << 20);
        Begin();
        Answer();
        long most = 0;
        Until(() =>
        {
            FileInfo arrival = new(Path.Combine(Data, "arriving", changed));
            if (arrival.Exists) most = Math.Max(most, arrival.Length);
            return LoadTipsView.Instance is { IsShown: true };
        }, "No message appeared.");
        Assert.InRange(most, 0, 1 << 20);
    }

    /// <summary>Regression: the downloaded part was never deleted.</summary>
    [Fact]
    public async Task OfAProgramThatHeDoesNotWaitForNothingStays()
    {
        const string name = "Dovoru2.0.apk";
        const int size = 200 << 20;
        await Serve();
        string to = Path.Combine(Www, update, "2.0"), arrival = Path.Combine(Data, "arriving", name);
        Directory.CreateDirectory(to);
        using (FileStream large = File.Create(Path.Combine(to, name))) large.SetLength(size);
        byte[] list = Encoding.UTF8.GetBytes($"{name}|{size}|x\n{Line("Version.txt", "2.0\n"u8.ToArray())}");
        Offer("2.0", list, key);
        Begin();
        ReachLogin();
        MainManager.Instance.GameManager!.DownLoadApk();
        Until(() => File.Exists(arrival), "The download did not start.");
        Assert.True(MainManager.Instance.GameManager.GiveUpProgram());
        Until(() => !File.Exists(arrival), "The partial download was not deleted.", 10);
        Assert.DoesNotContain(errors, text => text.Contains(name));
    }

    /// <summary>A server must not be able to fill the user's memory.</summary>
    [Fact]
    public async Task ATextWithoutEndIsGivenUp()
    {
        await Serve();
        Directory.CreateDirectory(Www);
        using (FileStream endless = File.Create(Path.Combine(Www, "endless.txt"))) endless.SetLength(200 << 20);
        await Assert.ThrowsAsync<HttpRequestException>(
            () => ServerWeb.Text($"http://127.0.0.1:{AppConst.LoginServerPort}/endless.txt"));
    }

    [Theory]
    [InlineData("another key")]
    [InlineData("an old list")]
    public async Task OnlyTheMakersListOfThisVersionIsTaken(string offered)
    {
        await Serve();
        using ECDsa stranger = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        Publish("1.1", offered == "another key" ? stranger : key);
        if (offered == "an old list")
        {
            Directory.Move(Path.Combine(Www, update, "1.1"), Path.Combine(folder, "www", update, "1.2"));
            File.WriteAllText(Path.Combine(Www, update, "Version.txt"), "1.2");
        }
        Begin();
        Answer();
        Assert.Contains(errors, text => text.Contains("was rejected"));
        Assert.Equal("1.0", File.ReadAllText(Path.Combine(Data, "Version.txt")).Trim());
    }

    /// <summary>Lists of new programs are signed, too. Regression: a server could offer one as an update of files. All other
    /// files were then deleted, and the game never started again.</summary>
    [Fact]
    public async Task AProgramIsNoUpdateOfFiles()
    {
        await Serve();
        Begin();
        ReachLogin();
        App.Stop();
        string to = Path.Combine(Www, update, "1.1"), name = string.Format(Releases.Program, "1.1");
        Directory.CreateDirectory(to);
        File.WriteAllText(Path.Combine(to, name), "program");
        byte[] list = Encoding.UTF8.GetBytes($"{Line(name, "program"u8.ToArray())}\n{Line("Version.txt", "1.1\n"u8.ToArray())}");
        Offer("1.1", list, key);
        Begin();
        Answer();
        Assert.Contains(errors, text => text.Contains("was rejected"));
        Assert.True(File.Exists(Path.Combine(Data, changed)));
    }

    /// <summary>With version 0, a server tells the game to wait until it opens. Regression: games waited forever for a friend's
    /// server, before users could select another one.</summary>
    [Fact]
    public async Task AFriendWhoHasClosedKeepsNobodyWaiting()
    {
        await Serve();
        IPAddress there = IPAddress.Parse("127.0.0.2");
        await using GameServer friend = (await GameServer.Start(new()
        {
            Address = there, Port = server!.Port, DataFile = Path.Combine(folder, "friend.db"),
            Texts = new Dictionary<string, string> { [update + "Version.txt"] = "0" },
        }))!;
        AppConst.UseServer($"{there}");
        Begin();
        ReachLogin();
    }

    [Fact]
    public async Task ASecondWindowServesWhenTheFirstIsClosed()
    {
        await Serve();
        await OwnServer.Start();
        Assert.False(OwnServer.Runs);
        await server!.DisposeAsync();
        server = null;
        OwnServer.TakeOver();
        Until(() => OwnServer.Runs, "This copy did not take over the server.");
        OwnServer.Stop();
    }

    /// <summary>Regression: if files were missing, the game no longer opened a window, and the next start did not repair
    /// it.</summary>
    [Fact]
    public void ACopyThatHasLostSomethingIsMadeAnew()
    {
        Begin();
        ReachLogin();
        App.Stop();
        string cut = Path.Combine(Data, changed);
        File.WriteAllText(cut, "");
        Begin();
        ReachLogin();
        Assert.NotEqual(0, new FileInfo(cut).Length);
    }

    /// <summary>A power cut can leave files of the right length that are empty inside. Regression: if the game needed one of
    /// them, it could never be started again.</summary>
    [Fact]
    public void WhoCannotGoOnWithADamagedCopyGetsANewOne()
    {
        Begin();
        ReachLogin();
        App.Stop();
        string damaged = Path.Combine(Data, Config.Table.FileName);
        byte[] whole = File.ReadAllBytes(damaged);
        File.WriteAllBytes(damaged, new byte[whole.Length]);
        Begin();
        Until(() => LoadTipsView.Instance is { IsShown: true }, "No message appeared.");
        Assert.Equal(LTLocalization.GetText("BootDamaged"), LoadTipsView.Instance!.Node.Need<Text>("Tips/Win/Text").Value);
        App.Stop();
        errors.Clear();
        Begin();
        ReachLogin();
        Assert.Equal(whole, File.ReadAllBytes(damaged));
    }

    [Fact]
    public void ACopyThatFailsIsNoCopy()
    {
        // A file has the name that the folder needs.
        File.WriteAllText(Data + ".new", "");
        GameFolders.Data = Path.Combine(Data + ".new", "data");
        Begin();
        Answer();
        Assert.False(GameManager.CopyIsCurrent());
        GameFolders.Data = Data;
        File.Delete(Data + ".new");
        errors.Clear();
        ReachLogin();
    }

    [Theory]
    [InlineData("../settings.txt|1|x")]
    [InlineData("texts/../../settings.txt|1|x")]
    [InlineData("/etc/passwd|1|x")]
    [InlineData(@"C:\game.dll|1|x")]
    [InlineData(@"texts\..\..\x|1|x")]
    [InlineData("texts//x|1|x")]
    [InlineData("texts/x|-1|x")]
    public void AListNamesFilesOfTheGameOnly(string line) =>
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
    public void EverybodyHearsOfHisOwnJobAndOfAFailedOne()
    {
        ThreadManager jobs = new Node("jobs", App.Root).Add<ThreadManager>();
        List<string> heard = [];
        using CountdownEvent all = new(3);
        void Add(string key, string url, string who) =>
            jobs.AddEvent(new() { key = key, url = url, file = Path.Combine(folder, who) }, data =>
        {
            lock (heard) heard.Add($"{who} {data.eventName} {data.table != null}");
            all.Signal();
        });
        Add("ReadConfigBin", Path.Combine(folder, "missing.bin"), "a");
        Add("ReadConfigBin", Path.Combine(GameFolders.Packaged, Config.Table.FileName), "b");
        Add("UpdateDownload", "http://127.0.0.1:1/x", "c");
        Assert.True(all.Wait(TimeSpan.FromSeconds(20)));
        Assert.Equal(["a ReadConfigBin False", "b ReadConfigBin True", "c UpdateDownloadFailed False"], heard.Order());
    }
}
