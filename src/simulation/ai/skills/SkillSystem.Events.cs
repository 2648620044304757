using System.Runtime.InteropServices;

namespace Simulation;

// Connects match events to the events of a skill, and the events of a skill to one another.
public abstract partial class SkillSystem
{
    [Scratch] SkillDefine[] events = [];
    /// <summary>State of each event in `events`, at the same index.</summary>
    readonly List<SkillEventState> eventStates = new();
    [Scratch] bool changesSpecialStats;

    /// <summary>Whether the skill is in its active phase. Events that belong to this phase are ignored outside of it.</summary>
    bool isInActivePhase;

    static bool BelongsToActivePhase(SkillDefine e) => e.HasIsActiveCondition || e.ID == (int)MatchEventKind.PerfectActive;

    /// <summary>Begins or ends the active phase. In either case, resets how often each event has fired.</summary>
    void SetActivePhase(bool value)
    {
        isInActivePhase = value;
        if (!value && changesSpecialStats) player?.CacheSpecialStats();
        foreach (var e in events)
            if (e.PreEvent != 0) StateOf(e) = new();
    }

    ref SkillEventState StateOf(SkillDefine e) => ref CollectionsMarshal.AsSpan(eventStates)[e.Order];

    /// <summary>Whether match events can trigger this skill event at the moment. Some kinds always react.</summary>
    bool IsListening(SkillDefine e) =>
        (MatchEventKind)e.ID is MatchEventKind.ClickButton or MatchEventKind.AtkDefState or MatchEventKind.RageInspect
            or MatchEventKind.LineCollision
        || e.PreEvent != 0 && (isInActivePhase || !BelongsToActivePhase(e));

    /// <summary>Subscribes to the kinds of match events that the skill reacts to, or unsubscribes from them.</summary>
    void SubscribeEvents(bool on)
    {
        ulong subscribed = 0;
        foreach (var e in events)
        {
            // The message says: the XML file has no `PreEvent` for this event.
            if (e.PreEvent == 0) MatchDebugLog.Log("skillorTalent {0}  {1} XML配置文件 事件{2}不包含PreEvent", sourceKind, skillId, e.ID);
            if (e.PreEvent == 0 || e.ID is < 0 or > 63 || (subscribed & 1ul << e.ID) != 0) continue;
            subscribed |= 1ul << e.ID;
            SubscribeEvent((MatchEventKind)e.ID, on);
        }
    }

    void UnsubscribeAll() => SubscribeEvents(false);

    void SubscribeEvent(MatchEventKind kind, bool on)
    {
        var hub = match.Events;
        switch (kind)
        {
            case MatchEventKind.BallOwnerInDistance: Set(hub.BallOwnerInDistance, OnBallOwnerInDistance, on); break;
            case MatchEventKind.ClickButton: Set(hub.ClickButton, CheckButtonActive, on); break;
            case MatchEventKind.TouchBall: Set(hub.TouchBall, OnTouchBall, on); break;
            case MatchEventKind.BallOwnerSwitch: Set(hub.BallOwnerSwitch, OnBallOwnerSwitch, on); break;
            case MatchEventKind.BallOwnerTeamSwitch: Set(hub.BallOwnerTeamSwitch, OnBallOwnerTeamSwitch, on); break;
            case MatchEventKind.GoalEvent: Set(hub.GoalEvent, OnGoal, on); break;
            case MatchEventKind.BodyCollision: Set(hub.BodyCollision, OnBodyCollision, on); break;
            case MatchEventKind.OwnBehavior: Set(hub.OwnBehavior, OnOwnBehavior, on); break;
            case MatchEventKind.OtherBehavior: Set(hub.OtherBehavior, OnOtherBehavior, on); break;
            case MatchEventKind.AtkDefState: Set(hub.AtkDefState, OnAtkDefState, on); break;
            case MatchEventKind.ShotSccess: Set(hub.ShotSccess, OnShotSuccess, on); break;
            case MatchEventKind.RageInspect: Set(hub.RageInspect, OnRageInspect, on); break;
            case MatchEventKind.PasssSccess: Set(hub.PasssSccess, OnPassSuccess, on); break;
            case MatchEventKind.DefenseSccess: Set(hub.DefenseSccess, OnDefenseSuccess, on); break;
            case MatchEventKind.HeaderSccess: Set(hub.HeaderSccess, OnHeaderSuccess, on); break;
            case MatchEventKind.SaveSccess: Set(hub.SaveSccess, OnSaveSuccess, on); break;
            case MatchEventKind.PiercedEvent: Set(hub.PiercedEvent, OnPierced, on); break;
            case MatchEventKind.StartStrategy: Set(hub.StartStrategy, OnStartStrategy, on); break;
            case MatchEventKind.CenterKickOff: Set(hub.CenterKickOff, OnCenterKickOff, on); break;
            case MatchEventKind.EndStrategy: Set(hub.EndStrategy, OnEndStrategy, on); break;
            case MatchEventKind.BodyCollisionSP: Set(hub.BodyCollisionSP, OnBodyCollisionSP, on); break;
            case MatchEventKind.RoutineActivated: Set(hub.RoutineActivated, OnRoutineActivated, on); break;
            case MatchEventKind.RageChange: Set(hub.RageChange, OnRageChange, on); break;
            case MatchEventKind.ConstantBuff: Set(stepHandlers, OnConstantBuff, on); break;
            case MatchEventKind.ActiveTimeEnd: Set(activeEndHandlers, OnActiveTimeEnd, on); break;
            case MatchEventKind.AnimationBegin when player != null && on: player.AnimationStarted += OnAnimationBegin; break;
            case MatchEventKind.AnimationBegin when player != null: player.AnimationStarted -= OnAnimationBegin; break;
            case MatchEventKind.AnimationEnd when player != null && on: player.AnimationEnded += OnAnimationEnd; break;
            case MatchEventKind.AnimationEnd when player != null: player.AnimationEnded -= OnAnimationEnd; break;
            case MatchEventKind.LineCollision when player != null && on: player.LineCollided += OnLineCollision; break;
            case MatchEventKind.LineCollision when player != null: player.LineCollided -= OnLineCollision; break;
        }

        static void Set<T>(TriggerList<T> list, T handler, bool on) where T : Delegate
        {
            if (on) list.Add(handler);
            else list.Remove(handler);
        }
    }

    void OnBallOwnerInDistance(MatchPlayer? other) => DoEvent(MatchEventKind.BallOwnerInDistance, other);
    void OnTouchBall(MatchPlayer? other, SpecialMoveCommand move) => DoEvent(MatchEventKind.TouchBall, other, move);
    void OnBallOwnerSwitch(MatchPlayer? other) => DoEvent(MatchEventKind.BallOwnerSwitch, null);
    void OnBallOwnerTeamSwitch(MatchPlayer? other) => DoEvent(MatchEventKind.BallOwnerTeamSwitch, null);
    void OnGoal(MatchPlayer? other) => DoEvent(MatchEventKind.GoalEvent, other);
    void OnAtkDefState() => DoEvent(MatchEventKind.AtkDefState, player);
    void OnShotSuccess(MatchPlayer? other) => DoOwnEvent(MatchEventKind.ShotSccess, other);
    void OnRageInspect() => DoEvent(MatchEventKind.RageInspect, null);
    void OnPassSuccess(MatchPlayer? other) => DoOwnEvent(MatchEventKind.PasssSccess, other);
    void OnDefenseSuccess(MatchPlayer? other) => DoOwnEvent(MatchEventKind.DefenseSccess, other);
    void OnHeaderSuccess(MatchPlayer? other) => DoEvent(MatchEventKind.HeaderSccess, other);
    void OnSaveSuccess(MatchPlayer? other) => DoOwnEvent(MatchEventKind.SaveSccess, other);
    void OnAnimationBegin(SpecialMoveCommand move) => DoEvent(MatchEventKind.AnimationBegin, player, move);
    void OnAnimationEnd(SpecialMoveCommand move) => DoEvent(MatchEventKind.AnimationEnd, player, move);
    void OnActiveTimeEnd() => DoEvent(MatchEventKind.ActiveTimeEnd, player);
    void OnLineCollision(MatchPlayer other) => DoEvent(MatchEventKind.LineCollision, other);
    void OnPierced(MatchPlayer? other) => DoEvent(MatchEventKind.PiercedEvent, other);
    void OnStartStrategy(in TriggerArguments arguments) => DoEvent(MatchEventKind.StartStrategy, null);
    void OnCenterKickOff() => DoEvent(MatchEventKind.CenterKickOff, null);
    void OnRoutineActivated(in TriggerArguments arguments) =>
        DoEvent(MatchEventKind.RoutineActivated, null, arguments: arguments);
    void OnRageChange(in TriggerArguments arguments) => DoEvent(MatchEventKind.RageChange, null, arguments: arguments);

    void DoOwnEvent(MatchEventKind kind, MatchPlayer? other)
    {
        if (other == player) DoEvent(kind, other);
    }

    void OnBodyCollision(in TriggerArguments arguments)
    {
        if (arguments.Player == player)
            DoEvent(MatchEventKind.BodyCollision, player, arguments: new TriggerArguments { Player = arguments.Other });
    }

    protected virtual void OnOwnBehavior(in TriggerArguments arguments)
    {
        if (arguments.Player == player) DoEvent(MatchEventKind.OwnBehavior, player, action: (PlayerActionType)arguments.Value);
    }

    void OnOtherBehavior(in TriggerArguments arguments)
    {
        if (arguments.Player != player)
            DoEvent(MatchEventKind.OtherBehavior, arguments.Player, action: (PlayerActionType)arguments.Value);
    }

    /// <summary>Ends the active phase when the team ends its strategy. `arguments.Value`: the team's index.</summary>
    void OnEndStrategy(in TriggerArguments arguments)
    {
        if (arguments.Value != team.GetIndex() || activeEnd == 0) return;
        activeEnd = 0;
        DoEvent(MatchEventKind.EndStrategy, null);
    }

    /// <summary>Fires the skill's event for collisions, however often it has fired before. The technique that every player has
    /// for collisions does not affect goalkeepers.</summary>
    void OnBodyCollisionSP(in TriggerArguments arguments)
    {
        const int commonTechnique = 998;
        if (released || arguments.Other is not { } other || arguments.Player is not { } own || own != player) return;
        var e = FindEvent(MatchEventKind.BodyCollisionSP);
        if (e == null || !IsListening(e) || !CheckConditions(e, null, SpecialMoveCommand.None, PlayerActionType.None, arguments))
            return;
        if (sourceKind == EventFileKind.Technich && skillId == commonTechnique
            && (own.IsGoalkeeper() || other.IsGoalkeeper()))
            return;
        RunBehaviours(e, other, own, SpecialMoveCommand.None, default);
    }

    /// <summary>Activates the skill if a user has pressed its button and the player is not too tired.</summary>
    void CheckButtonActive()
    {
        if (released || player is not { HeldBySlot: true }
            || match.GetMatchClock() < player.Skills.GetSkillCooldownEnd())
            return;
        if (!IsButtonTriggered() || player.Stamina.GetStaminaPercent() <= player.Stamina.GetFatigueFactorInvOneFourthMaxEx())
            return;
        DoEvent(MatchEventKind.ClickButton, player);
        if (IsActive() && activeStart == match.GetMatchClock()) ConsumePress();
    }

    protected virtual void ConsumePress() { }

    protected virtual bool IsButtonTriggered() => false;

    SkillDefine? FindEvent(MatchEventKind kind)
    {
        foreach (var e in events)
            if (e.ID == (int)kind) return e;
        return null;
    }

    /// <summary>Fires all events of one kind whose conditions are met, in the order of the file. `called`: triggered by another
    /// event of the skill, so `IsListening` does not matter.</summary>
    void DoEvent(MatchEventKind kind, MatchPlayer? other, SpecialMoveCommand move = SpecialMoveCommand.None,
        PlayerActionType action = PlayerActionType.None, in TriggerArguments arguments = default, bool called = false)
    {
        if (released) return;
        foreach (var e in events)
        {
            if (e.ID != (int)kind || !StateOf(e).Enabled || !called && !IsListening(e)
                || !CheckConditions(e, other, move, action, arguments)) continue;
            ref var state = ref StateOf(e);
            state.DoCount++;
            RecordDoTime(ref state);
            if (BelongsToActivePhase(e) && (e.EventDoCount == 1 || e.EventDoCount == state.DoCount)) state.Enabled = false;
            var target = kind is MatchEventKind.LineCollision or MatchEventKind.PiercedEvent ? other : null;
            RunBehaviours(e, target, other, move, arguments);
        }
    }

    void RecordDoTime(ref SkillEventState state)
    {
        state.LastDoTime = match.GetMatchClock();
        if (state.FirstDoTime == 0) state.FirstDoTime = state.LastDoTime;
    }

    /// <summary>Runs the events that last as long as their conditions are met. They can fire any number of times.</summary>
    void OnConstantBuff()
    {
        foreach (var e in events)
        {
            if (e.ID != (int)MatchEventKind.ConstantBuff || !StateOf(e).Enabled || !IsListening(e)
                || !CheckConditions(e, player, SpecialMoveCommand.None, PlayerActionType.None, default)) continue;
            RecordDoTime(ref StateOf(e));
            RunBehaviours(e, null, player, SpecialMoveCommand.None, default);
        }
    }

    /// <summary>Runs the event's actions, then the event that follows it.</summary>
    void RunBehaviours(SkillDefine e, MatchPlayer? target, MatchPlayer? other, SpecialMoveCommand move,
        in TriggerArguments arguments)
    {
        var chain = match.Scratch.skillChain;
        if (!chain.Enter(this, e)) return;
        if (e.Actions != null)
            foreach (var action in e.Actions) ExecuteBehaviour(e, action, target, arguments);
        RunOutEvent(e, other, move);
        chain.Leave();
    }

    void RunOutEvent(SkillDefine e, MatchPlayer? other, SpecialMoveCommand move)
    {
        switch ((MatchEventKind)e.OutEvent)
        {
            case MatchEventKind.PreActive: FirePreActive(); break;
            case MatchEventKind.Active: OnActive(); break;
            case MatchEventKind.EventEnd: FireEventEnd(); break;
            case MatchEventKind.BallOwnerInDistance: DoEvent(MatchEventKind.BallOwnerInDistance, other, called: true); break;
            case MatchEventKind.AtkDefState: OnAtkDefState(); break;
            case MatchEventKind.PerfectPreActive: FirePerfectPreActive(); break;
            case MatchEventKind.PerfectActive: FirePerfectActive(other, move); break;
            case MatchEventKind.RageInspect: OnRageInspect(); break;
        }
    }

    void FirePreActive() => DoEvent(MatchEventKind.PreActive, null, called: true);
    void FirePerfectPreActive() => DoEvent(MatchEventKind.PerfectPreActive, player, called: true);

    void FirePerfectActive(MatchPlayer? other, SpecialMoveCommand move) =>
        DoEvent(MatchEventKind.PerfectActive, other, move, called: true);

    void FireEventEnd()
    {
        DoEvent(MatchEventKind.EventEnd, null, called: true);
        Clear();
    }
}
