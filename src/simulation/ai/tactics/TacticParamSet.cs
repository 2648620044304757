namespace Simulation;

/// <summary>Named numbers that would change how every match plays. None is set, so whoever asks gets the default he brings
/// along.</summary>
public sealed class TacticParamSet
{
    static readonly TacticParamSet instance = new();

    readonly TacticParamTable paramTable = new();

    public static TacticParamSet GetInstance() => instance;

    public TacticParamTable GetParamTable() => paramTable;

    // Two switches that nobody turns.
    public bool IsEnabledA() => true;
    public bool IsDebugLogEnabled() => false;
}
