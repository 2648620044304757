namespace Simulation;

/// <summary>The run that an off-ball target may include.</summary>
public enum OffBallRunKind { None, ForwardRun, CrossRun }

/// <summary>Plays a footballer for the computer, and for a person who lets it play: then his buttons are wishes.
/// The order of work, and with it of the draws from the match's chances, is part of the result.
/// Lengths: 10000 = 1 m, speeds likewise. Times: ms.</summary>
public sealed partial class AiPlayerController : PlayerController
{
    /// <summary>Sooner than this he is at the ball and thinks about what to do with it.</summary>
    const uint kNearBallMs = 999;

    // They keep nothing from one decision to the next.
    [Scratch] RoleBrain? defenderBrain;
    [Scratch] RoleBrain? midfielderBrain;
    [Scratch] RoleBrain? forwardBrain;
    [Scratch] GoalkeeperBrain? goalkeeperBrain;

    /// <summary>How fast he was told to move last.</summary>
    long lastMoveSpeed;
    /// <summary>What he has chosen to do with the ball at a restart, and where it aims.</summary>
    PlayerActionType lastActionType;
    FixVector3 lastActionTarget;

    /// <summary>What one step decides. A keeper's brain may decide about his run apart from what he does with the ball.</summary>
    struct Decision
    {
        public FixVector3 direction;
        public long speed;
        public bool isKeeperRun;
        public FixVector3 keeperDirection;
        public long keeperSpeed;
    }

    public AiPlayerController(MatchSimulation match) : base(match) { }

    /// <summary>The person who lets the computer play. Set anew in every step.</summary>
    [Scratch] public InputController? InputController { get; set; }

    bool IsKeeper => Me.IsGoalkeeper();
    SFix AttackWeight => DribbleEvaluator.GetRoleAttackWeight(Me.GetAssignedFormationEntry().role);

    /// <summary>Once he has a player.</summary>
    public void CreateBrains()
    {
        defenderBrain = new DefenderBrain(this);
        midfielderBrain = new MidfielderBrain(this);
        forwardBrain = new ForwardBrain(this);
        goalkeeperBrain = new GoalkeeperBrain(this);
    }

    public override void Reset()
    {
        base.Reset();
        userCommandMode = UserCommandMode.None;
        userCommandReleaseMs = 0;
        lastMoveSpeed = 0;
        runPlace = default;
        restUntil = 0;
        ForgetLastAction();
        rival = null;
        // Who stands in for a keeper may be an outfield player again.
        goalkeeperBrain?.ForgetShot();
        shortPassCommanded = longPassCommanded = highPassCommanded = shotCommanded = sprintHeld = false;
    }

    void ForgetLastAction()
    {
        lastActionType = PlayerActionType.None;
        lastActionTarget = default;
    }

    public override void Release()
    {
        base.Release();
        opponentImages.Clear();
        defenderBrain?.Release();
        midfielderBrain?.Release();
        forwardBrain?.Release();
        goalkeeperBrain?.Release();
        defenderBrain = midfielderBrain = forwardBrain = goalkeeperBrain = null;
    }

    public override SFix GetMoveSpeed() => ToSpeed(lastMoveSpeed);

    public override void Step(PlayerCommandList commands)
    {
        takeOverTime = 0;
        takeOverFadeMs = 0;
        Me.Reach.SetCountdownMs(0);
        RefreshReachInfo();
        UpdateBallSituation();
        if (InputController is { } input && IsCommandOver(userCommandMode, userCommandButton, userCommandReleaseMs, input))
            CancelUserCommand();

        var heading = Me.GetFacing();
        var decision = new Decision { direction = heading, keeperDirection = heading };
        if (Dispatch(commands, ref decision)) return;
        ConsiderSafeRelease(commands);
        ForgetLastAction();

        bool fallsBack = match.GetHolder() == null && (match.IsClockRunning() && IsDesignatedMarker() || ShouldSprintBack());
        SetMoveIntent(decision.direction, decision.speed);
        lastMoveSpeed = decision.speed;
        if (match.IsClockRunning()) OfferBallActions(commands);
        IssueMovement(commands, decision, fallsBack);
        if (userCommandMode == UserCommandMode.Defence) userCommandMode = UserCommandMode.None;
    }

    /// <summary>Weak sides miss chances to act: each offer is a draw of its own.</summary>
    void OfferBallActions(PlayerCommandList commands)
    {
        if (IsHeldOff()) return;
        if ((canPlayBall || Reacts()) && MayTakeBall()) PlayBallControl(commands, false, false);
        SaveAlert = goalkeeperBrain!.IsShotOnGoal();
        if (!SaveAlert && !IsKeeper && Reacts()) TryTrap(commands, false, false);
        if (Reacts() && MayChallenge() && ownTeam.GetSameGroupPartner() != owner) TryInterfere(commands, false);
        // A slide takes its time: a person sees it coming.
        var granted = Me.Skills.GetTimedMoveCommand() & SpecialMoveCommand.PowerSliding;
        bool slides = slidingCommanded || granted != SpecialMoveCommand.None;
        if (Reacts()) TrySlidingTackle(commands, slides, granted);
        else if (slides) TrySlidingTackle(commands, true, granted);
    }

    bool Reacts() => GameplayTuning.RollActionChance(Me);

    /// <summary>His side has sent him to close down the opponent who is first to the ball.</summary>
    bool IsDesignatedMarker()
    {
        var positioning = ownTeam.GetPositioning();
        return match.GetMatchTimeMs() < positioning.GetPressUntil() && positioning.GetPresser() == owner && !ownSideInControl
            && match.GetPossessionPlayer() != owner && !IsKeeper;
    }

    /// <summary>He has just lost the ball and is still near it. Tired players and weak sides only go after it while nobody has
    /// it.</summary>
    bool ShouldSprintBack()
    {
        const int recently = 2000;
        const long near = 50000;
        return Me.GetTimerRemainingFraction(recently) > SFix.kZero && !ownSideInControl
            && FixVector3.Distance(Me.GetPosition(), match.GetBall().CurrentPos()) <= near
            && (Me.GetFatigueScaledAiLevel() >= SFix.kDotEight || !opponentCanPlayBall);
    }

    /// <summary>A defender about to lose a high ball near his goal plays it away first.</summary>
    void ConsiderSafeRelease(PlayerCommandList commands)
    {
        SFix attack = AttackWeight;
        if (IsKeeper || match.GetPossessionPlayer() == owner || Me.Reach.GetReachTime() > kNearBallMs
            || attack >= SFix.kOneFourth) return;
        SFix danger = GetDangerNearGoal(attack, 250000);
        if (reachAdvantage < SFix.kDotNine + danger * 8 / 10) SafeRelease(commands);
    }

    /// <summary>1 for a centre back within 2 m of his goal, falling to 0 at `safeDistance`.</summary>
    SFix GetDangerNearGoal(SFix attack, long safeDistance)
    {
        SFix far = SFixMath.InverseLerpLong(FixVector3.Distance(Me.GetPosition(), ownTeam.OwnGoal), 20000, safeDistance);
        return (SFix.kOne - 2 * attack) * (SFix.kOne - far);
    }
}
