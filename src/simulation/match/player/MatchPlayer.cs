namespace Simulation;

/// <summary>A footballer: what he can do, what he has just done and how soon he gets to the ball.
/// Positions: 10000 = 1 m. Times: ms of match time; "match clock" stands still while play does.</summary>
public sealed partial class MatchPlayer : MatchPlayerBase
{
    [Scratch] readonly MatchTeam team;

    /// <summary>His own copy of the entry that he plays by now.</summary>
    readonly FormationEntry assignedFormationEntry = new();
    readonly PlayerSituationFactors moveLimits = new();
    readonly LastContactTag lastCollision = new();

    /// <summary>The opponent he marks; -1: nobody.</summary>
    int assignedIndex = -1;
    bool handsClipActive;
    bool inDragClip;
    bool auxState;
    SFix collisionBonus;

    public MatchPlayer(int playerIndex, MatchTeam team, PlayerData playerData) : base(playerIndex, team.GetMatch(), playerData)
    {
        this.team = team;
        Reach = new BallReach(this);
        Stamina = new Stamina(this);
        Touch = new TouchStrength(this);
        AerialDuel = new AerialDuel(this);
        Skills = new PlayerSkills(this);
    }

    /// <summary>How soon he can play the ball.</summary>
    public BallReach Reach { get; }
    public Stamina Stamina { get; }
    public TouchStrength Touch { get; }
    /// <summary>Against the nearest opponent.</summary>
    public AerialDuel AerialDuel { get; }
    public PlayerSkills Skills { get; }

    /// <summary>The area of the pitch that he stands in.</summary>
    public int PitchAreaId { get; private set; }

    /// <summary>The ball is at his body, wherever he meant to play it.</summary>
    public bool IsBodyTouchingBall() => bodyTouchedBall;
    public void MarkBodyTouchedBall() => bodyTouchedBall = true;
    public void ClearBodyTouchedBall() => bodyTouchedBall = false;
    bool bodyTouchedBall;

    /// <summary>Until then his side's buttons count as held down.</summary>
    public ulong AttackSprintEnd { get; set; }
    public ulong DefenceSprintEnd { get; set; }
    public ulong TeamPressureEnd { get; set; }

    /// <summary>A skill holds this button down for him.</summary>
    public bool GetForcePressBtn(ButtonFunction button, bool offense)
    {
        ulong now = match.GetMatchTimeMs();
        return button switch
        {
            ButtonFunction.e_ButtonFunction_Sprint => now < (offense ? AttackSprintEnd : DefenceSprintEnd),
            ButtonFunction.e_ButtonFunction_TeamPressure => now < TeamPressureEnd,
            _ => false,
        };
    }

    /// <summary>What a skill holds down for him.</summary>
    public void ForcePressButton(InputButton button, int ms)
    {
        ulong end = match.GetMatchTimeMs() + (ulong)ms;
        if (button == InputButton.DribbleSprint) AttackSprintEnd = end;
        else if (button == InputButton.Sprint) DefenceSprintEnd = end;
        else if (button == InputButton.Pressure) TeamPressureEnd = end;
    }

    /// <summary>Added to his strength in the next collision of bodies.</summary>
    public SFix CollisionBonus { get => collisionBonus; set => collisionBonus = value; }

    /// <summary>Effects that his place in the formation gives him, for the view.</summary>
    [Scratch] public List<string> FormationFxNames { get; } = new();

    public MatchTeam GetTeam() => team;
    public TeamData GetTeamData() => team.GetTeamData();
    public int GetTeamIndex() => team.GetIndex();
    public FormationEntry GetFormationEntry() => team.GetFormationEntryFor(this);
    public FormationEntry GetAssignedFormationEntry() => assignedFormationEntry;
    public bool IsGoalkeeper() => team.GetLineUpEntry(this).role == PlayerRole.GK;
    public MatchHumanoid GetMatchHumanoid() => (MatchHumanoid)body;
    public AiPlayerController? GetAiController() => defaultController as AiPlayerController;
    public HumanPlayerController? GetHumanController() => overrideController as HumanPlayerController;

    public int GetAssignedIndex() => assignedIndex;
    public void SetAssignedPlayerId(int index) => assignedIndex = index;
    /// <summary>He is the one that a short pass is meant for.</summary>
    public bool GetAuxState() => auxState;
    public void SetAuxState(bool value) => auxState = value;
    public bool IsInDragClip() => inDragClip;
    public void SetInDragClip(bool value) => inDragClip = value;
    /// <summary>His hands reach the ball with this clip, but it has to pass them: only his body stops it.</summary>
    public bool IsHandsClipActive() => handsClipActive;
    public void SetHandsClipActive(bool value) => handsClipActive = value;
    public PlayerSituationFactors GetMoveLimits() => moveLimits;

    /// <summary>Puts him on the pitch, also again after he left it. True when his body is a new one.</summary>
    public bool Activate(AnimationLibrary library)
    {
        active = true;
        bool created = CreateBody(library);

        var controller = new AiPlayerController(match);
        defaultController = controller;
        controller.SetOwner(this);
        controller.CreateBrains();

        var entry = GetFormationEntry();
        var position = entry.position;
        if (entry.role == PlayerRole.None)
        {
            MatchDebugLog.LogError("没有找到 FormationEntry  ID  = " + playerIndex); // no place in the formation
            position = GameDefines.GetDefaultRolePosition((PlayerRole)playerData.Currole);
        }
        var place = FixVector3.FromSVector3(position) * 25;
        long side = -team.GetDefendedSide();
        body.SetPositionAndDirection(new FixVector3(place.x * side, place.y * side, 0), default);
        SetAssignedFormationEntry(entry);

        BeginPlay(entry);
        FormationFxNames.Clear();
        if (entry.addFxName != null) FormationFxNames.AddRange(entry.addFxName);

        Skills.SetUpSkills();
        CacheSpecialStats();
        return created;
    }

    /// <summary>From now on he plays: rested, and with all that his place and his own town give him.</summary>
    void BeginPlay(FormationEntry entry)
    {
        playerData.SetFormationRole((int)entry.role);
        playerData.ActiveAddFormationValue(entry);
        playerData.CalculateFatigue();
        playerData.FatigueFactorInv = playerData.FatigueFactorInvMax;
        playerData.SetActiveMatchTimeStamp(match.GetPeriodStartTime());
    }

    bool CreateBody(AnimationLibrary library)
    {
        if (body != null) return body.RefreshModelForRole();
        body = new MatchHumanoid(this, library, team.GetIndex(), 0);
        return true;
    }

    public void SetAssignedFormationEntry(FormationEntry entry) => assignedFormationEntry.Clone(entry);

    /// <summary>He fills another place of the formation from now on.</summary>
    public void TakeOverRole()
    {
        SetAssignedFormationEntry(GetFormationEntry());
        body.RefreshModelForRole();
    }

    /// <summary>A feint sends him the wrong way for a moment.</summary>
    public void ApplyMoveTarget(FixVector3 offset)
    {
        moveTarget = offset;
        moveTargetMsLeft = defaultController?.GetReactionDelay() ?? 0;
    }

    public override void SetOverrideController(PlayerControllerBase? controller)
    {
        base.SetOverrideController(controller);
        bool restart = match.IsHoldFlagSet() && match.IsPlayStopped();
        if (controller != null && !team.IsAttacking() && !restart)
            ControlSwitchUntil = match.GetMatchTimeMs() + GameDefines.kExternalControllerDelayTime;
    }

    /// <summary>Cancels what the user asked of him while the computer played him.</summary>
    public void ResetAiState() => GetAiController()?.CancelUserCommand();

    /// <summary>Before a restart. `lookAt` is a point.</summary>
    public override void ResetSituation(FixVector3 lookAt)
    {
        base.ResetSituation(lookAt);
        Reach.Reset();
        bodyTouchedBall = false;
        assignedIndex = -1;
        moveLimits.Reset();
        lastCollision.Clear();
        if (active) SetAssignedFormationEntry(GetFormationEntry());
        AerialDuel.Reset();
        moveTarget = default;
        moveTargetMsLeft = 0;
        PitchAreaId = 0;
        Skills.ResetSituation();
        Stamina.ClearFatigueReport();
        Touch.ClearPiercePower();
        auxState = handsClipActive = inDragClip = false;
    }

    /// <summary>Before a match that begins anew: cards and injuries of the old one are forgotten.</summary>
    public void ResetForPeriod()
    {
        if (injuryExitTime != 0) playerData.SetInjuryState(0);
        playerData.Reset();
        if (active)
        {
            BeginPlay(GetFormationEntry());
            body.RefreshModelForRole();
            Skills.ResetState();
        }
        else
        {
            Activate(match.GetAnimationLibrary());
        }
        isDribbling = false;
        lastTouchAction = PlayerActionType.None;
        Touch.Reset();
        Reach.Reset();
        Stamina.SetTimedFactor(SFix.kOne, 0);
        // The clocks start again: what lasted until some time would not end.
        AttackSprintEnd = DefenceSprintEnd = TeamPressureEnd = 0;
        lastShotTime = sendOffTime = injuryExitTime = 0;
    }

    /// <summary>Off the pitch, too: what he did before he left may still be counted.</summary>
    protected override void AddParts(List<ISnapshots> parts)
    {
        if (GetAiController() is { } brain) parts.Add(brain);
        parts.Add(body);
    }

    public override void LeaveMatch()
    {
        active = false;
        if (team.IsPlayerControlled(playerIndex)) team.HandOverControl(this);
        base.LeaveMatch();
        playerData.CalculatePlayerMinutes(match.GetPeriodStartTime());
        Skills.DisposeSkills();
        team.OnPlayerLeft(this);
    }

    public override void Dispose()
    {
        Skills.DisposeSkills();
        base.Dispose();
    }
}
