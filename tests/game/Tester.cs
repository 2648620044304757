using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>Simulates user input and lets time pass, with or without a window.</summary>
static class Tester
{
    /// <summary>In tests, friends' servers run on this computer under other host names, and can be reached without a
    /// network.</summary>
    [ModuleInitializer]
    internal static void PretendNetwork() => Util.HasNetwork = () => true;

    /// <summary>Path in the build folder, for images and sounds that developers want to inspect.</summary>
    internal static string GetOutputPath(params string[] names) =>
        Path.GetFullPath(Path.Combine([GameContent.FindFolder(), "..", .. names]));

    /// <summary>Opens a match, and returns when it runs.</summary>
    internal static void OpenMatch(MatchSetup setup)
    {
        StadiumScene.Open(setup);
        for (int i = 0; i < 20000 && Launch.Instance is not { IsPlaying: true }; i++)
        {
            App.Tick();
            Thread.Sleep(5);
        }
        App.Tick();
    }

    internal static void Ticks(int count, Func<bool>? until = null)
    {
        for (int i = 0; i < count && until?.Invoke() != true; i++) App.Tick();
    }

    internal static void WaitSeconds(double seconds, Func<bool>? until = null)
    {
        for (double end = App.Now + seconds; App.Now < end - 0.001 && until?.Invoke() != true;) App.Tick();
    }

    /// <summary>Holds a key or another control for some ticks, and waits for some more.</summary>
    internal static void Press(string control, int held = 3, int after = 3)
    {
        Input.Set(control, 1);
        Ticks(held);
        Input.Set(control, 0);
        Ticks(after);
    }

    /// <summary>Presses a key that opens something, and waits until it is open.</summary>
    internal static void PressAndWait(string key) => Press("key:" + key, held: 1, after: 39);

    /// <summary>Selects a row of the pause menu, and opens the menu if necessary. The position of the row depends on the match:
    /// there is one for replays, for example, once there is something to show.</summary>
    internal static void ChooseInPause(string row)
    {
        if (!MatchPanelView.Instance!.Menu.IsOpen) PressAndWait("Escape");
        Widget target = MatchPanelView.Instance.Menu.pausePanel!.Require<Widget>("list/" + row);
        for (int i = 0; i < 10 && !target.Focused; i++) PressAndWait("Down");
        Assert.True(target.Focused, $"The pause menu has no row {row}.");
        PressAndWait("Enter");
    }

    /// <summary>Moves the pointer to the middle of a widget, presses and releases.</summary>
    internal static void Click(Widget widget)
    {
        Vector2 at = widget.ToScreen(widget.Size / 2);
        foreach (bool held in (bool[])[false, true, false])
        {
            Engine.PointerEvents.Move(Input.Pointers[0], at, held);
            App.Tick();
        }
    }
}
