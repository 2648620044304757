using System.Numerics;
using Engine;

namespace Game.Tests;

/// <summary>What a person and the clock do to the game in a test, with a window and without one.</summary>
static class Tester
{
    /// <summary>Where pictures and sounds stay that somebody wants to look at or listen to.</summary>
    internal static string ForPeople(params string[] names) =>
        Path.GetFullPath(Path.Combine([GameContent.FindFolder(), "..", .. names]));

    /// <summary>Until play runs.</summary>
    internal static void OpenMatch(MatchSetup setup)
    {
        MatchSetup.Next = setup;
        BattleScene.Open();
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

    internal static void Pass(double seconds, Func<bool>? until = null)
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

    /// <summary>With the mouse or a finger.</summary>
    internal static void Click(Widget widget)
    {
        Vector2 at = widget.ToScreen(widget.Size / 2);
        foreach (bool held in (bool[])[false, true, false])
        {
            Engine.Touch.Move(Input.Pointers[0], at, held);
            App.Tick();
        }
    }
}
