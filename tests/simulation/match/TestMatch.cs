using System.Reflection;

namespace Simulation.Tests;

/// <summary>Creates matches with the game's squads, and collects their signals.</summary>
static class TestMatch
{
    public static MatchSimulation New(Func<MatchOptions, MatchOptions>? change = null)
    {
        var options = TestContent.Options() with { TickRate = 30 };
        return new MatchSimulation(change?.Invoke(options) ?? options, TestContent.LineUp("redmoor"),
            TestContent.LineUp("bluehaven"));
    }

    /// <summary>Returns a match in open play.</summary>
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
            match.Pace.SkipToNextStep();
            match.ApplyFrameInput();
            match.Step();
        }
    }

    public static List<MatchSignal> TakeSignals(this MatchSimulation match)
    {
        var log = new SignalLog();
        match.Signals.DispatchQueued(log);
        return log.Signals;
    }
}

sealed class SignalLog : IMatchView
{
    public List<MatchSignal> Signals { get; } = [];
    public void Show(in MatchSignal signal) => Signals.Add(signal);
}

static class Expect
{
    /// <summary>Expects no difference. Unlike `Assert.Null`, this shows the whole text if there is one.</summary>
    public static void NoDifference(string? difference) => Assert.True(difference == null, difference);
}

/// <summary>Access to private fields and property setters, for situations that would take long to reach by playing.</summary>
static class PrivateFields
{
    public static void SetPrivate(this object target, string field, object? value) => Find(target, field).SetValue(target, value);
    public static T GetPrivate<T>(this object target, string field) => (T)Find(target, field).GetValue(target)!;

    static FieldInfo Find(object target, string name)
    {
        const BindingFlags all = BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.Instance;
        for (Type? type = target.GetType(); type != null; type = type.BaseType)
            if ((type.GetField(name, all) ?? type.GetField($"<{name}>k__BackingField", all)) is { } field) return field;
        throw new MissingFieldException(target.GetType().Name, name);
    }
}
