namespace Simulation;

public sealed partial class MatchScratch
{
    public readonly List<MatchPlayer> candidatePlayers = new(11);
    public readonly List<MatchPlayer> behindPlayers = new(11);
    public readonly List<MatchPlayer> acrossPlayers = new(11);
    public readonly SkillChain skillChain = new();
}

/// <summary>Skill events that set off one another inside one step. A faulty file can make them go round in circles, or each of
/// them set off all others; then the whole chain stops. Nor may many such chains make a step last longer than it is.</summary>
[Scratch]
public sealed class SkillChain
{
    const int kMaxDepth = 16, kMaxEvents = 400, kMaxInStep = 1500;

    int depth, events, inStep;
    bool broken;
    readonly List<MatchPlayer>[] targets = new List<MatchPlayer>[kMaxDepth + 1];
    readonly List<SFix>[] amounts = new List<SFix>[kMaxDepth + 1];

    public SkillChain()
    {
        for (int i = 0; i <= kMaxDepth; i++)
        {
            targets[i] = new(22);
            amounts[i] = new(22);
        }
    }

    /// <summary>Before each half of a step: a step that was taken back has its second half alone before it.</summary>
    public void BeginHalfStep() => inStep = 0;

    /// <summary>False: the event must not run.</summary>
    public bool Enter(SkillSystem skill, SkillDefine define)
    {
        if (broken || inStep >= kMaxInStep) return false;
        inStep++;
        if (depth < kMaxDepth && events < kMaxEvents)
        {
            depth++;
            events++;
            return true;
        }
        broken = true;
        MatchDebugLog.LogError(
            $"{skill.sourceKind} {skill.skillId}, event \"{define.Name}\": skill events set off one another without end.");
        return false;
    }

    public void Leave()
    {
        if (--depth > 0) return;
        broken = false;
        events = 0;
    }

    /// <summary>Lists that nobody else writes into until the event that asks for them is over.</summary>
    public void GetRageLists(out List<MatchPlayer> targets, out List<SFix> amounts)
    {
        targets = this.targets[depth];
        amounts = this.amounts[depth];
        targets.Clear();
        amounts.Clear();
    }
}
