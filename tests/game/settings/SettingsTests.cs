using Engine;
using LuaFramework;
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
    public void SettingsAreRestoredAtTheNextStart() => With([], first =>
    {
        Assert.True(Settings.Has(prefix + "matchSetInited01"));
        first.SetMatchDifficulty(4);
        first.SetRadarMode(false);
        GameSettings second = new();
        second.Init();
        Assert.Equal((4, false, true, 1),
            (second.MatchDifficulty, second.RadarMode, second.TacticLineShowMode, second.QualitySettings));
    });

    /// <summary>Each setting needs a line in `GameSettings.Restore`, which is easily forgotten.</summary>
    [Fact]
    public void EverySettingIsSavedAndRestored() => With([], first =>
    {
        // The camera view decides about `CursorModeEx`, and `FrameRate` only accepts certain values.
        string[] excluded = [nameof(GameSettings.CursorModeEx), nameof(GameSettings.FrameRate)];
        var properties = typeof(GameSettings).GetProperties().Where(property => !excluded.Contains(property.Name)
            && typeof(GameSettings).GetMethod("Set" + property.Name, [property.PropertyType]) != null).ToList();
        Assert.True(properties.Count > 10);
        foreach (var property in properties)
        {
            object other = property.GetValue(first) switch
            {
                bool on => !on,
                int number => number == 1 ? 2 : 1,
                var same => same!,
            };
            typeof(GameSettings).GetMethod("Set" + property.Name, [property.PropertyType])!.Invoke(first, [other]);
        }
        string Now(GameSettings settings) =>
            string.Join('\n', properties.Select(property => $"{property.Name} {property.GetValue(settings)}"));
        string before = Now(first);
        GameSettings second = new();
        second.Init();
        Assert.Equal(before, Now(second));
    });

    [Fact]
    public void InvalidStoredValuesAreReplaced() =>
        With(["matchSetInited01=1", "CameraMoveType=99", "JoystickRadiusType=7", "FrameRate=0", "Graphics=2",
            "MatchDifficulty=3"], settings =>
    {
        // With an unknown view, the camera would not move.
        Assert.InRange(settings.CameraMoveType, 0, (int)ECameraMove.follow);
        Assert.Equal((2, 60, 2, 3), (settings.JoystickRadiusType, App.Rate, settings.QualitySettings, settings.MatchDifficulty));
        Assert.Equal("", settings.GetLoginUID());
    });

    /// <summary>A slow machine first gets a lower frame rate, then simpler graphics. Both are saved.</summary>
    [Fact]
    public void QualityIsReducedStepByStepOnASlowMachine() => With([], settings =>
    {
        bool[] isSimpler = [settings.ReduceQuality(), settings.ReduceQuality(), settings.ReduceQuality()];
        Assert.Equal([false, true, false], isSimpler);
        Assert.True(settings.GuidePlayerSetting);
        GameSettings next = new();
        next.Init();
        Assert.Equal((30, 2, 0, 1), (App.Rate, next.QualitySettings, Quality.Level, next.ShadowMode));
    });

    /// <summary>A day of the server begins at midnight in its time zone. The setting that is checked here is true once per
    /// day.</summary>
    [Theory]
    [InlineData(0, "23:59:30", 30)]
    [InlineData(0, "00:00:00", 86400)]
    [InlineData(8, "15:00:00", 3600)]
    [InlineData(-5, "04:00:00", 3600)]
    public void TheDailyResetHappensAtMidnightServerTime(int zone, string time, int secondsLeft) => With([], settings =>
    {
        var (previousClock, previousZone) = (ServerClock.RealTime, ServerClock.zoneHours);
        double elapsed = 0;
        try
        {
            (ServerClock.RealTime, ServerClock.zoneHours) = (() => elapsed, zone);
            ServerClock.Sync(20000 * 86400L + (long)TimeSpan.Parse(time).TotalSeconds);
            Assert.True(settings.ChampionShipDayFinishShowed());
            elapsed = secondsLeft - 1;
            ServerClock.CheckDailyReset();
            Assert.False(settings.ChampionShipDayFinishShowed());
            elapsed = secondsLeft;
            ServerClock.CheckDailyReset();
            Assert.True(settings.ChampionShipDayFinishShowed());
            Assert.Equal(0, ServerClock.SecondsSinceReset);
        }
        finally
        {
            (ServerClock.RealTime, ServerClock.zoneHours) = (previousClock, previousZone);
            ServerClock.Sync(DateTimeOffset.UtcNow.ToUnixTimeSeconds());
        }
    });

    /// <summary>A difference of a few minutes does not count, since clocks are not exact.</summary>
    [Theory]
    [InlineData(0, 0, false)]
    [InlineData(0, 5, false)]
    [InlineData(3, 0, true)]
    [InlineData(-13, 5, true)]
    public void TheServerTimeIsOnlyShownIfItDiffersFromTheLocalTime(int hours, int minutes, bool isShown)
    {
        int previousZone = ServerClock.zoneHours;
        try
        {
            ServerClock.zoneHours = TimeZoneInfo.Local.GetUtcOffset(DateTime.UtcNow).Hours + hours;
            ServerClock.Sync(DateTimeOffset.UtcNow.AddMinutes(minutes).ToUnixTimeSeconds());
            Assert.Equal(isShown, new MainManager().GetServerClock() != "");
        }
        finally
        {
            ServerClock.zoneHours = previousZone;
            ServerClock.Sync(DateTimeOffset.UtcNow.ToUnixTimeSeconds());
        }
    }

    [Fact]
    public void RecentServersStayInTheList() => With([], _ =>
    {
        static string List() => string.Join(' ', Enumerable.Range(1, 4).Select(AppConst.ServerOf));
        const string localhost = "127.0.0.1";
        Assert.Equal($"{localhost} {localhost} {localhost} {localhost}", List());
        foreach (string friend in (string[])["ann", "ben", "eve", "joe", "eve"]) AppConst.UseServer(friend);
        Assert.Equal($"{localhost} eve joe ben", List());
        AppConst.UseServer(localhost);
        Assert.Equal($"{localhost} {localhost} eve joe", List());
    });
}
