using Simulation;

namespace Game;

/// <summary>`./play match`: opens the window and plays a match. Options let the computer play, take screenshots or measure frame
/// times.</summary>
static class PlayCommand
{
    public static int Run(string[] arguments)
    {
        if (PlayOptions.Read(arguments) is not { } options) return 2;
        bool isAutomatic = options.IsWatching
            ?? (options.Picture != null || options.Report || options.Skill != ""
                || options.Situation != MatchSituation.None || options.Time > 0);
        // Screenshots and measurements must not depend on the user's settings.
        if (!isAutomatic) Settings.File = GameSettings.File;
        if (!OpenWindow(options.Size)) return 1;
        // For this match only; the saved setting is unchanged.
        if (options.View != ECameraMove.none) GameSettings.Instance.CameraMoveType = (int)options.View;
        if (options.Picture != null) Quality.Level = 2;
        MatchSetup setup = CreateSetup(options, isAutomatic);
        // Match time in ms; 0: the start.
        ulong targetTime = (ulong)(options.Time * 1000);
        if (options.Skill != "" || targetTime == 0 && options.Situation != MatchSituation.None)
        {
            targetTime = SituationFinder.Find(ref setup, options.Situation, options.Skill);
            if (targetTime == 0) return 1;
        }
        // A replay needs recorded play before it.
        ulong lead = options.Situation == MatchSituation.Replay ? 12000ul : 3000;
        StadiumScene.Open(setup with { StartAt = targetTime > lead ? targetTime - lead : 0 });
        if (options is { Picture: null, Report: false } or { Notes: true }) App.Root.Add<DebugMgr>();
        if (options.Notes) DebugMgr.Instance!.SwitchNotes();
        return Play(options, targetTime, isAutomatic);
    }

    static MatchSetup CreateSetup(PlayOptions options, bool isAutomatic)
    {
        if (options.Setup.Recording != null) return options.Setup;
        // Few matches reach extra time or a shoot-out, so begin a minute before them.
        int minute = options.Situation switch { MatchSituation.ExtraTime => 89, MatchSituation.ShootOut => 119, _ => 0 };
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

    static int Play(PlayOptions options, ulong targetTime, bool isAutomatic)
    {
        Errors errors = new();
        AutomatedRun? run = null;
        if (options.Seconds > 0 || options.Picture != null || options.Report)
        {
            run = App.Root.Add<AutomatedRun>(x => x.Fails = () => errors.Count > 0 && isAutomatic);
            run.Begin(options, targetTime);
        }
        // Earlier key presses would change the course of the match.
        if (run == null || targetTime == 0) options.HoldKeys();
        if (options.Picture == null || options.Report) App.Run();
        else
        {
            // Tick by tick, so that slow machines take the same screenshot.
            while (!run!.IsOver) App.Tick(false);
            App.Stop();
        }
        return errors.Count == 0 || !isAutomatic ? 0 : 1;
    }

    internal static bool OpenWindow((int Width, int Height)? size = null)
    {
        (App.Title, App.Icon) = ("Vela", "ui://Match/ball");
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
}
