using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>Base class for tests of the HUD over a match, without a window.</summary>
public abstract class HudTest : HeadlessGameTest
{
    protected static MatchPanelView Panel => MatchPanelView.Instance!;
    protected static MatchSimulation Match => Launch.Instance!.Match!;

    protected static bool Shows(string path) => Panel.Node.Find<Widget>(path) is { Visible: true, Alpha: > 0 };

    /// <summary>Takes the kick-off with S, and waits until the ball is in play.</summary>
    protected static void KickOff()
    {
        Input.Set("key:S", 1);
        Ticks(2500, () => Match.IsClockRunning());
        Input.Set("key:S", 0);
        Ticks(3);
    }
}
