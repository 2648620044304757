/*
 * Drives a real match without a player, by setting key values and ticking the game by hand, and
 * checks steering and pausing. Start loads the content and opens a match, Hold turns a key press
 * into a number of ticks, and Controlled looks up whoever side 0 steers at that moment. The steps
 * build on each other: kick-off, run, pause, resume.
 */
using Engine;
using Simulation;
using Vela;

namespace Game.Tests;

/// A person's keys, from the keyboard to the pitch.
public sealed class ControlTests
{
    [Fact]
    public void Arrows_run_the_way_they_point_and_escape_stops_everything()
    {
        MatchSimulation match = Start();
        // The kick-off waits for his pass.
        for (int i = 0; i < 600 && !match.IsClockRunning(); i++) Hold("key:S", i % 30 < 15 ? 1 : 0);
        Assert.True(match.IsClockRunning(), "Nobody kicked off.");

        // Whoever is steered: it may be another player when the ball has moved on.
        FixVector3 way = default;
        // Controlled suppresses the null warning, so a steered player has to exist before the loop
        // below asks for his position.
        for (int i = 0; i < 60 && match.GetTeam(0)!.GetActiveSlotPlayer() == null; i++) App.Tick();
        MatchPlayer steered = Controlled(match);
        for (int i = 0; i < 240; i++)
        {
            FixVector3 before = steered.GetPosition();
            Hold("key:Right", 1);
            // Only steps where the same player was steered before and after the tick count,
            // otherwise the distance between two players would pass for running. The first 121
            // ticks are left out, so at most 119 steps add up.
            if (Controlled(match) == steered && i > 120) way += steered.GetPosition() - before;
            steered = Controlled(match);
        }
        Assert.True(way.x > 30000 && way.x > Math.Abs(way.y) * 2, $"He went {way}.");

        Hold("Pause", 2);
        ulong stopped = match.GetMatchTimeMs();
        for (int i = 0; i < 30; i++) App.Tick();
        // Thirty ticks are about 500 ms of game time: paused, the clock may gain 20 ms at most,
        // and after resuming the same number must bring more than 300.
        Assert.InRange(match.GetMatchTimeMs(), stopped, stopped + 20);
        Hold("Pause", 2);
        for (int i = 0; i < 30; i++) App.Tick();
        Assert.True(match.GetMatchTimeMs() > stopped + 300, "The match did not go on.");
        App.Stop();
    }

    static MatchSimulation Start()
    {
        if (Assets.Folders.Count == 0) Assets.AddFolder(GameContent.FindFolder());
        App.Start(false);
        PadControls.Bind();
        GameSettings.Instance.Init();
        // The computer would play on where nobody presses anything.
        GameSettings.Instance.SetAutoMode(false);
        MatchSetup.Next = new() { UserSide = 0, Seed = 1, StartAt = 12000 };
        BattleScene.Open();
        // Loading needs real time as well as ticks, hence the sleep; the wait ends after 60000
        // rounds at the latest.
        for (int i = 0; i < 60000 && Launch.Instance is not { IsPlaying: true }; i++)
        {
            App.Tick();
            Thread.Sleep(1);
        }
        return Launch.Instance!.Match!;
    }

    static MatchPlayer Controlled(MatchSimulation match) => match.GetTeam(0)!.GetActiveSlotPlayer()!;

    static void Hold(string key, int ticks)
    {
        Input.Set(key, ticks > 0 ? 1 : 0);
        // With 0 ticks the key is up for one tick, so the kick-off loop gets 15 ticks down and 15
        // up in turn.
        if (ticks == 0) App.Tick();
        for (int i = 0; i < ticks; i++) App.Tick();
        Input.Set(key, 0);
    }
}
