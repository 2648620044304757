namespace Simulation;

/// <summary>Named parameters that could change how every match plays. None of them is set, so all callers get their own default
/// values.</summary>
public sealed class TacticParamSet
{
    static readonly TacticParamSet instance = new();

    readonly TacticParamTable paramTable = new();

    public static TacticParamSet GetInstance() => instance;

    public TacticParamTable GetParamTable() => paramTable;

    public bool IsEnabledA() => true;
    /// <summary>Whether players' decisions are logged.</summary>
    public bool IsDebugLogEnabled() => MatchDebugLog.IsOn;
}
