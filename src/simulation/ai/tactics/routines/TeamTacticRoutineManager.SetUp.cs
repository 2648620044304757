namespace Simulation;

// The routines that a team knows, and the energy they give. None of this changes during a match.
public sealed partial class TeamTacticRoutineManager
{
    /// <summary>The only type of routine that needs an opponent close by.</summary>
    const int kDribbleRoutine = 2;

    /// <summary>How line-up, coach and team buffs change the energy of a key step. `before` and `after`: added before and after
    /// the multiplication by `factor`.</summary>
    readonly record struct EnergyModifier(SFix factor, SFix before, SFix after)
    {
        public static readonly EnergyModifier None = new(SFix.kOne, SFix.kZero, SFix.kZero);

        public SFix Apply(SFix energy) => (energy + before) * factor + after;
    }

    int baseChainLength;
    /// <summary>Bonuses of trained groups: by how many key steps the chain may be shorter, and how many stay in it after a
    /// routine was completed.</summary>
    int groupStepReduction, groupStepsKept;
    int maxChainLength;
    int minChainForLevel;
    int dribbleTriggerRange;
    /// <summary>Energy factors by type of routine.</summary>
    [Scratch] readonly SFix[] strategyFactors = new SFix[10];
    bool hasDribbleRoutine;
    /// <summary>Level of the best routine available in each area of the pitch, as seen from the own goal.</summary>
    int[] zoneLevels = [];
    [NoSnapshot] readonly Dictionary<int, EnergyModifier> routineEnergyModifiers = [];
    readonly List<(int routineId, SkillActionSet skill)> strategySkills = [];

    /// <summary>The routines that the team knows, sorted by id, the highest first. They are checked in this order.</summary>
    public List<TacticRoutineEntry> Routines { get; } = [];

    void SetUpRoutines()
    {
        baseChainLength = GameDefines.GetConstant(match.Tables, "TeamTacticRoutineStep");
        minChainForLevel = GameDefines.GetConstant(match.Tables, "UseTeamTacticRoutineStepMin");
        maxChainLength = GameDefines.GetConstant(match.Tables, "TeamTacticRoutineStepMax");
        dribbleTriggerRange = GameDefines.GetConstant(match.Tables, "DribbleRoutineTriggerRange");
        for (int i = 0; i < strategyFactors.Length; i++)
            strategyFactors[i] = new SFix(GameDefines.GetConstant(match.Tables, $"StrategyFactor{i + 1}"), 100);
        zoneLevels = new int[match.Areas.areaCount + 1];

        Dictionary<int, int> replacements = [];
        Dictionary<int, EnergyModifier> groupModifiers = [];
        ReadTeamBuffs(replacements, groupModifiers);

        List<TacticRoutineEntry> learnt = [];
        foreach (int group in GetRoutineGroups()) AddGroup(replacements.GetValueOrDefault(group, group), groupModifiers, learnt);
        StableSort.Sort(learnt, static (a, b) => b.id.CompareTo(a.id));
        foreach (var routine in learnt)
        {
            if (match.Tables.GetTeamTacticRoutineByID(routine.id) is not { } row)
            {
                MatchDebugLog.Log("Table TeamTacticRoutine 不包含ID {0}", routine.id); // no row with this id
                // All later routines are left out, too.
                break;
            }
            routine.define = row;
            AddRoutine(routine);
        }
    }

    List<int> GetRoutineGroups()
    {
        var lineUp = team.GetTeamData();
        List<int> groups = [.. lineUp.perks];
        bool coached = match.GetSecondaryFlag() || match.GetUserSide() == team.GetIndex();
        if (coached && lineUp.GetCoachData(lineUp.onlineCoach[0]) is { SPTactic: > 0 } coach
            && lineUp.CoachTacticRoutine.TryGetValue(coach.SPTactic, out var special) && special.isActived)
            groups.Add(coach.SPTactic);
        return groups;
    }

    void AddGroup(int id, Dictionary<int, EnergyModifier> modifiers, List<TacticRoutineEntry> learnt)
    {
        if (id == 0 || match.Tables.GetTeamTacticRoutineGroupByID(id) is not { } group) return;
        foreach (int routine in group.RoutineID)
        {
            if (modifiers.TryGetValue(id, out var modifier)) routineEnergyModifiers.TryAdd(routine, modifier);
            learnt.Add(new TacticRoutineEntry { id = routine, condition = group.Group + group.RoutinePool * 100 });
        }
        if (group.TeamTacticRoutineStep is not [var lengthBonus, var stepReduction, var stepsKept]) return;
        baseChainLength += lengthBonus;
        groupStepReduction += stepReduction;
        groupStepsKept += stepsKept;
    }

    void AddRoutine(TacticRoutineEntry routine)
    {
        const int areaCondition = 4;
        var row = routine.define;
        routine.color = ColorConst.GetColor(row.Color);
        hasDribbleRoutine |= row.Type == kDribbleRoutine;
        Routines.Add(routine);
        if (row.Step.Count > areaCondition && match.Tables.GetPlayfieldAreaDefineByID(row.Step[areaCondition]) is { } areas)
            foreach (int area in areas.Area)
                if (area > 0 && area < zoneLevels.Length) zoneLevels[area] = Math.Max(zoneLevels[area], row.Type);
        foreach (int skill in row.StrategyID) strategySkills.Add((row.ID, new SkillActionSet(skill, team)));
    }

    /// <summary>Reads the team buffs, which replace groups of routines by others and change the energy of their key
    /// steps.</summary>
    void ReadTeamBuffs(Dictionary<int, int> replacements, Dictionary<int, EnergyModifier> modifiers)
    {
        List<int> buffs = match.Options.TeamBuffID is { Count: > 1 } teamBuffs ? [.. teamBuffs[team.GetIndex()]] : [];
        var coachModifiers = ReadCoachModifiers(buffs);
        foreach (int id in buffs)
        {
            if (match.Tables.GetTeamBuffByID(id) is not { } buff)
            {
                MatchDebugLog.LogError("Error TeamBuff 表不包含 id " + id); // no row with this id
                continue;
            }
            List<int> groups = buff.TeamTacticRoutineGroupID, changes = buff.ChangeTeamTacticRoutineGroupID;
            if (groups.Count != changes.Count && changes.Count > 0)
                MatchDebugLog.LogError("Teambuff 替换的套路组配置错误  teamBuffID = " + id); // wrong groups to replace
            for (int i = 0; i < groups.Count; i++)
            {
                int group = groups[i], target = group;
                // Duplicate id.
                if (modifiers.ContainsKey(group)) MatchDebugLog.LogErrorWithTime("Error teamBuff 包含重复id {0}", group);
                if (groups.Count == changes.Count)
                {
                    target = changes[i];
                    if (!replacements.TryAdd(group, target))
                        // A group that is replaced twice.
                        MatchDebugLog.LogError("Teambuff 表包含重复的perkID需要替换  teamBuffID = " + id);
                }
                if (match.Options.TacticRoutineGroupAddParam?.GetValueOrDefault(id) is [var factor, var before, var after])
                    modifiers.TryAdd(target, new(factor, before, after));
                if (coachModifiers.TryGetValue(group, out var modifier)) modifiers.TryAdd(target, modifier);
            }
        }
    }

    /// <summary>Reads the energy modifiers from the coach's training, by group. Perfectly trained groups also add a team
    /// buff.</summary>
    Dictionary<int, EnergyModifier> ReadCoachModifiers(List<int> buffs)
    {
        Dictionary<int, EnergyModifier> modifiers = [];
        var lineUp = team.GetTeamData();
        int coach = lineUp.onlineCoach[0];
        if (coach == 0) return modifiers;
        // Sorted by id, so that both machines of an online match get the same list.
        foreach (var (group, trained) in lineUp.CoachTacticRoutine.OrderBy(static entry => entry.Key))
        {
            if (trained.IsPerfectActived
                && match.Tables.GetCoachTacticRoutineByID(coach * 10000 + group) is { PerfectBuff: > 0 } row)
                buffs.Add(row.PerfectBuff);
            if (!trained.isActived) continue;
            SFix percent = SFix.kZero, after = SFix.kZero;
            for (int i = 0; i < trained.AddPerkValue.Length; i++)
            {
                percent += trained.AddPerkValue[i];
                after += trained.SkillAddPerkPower[i];
            }
            if (percent > SFix.kZero || after > SFix.kZero) modifiers[group] = new(percent / 100, SFix.kZero, after);
        }
        return modifiers;
    }
}
