namespace Simulation;

/// <summary>Kinds of key steps (see `KeyStepInfo`).</summary>
public enum SkillPlayKind { None, Pass, Dribble, Shot }

/// <summary>A key step: a pass, dribble or shot that counts towards a team's tactic routines. Immutable, so snapshots and views
/// can share it.</summary>
public sealed record KeyStepInfo
{
    public string playerName { get; init; } = "";
    public string headIcon { get; init; } = "";
    public int playerId { get; init; }
    public FixVector3 position { get; init; }
    public int areaIndex { get; init; }

    /// <summary>The receiver of a pass. All 0 if there is none.</summary>
    public int targetPlayerId { get; init; }
    public int targetAreaIndex { get; init; }
    public int targetRoleId { get; init; }

    /// <summary>The skill that was used for this key step, or 0.</summary>
    public int skillId { get; init; }

    /// <summary>Time of the key step, in ms of live play.</summary>
    public ulong stepTime { get; init; }
    public PlayerActionType actionType { get; init; }
    public SkillPlayKind stepKind { get; init; }
    public SFix energy { get; init; }
}

/// <summary>A tactic routine that a team can play.</summary>
public sealed class TacticRoutineEntry
{
    /// <summary>Row of the table `TeamTacticRoutine`.</summary>
    public int id;

    /// <summary>Identifies the routine in skill events: its group, plus 100 times its pool.</summary>
    public int condition;
    public Config.TeamTacticRoutineDefine define = new();
    public FloatColor color;
}

/// <summary>The routine that a team has just completed, and the players who took part. For the scoreboard.</summary>
public sealed class TacticRoutineInfo
{
    public int teamId;
    public string name = "";
    public SFix power;
    public readonly List<string> portraits = [];
    public readonly List<string> names = [];
    /// <summary>Database ids, which are unique within a team.</summary>
    public readonly List<int> playerIds = [];
    public readonly List<SFix> energies = [];

    /// <summary>The skill that each player used: a row of the skill list, or 0.</summary>
    public readonly List<int> skills = [];

    /// <summary>When the routine is shown, in ms of live play. 0: there is nothing to show.</summary>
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
