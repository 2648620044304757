using System.Reflection;

namespace Simulation.Tests;

/// <summary>Matches with the real squads, and what they said.</summary>
static class TestMatch
{
    public static MatchSimulation New(Func<MatchOptions, MatchOptions>? change = null)
    {
        var options = TestContent.Options() with { TickRate = 30 };
        return new MatchSimulation(change?.Invoke(options) ?? options, TestContent.LineUp("redmoor"),
            TestContent.LineUp("bluehaven"));
    }

    /// <summary>The ball rolls; no restart is under way.</summary>
    public static MatchSimulation InPlay(Func<MatchOptions, MatchOptions>? change = null)
    {
        var match = New(change);
        match.SetPeriod(MatchPeriod.FirstHalf);
        match.SetHoldFlag();
        return match;
    }

    public static void Step(this MatchSimulation match, int steps)
    {
        for (int i = 0; i < steps; i++)
        {
            match.Pace.AdvanceUnwatched();
            match.ApplyFrameInput();
            match.Step();
        }
    }

    public static List<MatchSignal> TakeSignals(this MatchSimulation match)
    {
        var log = new SignalLog();
        match.View.DispatchQueued(log);
        return log.Signals;
    }
}

sealed class SignalLog : IMatchView
{
    public List<MatchSignal> Signals { get; } = [];
    public void Show(in MatchSignal signal) => Signals.Add(signal);
}

static class Same
{
    /// <summary>The whole message, not its first fifty letters.</summary>
    public static void Matches(string? difference) => Assert.True(difference == null, difference);
}

/// <summary>Fields that nobody sets from outside, for moments that would take long to play up to.</summary>
static class Hidden
{
    public static void SetHidden(this object target, string field, object? value) => Find(target, field).SetValue(target, value);
    public static T GetHidden<T>(this object target, string field) => (T)Find(target, field).GetValue(target)!;

    static FieldInfo Find(object target, string field) =>
        target.GetType().GetField(field, BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.Instance)
        ?? throw new MissingFieldException(target.GetType().Name, field);
}
