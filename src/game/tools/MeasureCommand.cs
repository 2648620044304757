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
            HelpCommand.ReportInvalid("measure", arguments);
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
        SimulatedUser guest = new(false, null) { Patience = 600 };
        Playthrough evening = new(guest, null);
        FrameTimer pace = new();
        Action tickFast = () => App.Tick(App.TickCount % 20 == 0);
        SimulatedUser.Tick = tickFast;
        evening.SignIn();
        evening.FoundClub();
        SimulatedUser.Tick = pace.Tick;
        Menus(guest);
        PlayWhole(guest, pace);

        // Memory use after a match does not depend on its length, so play short matches as fast as possible.
        GameSettings.UsesOneMinuteMatches = true;
        SimulatedUser.Tick = tickFast;
        evening.SignScoutedPlayer();
        Memory(1);
        for (int played = 2; played <= matches; played++)
        {
            evening.PlayLeagueMatch(played);
            evening.SignScoutedPlayer();
        }
        Memory(matches);

        void Menus(SimulatedUser guest)
        {
            foreach (string tab in (string[])["Squad", "League", "Cup", "Academy", "Online", "Story", "Settings", "Home"])
            {
                SimulatedUser.Wait(30);
                long pressed = Stopwatch.GetTimestamp();
                Input.Set("key:E", 1);
                guest.WaitUntil(() => guest.Find(tab, "") != null, tab);
                double seconds = Stopwatch.GetElapsedTime(pressed).TotalSeconds;
                Input.Set("key:E", 0);
                pace.Frames.Clear();
                SimulatedUser.Wait(90);
                Write(tab, string.Create(CultureInfo.InvariantCulture, $"opens in {seconds:0.00} s; {pace}"));
            }
        }
    }

    static void PlayWhole(SimulatedUser guest, FrameTimer pace)
    {
        guest.Choose("Home", "answer/play", "Whole match");
        // New users are guided through the menus before the match.
        guest.WaitUntil(() => guest.Find("Home", "answer/play") == null, "Way to the match", guest.Continue);
        long pressed = Stopwatch.GetTimestamp();
        guest.WaitUntil(() => Launch.Instance is { IsPlaying: true }, "Kick-off", guest.Continue);
        double waited = Stopwatch.GetElapsedTime(pressed).TotalSeconds;
        Write("Kick-off", string.Create(CultureInfo.InvariantCulture, $"{waited:0.0} s after the menus"));
        pace.Frames.Clear();
        guest.WaitUntil(() => guest.Find("Result", "go") != null, "Result", guest.PlayMatch);
        Write("Match", pace.ToString());
        guest.ReleaseKeys();
        SimulatedUser.Wait(60);
        guest.Choose("Result", "go", "Continue");
        guest.WaitUntil(() => guest.Find("Home", "answer/play") != null || guest.Find("Card", "take") != null, "Menus");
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
