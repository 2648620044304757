namespace Simulation;

// Handlers of match events. Their types only differ in the parameters.
public delegate void TriggerHandlerA(MatchPlayer? player, SpecialMoveCommand command);
public delegate void TriggerHandlerB(MatchPlayer? player);
public delegate void TriggerHandlerC();
public delegate void TriggerHandlerD(in TriggerArguments arguments);
public delegate void TriggerHandlerE(MatchPeriod period);

/// <summary>Details of a match event. Which fields are set depends on its kind.</summary>
public readonly struct TriggerArguments
{
    /// <summary>The player who acted or was affected.</summary>
    public MatchPlayer? Player { get; init; }
    /// <summary>The opponent involved.</summary>
    public MatchPlayer? Other { get; init; }
    /// <summary>Depending on the event: a SpecialMoveCommand, PlayerActionType, SpecialRoleType, MatchPeriod or team
    /// index.</summary>
    public int Value { get; init; }
    /// <summary>Only for `RoutineActivated`.</summary>
    public RoutineActivation? Routine { get; init; }
    /// <summary>Only for `RageChange`: the players whose stamina changed, by how much, and the skill that caused it.</summary>
    public List<MatchPlayer>? Targets { get; init; }
    public List<SFix>? Amounts { get; init; }
    public SkillSystem? Skill { get; init; }
}

/// <summary>A tactic routine that starts. Handlers can change `Modifiers`: the energy of each step is multiplied by (1 +
/// modifier).</summary>
public sealed class RoutineActivation
{
    public int TeamIndex;
    public int GroupCode;
    public List<int> DatabaseIDs = [];
    public SFix[] Modifiers = [];
    public SkillPlayKind PlayKind;
}

/// <summary>Notifies skills and other listeners of what happens in the match. Handlers run immediately, within the
/// step.</summary>
public sealed class MatchTriggerEventHub : ISnapshots
{
    public readonly TriggerList<TriggerHandlerB> BallOwnerInDistance = new();
    public readonly TriggerList<TriggerHandlerA> TouchBall = new();
    public readonly TriggerList<TriggerHandlerB> BallOwnerSwitch = new();
    public readonly TriggerList<TriggerHandlerB> BallOwnerTeamSwitch = new();
    public readonly TriggerList<TriggerHandlerB> GoalEvent = new();
    public readonly TriggerList<TriggerHandlerB> ShotSccess = new();
    public readonly TriggerList<TriggerHandlerB> PasssSccess = new();
    public readonly TriggerList<TriggerHandlerB> DefenseSccess = new();
    public readonly TriggerList<TriggerHandlerB> HeaderSccess = new();
    public readonly TriggerList<TriggerHandlerB> SaveSccess = new();
    public readonly TriggerList<TriggerHandlerB> PeriodicHolder = new();
    public readonly TriggerList<TriggerHandlerD> BodyCollision = new();
    public readonly TriggerList<TriggerHandlerB> PiercedEvent = new();
    public readonly TriggerList<TriggerHandlerC> RageInspect = new();
    public readonly TriggerList<TriggerHandlerC> AtkDefState = new();
    public readonly TriggerList<TriggerHandlerC> SetPiece = new();
    public readonly TriggerList<TriggerHandlerC> ClickButton = new();
    public readonly TriggerList<TriggerHandlerC> Periodic = new();
    public readonly TriggerList<TriggerHandlerC> CenterKickOff = new();
    public readonly TriggerList<TriggerHandlerD> BecomeSpecialRole = new();
    public readonly TriggerList<TriggerHandlerD> OwnBehavior = new();
    public readonly TriggerList<TriggerHandlerD> OtherBehavior = new();
    public readonly TriggerList<TriggerHandlerD> StartStrategy = new();
    public readonly TriggerList<TriggerHandlerD> EndStrategy = new();
    public readonly TriggerList<TriggerHandlerD> BodyCollisionSP = new();
    public readonly TriggerList<TriggerHandlerD> RoutineActivated = new();
    public readonly TriggerList<TriggerHandlerE> MatchPhaseChange = new();
    public readonly TriggerList<TriggerHandlerD> RageChange = new();

    const int kPeriodicSteps = 3;

    [Scratch] readonly TriggerList[] lists;
    [Scratch] readonly SnapshotRing<TriggerEventSnapshot> snapshots = new();
    [Scratch] MatchSimulation? match;
    int periodicCountdown = kPeriodicSteps;

    public MatchTriggerEventHub() => lists =
    [
        BallOwnerInDistance, TouchBall, BallOwnerSwitch, BallOwnerTeamSwitch, GoalEvent, ShotSccess, PasssSccess,
        DefenseSccess, HeaderSccess, SaveSccess, PeriodicHolder, BodyCollision, PiercedEvent, RageInspect, AtkDefState,
        SetPiece, ClickButton, Periodic, CenterKickOff, BecomeSpecialRole, OwnBehavior, OtherBehavior, StartStrategy,
        EndStrategy, BodyCollisionSP, RoutineActivated, MatchPhaseChange, RageChange,
    ];

    public void Init(MatchSimulation match) => this.match = match;

    public void Release()
    {
        match = null;
        ClearAll();
    }

    public void Raise(MatchEventKind kind) => Raise(kind, default(TriggerArguments));

    public void Raise(MatchEventKind kind, MatchPlayer? player) => Raise(kind, new TriggerArguments { Player = player });

    public void Raise(MatchEventKind kind, MatchPlayer? player, int value) =>
        Raise(kind, new TriggerArguments { Player = player, Value = value });

    public void Raise(MatchEventKind kind, MatchPlayer? player, MatchPlayer? other) =>
        Raise(kind, new TriggerArguments { Player = player, Other = other });

    /// <summary>Calls the handlers of an event. Ignores the kinds that `Step` raises, and those that have no list of
    /// handlers.</summary>
    public void Raise(MatchEventKind kind, in TriggerArguments arguments)
    {
        switch (kind)
        {
            case MatchEventKind.BallOwnerInDistance: Fire(BallOwnerInDistance, arguments.Player); break;
            case MatchEventKind.BallOwnerSwitch: Fire(BallOwnerSwitch, arguments.Player); break;
            case MatchEventKind.BallOwnerTeamSwitch: Fire(BallOwnerTeamSwitch, arguments.Player); break;
            case MatchEventKind.GoalEvent: Fire(GoalEvent, arguments.Player); break;
            case MatchEventKind.ShotSccess: Fire(ShotSccess, arguments.Player); break;
            case MatchEventKind.PasssSccess: Fire(PasssSccess, arguments.Player); break;
            case MatchEventKind.DefenseSccess: Fire(DefenseSccess, arguments.Player); break;
            case MatchEventKind.HeaderSccess: Fire(HeaderSccess, arguments.Player); break;
            case MatchEventKind.SaveSccess: Fire(SaveSccess, arguments.Player); break;
            case MatchEventKind.PiercedEvent: Fire(PiercedEvent, arguments.Player); break;
            case MatchEventKind.SetPiece: Fire(SetPiece); break;
            case MatchEventKind.CenterKickOff: Fire(CenterKickOff); break;
            case MatchEventKind.BodyCollision: Fire(BodyCollision, arguments); break;
            case MatchEventKind.BecomeSpecialRole: Fire(BecomeSpecialRole, arguments); break;
            case MatchEventKind.OwnBehavior: Fire(OwnBehavior, arguments); break;
            case MatchEventKind.OtherBehavior: Fire(OtherBehavior, arguments); break;
            case MatchEventKind.StartStrategy: Fire(StartStrategy, arguments); break;
            case MatchEventKind.EndStrategy: Fire(EndStrategy, arguments); break;
            case MatchEventKind.BodyCollisionSP: Fire(BodyCollisionSP, arguments); break;
            case MatchEventKind.RoutineActivated: Fire(RoutineActivated, arguments); break;
            case MatchEventKind.RageChange: Fire(RageChange, arguments); break;
            case MatchEventKind.TouchBall:
                foreach (TriggerHandlerA handler in TouchBall.Handlers)
                    handler(arguments.Player, (SpecialMoveCommand)arguments.Value);
                break;
            case MatchEventKind.MatchPhaseChange:
                foreach (TriggerHandlerE handler in MatchPhaseChange.Handlers) handler((MatchPeriod)arguments.Value);
                break;
        }
    }

    public void Step()
    {
        FireClickButton();
        if (--periodicCountdown > 0) return;
        periodicCountdown = kPeriodicSteps;
        FirePeriodic();
    }

    public void FireClickButton() => Fire(ClickButton);

    public void FirePeriodic()
    {
        Fire(RageInspect);
        Fire(AtkDefState);
        Fire(Periodic);
        if (!PeriodicHolder.IsEmpty && match?.GetPossessionPlayer() is { } holder) Fire(PeriodicHolder, holder);
    }

    /// <summary>Makes polled triggers check the new situation immediately after a restart.</summary>
    public void ResetSituation() => periodicCountdown = 0;

    public void ClearAll()
    {
        foreach (TriggerList list in lists) list.Clear();
    }

    static void Fire(TriggerList<TriggerHandlerC> list)
    {
        foreach (TriggerHandlerC handler in list.Handlers) handler();
    }

    static void Fire(TriggerList<TriggerHandlerB> list, MatchPlayer? player)
    {
        foreach (TriggerHandlerB handler in list.Handlers) handler(player);
    }

    static void Fire(TriggerList<TriggerHandlerD> list, in TriggerArguments arguments)
    {
        foreach (TriggerHandlerD handler in list.Handlers) handler(arguments);
    }

    public void TakeSnapshot()
    {
        TriggerEventSnapshot snapshot = snapshots.Push();
        snapshot.periodicCountdown = periodicCountdown;
        for (int i = 0; i < lists.Length; i++) snapshot.sequences[i] = lists[i].Sequence;
    }

    public void RestoreSnapshot(bool oldest)
    {
        TriggerEventSnapshot snapshot = snapshots.Peek(oldest);
        periodicCountdown = snapshot.periodicCountdown;
        for (int i = 0; i < lists.Length; i++) lists[i].Sequence = snapshot.sequences[i];
    }

    public void DiscardSnapshot(bool oldest) => snapshots.Drop(oldest);

    public void ClearSnapshots() => snapshots.Clear();
}

/// <summary>All subscriptions at the time of a snapshot. Shares its arrays with the hub.</summary>
public sealed class TriggerEventSnapshot
{
    public const int kListCount = 28;

    public int periodicCountdown;
    public readonly Delegate[][] sequences = new Delegate[kListCount][];
}
