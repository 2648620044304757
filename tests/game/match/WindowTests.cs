using System.Diagnostics;
using System.Globalization;
using System.Text.RegularExpressions;
using SkiaSharp;

namespace Game.Tests;

/// <summary>Opens the game's window on a virtual screen, with a match between two AI teams.</summary>
public sealed class WindowTests
{
    const double seconds = 5;

    [Fact]
    public async Task AMatchIsDrawnAndRunsInRealTime()
    {
        string screenshot = Path.Combine(Path.GetTempPath(), $"match-{Environment.ProcessId}.png");
        (int code, string output) = await Play("--seconds", seconds.ToString(CultureInfo.InvariantCulture), "--report",
            "--picture", screenshot);
        Assert.True(code == 0, output);

        Match time = Regex.Match(output, @"match time: (\d+) ms in (\d+) ticks at 60");
        Assert.True(time.Success, output);
        long played = long.Parse(time.Groups[1].Value, CultureInfo.InvariantCulture);
        long ticks = long.Parse(time.Groups[2].Value, CultureInfo.InvariantCulture);
        Assert.InRange(ticks, seconds * 60 - 5, seconds * 60 + 5);
        // Match time passes in real time.
        Assert.InRange(played, ticks * 50 / 3 - 60, ticks * 50 / 3 + 60);

        Assert.True(CountColours(screenshot) > 200, "The screenshot is almost empty.");
        File.Delete(screenshot);
    }

    /// <summary>An X server resets, or exits as in this test, when its last client disconnects. That would crash the window
    /// library, so the game must always keep a connection.</summary>
    [Fact]
    public async Task TheGameRunsAsTheOnlyClientOfItsScreen()
    {
        if (!OperatingSystem.IsLinux()) return;
        (int code, string output) = await Play(true, "--seconds", "1", "--report");
        Assert.True(code == 0, output);
        Assert.Matches(@"match: .*\nempty: ", output);
    }

    static int CountColours(string file)
    {
        using SKBitmap bitmap = SKBitmap.Decode(file);
        return bitmap.Pixels.Distinct().Count();
    }

    static Task<(int Code, string Output)> Play(params string[] arguments) => Play(false, arguments);

    static async Task<(int Code, string Output)> Play(bool ownScreen, params string[] arguments)
    {
        string display = "";
        bool hasScreen = !ownScreen
            && (!OperatingSystem.IsLinux() || Environment.GetEnvironmentVariable("DISPLAY") is { Length: > 0 });
        using Process? screen = hasScreen ? null : StartScreen(out display);
        ProcessStartInfo start = new("dotnet") { RedirectStandardOutput = true, RedirectStandardError = true };
        start.ArgumentList.Add(Path.Combine(AppContext.BaseDirectory, "Game.dll"));
        foreach (string argument in arguments) start.ArgumentList.Add(argument);
        if (screen != null) start.Environment["DISPLAY"] = display;
        try
        {
            using Process game = Process.Start(start)!;
            Task<string> output = game.StandardOutput.ReadToEndAsync(), errors = game.StandardError.ReadToEndAsync();
            using var timeout = new CancellationTokenSource(TimeSpan.FromMinutes(2));
            try { await game.WaitForExitAsync(timeout.Token); }
            catch (OperationCanceledException) { game.Kill(true); }
            return (game.ExitCode, await output + await errors);
        }
        finally { screen?.Kill(); }
    }

    /// <summary>Starts a virtual screen, which exits when its last client disconnects.</summary>
    internal static Process StartScreen(out string display)
    {
        // The server reports which display number was free.
        ProcessStartInfo start = new("Xvfb") { RedirectStandardOutput = true, RedirectStandardError = true };
        foreach (string argument in (string[])["-terminate", "-displayfd", "1", "-screen", "0", "1280x720x24"])
            start.ArgumentList.Add(argument);
        Process screen = Process.Start(start)!;
        display = ":" + screen.StandardOutput.ReadLine();
        return screen;
    }
}
