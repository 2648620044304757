namespace LuaFramework;

public interface ITimerBehaviour
{
    void TimerUpdate();
}

public sealed class TimerInfo(string className, ITimerBehaviour target)
{
    /// <summary>Number of calls so far.</summary>
    public long tick { get; internal set; }
    public bool stop { get; internal set; }
    public bool delete { get; internal set; }
    public ITimerBehaviour target { get; } = target;
    public string className { get; } = className;
}

/// <summary>Calls registered objects at a regular interval, usually once per second.</summary>
public sealed class TimerManager : Manager
{
    readonly List<TimerInfo> objects = [];

    /// <summary>Seconds between two calls. To change the interval of a running timer, call `StartTimer`.</summary>
    public float Interval { get; set; }

    protected override void OnStart() => StartTimer(AppConst.TimerInterval);

    public void StartTimer(float seconds)
    {
        Interval = seconds;
        Every(seconds, CallAll);
        CallAll();
    }

    public void StopTimer() => Cancel(CallAll);

    public void AddTimerEvent(TimerInfo entry)
    {
        if (!objects.Contains(entry)) objects.Add(entry);
    }

    public void RemoveTimerEvent(TimerInfo entry) => entry.delete |= objects.Contains(entry);
    public void StopTimerEvent(TimerInfo entry) => entry.stop |= objects.Contains(entry);

    public void ResumeTimerEvent(TimerInfo entry)
    {
        if (objects.Contains(entry)) entry.delete = entry.stop = false;
    }

    void CallAll()
    {
        // Objects can add others to the list while they are called.
        for (int i = 0; i < objects.Count; i++)
        {
            TimerInfo entry = objects[i];
            if (entry.delete || entry.stop) continue;
            entry.target.TimerUpdate();
            entry.tick++;
        }
        objects.RemoveAll(entry => entry.delete);
    }
}
