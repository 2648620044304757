namespace Simulation;

/// A tactic routine that a side can play.
public sealed class TacticRoutineEntry
{
    /// A row of `TeamTacticRoutine`.
    public int id;

    /// Two codes in one, in hundreds and ones, that a skill event must match.
    public int condition;
    public Config.TeamTacticRoutineDefine define = new();
    public FloatColor color;
}

/// The routine that a side has just completed, with those who took part, for the score board.
public sealed class TacticRoutineInfo
{
    public int teamId;
    public string name = "";
    public SFix power;
    public readonly List<string> portraits = [];
    public readonly List<string> names = [];
    /// By the id that no other man of his side has.
    public readonly List<int> playerIds = [];
    public readonly List<SFix> energies = [];

    /// For each player a row of the skill list, 0 for none.
    public readonly List<int> skills = [];

    /// Shown from this ms of live play on; 0: there is nothing to show.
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
