namespace Game;

// The tick, and the thread that plays the match between two ticks.
public sealed partial class Launch
{
    readonly ManualResetEventSlim workerGo = new(false), workerDone = new(true);
    Thread? worker;
    volatile bool workerStops;

    /// <summary>Steps that a tick tries. 0 holds the match, for lessons.</summary>
    public int ProcessNum { get; set; } = 3;

    /// <summary>All that ever ran, for tests: what the match should have had by now.</summary>
    public long Ticks { get; private set; }

    protected override void OnUpdate()
    {
        BallAverage.Ins?.Process();
        if (Online?.HasBegun == true && !IsPlaying) GameStart();
        if (!IsPlaying || runner == null) return;
        if (Match!.IsGameOver())
        {
            // Somebody may want it to begin anew.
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
        // With the first picture of play it can be seen.
        if (Ticks > 0) Recorder?.Process(App.Delta);
        runner.BeginTick();
        // What is only caught up with is not shown.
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
        // A match is made for one rate; when the machine is too slow for it, its ticks do more.
        runner.StepsPerTick = Math.Min(ProcessNum, Recorder?.ProcessNum ?? ProcessNum) * Match!.Options.TickRate / App.Rate;
        if (!threaded)
        {
            PlaySteps();
            return;
        }
        workerDone.Reset();
        workerGo.Set();
    }

    /// <summary>Not while somebody looks for a fault in the steps.</summary>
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

    /// <summary>First lets it finish its step.</summary>
    void StopWorker()
    {
        if (worker == null) return;
        workerDone.Wait();
        workerStops = true;
        workerGo.Set();
        worker.Join();
        worker = null;
    }

    // A machine that cannot keep up gets fewer pictures, then simpler ones.

    /// <summary>Off for measurements.</summary>
    public static bool WatchdogEnabled { get; set; } = true;

    /// <summary>Seconds. In his first match nobody has chosen pictures yet: what suits this machine is found out
    /// sooner.</summary>
    static float Patience => GameSettings.Instance.CheckGameSetting ? 5 : 10;

    float slowFor, quickFor;
    /// <summary>Without a graphics card no picture of a match takes so few seconds.</summary>
    const double quick = 0.004;
    /// <summary>Once a match is enough.</summary>
    bool simplified;

    void WatchFrameRate()
    {
        float pictures = App.CurrentFPS;
        bool smooth = pictures == 0 || pictures >= (App.Rate == 60 ? 55 : 28);
        bool hasTime = WatchdogEnabled && App.HasWindow && pictures > 0 && smooth && Quality.Scale >= 1
            && App.PictureTime < quick;
        quickFor = hasTime ? quickFor + App.Delta : 0;
        if (quickFor >= Patience) GameSettings.Instance.AskForMore();
        // Behind other windows they may come as slowly as they like.
        if (!WatchdogEnabled || simplified || !App.HasWindow || App.IsAway || smooth) slowFor = 0;
        else if ((slowFor += App.Delta) >= Patience)
        {
            slowFor = 0;
            simplified = GameSettings.Instance.AskForLess();
            if (simplified) Tell(NotiConst.Show_Setting_Tips);
        }
    }
}
