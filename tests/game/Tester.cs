using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>What a person and the clock do to the game in a test, with a window and without one.</summary>
static class Tester
{
    /// <summary>Everybody's friends live on this computer, under other names: they are there without a network, too.</summary>
    [ModuleInitializer]
    internal static void FindFriends() => Util.HasNetwork = () => true;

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

    /// <summary>A key that opens something that takes its time.</summary>
    internal static void PressAndWait(string key) => Press("key:" + key, held: 1, after: 39);

    /// <summary>Opens the pause, if it does not show, and chooses a row in it. How many stand above that depends on the match: as
    /// soon as there is something to see again that is offered, too.</summary>
    internal static void ChooseInPause(string row)
    {
        if (!MatchPanelView.Instance!.IsMenuOpen) PressAndWait("Escape");
        Widget wanted = MatchPanelView.Instance.Menu.pausePanel!.Need<Widget>("list/" + row);
        for (int i = 0; i < 10 && !wanted.Focused; i++) PressAndWait("Down");
        Assert.True(wanted.Focused, $"The pause does not offer {row}.");
        PressAndWait("Enter");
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
