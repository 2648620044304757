namespace Simulation;

/// <summary>A tactic routine that a side can play.</summary>
public sealed class TacticRoutineEntry
{
    /// <summary>A row of `TeamTacticRoutine`.</summary>
    public int id;

    /// <summary>Two codes in one, in hundreds and ones, that a skill event must match.</summary>
    public int condition;
    public Config.TeamTacticRoutineDefine define = new();
    public FloatColor color;
}

/// <summary>The routine that a side has just completed, with those who took part, for the score board.</summary>
public sealed class TacticRoutineInfo
{
    public int teamId;
    public string name = "";
    public SFix power;
    public readonly List<string> portraits = [];
    public readonly List<string> names = [];
    /// <summary>By the id that no other man of his side has.</summary>
    public readonly List<int> playerIds = [];
    public readonly List<SFix> energies = [];

    /// <summary>For each player a row of the skill list, 0 for none.</summary>
    public readonly List<int> skills = [];

    /// <summary>Shown from this ms of live play on; 0: there is nothing to show.</summary>
    public ulong activationTime;
    public bool pending;
    public short routineType;

    public void Clear()
    {
        portraits.Clear();
        names.Clear();
        playerIds.Clear();
        energies.Clear();
        skills.Clear();
        activationTime = 0;
        pending = false;
        routineType = 0;
    }
}
