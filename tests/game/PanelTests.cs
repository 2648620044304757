using Engine;
using Simulation;

// There is one clock and one tree.
[assembly: CollectionBehavior(DisableTestParallelization = true)]

namespace Game.Tests;

/// The panels of a match without a window: everything they name has to be in their layouts and texts.
public sealed class PanelTests : GameWithoutWindow
{
    internal static void Open(MatchSetup setup)
    {
        MatchSetup.Next = setup;
        BattleScene.Open();
        for (int i = 0; i < 20000 && Launch.Instance is not { IsPlaying: true }; i++)
        {
            App.Tick();
            Thread.Sleep(5);
        }
        App.Tick();
    }

    static void Tap(string control)
    {
        Input.Set(control, 1);
        App.Tick();
        App.Tick();
        Input.Set(control, 0);
        App.Tick();
        App.Tick();
    }

    static void Send(MatchSignal signal)
    {
        Launch.Instance!.Signals.Show(signal);
        App.Tick();
    }

    [Fact]
    public void EverythingThatCanHappenFindsItsPlaceOnThePanels()
    {
        Open(new() { UserSide = 0, Seed = 2 });
        MatchSimulation match = Launch.Instance!.Match!;
        TeamData team = match.GetTeam(0)!.GetTeamData();
        PlayerData player = team.GetPlayerData(9);
        foreach (string notice in new[] { "Game1", "Game2", "Game5", "Game6", "Game7" })
            Send(new(MatchSignalKind.Notice, A: 2, B: 1, Text: notice));
        foreach (MatchPlayerEventKind kind in Enum.GetValues<MatchPlayerEventKind>())
        {
            Send(new(MatchSignalKind.Notification, Text: "PlayerEvent",
                Record: new MatchPlayerEventRecord(player, team, kind, 60000)));
            for (int i = 0; i < 200; i++) App.Tick();
        }
        foreach (string name in new[] { "MatchAdvantageEvent", "MatchPhaseEvent", "ShowMatchMask" })
            Send(new(MatchSignalKind.Notification, A: 1, Text: name));
        Send(new(MatchSignalKind.Goal, 0, match.GetTeam(0)!.GetPlayerAt(9).GetPlayerIndex()));
        Send(new(MatchSignalKind.PeriodEnds, A: (long)MatchPeriod.FirstHalf));
        Send(new(MatchSignalKind.MatchEnds, A: (long)MatchEndType.MatchEnd));
        for (int i = 0; i < 120; i++) App.Tick();
        Assert.True(match.IsGameOver());
        Assert.Empty(complaints);
        Assert.DoesNotContain(App.Root.All<Text>(), text => text.Value.Contains("[NoDefine]"));
    }

    [Fact]
    public void EscapeStopsTheMatchAndLetsItGoOn()
    {
        Open(new() { UserSide = 0, Seed = 2 });
        MatchSimulation match = Launch.Instance!.Match!;
        Tap("key:Escape");
        ulong stopped = match.GetMatchTimeMs();
        for (int i = 0; i < 60; i++) App.Tick();
        Assert.Equal(stopped, match.GetMatchTimeMs());
        Tap("key:Enter");
        for (int i = 0; i < 60; i++) App.Tick();
        Assert.InRange(match.GetMatchTimeMs(), stopped + 900, stopped + 1100);
    }
}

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

    /// And the next match begins with what it can do.
    [Fact]
    public void ASlowMachineIsAskedForLessStepByStep() => With([], settings =>
    {
        bool[] simpler = [settings.AskForLess(), settings.AskForLess(), settings.AskForLess()];
        Assert.Equal([false, true, false], simpler);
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
