using System.Text.RegularExpressions;
using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>Sounds of the menus, pools, texts and the size of the canvas.</summary>
public sealed class FrameworkTests : HeadlessGameTest
{
    readonly AppFacade facade = AppFacade.Instance;

    public FrameworkTests()
    {
        facade.AddManager<SoundManager>("SoundManager");
        facade.AddManager<ObjectPoolManager>("ObjectPoolManager");
        App.Tick();
    }

    /// <summary>Some sounds lower the volume of the music. If two of them overlap, the second one must not take the lowered
    /// volume for the normal one.</summary>
    [Fact]
    public void TheMusicVolumeIsRestoredAfterTwoOverlappingSounds()
    {
        SoundManager sounds = facade.GetManager<SoundManager>("SoundManager")!;
        Speaker music = sounds.Node.Require<Speaker>();
        sounds.SwitchBacksound("Audio/UI/main_screen");
        WaitSeconds(2.2);
        Assert.Equal(1, music.Volume);
        float length = sounds.PlaySoundEffect("Audio/whistle_three", true);
        WaitSeconds(length / 2);
        sounds.PlaySoundEffect("Audio/whistle_three", true);
        Assert.Equal(0.1f, music.Volume);
        WaitSeconds(length + 0.1);
        Assert.Equal(1, music.Volume);
        Assert.Equal(0, sounds.PlaySoundEffect("Audio/nothing"));
    }

    [Fact]
    public void AnObjectThatIsReleasedTwiceIsHandedOutOnce()
    {
        ObjectPool<List<int>> lists = new();
        List<int> list = lists.Get();
        lists.Release(list);
        lists.Release(list);
        Assert.NotSame(lists.Get(), lists.Get());

        ObjectPoolManager pools = facade.GetManager<ObjectPoolManager>("ObjectPoolManager")!;
        pools.CreatePool("row", 2, "ui://Finish/Row");
        Node[] rows = [pools.Get("row")!, pools.Get("row")!, pools.Get("row")!];
        Assert.Equal(3, rows.Distinct().Count());
        pools.Release("row", rows[0]);
        pools.Release("row", rows[0]);
        Assert.Same(rows[0], pools.Get("row"));
        Assert.DoesNotContain(pools.Get("row"), rows);
        Assert.Null(pools.Get("column"));
    }

    [Fact]
    public void AnInvalidLineOnlyLosesOneText()
    {
        Dictionary<string, string> texts =
            LTLocalization.Read("test", "key,text\r\nA,one^two\r\nno comma\r\nA,three\r\n \r\nB,four,five\r\n");
        Assert.Equal([("A", "one\ntwo"), ("B", "four")], texts.Select(entry => (entry.Key, entry.Value)));
        App.Tick();
        Assert.Equal(2, warnings.Count(text => text.Contains("第3行") || text.Contains("第4行")));
    }

    [Fact]
    public void TextsFollowTheLanguageAndMissingOnesAreMarked()
    {
        string usual = LTLocalization.languageName;
        try
        {
            LTLocalization.languageName = "chinese";
            Assert.True(LTLocalization.Init());
            Assert.Equal("角球", LTLocalization.GetText("Corners"));
            Assert.Equal("[NoDefine]Nothing", LTLocalization.GetText("Nothing"));
            LTLocalization.Clear();
            Assert.Equal("[NoDefine]Corners", LTLocalization.GetText("Corners"));
        }
        finally
        {
            LTLocalization.languageName = usual;
            LTLocalization.Init();
        }
    }

    /// <summary>The sentences of lessons, guides and the story are their own keys, so changing one loses its
    /// translation.</summary>
    [Fact]
    public void EveryTextAndSentenceIsTranslated()
    {
        string folder = GameContent.FindFolder();
        var english = Read("english").Keys;
        var chinese = Read("chinese").Keys;
        var sentences = new[] { ("SceneFirstMatchPrefab", "*.xml"), ("guideprefab", "*.txt"), ("story", "*.txt") }
            .SelectMany(part =>
                Directory.EnumerateFiles(Path.Combine(folder, part.Item1), part.Item2, SearchOption.AllDirectories))
            .SelectMany(file => Regex.Matches(File.ReadAllText(file),
                "\\b(Text[1-3]?|text|says|Near|Title|Score|Reward)=\"([^\"]*[a-z][^\"]*)\""))
            .Select(match => match.Groups[2].Value).ToArray();
        Assert.True(sentences.Length > 80);
        Assert.Equal([], english.Concat(sentences).Except(chinese));

        Dictionary<string, string> Read(string language) =>
            LTLocalization.Read(language, File.ReadAllText(Path.Combine(folder, "texts", language + ".csv")));
    }

    [Theory]
    [InlineData(2340, 1080, 1560, 720)]
    [InlineData(1024, 768, 1280, 960)]
    public void TheCanvasSizeDependsOnTheAspectRatio(int width, int height, int x, int y)
    {
        ScreenAdaptation screen = facade.AddManager<ScreenAdaptation>("ScreenAdaptation");
        (App.Width, App.Height) = (width, height);
        App.Tick();
        Assert.Equal((x, y), (AppConst.screenWidth, AppConst.screenHeight));
        screen.ReceiveScreenParam("2340|1080");
        Assert.False(AppConst.IsNotchInScreen);
        screen.ReceiveScreenParam("2340|1080|80");
        Assert.Equal((true, 1454), (AppConst.IsNotchInScreen, AppConst.screenWidth));
        (App.Width, App.Height) = (1280, 720);
    }
}
