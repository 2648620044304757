namespace Simulation;

/// <summary>Limits how many skill events can trigger one another. With a faulty skill file they might do so endlessly; then the
/// whole chain is stopped. The number of events per step is limited, too, so that a step does not take too long.</summary>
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

    /// <summary>Starts to count the events of a step. Called before each half of a step, because a match can resume between the
    /// halves after an undo.</summary>
    public void BeginHalfStep() => inStep = 0;

    /// <summary>Registers an event that is about to run. Returns false if it must not run.</summary>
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
            $"{skill.sourceKind} {skill.skillId}, event \"{define.Name}\": skill events trigger one another endlessly.");
        return false;
    }

    public void Leave()
    {
        if (--depth > 0) return;
        broken = false;
        events = 0;
    }

    /// <summary>Returns empty lists for the current event. No other event writes to them before it has finished.</summary>
    public void GetRageLists(out List<MatchPlayer> targets, out List<SFix> amounts)
    {
        targets = this.targets[depth];
        amounts = this.amounts[depth];
        targets.Clear();
        amounts.Clear();
    }
}
