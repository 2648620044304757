namespace Simulation;

/// <summary>Parameters of the gameplay by name. None of them is set, so all callers use their own default values.</summary>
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
