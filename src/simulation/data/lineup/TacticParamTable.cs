using System.Globalization;

namespace Simulation;

/// <summary>A team's tactic parameters. Their names are the keys in a `TacticParamTable`.</summary>
public enum TeamTacticParam
{
    DribbleCenterMagnet,
    DribbleOffensiveness,
    OffenseOwnHalfFactor,
    DefenseOwnHalfFactor,
    OffenseSideFocusStrength,
    DefenseSideFocusStrength,
    OffenseDepthFactor,
    DefenseDepthFactor,
    OffenseWidthFactor,
    DefenseWidthFactor,
    OffenseMidfieldFocus,
    DefenseMidfieldFocus,
    OffenseMidfieldFocusStrength,
    DefenseMidfieldFocusStrength,
    OffenseMicroFocusStrength,
    DefenseMicroFocusStrength,
    Count,
}

/// <summary>Named values, some stored as text and some as numbers. The two sets are independent.</summary>
public sealed class TacticParamTable
{
    readonly Dictionary<string, string> texts = new(StringComparer.Ordinal);
    readonly Dictionary<string, SFix> numbers = new(StringComparer.Ordinal);

    public SFix GetFix(string name, SFix? fallback = null) =>
        numbers.TryGetValue(name, out SFix value) ? value : fallback.GetValueOrDefault();

    public int GetInt(string name, int fallback) =>
        texts.TryGetValue(name, out string? text) ? int.Parse(text, CultureInfo.InvariantCulture) : fallback;

    public void SetFix(string name, SFix value) => numbers[name] = value;

    public void SetText(string name, string value) => texts[name] = value;

    public Dictionary<string, string> GetTextEntries() => texts;

    public void ClearText() => texts.Clear();

    public void CopyFrom(TacticParamTable source) => CopyPlan.CopyAll(source, this);
}
