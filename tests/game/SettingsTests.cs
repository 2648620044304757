using Engine;
using Simulation;

namespace Game.Tests;

public class SettingsTests
{
    const string prefix = "Scripts/LuaFrameworkVORN_";

    static void With(string[] stored, Action<GameSettings> test)
    {
        string file = Path.Combine(Path.GetTempPath(), $"settings-{Guid.NewGuid():N}.txt");
        try
        {
            File.WriteAllLines(file, stored.Select(line => prefix + line));
            Settings.File = file;
            GameSettings settings = new();
            settings.Init();
            test(settings);
        }
        finally
        {
            Settings.File = null;
            App.Rate = 60;
            Quality.Level = 1;
            File.Delete(file);
        }
    }

    [Fact]
    public void TheFirstStartWritesWhatTheSecondOneReads() => With([], first =>
    {
        Assert.True(Settings.Has(prefix + "matchSetInited01"));
        first.SetMatchDifficulty(4);
        first.SetRadarMode(false);
        GameSettings second = new();
        second.Init();
        Assert.Equal((4, false, true, 1),
            (second.MatchDifficulty, second.RadarMode, second.TacticLineShowMode, second.QualitySettings));
    });

    [Fact]
    public void StoredNonsenseDoesNoHarm() =>
        With(["matchSetInited01=1", "CameraMoveType=99", "JoystickRadiusType=7", "FrameRate=0", "Graphics=2",
            "MatchDifficulty=3"], settings =>
    {
        // A camera that nobody knows would stand still for the whole match.
        Assert.InRange(settings.CameraMoveType, 0, (int)ECameraMove.follow);
        Assert.Equal((2, 60, 2, 3), (settings.JoystickRadiusType, App.Rate, settings.QualitySettings, settings.MatchDifficulty));
        Assert.Equal("", settings.GetLoginUID());
    });

    /// <summary>And the next match begins with what it can do.</summary>
    [Fact]
    public void ASlowMachineIsAskedForLessStepByStep() => With([], settings =>
    {
        bool[] simpler = [settings.AskForLess(), settings.AskForLess(), settings.AskForLess()];
        Assert.Equal([false, true, false], simpler);
        Assert.True(settings.GuidePlayerSetting);
        GameSettings next = new();
        next.Init();
        Assert.Equal((30, 2, 0, 1), (App.Rate, next.QualitySettings, Quality.Level, next.ShadowMode));
    });

    [Fact]
    public void TheDayOfAnotherMonthIsAnotherDay() => With([], settings =>
    {
        Assert.True(settings.ChampionShipDayFinishShowed());
        Assert.False(settings.ChampionShipDayFinishShowed());
        Settings.Set(prefix + "ChampionShipDayFinish", DateTime.Now.AddMonths(-1).ToString("yyyyMMdd"));
        Assert.True(settings.ChampionShipDayFinishShowed());
    });
}
