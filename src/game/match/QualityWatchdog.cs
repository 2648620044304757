namespace Game;

/// <summary>Adapts frame rate and graphics quality to the machine during a match.</summary>
sealed class QualityWatchdog
{
    /// <summary>Seconds per frame that only machines with a GPU reach in a match.</summary>
    const double gpuFrameTime = 0.004;

    /// <summary>Turned off for measurements.</summary>
    public static bool IsEnabled { get; set; } = true;

    float slowTime, fastTime;
    /// <summary>Graphics are simplified at most once per match.</summary>
    bool isSimplified;

    /// <summary>Seconds before quality is changed. Shorter in a user's first match, when no graphics settings have been chosen
    /// yet.</summary>
    static float Delay => GameSettings.Instance.CheckGameSetting ? 5 : 10;

    /// <summary>Called once per tick.</summary>
    public void WatchFrameRate()
    {
        if (!IsEnabled || !App.HasWindow)
        {
            slowTime = fastTime = 0;
            return;
        }
        float frameRate = App.CurrentFPS;
        bool isSmooth = frameRate == 0 || frameRate >= (App.Rate == 60 ? 55 : 28);
        bool hasTime = frameRate > 0 && isSmooth && Quality.Scale >= 1 && App.FrameTime < gpuFrameTime;
        fastTime = hasTime ? fastTime + App.Delta : 0;
        if (fastTime >= Delay) GameSettings.Instance.RaiseQuality();
        // A low frame rate in the background is normal.
        slowTime = isSmooth || isSimplified || App.IsInBackground ? 0 : slowTime + App.Delta;
        if (slowTime < Delay) return;
        slowTime = 0;
        isSimplified = GameSettings.Instance.ReduceQuality();
        if (isSimplified) AppFacade.Instance.SendMessageCommand(NotiConst.Show_Setting_Tips);
    }
}
