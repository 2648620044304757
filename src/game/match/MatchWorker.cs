namespace Game;

/// <summary>The thread that plays the match, while the main thread draws a frame. Between `Wait` and `Run` it is idle, so that
/// any code may read the match.</summary>
sealed class MatchWorker
{
    readonly ManualResetEventSlim workerStart = new(false), workerDone = new(true);
    readonly Action runSteps;
    readonly Thread thread;
    volatile bool isStopping;

    public MatchWorker(Action runSteps)
    {
        this.runSteps = runSteps;
        thread = new Thread(WorkerLoop) { IsBackground = true, Name = "match" };
        thread.Start();
    }

    /// <summary>Lets the thread play the steps of one tick, and returns at once.</summary>
    public void Run()
    {
        if (isStopping) return;
        workerDone.Reset();
        workerStart.Set();
    }

    /// <summary>Waits until the thread has played the steps of this tick.</summary>
    public void Wait() => workerDone.Wait();

    /// <summary>Waits for the current steps, then ends the thread.</summary>
    public void Stop()
    {
        if (isStopping) return;
        Wait();
        isStopping = true;
        workerStart.Set();
        thread.Join();
    }

    void WorkerLoop()
    {
        while (true)
        {
            workerStart.Wait();
            workerStart.Reset();
            if (isStopping) return;
            runSteps();
            workerDone.Set();
        }
    }
}
