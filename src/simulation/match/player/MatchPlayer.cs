namespace Simulation;

/// <summary>A player of a team: his abilities, his state, and how soon he reaches the ball.
/// Positions: 10000 = 1 m. Times: ms of match time. The "match clock" stops while play is stopped.</summary>
public sealed partial class MatchPlayer : MatchPlayerBase
{
    [Scratch] readonly MatchTeam team;

    /// <summary>Copy of the formation entry that the player currently fills.</summary>
    readonly FormationEntry assignedFormationEntry = new();
    readonly PlayerSituationFactors situation = new();
    readonly LastContactTag lastCollision = new();

    /// <summary>Index of the opponent whom the player marks; -1: none.</summary>
    int markedIndex = -1;
    bool handsClipActive;
    bool inDragClip;
    bool isPassTarget;
    SFix extraHitForce;

    public MatchPlayer(int playerIndex, MatchTeam team, PlayerData playerData) : base(playerIndex, team.GetMatch(), playerData)
    {
        this.team = team;
        Reach = new BallReach(this);
        Stamina = new Stamina(this);
        Piercing = new PiercingSkills(this);
        AerialDuel = new AerialDuel(this);
        Skills = new PlayerSkills(this);
    }

    public BallReach Reach { get; }
    public Stamina Stamina { get; }
    internal PiercingSkills Piercing { get; }
    internal AerialDuel AerialDuel { get; }
    public PlayerSkills Skills { get; }

    internal int PitchAreaId { get; private set; }

    /// <summary>Whether the ball touches the player's body, regardless of how he meant to play it.</summary>
    internal bool IsBodyTouchingBall() => bodyTouchedBall;
    internal void MarkBodyTouchedBall() => bodyTouchedBall = true;
    internal void ClearBodyTouchedBall() => bodyTouchedBall = false;
    bool bodyTouchedBall;

    /// <summary>Match times until which skills hold down the team's buttons.</summary>
    internal ulong AttackSprintEnd { get; set; }
    internal ulong DefenceSprintEnd { get; set; }
    internal ulong TeamPressureEnd { get; set; }

    /// <summary>Whether a skill holds down this button for the player.</summary>
    internal bool GetForcePressBtn(ButtonFunction button, bool offense)
    {
        ulong now = match.GetMatchTimeMs();
        return button switch
        {
            ButtonFunction.e_ButtonFunction_Sprint => now < (offense ? AttackSprintEnd : DefenceSprintEnd),
            ButtonFunction.e_ButtonFunction_TeamPressure => now < TeamPressureEnd,
            _ => false,
        };
    }

    internal void ForcePressButton(InputButton button, int ms)
    {
        ulong end = match.GetMatchTimeMs() + (ulong)ms;
        if (button == InputButton.DribbleSprint) AttackSprintEnd = end;
        else if (button == InputButton.Sprint) DefenceSprintEnd = end;
        else if (button == InputButton.Pressure) TeamPressureEnd = end;
    }

    /// <summary>Force that skills add to the next collision that hits the player.</summary>
    internal SFix ExtraHitForce { get => extraHitForce; set => extraHitForce = value; }

    /// <summary>Names of the effects that the player has because of his position in the formation, for rendering.</summary>
    [Scratch] public List<string> FormationFxNames { get; } = new();

    public MatchTeam GetTeam() => team;
    public TeamData GetTeamData() => team.GetTeamData();
    public int GetTeamIndex() => team.GetIndex();
    public FormationEntry GetFormationEntry() => team.GetFormationEntryFor(this);
    public FormationEntry GetAssignedFormationEntry() => assignedFormationEntry;
    public bool IsGoalkeeper() => team.GetLineUpEntry(this).role == PlayerRole.GK;
    public MatchHumanoid GetMatchHumanoid() => (MatchHumanoid)body;
    internal AiPlayerController? GetAiController() => defaultController as AiPlayerController;
    public HumanPlayerController? GetHumanController() => overrideController as HumanPlayerController;

    internal int GetAssignedIndex() => markedIndex;
    internal void SetAssignedPlayerId(int index) => markedIndex = index;
    /// <summary>Whether the player is the receiver of the next short pass.</summary>
    internal bool GetAuxState() => isPassTarget;
    internal void SetAuxState(bool value) => isPassTarget = value;
    internal bool IsInDragClip() => inDragClip;
    internal void SetInDragClip(bool value) => inDragClip = value;
    /// <summary>Whether the player's clip could reach the ball with the hands, but must miss it: only his body may stop the
    /// ball.</summary>
    internal bool IsHandsClipActive() => handsClipActive;
    internal void SetHandsClipActive(bool value) => handsClipActive = value;
    internal PlayerSituationFactors GetMoveLimits() => situation;

    /// <summary>Puts the player on the pitch, also again after he has left it. Returns whether he has a new body.</summary>
    internal bool Activate(AnimationLibrary library)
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
        var location = FixVector3.FromSVector3(position) * 25;
        long side = -team.GetDefendedSide();
        body.SetPositionAndDirection(new FixVector3(location.x * side, location.y * side, 0), default);
        SetAssignedFormationEntry(entry);

        BeginPlay(entry);
        FormationFxNames.Clear();
        if (entry.addFxName != null) FormationFxNames.AddRange(entry.addFxName);

        Skills.SetUpSkills();
        CacheSpecialStats();
        return created;
    }

    /// <summary>Lets the player begin to play: applies the bonuses of his formation slot and restores his stamina.</summary>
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

    internal void SetAssignedFormationEntry(FormationEntry entry) => assignedFormationEntry.Clone(entry);

    /// <summary>Gives the player the position and shirt that the formation now has for him.</summary>
    internal void TakeOverRole()
    {
        SetAssignedFormationEntry(GetFormationEntry());
        body.RefreshModelForRole();
    }

    /// <summary>Makes a feint deceive the player for a moment about where the ball is.</summary>
    internal void ApplyMoveTarget(FixVector3 offset)
    {
        moveTarget = offset;
        moveTargetMsLeft = defaultController?.GetReactionDelay() ?? 0;
    }

    public override void SetOverrideController(PlayerControllerBase? controller)
    {
        base.SetOverrideController(controller);
        bool restart = match.IsHoldFlagSet() && match.IsPlayStopped();
        if (controller != null && !team.IsAttacking() && !restart)
            ThroughBallBlockedUntil = match.GetMatchTimeMs() + GameDefines.kExternalControllerDelayTime;
    }

    /// <summary>Cancels a request that the user made while the AI was playing.</summary>
    internal void ResetAiState() => GetAiController()?.CancelUserCommand();

    /// <summary>Clears what the player was doing, before every restart. `lookAt`: the point that he faces.</summary>
    public override void ResetSituation(FixVector3 lookAt)
    {
        base.ResetSituation(lookAt);
        Reach.Reset();
        bodyTouchedBall = false;
        markedIndex = -1;
        situation.Reset();
        lastCollision.Clear();
        if (active) SetAssignedFormationEntry(GetFormationEntry());
        AerialDuel.Reset();
        moveTarget = default;
        moveTargetMsLeft = 0;
        PitchAreaId = 0;
        Skills.ResetSituation();
        Stamina.ClearFatigueReport();
        Piercing.ClearPiercePower();
        isPassTarget = handsClipActive = inDragClip = false;
    }

    /// <summary>Prepares the player for starting a match over: his cards and injuries are forgotten.</summary>
    internal void ResetForPeriod()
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
        Piercing.Reset();
        Reach.Reset();
        Stamina.SetTimedFactor(SFix.kOne, 0);
        // The match clock starts again: end times from before would never be reached.
        AttackSprintEnd = DefenceSprintEnd = TeamPressureEnd = 0;
        lastShotTime = sendOffTime = injuryExitTime = 0;
    }

    /// <summary>Adds body and AI, also of a player off the pitch, since his last actions may still count.</summary>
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
