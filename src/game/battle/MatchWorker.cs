namespace Game;

/// <summary>Thread that runs match steps while the frame is drawn. Between `Wait` and `Run` it is idle, so that all components
/// may read the match.</summary>
sealed class MatchWorker
{
    readonly ManualResetEventSlim start = new(false), done = new(true);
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
        done.Reset();
        start.Set();
    }

    /// <summary>Waits until these steps have finished.</summary>
    public void Wait() => done.Wait();

    /// <summary>Ends the thread after its current steps.</summary>
    public void Stop()
    {
        if (isStopping) return;
        Wait();
        isStopping = true;
        start.Set();
        thread.Join();
    }

    void WorkerLoop()
    {
        while (true)
        {
            start.Wait();
            start.Reset();
            if (isStopping) return;
            runSteps();
            done.Set();
        }
    }
}
