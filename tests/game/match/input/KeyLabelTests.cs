using System.Diagnostics;
using System.Runtime.InteropServices;
using Engine;

namespace Game.Tests;

/// <summary>Keys are bound by their position, but labelled as on the user's keyboard.</summary>
public sealed class KeyLabelTests
{
    static readonly string[] keys =
        ["Q", "W", "A", "Z", "M", "Semicolon", "LeftBracket", "Slash", "Minus", "Two", "Space", "Kp1", "Up"];

    [DllImport("libX11.so.6")] static extern nint XOpenDisplay([MarshalAs(UnmanagedType.LPStr)] string name);
    [DllImport("libX11.so.6")] static extern int XCloseDisplay(nint display);

    [Theory]
    [InlineData("us", "Q W A Z M ; [ / - 2 Space Num 1 ↑")]
    [InlineData("fr", "A Z Q W , M ^ ! ) 2 Space Num 1 ↑")]
    [InlineData("de", "Q W A Y M Ö Ü - ß 2 Space Num 1 ↑")]
    // Russian keyboards also have Latin letters.
    [InlineData("ru", "Q W A Z M ; [ . - 2 Space Num 1 ↑")]
    public void LabelsFollowTheKeyboardLayout(string layout, string expected)
    {
        if (!OperatingSystem.IsLinux()) return;
        using Process screen = WindowTests.StartScreen(out string name);
        nint display = XOpenDisplay(name);
        try
        {
            using (Process change = Process.Start("setxkbmap", ["-display", name, layout])) change.WaitForExit();
            KeyboardLayout.Start(display);
            Assert.Equal(expected, string.Join(' ', keys.Select(key => KeyChoice.GetLabel("key:" + key))));
        }
        finally
        {
            KeyboardLayout.Start(0);
            _ = XCloseDisplay(display);
            screen.WaitForExit();
        }
    }
}
