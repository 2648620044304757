namespace Game;

/// <summary>Thread that runs match steps while the frame is drawn. Between `Wait` and `Run` it is idle, so that all components
/// may read the match.</summary>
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

    /// <summary>Runs the steps of one tick, and returns at once.</summary>
    public void Run()
    {
        if (isStopping) return;
        workerDone.Reset();
        workerStart.Set();
    }

    /// <summary>Waits until these steps have finished.</summary>
    public void Wait() => workerDone.Wait();

    /// <summary>Ends the thread after its current steps.</summary>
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
