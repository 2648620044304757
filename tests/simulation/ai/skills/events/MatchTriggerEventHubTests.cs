/*
 * Checks the hub through which skills subscribe to match events. The handlers add a word to
 * `called`, which shows who ran and in which order. SetPiece and CenterKickOff call their handlers
 * when raised, whereas AtkDefState is polled by Step. xUnit creates a new object for each test, so
 * hub and list start empty.
 */
namespace Simulation.Tests;

public class MatchTriggerEventHubTests
{
    readonly MatchTriggerEventHub hub = new();
    readonly List<string> called = [];

    void First() => called.Add("first");
    void Second() => called.Add("second");
    void Poll() => called.Add("poll");

    /// <summary>Skills remove their handlers while these are being called.</summary>
    [Fact]
    public void HandlersCanRemoveAndAddHandlers()
    {
        void Third() => called.Add("third");
        TriggerHandlerC third = Third;
        TriggerHandlerC remover = () =>
        {
            called.Add("dropper");
            hub.SetPiece.Remove(Second);
            hub.SetPiece.Add(third);
        };
        hub.SetPiece.Add(remover);
        hub.SetPiece.Add(Second);
        // This call keeps to the handlers it started with: `Second` still runs although it was
        // removed, and `third` has to wait for the next call.
        hub.Raise(MatchEventKind.SetPiece);
        Assert.Equal(["dropper", "second"], called);
        called.Clear();
        hub.SetPiece.Remove(remover);
        hub.Raise(MatchEventKind.SetPiece);
        Assert.Equal(["third"], called);
    }

    [Fact]
    public void OfEqualHandlersTheLastOneIsRemovedFirst()
    {
        hub.CenterKickOff.Add(First);
        hub.CenterKickOff.Add(Second);
        hub.CenterKickOff.Add(First);
        // Removing the last entry of First, Second, First keeps the order; removing the first
        // entry would reverse it.
        hub.CenterKickOff.Remove(First);
        hub.Raise(MatchEventKind.CenterKickOff);
        Assert.Equal(["first", "second"], called);
    }

    [Fact]
    public void PolledHandlersRunEveryThirdStepAndAtOnceAfterARestart()
    {
        hub.AtkDefState.Add(Poll);
        hub.Raise(MatchEventKind.AtkDefState);
        // The third step polls. The restart makes the fifth poll at once and the count begin
        // again, so the eighth is next.
        int[] after = new int[8];
        for (int i = 0; i < after.Length; i++)
        {
            if (i == 4) hub.ResetSituation();
            hub.Step();
            after[i] = called.Count;
        }
        Assert.Equal([0, 0, 1, 1, 2, 2, 2, 3], after);
    }

    [Fact]
    public void SubscriptionsAreRolledBack()
    {
        hub.SetPiece.Add(First);
        hub.SetPiece.Add(Second);
        hub.AtkDefState.Add(Poll);
        // After two steps the poll is due in the next one, so the single step after each restore
        // must run it.
        hub.Step();
        hub.Step();
        hub.TakeSnapshot();
        hub.SetPiece.Remove(First);
        hub.SetPiece.Add(First);
        hub.RageInspect.Add(Poll);
        hub.Step();
        for (int i = 0; i < 2; i++)
        {
            called.Clear();
            hub.RestoreSnapshot(true);
            hub.Raise(MatchEventKind.SetPiece);
            hub.Step();
            Assert.Equal(["first", "second", "poll"], called);
        }
    }
}
