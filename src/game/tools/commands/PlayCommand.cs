using System.Globalization;
using Simulation;

namespace Game;

/// <summary>`./play match`: opens the window and plays a match. Options let the computer play, take screenshots or measure frame
/// times.</summary>
static class PlayCommand
{
    sealed record PlayOptions
    {
        public double Seconds { get; init; }
        public string? Picture { get; init; }
        /// <summary>Takes several screenshots, `Every` so many seconds, to show motion.</summary>
        public int Series { get; init; }
        public double Every { get; init; }
        public bool Report { get; init; }
        public MatchMoment Moment { get; init; }
        /// <summary>Looks for the first use of this skill (by the key of its name), if need be in another match.</summary>
        public string Skill { get; init; } = "";
        /// <summary>Match time in seconds, instead of `Moment`.</summary>
        public double Time { get; init; }
        /// <summary>Seconds to wait after the moment.</summary>
        public double After { get; init; }
        public MatchSetup Setup { get; init; } = new();
        /// <summary>Strength of the computer in percent. 0: from the settings.</summary>
        public int Level { get; init; }
        /// <summary>Whether the computer plays both teams. `null`: depends on the other options.</summary>
        public bool? IsWatching { get; init; }
        public ECameraMove View { get; init; }
        /// <summary>Shows each player's intention above his head.</summary>
        public bool Notes { get; init; }
        public (int Width, int Height) Size { get; init; }
        /// <summary>Keys to hold down.</summary>
        public string[] Keys { get; init; } = [];
    }

    public static int Run(string[] arguments)
    {
        if (Read(arguments) is not { } options) return 2;
        bool isAutomatic = options.IsWatching
            ?? (options.Picture != null || options.Report || options.Skill != ""
                || options.Moment != MatchMoment.None || options.Time > 0);
        // Screenshots and measurements must not depend on the user's settings.
        if (!isAutomatic) Settings.File = GameSettings.File;
        if (!OpenWindow(options.Size)) return 1;
        // For this match only; the saved setting is unchanged.
        if (options.View != ECameraMove.none) GameSettings.Instance.CameraMoveType = (int)options.View;
        if (options.Picture != null) Quality.Level = 2;
        MatchSetup setup = SetupOf(options, isAutomatic);
        // Match time in ms; 0: the start.
        ulong momentTime = (ulong)(options.Time * 1000);
        if (options.Skill != "" || momentTime == 0 && options.Moment != MatchMoment.None)
        {
            momentTime = MomentFinder.Find(ref setup, options.Moment, options.Skill);
            if (momentTime == 0) return 1;
        }
        // A replay needs recorded play before it.
        ulong lead = options.Moment == MatchMoment.Replay ? 12000ul : 3000;
        BattleScene.Open(setup with { StartAt = momentTime > lead ? momentTime - lead : 0 });
        if (!isAutomatic || options.Notes) App.Root.Add<DebugMgr>();
        if (options.Notes) DebugMgr.Instance!.SwitchNotes();
        return Play(options, momentTime, isAutomatic);
    }

    static MatchSetup SetupOf(PlayOptions options, bool isAutomatic)
    {
        if (options.Setup.Recording != null) return options.Setup;
        // Few matches get that far, so start these a minute before.
        int minute = options.Moment switch { MatchMoment.ExtraTime => 89, MatchMoment.ShootOut => 119, _ => 0 };
        if (minute > 0)
            options = options with
            {
                Setup = options.Setup with { Rules = MatchRuleFlags.Overtime | MatchRuleFlags.ShootOut, Minute = minute },
            };
        if (isAutomatic) return options.Setup with { UserSide = -1 };
        return options.Setup with
        {
            AILevel = options.Level > 0 ? options.Level : GameSettings.Instance.AILevel,
            IsTutorial = options.Picture == null,
        };
    }

    static int Play(PlayOptions options, ulong momentTime, bool isAutomatic)
    {
        Errors errors = new();
        Session? session = null;
        if (options.Seconds > 0 || options.Picture != null || options.Report)
        {
            session = App.Root.Add<Session>(x => x.Fails = () => errors.Count > 0 && isAutomatic);
            session.Begin(options, momentTime);
        }
        // Earlier key presses would change the course of the match.
        if (session == null || momentTime == 0) HoldKeys(options);
        if (options.Picture == null || options.Report) App.Run();
        else
        {
            // Tick by tick, so that slow machines take the same screenshot.
            while (!session!.IsOver) App.Tick(false);
            App.Stop();
        }
        return errors.Count == 0 || !isAutomatic ? 0 : 1;
    }

    static void HoldKeys(PlayOptions options)
    {
        foreach (string key in options.Keys) Input.Set("key:" + key, 1);
    }

    internal static bool OpenWindow((int Width, int Height)? size = null)
    {
        App.Title = "Vela";
        (App.Width, App.Height) = size ?? (AppConst.DesignResolutionX, AppConst.DesignResolutionY);
        Assets.AddFolder(GameContent.FindFolder());
        if (!App.Start(true)) return false;
        GameSettings.Instance.Init();
        LTLocalization.Init();
        // Loading the clips takes a moment, so do it while the first frames are drawn.
        GameContent.Instance.Preload();
        return true;
    }

    /// <summary>Counts errors, so that an unattended run can fail.</summary>
    sealed class Errors
    {
        public int Count { get; private set; }
        public Errors() => Log.Written += entry => Count += entry.IsError ? 1 : 0;
    }

    /// <summary>Ends the game after a while, with screenshots or measurements.</summary>
    sealed class Session : Component
    {
        const double warmUp = 2, emptyDuration = 3, defaultDuration = 5, stallLimit = 30;

        public bool IsOver { get; private set; }
        public Func<bool> Fails { get; set; } = () => false;

        PlayOptions options = new();
        ulong momentTime;
        ulong lastMatchTime;
        double seconds, now, timeSinceMoment, lastFrameTime, lastAdvance;
        int screenshotCount;
        List<(double Tick, double Draw)> times = [];
        List<(double Tick, double Draw)>? matchTimes;

        public void Begin(PlayOptions options, ulong momentTime)
        {
            (this.options, this.momentTime) = (options, momentTime);
            seconds = momentTime == 0 && options.Seconds == 0 ? defaultDuration : options.Seconds;
            QualityWatchdog.IsEnabled = !options.Report && options.Picture == null;
        }

        protected override void OnUpdate()
        {
            if (Launch.Instance is { IsPlaying: false })
            {
                // The log says why no match could be created.
                if (Fails()) End();
                return;
            }
            now += App.Delta;
            if (options.Report && now > (momentTime == 0 && matchTimes == null ? Math.Min(warmUp, seconds / 2) : warmUp)
                && App.FrameTime != lastFrameTime)
                times.Add((App.TickTime * 1000, (lastFrameTime = App.FrameTime) * 1000));
            bool momentReached = momentTime != 0 && Launch.Instance?.Match?.GetMatchTimeMs() >= momentTime;
            if (momentReached && timeSinceMoment == 0) HoldKeys(options);
            bool reached = momentTime == 0 ? now >= seconds : momentReached && (timeSinceMoment += App.Delta) > options.After;
            if (!reached)
            {
                if (momentTime == 0 || Launch.Instance?.Match is not { } played || played.GetMatchTimeMs() >= momentTime) return;
                if (played.GetMatchTimeMs() != lastMatchTime) (lastMatchTime, lastAdvance) = (played.GetMatchTimeMs(), now);
                bool hasStalled = now > lastAdvance + stallLimit;
                if (!hasStalled && !played.IsGameOver()) return;
                // For example, a lesson that waits for the user to choose.
                Log.Error($"The match {(hasStalled ? "has stalled" : "ended")} after {lastMatchTime / 1000} seconds.");
                End();
                return;
            }
            if (options.Picture != null && !options.Report) TakeScreenshot();
            else if (options.Report) Measure();
            else App.Quit();
        }

        void TakeScreenshot()
        {
            bool last = ++screenshotCount >= options.Series;
            Quality.UseBest();
            string file = options.Picture!;
            if (options.Series > 1) file = Path.ChangeExtension(file, null) + $"-{screenshotCount}.png";
            App.SaveScreenshot(file, _ => IsOver = last);
            (momentTime, seconds) = (0, last ? double.MaxValue : now + options.Every);
        }

        /// <summary>Measures the match, then the same window with an empty scene, to find out what the match itself
        /// costs.</summary>
        void Measure()
        {
            if (matchTimes == null)
            {
                if (Launch.Instance?.Match is not { } played)
                {
                    Log.Error("No match to measure.");
                    End();
                    return;
                }
                (matchTimes, times) = (times, []);
                Console.WriteLine(
                    $"match time: {played.GetMatchTimeMs()} ms in {Launch.Instance.Ticks} ticks at "
                    + $"{played.Options.TickRate} a second");
                if (options.Picture != null) App.SaveScreenshot(options.Picture, _ => Clear());
                else App.Post(Clear);
                (momentTime, seconds) = (0, now + emptyDuration);
                return;

                static void Clear()
                {
                    foreach (Node child in App.Scene.Children.ToArray()) child.Destroy();
                    new Node("camera").Add<Camera>();
                }
            }
            Print("match", matchTimes);
            Print("empty", times.Count > 30 ? times[30..] : times);
            App.Quit();
        }

        static void Print(string name, List<(double Tick, double Draw)> times) => Console.WriteLine(times.Count == 0
            ? $"{name}: no frames measured; use a higher value for --seconds"
            : string.Create(CultureInfo.InvariantCulture,
            $"{name}: {times.Average(frame => frame.Tick + frame.Draw):0.0} ms per frame on average, "
            + $"maximum {times.Max(frame => frame.Tick + frame.Draw):0.0}, {times.Count} frames; "
            + $"median {Median(times, frame => frame.Tick):0.0} for the tick and "
            + $"{Median(times, frame => frame.Draw):0.0} for drawing"));

        static double Median(List<(double Tick, double Draw)> times, Func<(double Tick, double Draw), double> part) =>
            times.Select(part).Order().ElementAt(times.Count / 2);

        void End()
        {
            IsOver = true;
            App.Quit();
        }
    }

    static PlayOptions? Read(string[] arguments)
    {
        CommandLine given = new("match", arguments);
        RecordedMatch? recording = null;
        if (given.Text("--again", File.Exists) is { } file && (recording = ReadRecording(file)) == null) return null;
        string? side = given.Text("--side", side => side is "0" or "1"), lesson = given.Text("--lesson", IsLesson);
        PlayOptions options = new()
        {
            Seconds = given.Number("--seconds", 0.0), Picture = given.Text("--picture"),
            Series = given.Number("--series", 1), Every = given.Number("--every", 0.1), Report = given.Has("--report"),
            // Seconds first, since `MatchMoment` would accept a number, too.
            Time = given.Number("--at", 0.0), Moment = given.Kind<MatchMoment>("--at"), After = given.Number("--after", 0.0),
            Skill = given.Text("--skill", name => IsSkill(name)
                || GameContent.Instance.Tables.TeamStrategySkill.Exists(row => row.Name == name)) ?? "",
            Setup = ReadSetup(given, recording?.Setup ?? new(), side, lesson) with { Recording = recording },
            Level = given.Number("--level", 0, percent => percent is >= 40 and <= 200),
            IsWatching = given.Has("--auto") || recording != null ? true : side != null || lesson != null ? false : null,
            View = given.Kind<ECameraMove>("--view"), Notes = given.Has("--notes"), Size = given.Size(),
            Keys = given.List("--hold"),
        };
        return given.IsValid() ? options : null;
    }

    static MatchSetup ReadSetup(CommandLine given, MatchSetup setup, string? side, string? lesson)
    {
        int playersPerTeam = given.Number("--men", 0, men => men is 3 or 5 or 11);
        return setup with
        {
            Seed = given.Number("--seed", setup.Seed),
            Home = given.Squad("--home", setup.Home),
            Away = given.Squad("--away", setup.Away),
            Tries = given.Text("--try", name => IsSkill(name) || IsEffect(name)) ?? setup.Tries,
            UserSide = side == null ? setup.UserSide : side[0] - '0',
            Define = lesson != null ? FindLesson(lesson)!.ID
                : playersPerTeam switch { 3 => 3, 5 => 4, 11 => 1, _ => setup.Define },
            IsTraining = lesson?.StartsWith("Drill", StringComparison.Ordinal) ?? setup.IsTraining,
        };
    }

    static Config.MatchDefineDefine? FindLesson(string name) =>
        GameContent.Instance.Tables.MatchDefine.Find(row => row.RecorderProcess == name);
    static bool IsLesson(string name) => FindLesson(name) != null;
    internal static IEnumerable<string> LessonNames =>
        GameContent.Instance.Tables.MatchDefine.Select(row => row.RecorderProcess).Where(name => name != "").Distinct();

    /// <summary>Players' skills and techniques.</summary>
    internal static IEnumerable<string> SkillNames => GameContent.Instance.Tables.PlayerSkillList.Select(row => row.Name)
        .Concat(GameContent.Instance.Tables.PlayerTechList.Select(row => row.Name));
    static bool IsSkill(string name) => SkillNames.Contains(name);
    static bool IsEffect(string name) => File.Exists(Path.Combine(GameContent.FindFolder(), "Effect", name + ".txt"));

    static RecordedMatch? ReadRecording(string file)
    {
        try { return RecordedMatch.Read(file); }
        catch (InvalidDataException fault)
        {
            Console.Error.WriteLine(fault.Message);
            return null;
        }
    }
}
