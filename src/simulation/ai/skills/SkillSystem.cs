using System.Text;
using System.Xml;

namespace Simulation;

public delegate void SkillHandler();

/// <summary>A skill: its timers and the events that make it act. Players' techniques, their personal skill and the strategy
/// skills of a side are kinds of it. Times are ms of live play; 0: not set.</summary>
public abstract partial class SkillSystem : Undoable
{
    const int kInputButtons = (int)InputButton.Direction + 1;

    public readonly int skillId;
    public readonly EventFileKind sourceKind;
    [Scratch] protected readonly MatchSimulation match;
    [Scratch] protected readonly MatchTeam team;
    /// <summary>Of a side's skill: who completed the latest routine, nobody before the first.</summary>
    protected MatchPlayer? player;

    // From the tables
    /// <summary>Key of its name.</summary>
    public string displayName = "";
    public string icon = "";
    /// <summary>Of its rank, for what stands for it on the screen.</summary>
    public FloatColor color = ColorConst.White;
    public int triggerType;
    /// <summary>What it counts as in a tactic routine.</summary>
    public SkillPlayKind playKind;
    public PlayerActionType actionType;
    /// <summary>[least points, least and greatest percent] of stamina.</summary>
    IReadOnlyList<int> rageRequire = [];
    protected IReadOnlyList<int> tacticEnergyFactor = [];
    ulong initialCooldownMs;
    protected int cooldownMs;
    int activeTimeMs;

    ulong cooldownEnd;
    ulong activeStart;
    ulong activeEnd;
    ulong buttonEnabledUntil;
    ulong useTipsUntil;
    /// <summary>Up to then, inclusive, its owner may not use that button.</summary>
    readonly ulong[] inputLocks = new ulong[kInputButtons];
    /// <summary>0: none.</summary>
    int foundTeammateIndex;
    int eventFrameCount;
    /// <summary>Of the tactic routine that set it off.</summary>
    protected SFix routinePower;
    [ByHand] bool released;

    /// <summary>Called once when the active phase ends, and in every step.</summary>
    readonly TriggerList<SkillHandler> activeEndHandlers = new(), stepHandlers = new();

    [Scratch] readonly List<MatchPlayer> targets = new(22);
    [Scratch] readonly List<SFix> targetValues = new(22);

    protected SkillSystem(int skillId, MatchTeam team, MatchPlayer? player, EventFileKind sourceKind)
    {
        this.skillId = skillId;
        this.team = team;
        this.player = player;
        this.sourceKind = sourceKind;
        match = team.GetMatch();
    }

    /// <summary>Its place among its owner's skills: 1 the personal one, then his techniques.</summary>
    public int SlotIndex { get; private set; }
    public void SetSlotIndex(int index) => SlotIndex = index;

    /// <summary>False when the row is no use: then the skill stays and never fires.</summary>
    protected bool Configure(string name, string icon, string colour, int triggerType, List<int> type, List<int> rageRequire,
        List<int> energy, int initCD, int CD, int activeTime)
    {
        displayName = name;
        this.icon = icon;
        color = ColorConst.GetColor(colour);
        this.triggerType = triggerType;
        if (type.Count < 2 || type.Count > 2 && sourceKind == EventFileKind.Skill)
        {
            MatchDebugLog.Log("技能 {0} Type 字段 错误", skillId); // wrong type
            return false;
        }
        playKind = (SkillPlayKind)type[0];
        actionType = (PlayerActionType)type[1];
        this.rageRequire = rageRequire;
        tacticEnergyFactor = energy;
        initialCooldownMs = (ulong)(initCD * 1000L);
        cooldownMs = CD * 1000;
        activeTimeMs = activeTime;
        cooldownEnd = initialCooldownMs + match.GetMatchClock();
        return true;
    }

    /// <summary>The file may have come from a server: with a faulty one the skill stays and never fires.</summary>
    protected void LoadEvents()
    {
        string file = MatchXmlDefinitions.GetEventFileName(skillId, sourceKind);
        if (!match.Options.SkillFiles.TryGetValue(Path.GetFileNameWithoutExtension(file), out string? text)) return;
        try
        {
            var elements = MatchXmlDefinitions.LoadXmlRoot(Encoding.UTF8.GetBytes(text)).GetElementsByTagName("Event");
            events = MatchXmlDefinitions.ParseEvents(player, [.. elements.OfType<XmlElement>()], skillId)?.ToArray() ?? [];
        }
        catch (XmlException fault)
        {
            MatchDebugLog.LogError($"{file}: {fault.Message}");
        }
        foreach (var e in events)
        {
            BuildAreaFlags(e);
            eventStates.Add(new());
        }
        changesSpecialStats =
            events.Any(e => e.Actions?.Exists(action => action.ID == (int)SkillBehaviourKind.SpecialPropertyFake) == true);
        SubscribeEvents(true);
    }

    public bool IsActive() => activeEnd != 0 && activeEnd >= match.GetMatchClock();

    /// <summary>The skill keeps its owner from using that button.</summary>
    public bool IsInputLocked(InputButton button) => inputLocks[(int)button] is var end and not 0 && end >= match.GetMatchClock();

    public bool IsReady()
    {
        if (cooldownEnd == 0) return true;
        if (cooldownEnd > match.GetMatchClock()) return false;
        Clear();
        cooldownEnd = 0;
        return true;
    }

    /// <summary>For the panels: 1 just fired, 0 ready.</summary>
    public float GetCooldownProgress()
    {
        ulong now = match.GetMatchClock();
        if (cooldownEnd <= now) return 0;
        // In a match played again nothing rests at its start: it may fire at once.
        bool hasFired = activeStart != 0 || initialCooldownMs == 0;
        return (cooldownEnd - now) / (hasFired ? cooldownMs : (float)initialCooldownMs);
    }

    /// <summary>For the panels: what is left while it is at work, 1 just fired.</summary>
    public float GetActiveProgress()
    {
        ulong now = match.GetMatchClock();
        return activeEnd <= now || activeTimeMs == 0 ? 0 : (activeEnd - now) / (float)activeTimeMs;
    }

    /// <summary>For the panels: its button lights up, and a hint shows.</summary>
    public bool IsButtonEnabled() => buttonEnabledUntil > match.GetMatchClock();
    public bool ShowsUseTips() => useTipsUntil > match.GetMatchClock();

    /// <summary>Fires, if it is ready and its own conditions allow it.</summary>
    public virtual void OnActive()
    {
        if (released || !IsReady()) return;
        var active = FindEvent(MatchEventKind.Active);
        if (active == null)
        {
            MatchDebugLog.Log("{0} 不包含激活事件", skillId); // no event sets it off
            return;
        }
        if (!CheckConditions(active, null, SpecialMoveCommand.None, PlayerActionType.None, default)) return;
        if (player == null) MatchDebugLog.LogError("找不到当前控制的球员"); // nobody is steered

        StartActiveTimers();
        RunBehaviours(active, null, player, SpecialMoveCommand.None, default);
        SetActivePhase(true);
    }

    void StartActiveTimers()
    {
        ulong now = match.GetMatchClock();
        cooldownEnd = now + (ulong)cooldownMs;
        activeStart = now;
        activeEnd = now + (ulong)activeTimeMs;
        buttonEnabledUntil = 0;
    }

    /// <summary>Strategy skills come here every third step only: the end counts as reached one step early and is never
    /// missed.</summary>
    public void Step()
    {
        if (activeEnd != 0 && activeEnd <= match.GetMatchClock() + GameDefines.kLogicFrameTime)
        {
            activeEnd = 0;
            Clear();
            foreach (SkillHandler handler in activeEndHandlers.Handlers) handler();
        }
        foreach (SkillHandler handler in stepHandlers.Handlers) handler();
    }

    public void AddActiveEndHandler(SkillHandler handler) => activeEndHandlers.Add(handler);
    public void RemoveActiveEndHandler(SkillHandler handler) => activeEndHandlers.Remove(handler);
    public void AddStepHandler(SkillHandler handler) => stepHandlers.Add(handler);
    public void RemoveStepHandler(SkillHandler handler) => stepHandlers.Remove(handler);

    public void ClearHandlers()
    {
        activeEndHandlers.Clear();
        stepHandlers.Clear();
    }

    /// <summary>The active phase is over.</summary>
    void Clear()
    {
        foundTeammateIndex = eventFrameCount = 0;
        SetActivePhase(false);
        Array.Clear(inputLocks);
    }

    /// <summary>Before a match that begins anew.</summary>
    public void ResetState()
    {
        Clear();
        cooldownEnd = activeStart = activeEnd = buttonEnabledUntil = useTipsUntil = 0;
        routinePower = default;
    }

    /// <summary>Before a restart; the timers run on.</summary>
    public void ResetSituation()
    {
        player?.Skills.SetTimedSkillEffect(null, 0);
        SetActivePhase(false);
        // They end by the clock, which waits until the restart is taken: the taker could not play.
        Array.Clear(inputLocks);
    }

    /// <summary>An undo may bring back who listened to match events: a released skill no longer answers.</summary>
    public void Release()
    {
        if (released) return;
        UnsubscribeAll();
        ClearHandlers();
        released = true;
    }
}
