using Simulation;

namespace Content;

/// <summary>Checks what the game takes for granted about its tables: rows that it looks up by name or number, and references
/// between rows.</summary>
static class TableCheck
{
    /// <summary>Constants that the game reads without checking that they exist.</summary>
    static readonly string[] requiredConstants =
    [
        "FatigueRecovery", "FatigueSkillDamBias", "FatigueSkillRecBias", "FatigueSprintBias", "FatigueHasPossessionBias",
        "FatigueDamageMinSpeed", "ShotFatigueValid", .. Numbered("CollisionResultFactor", 7), "GoalKeeperCapacityFactor",
        "GoalKeeperScoreFactor", "PersonalDefenseFactor", "DamegePercentRegion", "unadaptRole_devalue",
        .. Numbered("BecomeEasy", 5), .. Numbered("BecomeHard", 4), "rp_defeat_down_value", "rp_defeat_lower_limit",
        "CommitFailureCondition", "ConcedeFailure", "BranchPlayerID", "TeamTacticRoutineStep", "UseTeamTacticRoutineStepMin",
        "TeamTacticRoutineStepMax", "DribbleRoutineTriggerRange", "FrameIndexStrategy", .. Numbered("StrategyFactor", 10),
        "StausThresholdFactor", "StausQuadraticFactor", "RealMatchClubBuff", "RealMatchLeagueBuff", "PVP_X1", "PVP_X2",
        "FunctionSkipMatch", "SkipMatch", "loading_tips_num",
    ];

    static readonly (string Table, int First, int Last)[] requiredRows =
    [
        ("MatchDefine", 1, 1), ("AIConfig", 1, 1), ("PlayerRole", 1, (int)PlayerRole.ST),
        ("PlayerBehaviour", 4, 8), ("PlayfieldArea", 1, 52), ("PlayfieldAreaDefine", 3, 9),
        ("MatchStatistics", 1, 13), ("TeamShirt", 1, 1), ("TeamShirt", 3, 3),
        ("PlayerTechList", 997, 999),
    ];

    /// <summary>Columns that hold IDs of another table.</summary>
    static readonly (string Table, string Column, string Target)[] references =
    [
        ("PlayerRole", "RoleAdapt", "PlayerRole"),
        ("PlayfieldAreaDefine", "Area", "PlayfieldArea"),
        ("PlayfieldAreaDefine", "RoleID", "PlayerRole"),
        ("PlayerSkillList", "BuffID", "PlayerBuff"),
        ("PlayerTechList", "BuffID", "PlayerBuff"),
        ("TeamStrategySkill", "BuffID", "PlayerBuff"),
        ("PlayerBuff", "BuffPropID", "PropertyList"),
        ("TeamBuff", "TeamTacticRoutineGroupID", "TeamTacticRoutineGroup"),
        ("TeamBuff", "ChangeTeamTacticRoutineGroupID", "TeamTacticRoutineGroup"),
        ("TeamTacticRoutineGroup", "RoutineID", "TeamTacticRoutine"),
        ("TeamTacticRoutine", "StrategyID", "TeamStrategySkill"),
        ("TeamTactic", "StrategyID", "TeamStrategy"),
        ("TeamStrategy", "BuffID", "TeamStrategyBuff"),
        ("TeamStrategyBuff", "BuffPropID", "PropertyList"),
        ("CoachTacticRoutine", "PerfectBuff", "TeamBuff"),
        ("CoachTacticRoutine", "CoachTacticRoutine", "TeamTacticRoutineGroup"),
        .. Numbered("RoleRequire", 4).Select(column => ("CoachTacticRoutine", column, "PlayerRole")),
        .. Numbered("SkillRequire", 4).Select(column => ("CoachTacticRoutine", column, "PlayerSkillList")),
        ("CoachTacticRoutine", "KeyProperty1", "PropertyList"),
        ("PlayerTrainingPhase", "PropType", "PropertyList"),
        ("Certificate", "NormalPropType", "PropertyList"),
        ("Certificate", "GoalKeeperPropType", "PropertyList"),
        ("TeamStrategy", "SubType", "TeamStrategy"),
        .. Numbered("Task_", 3).Select(column => ("QualifyMatchStage", column, "RPMatchTask")),
    ];

    /// <summary>Pairs of list columns that must have the same length: properties and their values.</summary>
    static readonly (string Table, string Properties, string Values)[] pairs =
    [
        ("PlayerBuff", "BuffPropID", "BuffPropVal"),
        ("TeamStrategyBuff", "BuffPropID", "BuffPropVal"),
        ("PlayerTrainingPhase", "PropType", "PropValue"),
    ];

    public static void Check(Config.Table table, Faults faults)
    {
        CheckNames(table, faults);
        CheckRows(table, faults);
        CheckLengths(table, faults);
        foreach (Config.MatchDefineDefine match in table.MatchDefine)
            faults.Expect(match.MatchTimeNormal > 0 && 5400 % match.MatchTimeNormal == 0,
                $"tables/MatchDefine.txt: MatchTimeNormal of row {match.ID} does not divide 5400, the seconds on the scoreboard");
        CheckTiles(table, faults);
    }

    static void CheckNames(Config.Table table, Faults faults)
    {
        foreach (string name in requiredConstants)
            faults.Expect(table.C.Exists(row => row.Variable == name), $"tables/C.txt: the constant {name} is missing");
        foreach (Config.CDefine row in table.C)
            faults.Expect(row.Value.Split('|').All(number => SFix.TryParse(number, out _)),
                $"tables/C.txt: {row.Variable} is \"{row.Value}\", not a number");
        foreach (string name in Enum.GetNames<TeamTacticParam>().SkipLast(1))
            faults.Expect(table.TeamTacticValue.Exists(row => row.ValueName == name),
                $"tables/TeamTacticValue.txt: the value {name} is missing");
    }

    static void CheckRows(Config.Table table, Faults faults)
    {
        foreach ((string name, int first, int last) in requiredRows)
        {
            HashSet<int> ids = IDs(table, name);
            for (int id = first; id <= last; id++) faults.Expect(ids.Contains(id), $"tables/{name}.txt: row {id} is missing");
        }
        foreach ((string name, string column, string target) in references)
        {
            HashSet<int> ids = IDs(table, target);
            Config.TableSchema schema = Schema(name);
            foreach (object row in schema.RowsOf(table))
                foreach (int id in schema.Find(column)!.ValuesOf(row))
                    faults.Expect(ids.Contains(id),
                        $"tables/{name}.txt: row {IDOf(schema, row)} refers to {column} {id}, which {target} does not have");
        }
    }

    /// <summary>Checks lists that the game indexes without checking their length.</summary>
    static void CheckLengths(Config.Table table, Faults faults)
    {
        foreach (Config.PlayerBuffDefine buff in table.PlayerBuff)
            faults.Expect(buff.BuffPropID.Count > 0 && buff.PropTransform.Count > 0 && buff.BuffPropTurn.Count > 0,
                $"tables/PlayerBuff.txt: row {buff.ID} needs BuffPropID, PropTransform and BuffPropTurn");
        foreach (Config.PlayerRoleDefine role in table.PlayerRole)
            faults.Expect(role.TacticValue.Count >= (int)TeamTacticParam.Count,
                $"tables/PlayerRole.txt: row {role.ID} needs {(int)TeamTacticParam.Count} numbers in TacticValue");
        foreach (Config.TeamTacticDefine style in table.TeamTactic)
            faults.Expect(style.AIConfig.Count == (int)TeamTacticParam.Count,
                $"tables/TeamTactic.txt: row {style.ID} needs {(int)TeamTacticParam.Count} numbers in AIConfig");
        foreach (Config.TeamTacticRoutineDefine routine in table.TeamTacticRoutine)
        {
            faults.Expect(routine.Step.Count > 4 && table.PlayfieldAreaDefine.Exists(group => group.ID == routine.Step[4]),
                $"tables/TeamTacticRoutine.txt: row {routine.ID} needs the ID of a PlayfieldAreaDefine as its fifth Step");
            faults.Expect(routine.Step.Count > 0 && routine.Step[0] == routine.Type,
                $"tables/TeamTacticRoutine.txt: row {routine.ID} shows the key of its Type, so its first Step must be the same");
        }
        foreach (Config.QualifyMatchStageDefine stage in table.QualifyMatchStage)
        {
            faults.Expect(stage.InitScore.Count == 2,
                $"tables/QualifyMatchStage.txt: row {stage.ID} needs the goals of both teams in InitScore");
            faults.Expect(stage.StartTime.Count > 3 && stage.StartTime[0] is >= 0 and < 120,
                $"tables/QualifyMatchStage.txt: row {stage.ID} needs a minute from 0 to 119 and three more numbers in StartTime");
        }
        foreach ((string name, string properties, string values) in pairs)
            CheckPairs(table, Schema(name), properties, values, faults);
    }

    static void CheckPairs(Config.Table table, Config.TableSchema schema, string properties, string values, Faults faults)
    {
        foreach (object row in schema.RowsOf(table))
        {
            int expected = Count(properties), actual = Count(values);
            faults.Expect(expected == actual,
                $"tables/{schema.Name}.txt: row {IDOf(schema, row)} has {expected} {properties}, but {actual} {values}");

            int Count(string column) => schema.Find(column)!.ValuesOf(row).Cast<int>().Count();
        }
    }

    /// <summary>Checks that each square metre of the pitch belongs to exactly one tile.</summary>
    static void CheckTiles(Config.Table table, Faults faults)
    {
        if (table.MatchDefine.Find(row => row.ID == 1) is not { } pitch) return;
        var owner = new int[pitch.FieldHeight, pitch.FieldWidth];
        foreach (Config.PlayfieldAreaDefine tile in table.PlayfieldArea)
            for (int x = tile.StartX; x < tile.StartX + tile.Width; x++)
                for (int y = tile.StartY; y < tile.StartY + tile.Height; y++)
                {
                    if (x >= 0 && y >= 0 && x < pitch.FieldHeight && y < pitch.FieldWidth && owner[x, y] == 0)
                    {
                        owner[x, y] = tile.ID;
                        continue;
                    }
                    faults.Add($"tables/PlayfieldArea.txt: tile {tile.ID} leaves the pitch or covers another at {x}, {y}");
                    return;
                }
        for (int x = 0; x < pitch.FieldHeight; x++)
            for (int y = 0; y < pitch.FieldWidth; y++)
            {
                if (owner[x, y] != 0) continue;
                faults.Add($"tables/PlayfieldArea.txt: no tile covers {x}, {y}");
                return;
            }
    }

    static Config.TableSchema Schema(string name) => Config.TableSchema.Tables.First(schema => schema.Name == name);

    static int IDOf(Config.TableSchema schema, object row) => schema.Columns[0].ValuesOf(row).Cast<int>().First();

    static HashSet<int> IDs(Config.Table table, string name)
    {
        Config.TableSchema schema = Schema(name);
        return [.. schema.RowsOf(table).Cast<object>().Select(row => IDOf(schema, row))];
    }

    static IEnumerable<string> Numbered(string name, int count) => Enumerable.Range(1, count).Select(number => name + number);
}
