namespace Game;

/// <summary>Measures the frame rate during a match, and changes graphics quality and frame rate if the machine is too slow or has
/// time to spare.</summary>
sealed class QualityWatchdog
{
    /// <summary>Quality is only raised if a frame takes less than this time in seconds, which requires a GPU.</summary>
    const double gpuFrameTime = 0.004;

    /// <summary>Whether quality may change. Off while the game itself is measured.</summary>
    public static bool IsEnabled { get; set; } = true;

    float slowTime, fastTime;
    /// <summary>Whether quality was lowered in this match. That happens only once.</summary>
    bool isSimplified;

    /// <summary>Seconds for which the machine must be too slow, or fast enough, before quality changes. Fewer in the user's first
    /// match.</summary>
    static float Delay => GameSettings.Instance.CheckGameSetting ? 5 : 10;

    /// <summary>Checks the frame rate. Call once per tick.</summary>
    public void WatchFrameRate()
    {
        if (!IsEnabled || !App.HasWindow)
        {
            slowTime = fastTime = 0;
            return;
        }
        float frameRate = App.CurrentFPS;
        bool isSmooth = frameRate == 0 || frameRate >= (App.Rate == 60 ? 55 : 28);
        bool isFast = frameRate > 0 && isSmooth && Quality.Scale >= 1 && App.FrameTime < gpuFrameTime;
        fastTime = isFast ? fastTime + App.Delta : 0;
        if (fastTime >= Delay) GameSettings.Instance.RaiseQuality();
        // The system slows down programs in the background, so ignore that.
        slowTime = isSmooth || isSimplified || App.IsInBackground ? 0 : slowTime + App.Delta;
        if (slowTime < Delay) return;
        slowTime = 0;
        isSimplified = GameSettings.Instance.ReduceQuality();
        if (isSimplified) AppFacade.Instance.SendMessageCommand(NotiConst.Show_Setting_Tips);
    }
}
