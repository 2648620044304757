namespace Game;

// The tick, and the worker thread that runs the match between two ticks.
public sealed partial class Launch
{
    readonly ManualResetEventSlim workerGo = new(false), workerDone = new(true);
    Thread? worker;
    volatile bool workerStops;

    /// <summary>Maximum number of steps per tick. 0 holds the match, for lessons.</summary>
    public int ProcessNum { get; set; } = 3;

    /// <summary>Ticks played so far. Tests calculate the expected match time from it.</summary>
    public long Ticks { get; private set; }

    protected override void OnUpdate()
    {
        BallAverage.Ins?.Process();
        if (Online?.HasBegun == true && !IsPlaying) GameStart();
        if (!IsPlaying || runner == null) return;
        if (Match!.IsGameOver())
        {
            // Still carries out queued operations, such as a restart of the match.
            runner.BeginTick();
            return;
        }
        WatchFrameRate();
        if (IsPaused)
        {
            Controls.ForgetKeys();
            return;
        }
        Controls.Read();
        if (Online != null) ExchangeOrders(Online);
        // Starts when the first frame of play is visible.
        if (Ticks > 0) Recorder?.Process(App.Delta);
        runner.BeginTick();
        // Steps that only catch up are not shown.
        if (!runner.IsCatchingUp) Scene!.PresentFrame();
        Ticks++;
    }

    void StartWorker()
    {
        worker = new Thread(WorkerLoop) { IsBackground = true, Name = "match" };
        worker.Start();
    }

    void WaitForWorker() => workerDone.Wait();

    void ReleaseWorker()
    {
        if (!IsPlaying || IsPaused || runner == null || workerStops) return;
        // `TickRate` is fixed per match. If the application's rate was reduced later, each tick runs more steps.
        runner.StepsPerTick = Math.Min(ProcessNum, Recorder?.ProcessNum ?? ProcessNum) * Match!.Options.TickRate / App.Rate;
        if (!threaded)
        {
            PlaySteps();
            return;
        }
        workerDone.Reset();
        workerGo.Set();
    }

    /// <summary>Off while lessons are debugged, so that steps run on the main thread.</summary>
    static bool threaded => MainManager.Instance.Alive() is not { tutorialDebug: true };

    void PlaySteps()
    {
        try { runner?.RunSteps(); }
        catch (Exception fault) { Log.Error("TeamThreadError", fault); }
    }

    void WorkerLoop()
    {
        while (true)
        {
            workerGo.Wait();
            workerGo.Reset();
            if (workerStops) return;
            PlaySteps();
            workerDone.Set();
        }
    }

    /// <summary>Waits for the current step to finish.</summary>
    void StopWorker()
    {
        if (worker == null) return;
        workerDone.Wait();
        workerStops = true;
        workerGo.Set();
        worker.Join();
        worker = null;
    }

    // Adapts frame rate and graphics quality to the machine

    /// <summary>Turned off for measurements.</summary>
    public static bool WatchdogEnabled { get; set; } = true;

    /// <summary>Seconds before quality is changed. Shorter in a user's first match, when no graphics settings have been chosen
    /// yet.</summary>
    static float Patience => GameSettings.Instance.CheckGameSetting ? 5 : 10;

    float slowFor, quickFor;
    /// <summary>Seconds per frame that only machines with a GPU reach in a match.</summary>
    const double quick = 0.004;
    /// <summary>Graphics are simplified at most once per match.</summary>
    bool simplified;

    void WatchFrameRate()
    {
        float pictures = App.CurrentFPS;
        bool smooth = pictures == 0 || pictures >= (App.Rate == 60 ? 55 : 28);
        bool hasTime = WatchdogEnabled && App.HasWindow && pictures > 0 && smooth && Quality.Scale >= 1
            && App.PictureTime < quick;
        quickFor = hasTime ? quickFor + App.Delta : 0;
        if (quickFor >= Patience) GameSettings.Instance.AskForMore();
        // A low frame rate in the background is normal.
        if (!WatchdogEnabled || simplified || !App.HasWindow || App.IsAway || smooth) slowFor = 0;
        else if ((slowFor += App.Delta) >= Patience)
        {
            slowFor = 0;
            simplified = GameSettings.Instance.AskForLess();
            if (simplified) Tell(NotiConst.Show_Setting_Tips);
        }
    }
}
