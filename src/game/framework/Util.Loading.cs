using System.Globalization;

namespace LuaFramework;

/// <summary>The stages of loading, as shown on the login panel.</summary>
public enum ResLoadStage { CheckVersion, Download, Init, None }

/// <summary>State of a progress bar that follows the actual progress smoothly and never goes back. Values in percent.</summary>
public sealed class LoadProgressState
{
    /// <summary>Percent per second at the start of the bar. At its end, half as much.</summary>
    public float speed { get; set; } = 20;
    public float value { get; set; }
    public float lastRealProgress { get; set; }
    /// <summary>Seconds after which the bar could catch up in a single tick. Before that, it follows more slowly.</summary>
    public float lerpDivisor { get; set; } = 1000;
    /// <summary>When loading began, by `App.Now`.</summary>
    public double startTime { get; set; } = App.Now;
}

public static partial class Util
{
    /// <summary>What the players are doing meanwhile.</summary>
    static readonly string[] loadResTxt = [.. Enumerable.Range(0, 10).Select(tip => $"LoadResTip{tip}")];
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

    /// <summary>Changes the text while the bar fills. `value`: 0 to 1.</summary>
    public static void SetProgressText(Text text, float value)
    {
        if (value is >= 0 and < 1) text.Value = LTLocalization.GetText(loadResTxt[(int)(value * loadResTxt.Length)]);
    }

    /// <summary>Describes the stage in terms of a match day. `value`: 0 to 100.</summary>
    public static void SetProgressText(Text text, ResLoadStage stage, float value) =>
        text.Value = LTLocalization.GetText(loadStageTxt[stage switch
        {
            ResLoadStage.CheckVersion => 0,
            ResLoadStage.Download => 1,
            ResLoadStage.None => 3,
            _ => value < 33 ? 2 : value < 66 ? 3 : 4,
        }]);

    /// <summary>The section of the bar, from 0 to 4. When the bar is full, 0 again.</summary>
    public static int GetStage(float value) =>
        Math.Max(0, Array.FindLastIndex(StageValue, start => start <= value)) % (StageValue.Length - 1);

    public static string GetSize(float kilobytes) => kilobytes < 1 << 20
        ? (kilobytes / 1024).ToString("0.00", CultureInfo.InvariantCulture) + "MB"
        : (kilobytes / (1 << 20)).ToString("0.00", CultureInfo.InvariantCulture) + "GB";
}
