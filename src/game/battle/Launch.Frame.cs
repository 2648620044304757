namespace Game;

// The tick, and the worker thread that runs the match between two ticks.
public sealed partial class Launch
{
    readonly ManualResetEventSlim workerStart = new(false), workerDone = new(true);
    Thread? worker;
    volatile bool isWorkerStopping;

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
            Controls.IgnoreHeldKeys();
            return;
        }
        Controls.Read();
        if (Online != null) ExchangeInput(Online);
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
        if (!IsPlaying || IsPaused || runner == null || isWorkerStopping) return;
        // `TickRate` is fixed per match. If the application's rate was reduced later, each tick runs more steps.
        runner.StepsPerTick = Math.Min(ProcessNum, Recorder?.ProcessNum ?? ProcessNum) * Match!.Options.TickRate / App.Rate;
        if (!isThreaded)
        {
            PlaySteps();
            return;
        }
        workerDone.Reset();
        workerStart.Set();
    }

    /// <summary>Off while lessons are debugged, so that steps run on the main thread.</summary>
    static bool isThreaded => MainManager.Instance.Alive() is not { tutorialDebug: true };

    void PlaySteps()
    {
        try { runner?.RunSteps(); }
        catch (Exception fault) { Log.Error("TeamThreadError", fault); }
    }

    void WorkerLoop()
    {
        while (true)
        {
            workerStart.Wait();
            workerStart.Reset();
            if (isWorkerStopping) return;
            PlaySteps();
            workerDone.Set();
        }
    }

    /// <summary>Waits for the current step to finish.</summary>
    void StopWorker()
    {
        if (worker == null) return;
        workerDone.Wait();
        isWorkerStopping = true;
        workerStart.Set();
        worker.Join();
        worker = null;
    }

    // Adapts frame rate and graphics quality to the machine

    /// <summary>Turned off for measurements.</summary>
    public static bool WatchdogEnabled { get; set; } = true;

    /// <summary>Seconds before quality is changed. Shorter in a user's first match, when no graphics settings have been chosen
    /// yet.</summary>
    static float QualityDelay => GameSettings.Instance.CheckGameSetting ? 5 : 10;

    float slowTime, fastTime;
    /// <summary>Seconds per frame that only machines with a GPU reach in a match.</summary>
    const double gpuFrameTime = 0.004;
    /// <summary>Graphics are simplified at most once per match.</summary>
    bool isSimplified;

    void WatchFrameRate()
    {
        float frameRate = App.CurrentFPS;
        bool isSmooth = frameRate == 0 || frameRate >= (App.Rate == 60 ? 55 : 28);
        bool hasTime = WatchdogEnabled && App.HasWindow && frameRate > 0 && isSmooth && Quality.Scale >= 1
            && App.FrameTime < gpuFrameTime;
        fastTime = hasTime ? fastTime + App.Delta : 0;
        if (fastTime >= QualityDelay) GameSettings.Instance.RaiseQuality();
        // A low frame rate in the background is normal.
        if (!WatchdogEnabled || isSimplified || !App.HasWindow || App.IsInBackground || isSmooth) slowTime = 0;
        else if ((slowTime += App.Delta) >= QualityDelay)
        {
            slowTime = 0;
            isSimplified = GameSettings.Instance.ReduceQuality();
            if (isSimplified) SendMessage(NotiConst.Show_Setting_Tips);
        }
    }
}
