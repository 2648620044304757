namespace Simulation;

/// <summary>Named numbers that would change how every match plays. None is set, so whoever asks gets the default he brings
/// along.</summary>
public sealed class TacticParamSet
{
    static readonly TacticParamSet instance = new();

    readonly TacticParamTable paramTable = new();

    public static TacticParamSet GetInstance() => instance;

    public TacticParamTable GetParamTable() => paramTable;

    /// <summary>A switch that nobody turns.</summary>
    public bool IsEnabledA() => true;
    /// <summary>Somebody wants to read why players do what they do.</summary>
    public bool IsDebugLogEnabled() => MatchDebugLog.IsOn;
}
