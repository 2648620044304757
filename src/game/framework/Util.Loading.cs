using System.Globalization;

namespace LuaFramework;

/// <summary>Stages of loading at the start, which the login panel shows.</summary>
public enum ResLoadStage { CheckVersion, Download, Init, None }

public static partial class Util
{
    /// <summary>Keys of the texts shown one after the other while the bar fills, such as "Running" and "Passing".</summary>
    static readonly string[] loadResTxt = [.. Enumerable.Range(0, 10).Select(step => $"LoadingStep{step}")];
    static readonly int[] StageValue = [0, 30, 60, 80, 99, 100];
    static readonly string[] loadStageTxt = ["BootWarmUp", "BootLineUp", "BootTactics", "BootFormation", "BootKickOff"];

    /// <summary>Moves the bar towards the actual progress `real`, and returns its new value.</summary>
    public static float SetValue(LoadProgressState state, float real)
    {
        if (state.value < 10) return state.value += state.speed * App.Delta;
        float rate = real > 99 ? state.speed : (real - state.lastRealProgress) / App.Delta;
        state.lastRealProgress = real;
        if (real - state.value > 5)
            return state.value = Maths.Lerp(state.value, real, (int)(App.Now - state.startTime) / state.lerpDivisor);
        return state.value += rate * 0.5f * App.Delta;
    }

    public static void SetProgressValue(Slider bar, LoadProgressState state, float real) =>
        bar.Value = SetValue(state, real) / 100 * bar.Max;

    /// <summary>Shows one text after the other while the bar fills. `value`: progress from 0 to 1.</summary>
    public static void SetProgressText(Text text, float value)
    {
        if (value is >= 0 and < 1) text.Value = LTLocalization.GetText(loadResTxt[(int)(value * loadResTxt.Length)]);
    }

    /// <summary>Shows a text for the current stage of loading. `value`: progress of this stage in percent.</summary>
    public static void SetProgressText(Text text, ResLoadStage stage, float value) =>
        text.Value = LTLocalization.GetText(loadStageTxt[stage switch
        {
            ResLoadStage.CheckVersion => 0,
            ResLoadStage.Download => 1,
            ResLoadStage.None => 3,
            _ => value < 33 ? 2 : value < 66 ? 3 : 4,
        }]);

    /// <summary>Returns the part of the bar that is being filled, from 0 to 4, or 0 when the bar is full. `value`: progress in
    /// percent.</summary>
    public static int GetStage(float value) =>
        Math.Max(0, Array.FindLastIndex(StageValue, start => start <= value)) % (StageValue.Length - 1);

    public static string GetSize(float kilobytes) => kilobytes < 1 << 20
        ? (kilobytes / 1024).ToString("0.00", CultureInfo.InvariantCulture) + "MB"
        : (kilobytes / (1 << 20)).ToString("0.00", CultureInfo.InvariantCulture) + "GB";
}
