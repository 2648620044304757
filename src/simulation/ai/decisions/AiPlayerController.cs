namespace Simulation;

/// <summary>Plays a footballer for the AI, and for users who let the AI play for them. In that case it carries out their button
/// presses when it can. Keep the order of the calculations: it determines which random number each of them draws, and so the
/// course of the match. Lengths: 10000 = 1 m, speeds likewise. Times: ms.</summary>
public sealed partial class AiPlayerController : PlayerController
{
    /// <summary>A player who needs at most this time to the ball decides what to do with it.</summary>
    const uint kNearBallMs = 999;

    // Role brains keep no state between decisions.
    [Scratch] RoleBrain? defenderBrain;
    [Scratch] RoleBrain? midfielderBrain;
    [Scratch] RoleBrain? forwardBrain;
    [Scratch] GoalkeeperBrain? goalkeeperBrain;

    ChallengeDelay challengeDelay;
    /// <summary>Speed at which the player wanted to run in the last step.</summary>
    long lastMoveSpeed;
    /// <summary>Kick that the player has chosen for a restart, and its target. `None`: not chosen yet.</summary>
    PlayerActionType lastActionType;
    FixVector3 lastActionTarget;
    public RunSmoothing runSmoothing;

    /// <summary>What the player decides in one step. A goalkeeper's movement is decided separately from what he does with the
    /// ball.</summary>
    struct Decision
    {
        public FixVector3 direction;
        public long speed;
        public bool isKeeperRun;
        public FixVector3 keeperDirection;
        public long keeperSpeed;
    }

    public AiPlayerController(MatchSimulation match) : base(match) { }

    /// <summary>Input of a user who lets the AI play, else null. Set in every step.</summary>
    [Scratch] public InputController? InputController { get; set; }

    bool IsKeeper => Me.IsGoalkeeper();
    SFix AttackWeight => DribbleEvaluator.GetRoleAttackWeight(Me.GetAssignedFormationEntry().role);

    /// <summary>Creates the brains for all positions. Call once `owner` is set.</summary>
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
        runSmoothing = default;
        ForgetLastAction();
        challengeDelay.Reset();
        // Outfield players have a goalkeeper's brain, too: they may have to stand in for him.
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
        if (InputController != null && Buttons.IsCommandOver(userCommandMode, userCommandButton, userCommandReleaseMs))
            CancelUserCommand();

        var heading = Me.GetFacing();
        var decision = new Decision { direction = heading, keeperDirection = heading };
        if (Dispatch(commands, ref decision)) return;
        ConsiderSafeRelease(commands);
        ForgetLastAction();

        bool chasesBall = match.GetHolder() == null && (match.IsClockRunning() && IsDesignatedMarker() || ShouldSprintBack());
        SetMoveIntent(decision.direction, decision.speed);
        lastMoveSpeed = decision.speed;
        if (match.IsClockRunning()) OfferBallActions(commands);
        IssueMovement(commands, decision, chasesBall);
        if (userCommandMode == UserCommandMode.Defence) userCommandMode = UserCommandMode.None;
    }

    /// <summary>Adds commands that play the ball or challenge for it. Players of weak teams miss some of their chances: each
    /// command depends on a random draw of its own.</summary>
    void OfferBallActions(PlayerCommandList commands)
    {
        if (IsKeptFromBall) return;
        if ((canPlayBall || RollReaction()) && challengeDelay.MayTakeBall(Me)) PlayBallControl(commands, false, false);
        SaveAlert = goalkeeperBrain!.IsShotOnGoal();
        if (!SaveAlert && !IsKeeper && RollReaction()) TryTrap(commands, false, false);
        if (RollReaction() && challengeDelay.MayChallenge(Me) && ownTeam.GetSameGroupPartner() != owner)
            TryInterfere(commands, false);
        // Slides need no `challengeDelay`: they take so long that users see them coming.
        var granted = Me.Skills.GetTimedMoveCommand() & SpecialMoveCommand.PowerSliding;
        bool slides = slidingCommanded || granted != SpecialMoveCommand.None;
        if (RollReaction()) TrySlidingTackle(commands, slides, granted);
        else if (slides) TrySlidingTackle(commands, true, granted);
    }

    public override int GetReactionDelay()
    {
        int own = base.GetReactionDelay();
        return IsKeeper || !ChallengeDelay.AppliesTo(Me) ? own : Math.Max(own, match.Difficulty.ReactionTime);
    }

    /// <summary>Whether an opponent who receives a user's high pass shields the ball from this player.</summary>
    bool IsKeptFromBall => ChallengeDelay.IsKeptFromBall(Me, (int)Me.Reach.GetReachTime());

    bool RollReaction() => GameplayTuning.RollActionChance(Me);

    /// <summary>Whether the team has chosen this player to press the opponent who is first to the ball.</summary>
    bool IsDesignatedMarker()
    {
        var positioning = ownTeam.GetPositioning();
        return match.GetMatchTimeMs() < positioning.GetPressUntil() && positioning.GetPresser() == owner && !ownSideInControl
            && match.GetPossessionPlayer() != owner && !IsKeeper;
    }

    /// <summary>Whether the player has just lost the ball and is still close enough to win it back. Tired players and those of
    /// weak teams only try while no opponent can play the ball.</summary>
    bool ShouldSprintBack()
    {
        const int recently = 2000;
        const long near = 50000;
        return Me.GetTimerRemainingFraction(recently) > SFix.kZero && !ownSideInControl
            && FixVector3.Distance(Me.GetPosition(), match.GetBall().CurrentPos()) <= near
            && (Me.GetFatigueScaledAiLevel() >= SFix.kDotEight || !opponentCanPlayBall);
    }

    /// <summary>Clears the ball if a defender is about to lose a high ball near his own goal.</summary>
    void ConsiderSafeRelease(PlayerCommandList commands)
    {
        SFix attack = AttackWeight;
        if (IsKeeper || match.GetPossessionPlayer() == owner || Me.Reach.GetReachTime() > kNearBallMs
            || attack >= SFix.kOneFourth) return;
        SFix danger = GetDangerNearGoal(attack, 250000);
        if (reachAdvantage < SFix.kDotNine + danger * 8 / 10) SafeRelease(commands);
    }

    /// <summary>Returns how dangerous it would be to lose the ball here: 1 for a centre back within 2 m of his goal, falling to 0
    /// at `safeDistance`.</summary>
    SFix GetDangerNearGoal(SFix attack, long safeDistance)
    {
        SFix far = SFixMath.InverseLerpLong(FixVector3.Distance(Me.GetPosition(), ownTeam.OwnGoal), 20000, safeDistance);
        return (SFix.kOne - 2 * attack) * (SFix.kOne - far);
    }
}
