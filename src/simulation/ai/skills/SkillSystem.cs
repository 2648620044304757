using System.Text;
using System.Xml;

namespace Simulation;

public delegate void SkillHandler();

/// <summary>One skill, despite the name: its timers, and the events through which it acts. Base of players' techniques, their
/// personal skills and the strategy skills of a team. Times are ms of live play; 0: not set.</summary>
public abstract partial class SkillSystem : Undoable
{
    const int kInputButtons = (int)InputButton.Direction + 1;

    public readonly int skillId;
    public readonly EventFileKind sourceKind;
    [Scratch] protected readonly MatchSimulation match;
    [Scratch] protected readonly MatchTeam team;
    /// <summary>The owner. For a team's skill, the player who completed the latest routine, or null before the first
    /// one.</summary>
    protected MatchPlayer? player;

    // From the tables
    /// <summary>Text key of the skill's name.</summary>
    public string displayName = "";
    public string icon = "";
    /// <summary>Colour of the skill's rank, for the screen.</summary>
    public FloatColor color = ColorConst.White;
    public int triggerType;
    /// <summary>Kind of step that the skill counts as in a tactic routine.</summary>
    public SkillPlayKind playKind;
    public PlayerActionType actionType;
    /// <summary>Stamina that the skill requires: [minimum points, minimum percentage, maximum percentage].</summary>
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
    /// <summary>Time until which the owner cannot use each button, inclusive.</summary>
    readonly ulong[] inputLocks = new ulong[kInputButtons];
    /// <summary>Index of the player found by `SkillBehaviourKind.FindTeammate`. 0: none.</summary>
    int foundTeammateIndex;
    int eventFrameCount;
    /// <summary>Energy of the tactic routine that triggered the skill.</summary>
    protected SFix routinePower;
    [NoSnapshot] bool released;

    /// <summary>Handlers that run once at the end of the active phase, and those that run in every step.</summary>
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

    /// <summary>Position among its owner's skills: 1 for the personal skill, followed by his techniques.</summary>
    public int SlotIndex { get; private set; }
    public void SetSlotIndex(int index) => SlotIndex = index;

    /// <summary>Sets the values from the skill's table row. Returns false if the row is invalid. The skill then never
    /// fires.</summary>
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

    /// <summary>Loads the skill's events from its file, which may come from a server. If the file is invalid, the skill never
    /// fires.</summary>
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

    /// <summary>Whether the skill prevents its owner from using this button.</summary>
    public bool IsInputLocked(InputButton button) => inputLocks[(int)button] is var end and not 0 && end >= match.GetMatchClock();

    public bool IsReady()
    {
        if (cooldownEnd == 0) return true;
        if (cooldownEnd > match.GetMatchClock()) return false;
        Clear();
        cooldownEnd = 0;
        return true;
    }

    /// <summary>Returns the remaining cooldown for the UI: 1 right after activation, falling to 0 when the skill is ready
    /// again.</summary>
    public float GetCooldownProgress()
    {
        ulong now = match.GetMatchClock();
        if (cooldownEnd <= now) return 0;
        // When a match starts again from the beginning, skills have no initial cooldown.
        bool hasFired = activeStart != 0 || initialCooldownMs == 0;
        return (cooldownEnd - now) / (hasFired ? cooldownMs : (float)initialCooldownMs);
    }

    /// <summary>Returns the rest of the active phase for the UI: 1 right after activation, falling to 0 at the end.</summary>
    public float GetActiveProgress()
    {
        ulong now = match.GetMatchClock();
        return activeEnd <= now || activeTimeMs == 0 ? 0 : (activeEnd - now) / (float)activeTimeMs;
    }

    /// <summary>Whether the UI highlights the skill's button.</summary>
    public bool IsButtonEnabled() => buttonEnabledUntil > match.GetMatchClock();
    /// <summary>Whether the UI shows a hint on how to use the skill.</summary>
    public bool ShowsUseTips() => useTipsUntil > match.GetMatchClock();

    /// <summary>Activates the skill if it is ready and its conditions are met.</summary>
    public virtual void OnActive()
    {
        if (released || !IsReady()) return;
        var active = FindEvent(MatchEventKind.Active);
        if (active == null)
        {
            MatchDebugLog.Log("{0} 不包含激活事件", skillId); // no activation event
            return;
        }
        if (!CheckConditions(active, null, SpecialMoveCommand.None, PlayerActionType.None, default)) return;
        if (player == null) MatchDebugLog.LogError("找不到当前控制的球员"); // no controlled player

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

    /// <summary>Ends the active phase when its time is over, and calls the handlers for each step. The end counts as reached one
    /// step early: strategy skills are only updated every third step, and so end at most one step late.</summary>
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

    /// <summary>Ends the active phase, and unlocks all inputs.</summary>
    void Clear()
    {
        foundTeammateIndex = eventFrameCount = 0;
        SetActivePhase(false);
        Array.Clear(inputLocks);
    }

    /// <summary>Resets the skill, including its timers, before a match starts again from the beginning.</summary>
    public void ResetState()
    {
        Clear();
        cooldownEnd = activeStart = activeEnd = buttonEnabledUntil = useTipsUntil = 0;
        routinePower = default;
    }

    /// <summary>Ends the active phase before a restart. The timers keep running.</summary>
    public void ResetSituation()
    {
        player?.Skills.SetTimedSkillEffect(null, 0);
        SetActivePhase(false);
        // Locks expire by the match clock, which stands still until the restart is taken, so the taker could never play.
        Array.Clear(inputLocks);
    }

    /// <summary>Ends all subscriptions to match events. An undo may restore them, so a released skill has to ignore the
    /// events.</summary>
    public void Release()
    {
        if (released) return;
        UnsubscribeAll();
        ClearHandlers();
        released = true;
    }
}
