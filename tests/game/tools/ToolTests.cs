using System.Numerics;
using System.Security.Cryptography;
using System.Text;
using System.Text.RegularExpressions;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Developer tools, and small components of scenes.</summary>
public sealed class ToolTests : HeadlessGameTest
{
    /// <summary>The message names the mistyped argument, and the exit code tells scripts that the command has failed.</summary>
    [Theory]
    [InlineData("dance", "dance")]
    [InlineData("--server", "--server")]
    [InlineData("start --sever HOST", "--sever")]
    [InlineData("simulate --home nobody", "nobody")]
    [InlineData("evening --hands feet", "feet")]
    [InlineData("match --home nobody", "nobody")]
    [InlineData("match --again Game.Tests.dll", "not a recorded match")]
    [InlineData("match --skill Dance", "Dance")]
    [InlineData("measure pictures", "pictures")]
    [InlineData("measure frames 3", "3")]
    [InlineData("walk --fast", "--fast")]
    [InlineData("screen", "NAME")]
    [InlineData("screen Hom", "Home")]
    [InlineData("screen Home --language klingon", "english")]
    [InlineData("match --hold Entr", "Enter")]
    [InlineData("server now", "now")]
    public void CommandsReportInvalidArguments(string arguments, string expected)
    {
        TextWriter previousError = Console.Error;
        using StringWriter output = new();
        Console.SetError(output);
        try { Assert.Equal(2, Commands.Run(arguments.Split(' '))); }
        finally { Console.SetError(previousError); }
        Assert.Contains(expected, output.ToString());
    }

    /// <summary>Classes and files are renamed now and then, and newcomers search for them by these names.</summary>
    [Fact]
    public void ContributingOnlyNamesWhatExists()
    {
        DirectoryInfo root = new(AppContext.BaseDirectory);
        while (!File.Exists(Path.Combine(root.FullName, "CONTRIBUTING.md"))) root = root.Parent!;
        string[] files = [.. new[] { "src", "content", "tests" }
            .SelectMany(folder => Directory.EnumerateFiles(Path.Combine(root.FullName, folder), "*", SearchOption.AllDirectories))
            .Where(file => Path.GetExtension(file) is ".cs" or ".lua" or ".txt" or ".csv")];
        HashSet<string> known = [.. files.Select(File.ReadAllText).Concat(files).SelectMany(Words)];
        string text = File.ReadAllText(Path.Combine(root.FullName, "CONTRIBUTING.md"));
        var names = Regex.Matches(text, "`([^`\\s.][^`\\s]*)`").Select(match => match.Groups[1].Value);
        Assert.All(names, name => Assert.True(Words(name).All(known.Contains), $"There is no {name} any more."));

        static IEnumerable<string> Words(string text) => Regex.Matches(text, "[A-Za-z]+").Select(word => word.Value);
    }

    /// <summary>Developers use the positions in this table to build clips that meet the ball, so they have to agree with the
    /// match.</summary>
    [Fact]
    public void TheBoneTableHasTheSamePositionsAsTheMatch()
    {
        (Rig rig, AnimationLibrary library) = (GameContent.Instance.Rig, GameContent.Instance.Animations);
        AnimClip clip = library.GetClips().Find(candidate => candidate.GetName() == "special_fist_walk")!;
        foreach (FixTransformNode bone in BoneTable.Place(rig, clip, 45))
        {
            SFixMatrix there = BallBodyContact.GetBoneMatrixAtFrame(rig, bone.Name!, clip, 45);
            SVector3 apart = bone.GetWorldPosition() - new SVector3(there.m03, there.m13, there.m23);
            Assert.True(apart.GetLength() < new SFix(1, 1000), $"{bone.Name} is {apart} off.");
        }
    }

    /// <summary>If one field of an entered result is invalid, none of it may be applied.</summary>
    [Fact]
    public void AMatchOnlyEndsWithAValidEnteredResult()
    {
        OpenMatch(new() { UserSide = 0, Seed = 3 });
        MatchSimulation match = Launch.Instance!.Match!;
        SceneBattleDebug tool = SceneBattleDebug.Make();
        App.Tick();
        Type("Socre0", "3");
        Type("Socre1", "one");
        Click();
        Assert.Equal((0, false), (match.GetStatistics().GetGoalCount(0), match.IsGameOver()));

        Type("Socre1", "1");
        Click();
        Assert.Equal((3, 1, 0),
            (match.GetStatistics().GetGoalCount(0), match.GetStatistics().GetGoalCount(1), match.GetStatistics().WinTeamID));
        Assert.True(match.IsGameOver());
        Node shown = App.Scene.Require<Node>("panel/Main/panel");
        Assert.Equal(("3", "1"), (shown.Require<Text>("Score1").Value, shown.Require<Text>("Score2").Value));
        Assert.False(tool.Node.Active);

        void Type(string field, string text)
        {
            Text input = tool.Node.All<Text>().First(text => text.Node.Name == field);
            input.Value = text;
            input.Changed!();
        }

        void Click()
        {
            tool.OnClickMatchFinish();
            Ticks(20);
        }
    }

    [Fact]
    public void TheRealScoreIsUsedUntilOneIsEntered()
    {
        OpenMatch(new() { UserSide = 0, Seed = 3 });
        SceneBattleDebug tool = SceneBattleDebug.Make();
        Launch.Instance!.Queue(match => match.GetStatistics().SetGoalCount(1, 2));
        Ticks(20);
        Assert.True(tool.ReadScores(out int home, out int away));
        Assert.Equal((0, 2), (home, away));
    }

    [Fact]
    public void AnEnteredScoreAppearsOnTheScoreboardAndPlayContinues()
    {
        OpenMatch(new() { UserSide = 0, Seed = 3 });
        SceneBattleDebug tool = SceneBattleDebug.Make();
        App.Tick();
        Text home = tool.Node.All<Text>().First(text => text.Node.Name == "Socre0");
        home.Value = "3";
        home.Changed!();
        tool.OnClickMatchResult();
        Ticks(20);
        Assert.Equal("3", App.Scene.All<Text>().First(text => text.Node.Name == "Score1").Value);
        Assert.False(Launch.Instance!.Match!.IsGameOver());
    }

    [Fact]
    public void AnEnteredVelocityKicksTheBall()
    {
        OpenMatch(new() { UserSide = 0, Seed = 3 });
        Ticks(240);
        SceneBattleDebug tool = SceneBattleDebug.Make();
        App.Tick();
        MatchSimulation match = Launch.Instance!.Match!;
        Text speed = tool.Node.Require<Text>("SceneBattleDebug/Kick/Velocity");
        speed.Value = "ahead";
        tool.OnClickBallTouch();
        App.Tick();
        Assert.True(match.GetBall().PredictL(500).z < 20000);
        speed.Value = "3,0,12";
        tool.OnClickBallTouch();
        App.Tick();
        Assert.True(match.GetBall().PredictL(500).z > 40000);
    }

    /// <summary>The course of a story depends on the goals of its main character, so developers can enter them, too.</summary>
    [Fact]
    public void TheGoalsOfTheStorysMainCharacterCanBeEntered()
    {
        OpenMatch(new() { UserSide = 0, Seed = 3 });
        PlayerData player = Launch.Instance!.Match!.GetLocalTeam().GetPlayers()[9].GetPlayerData();
        player.DatabaseID = StoryMatchDirector.OwnPlayerId;
        SceneBattleDebug tool = SceneBattleDebug.Make();
        App.Tick();
        Assert.True(tool.Node.Find<Widget>("SceneBattleDebug/own")!.Visible);
        Text goals = tool.Node.Require<Text>("SceneBattleDebug/own/Socre3");
        goals.Value = "2";
        goals.Changed!();
        tool.Node.Require<Text>("SceneBattleDebug/own/Socre2").Value = "7";
        tool.OnClickMatchResult();
        Ticks(20);
        MatchSimulation match = Launch.Instance.Match!;
        Assert.Equal((2, false), (player.GoalCount, match.IsGameOver()));
        // What scripts receive at the end of the match, however it ends.
        MatchResultReport report = match.GetStatistics().GetResultReport(0, true, false, false);
        Assert.Equal(report with { AvatarScore = 7 }, GameSettings.Instance.OverrideResult!(report));
        tool.Close();
        Assert.Null(GameSettings.Instance.OverrideResult);
    }

    [Fact]
    public void MarkersOfAllColoursAppearAtTheirMatchPositions()
    {
        DebugTools marks = DebugTools.Instance;
        FixVector3 position = new(10000, 20000, 30000);
        marks.DrawBlueCircle(position, 20000);
        marks.DrawRedCircle(position, 20000);
        marks.SetWhitePosition(position, 1);
        marks.SetBluePosition(new SVector3(1, 2, 3), 1);
        Vector3[][] circles = [.. marks.Node.All<Band>().Select(band => band.Points)];
        Assert.Equal(circles[0], circles[1]);
        Assert.Equal(3, circles[0][0].X, 3);
        Assert.Equal(2, circles[0][0].Z, 3);
        Assert.True(Vector3.Distance(circles[0][0], circles[0][^1]) < 0.001f);
        Assert.All(marks.Node.All<Model>(), dot => Assert.Equal(new(1, 3, 2), dot.Node.Position));
        marks.ExclusiveDrawRedCircle(position, 20000);
        Assert.Equal(1, marks.Node.All<Band>().Count(band => band.Node.ActiveInTree));
    }

    /// <summary>Tests points around strips of several lengths. The product of the areas is already large for a strip of ten
    /// metres, and must not overflow.</summary>
    [Theory]
    [InlineData(20000, 0, 10000, 0, true, true)]
    [InlineData(20000, 0, 10000, 5000, true, false)]
    [InlineData(20000, 0, 0, 5000, true, false)]
    [InlineData(20000, 0, 30000, 5000, false, false)]
    [InlineData(20000, 0, 10000, 6000, false, false)]
    [InlineData(100000, 0, 50000, 0, true, true)]
    [InlineData(1000000, 0, 500000, 6000, false, false)]
    [InlineData(30000, 40000, 15000, 20000, true, true)]
    public void PointsInsideAStripAreRecognised(int endX, int endY, int x, int y, bool inside, bool strictlyInside)
    {
        FixVector3[] corners = new FixVector3[4];
        PointInMatrixTestA.GetCorners(default, new(endX, endY, 0), corners);
        if (endY == 0) Assert.Equal(new(0, -5000, 0), corners[0]);
        else Assert.Equal([new(3986, -3017, 0), new(-3986, 3017, 0), new(26013, 43017, 0), new(33986, 36982, 0)], corners);
        FixVector3 point = new(x, y, 0);
        Assert.Equal((inside, strictlyInside),
            (PointInMatrixTestA.IsPointInMatrix(point, corners), PointInMatrixTestA.IsPointInMatrixFvec(point, corners)));
    }

    [Fact]
    public void EveryLoadedPackageIsListedOnce()
    {
        // Start as if nothing had been loaded yet.
        Assets.Reload();
        AppFacade facade = AppFacade.Instance;
        facade.AddManager<PanelManager>("PanelManager");
        facade.AddManager<ResourceManager>("ResourceManager").Initialize();
        facade.AddManager<AtlasManager>("AtalsManager").AddPackage("Notice", "Notice", "NoticePanel");
        TreePanelView tree = TreePanelView.Make()!;
        Assert.False(tree.isShown);
        for (int i = 0; i < 3; i++) tree.Toggle();
        ListView list = tree.Node.Require<ListView>("tree"), all = tree.Node.Require<ListView>("tree1");
        Assert.Equal(["Assetbundle", "Notice", "Package", "Notice"], Titles(list));
        list.RowAt(1)!.Click();
        Assert.Equal(["Assetbundle", "Notice", "Notice:1", "Package", "Notice"], Titles(list));
        Assert.EndsWith("opened", list.RowAt(1)!.Icon);
        Assert.Equal(["AllAssetbundle", "notice.zip", "AllPackages", "Notice", "TreeView"], Titles(all));

        static IEnumerable<string> Titles(ListView of) => Enumerable.Range(0, of.Count).Select(i => of.RowAt(i)!.Title);
    }

    [Fact]
    public void AnAdvertisingBoardStopsScrollsAndRepeats()
    {
        Node node = new("board");
        Model board = node.Add<Model>();
        node.Add<BannerControl>(x => x.stayTime = 2);
        WaitSeconds(0.9);
        Assert.Equal(0, board.Material.Offset.Y);
        WaitSeconds(2.8);
        Assert.Equal(0.25f, board.Material.Offset.Y);
        WaitSeconds(3 * 4.7);
        Assert.Equal(0, board.Material.Offset.Y);
    }

    [Fact]
    public void AFollowingCameraStaysWithinTheGround()
    {
        Node ground = new("ground"), player = new("player") { Position = new(1, 0, 2) };
        Mesh mesh = new() { Vertices = [new(-20, 0, -20), new(20, 0, 20)] };
        Model model = ground.Add<Model>(x => x.Mesh = mesh);
        Node camera = new("camera") { Position = new(0, 10, -10) };
        camera.Add<Camera>(x => x.Height = 9);
        camera.Add<FollowPlayer>(x => (x.target, x.bgBounds) = (player, model));
        WaitSeconds(3);
        Assert.Equal(0, Vector3.Distance(new(1, 10, -8), camera.Position), 2);
        player.Position = new(-19, 0, 0);
        WaitSeconds(3);
        Assert.Equal(-12, camera.Position.X, 2);
    }

    [Fact]
    public void Crc16AndPerlinNoiseReturnTheExpectedValues()
    {
        Assert.Equal((0xBB3D, 0), (Crc16.Compute("123456789"), Crc16.Compute("")));
        PerlinNoise noise = new(1, 1, 1, 5);
        Assert.Equal(0, noise.Get(3, 8));
        Assert.NotEqual(0, noise.Get(3.5f, 8.25f));
        Assert.Equal(noise.Get(3.5f, 8.25f), noise.Get(1027.5f, 8.25f));
        Assert.Equal(noise.Get(3.5f, 8.25f), new PerlinNoise(1, 1, 1, 5).Get(3.5f, 8.25f));
    }

    /// <summary>Users read these codes out to each other, so typing errors have to be detected.</summary>
    [Theory]
    [InlineData("KXQP7T")]
    [InlineData("AAAAAA")]
    public void TypingErrorsInFriendCodesAreDetected(string code)
    {
        string shown = FriendCode.Show(code);
        Assert.Equal((8, code, code), (shown.Length, FriendCode.Read(shown.ToLowerInvariant()), FriendCode.Read(code)));
        for (int i = 0; i < code.Length; i++)
        {
            foreach (char other in Server.ServerFingerprint.Alphabet)
                if (other != shown[i]) Assert.Null(FriendCode.Read(shown[..i] + other + shown[(i + 1)..]));
            if (i > 0 && shown[i] != shown[i - 1])
                Assert.Null(FriendCode.Read($"{shown[..(i - 1)]}{shown[i]}{shown[i - 1]}{shown[(i + 1)..]}"));
        }
    }

    [Fact]
    public void ATextCanUseAnotherFont()
    {
        YaHeiText text = new Node("text", App.Scene)
            .Add<YaHeiText>(component => (component.Bold, component.Value) = (true, "教练"));
        App.Tick();
        Assert.Equal((YaHeiFontLoader.GetBoldFont(), false), (text.Font, text.Bold));
        Assert.NotEqual(YaHeiFontLoader.GetRegularFont(), text.Font);
        Assert.True(text.Extent.X > 0);
        text.Destroy();
        Assert.Equal((YaHeiFontLoader.GetArialFont(), true), (text.Font, text.Bold));
        Assert.Empty(warnings);
    }

    [Fact]
    public void SignedNewsCanOnlyBeWrittenWithThePrivateKey()
    {
        using RSA key = RSA.Create(1024);
        RSAParameters all = key.ExportParameters(true);
        RsaBlockDecoder decoder = new(key.ExportParameters(false));
        byte[] two = [.. Write(" kick-"), .. Write("off é "), 1, 2, 3];
        Assert.Equal(" kick-off é ", decoder.Decode(two, false));
        Assert.Equal("kick-off é", decoder.Decode(two, true));
        Assert.Equal("", decoder.Decode([], true));
        Assert.Equal("", decoder.Decode(new byte[128], true));

        // The owner of a server cannot publish news in the name of the game's developers.
        const string first = "<name>A</name><content>do ", second = "not ", third = "pay</content>";
        string sum = Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(first + second + third)));
        string news = Signed(Write(first), Write(second), Write(third + sum));
        Assert.Equal([new("A", "", "do not pay", true)], NoticePanelView.ParseNotices(news, decoder));
        Assert.Empty(NoticePanelView.ParseNotices(news));
        // The owner of a server cannot leave out parts of the developers' news, either.
        Assert.Empty(NoticePanelView.ParseNotices(Signed(Write(first), Write(third + sum)), decoder));

        static string Signed(params byte[][] blocks) =>
            $"{{<signed>{Convert.ToBase64String([.. blocks.SelectMany(block => block)])}</signed>}}";

        byte[] Write(string text)
        {
            byte[] message = Encoding.UTF8.GetBytes(text), padded = new byte[128];
            padded.AsSpan(2, 125 - message.Length).Fill(0xFF);
            padded[1] = 1;
            message.CopyTo(padded, 128 - message.Length);
            BigInteger done = BigInteger.ModPow(new(padded, true, true), new(all.D, true, true), new(all.Modulus, true, true));
            byte[] bytes = done.ToByteArray(true, true);
            return [.. new byte[128 - bytes.Length], .. bytes];
        }
    }
}
