using System.Diagnostics;
using System.Globalization;

namespace Game;

/// <summary>`./play measure`: measures waiting times and frame times, from the first start without saved files to the tenth
/// match. The results only mean something on an idle machine.</summary>
static class MeasureCommand
{
    const int port = 14010, matches = 10;
    const string inside = "--inside";
    static readonly string[] start = ["start", "--report"];

    public static int Run(string[] arguments)
    {
        if (arguments is [inside]) return EveningCommand.Play(port, true, Measure);
        if (arguments is not [])
        {
            HelpText.ReportInvalid("measure", arguments);
            return 2;
        }
        string home = Directory.CreateTempSubdirectory("measure").FullName;
        try
        {
            Console.WriteLine("First start");
            if (!GameProcess.Play(start, home)) return 1;
            Console.WriteLine("Later start");
            return GameProcess.Play(start, home) && GameProcess.Play(["measure", inside], home) ? 0 : 1;
        }
        finally
        {
            Directory.Delete(home, true);
        }
    }

    static void Measure()
    {
        SimulatedUser user = new(false, null) { Patience = 600 };
        Playthrough playthrough = new(user, null);
        FrameTimer timer = new();
        Action tickFast = () => App.Tick(App.TickCount % 20 == 0);
        SimulatedUser.Tick = tickFast;
        playthrough.SignIn();
        playthrough.FoundClub();
        SimulatedUser.Tick = timer.Tick;
        Menus(user);
        PlayWhole(user, timer);

        // Memory use after a match does not depend on its length, so play short matches as fast as possible.
        GameSettings.UsesOneMinuteMatches = true;
        SimulatedUser.Tick = tickFast;
        playthrough.SignScoutedPlayer();
        Memory(1);
        for (int played = 2; played <= matches; played++)
        {
            playthrough.PlayLeagueMatch(played);
            playthrough.SignScoutedPlayer();
        }
        Memory(matches);

        void Menus(SimulatedUser user)
        {
            foreach (string tab in (string[])["Squad", "League", "Cup", "Academy", "Online", "Story", "Settings", "Home"])
            {
                SimulatedUser.Wait(30);
                long pressed = Stopwatch.GetTimestamp();
                Input.Set("key:E", 1);
                user.WaitUntil(() => user.Find(tab, "") != null, tab);
                double seconds = Stopwatch.GetElapsedTime(pressed).TotalSeconds;
                Input.Set("key:E", 0);
                timer.Frames.Clear();
                SimulatedUser.Wait(90);
                Write(tab, string.Create(CultureInfo.InvariantCulture, $"opens in {seconds:0.00} s; {timer}"));
            }
        }
    }

    static void PlayWhole(SimulatedUser user, FrameTimer timer)
    {
        user.Choose("Home", "answer/play", "Whole match");
        // New users are guided through the menus before the match.
        user.WaitUntil(() => user.Find("Home", "answer/play") == null, "Way to the match", user.Continue);
        long pressed = Stopwatch.GetTimestamp();
        user.WaitUntil(() => Launch.Instance is { IsPlaying: true }, "Kick-off", user.Continue);
        double waited = Stopwatch.GetElapsedTime(pressed).TotalSeconds;
        Write("Kick-off", string.Create(CultureInfo.InvariantCulture, $"{waited:0.0} s after the menus"));
        timer.Frames.Clear();
        user.WaitUntil(() => user.Find("Result", "go") != null, "Result", user.PlayMatch);
        Write("Match", timer.ToString());
        user.ReleaseKeys();
        SimulatedUser.Wait(60);
        user.Choose("Result", "go", "Continue");
        user.WaitUntil(() => user.Find("Home", "answer/play") != null || user.Find("Card", "take") != null, "Menus");
    }

    static void Memory(int played)
    {
        GC.Collect();
        using Process game = Process.GetCurrentProcess();
        Write("Memory",
            $"{game.WorkingSet64 / 1000000} MB, {GC.GetTotalMemory(true) / 1000000} MB of it managed, after match {played}");
    }

    static void Write(string what, string found) => Console.WriteLine($"{what,-10} {found}");
}
