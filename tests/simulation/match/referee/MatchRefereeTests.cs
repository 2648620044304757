namespace Simulation.Tests;

/// <summary>Tests of the referee in a real match, in which they put the ball and the players where they need them.</summary>
public class MatchRefereeTests
{
    sealed class TestGame : IMatchView
    {
        public readonly MatchSimulation match;
        public readonly List<MatchSignal> signals = [];

        public TestGame(Func<MatchOptions, MatchOptions>? change = null)
        {
            MatchOptions options = TestContent.Options() with { TickRate = 30 };
            match = new MatchSimulation(change?.Invoke(options) ?? options, TestContent.LineUp("redmoor"),
                TestContent.LineUp("bluehaven"));
        }

        public MatchReferee Referee => match.GetReferee();
        public RestartState Restart => Referee.GetRestartState();
        public ulong Now => match.GetMatchTimeMs();

        public void Show(in MatchSignal signal) => signals.Add(signal);

        /// <summary>Control ratio that team 0 gets in every step; `null`: its real one. After a foul, only a team that has the
        /// ball gets an advantage.</summary>
        public SFix? ControlOfFirstTeam { get; set; }

        /// <summary>Runs a step. `betweenHalves`: called between its two halves, where snapshots are taken.</summary>
        public void Step(Action? betweenHalves = null)
        {
            if (ControlOfFirstTeam is { } ratio) match.GetTeam(0)!.SetControlRatio(ratio);
            match.Pace.SkipToNextStep();
            match.ApplyFrameInput();
            betweenHalves?.Invoke();
            match.Step();
            match.Signals.DispatchQueued(this);
        }

        public void StepUntil(Func<bool> condition, int maxSteps = 2000)
        {
            for (int i = 0; i < maxSteps && !condition(); i++) Step();
            Assert.True(condition());
        }

        /// <summary>Starts play with the kick-off, and gives this team the last touch.</summary>
        public TestGame Play(int touchedBy = 0)
        {
            StepUntil(match.IsHoldFlagSet, 400);
            Referee.ResumePlay();
            for (int i = 0; i < 45; i++) Step();
            MatchTeam team = match.GetTeam(touchedBy)!;
            team.TakeBall(team.GetPlayers()[^1], null, BallTouchKind.IntentionalKicked);
            return this;
        }

        public void PutBall(long x, long y) => match.GetBall().ResetSituation(new FixVector3(x, y, 0).ToSVector3());

        /// <summary>Makes a sliding tackle from behind into a player who runs away with the ball.</summary>
        public void Foul(MatchPlayer offender, MatchPlayer victim, long x = 0, long y = 10000)
        {
            victim.SetBodyPosition(new FixVector3(x, y, 0));
            offender.SetBodyPosition(victim.GetPosition() - victim.GetFacing());
            offender.GetPlayback().actionType = PlayerActionType.Sliding;
            offender.GetPlayback().contactFrame = -1;
            Referee.JudgeContactFoul(victim, offender, 3);
        }

        public int Count(MatchSignalKind kind) => signals.Count(signal => signal.Kind == kind);
    }

    // In the first half, team 0 defends the goal at negative x.
    [Theory]
    [InlineData(SetPieceType.ThrowIn, 0, 100000, 331000, 1, 100000, 330000)]
    [InlineData(SetPieceType.ThrowIn, 1, 529000, -331000, 0, 524000, -330000)]
    [InlineData(SetPieceType.Corner, 0, -532000, 200000, 1, -525000, 325000)]
    [InlineData(SetPieceType.Corner, 1, 532000, -200000, 0, 525000, -325000)]
    [InlineData(SetPieceType.GoalKick, 0, 532000, 200000, 1, 487600, 0)]
    [InlineData(SetPieceType.GoalKick, 1, -532000, 200000, 0, -487600, 0)]
    public void ABallOutOfPlayLeadsToTheRightRestart(SetPieceType kind, int touchedBy, long x, long y, int takerSide, long spotX,
        long spotY)
    {
        TestGame game = new TestGame().Play(touchedBy);
        game.PutBall(x, y);
        game.StepUntil(() => game.Restart.active, 3);
        Assert.Equal(kind, game.Restart.kind);
        Assert.Equal(takerSide, game.Restart.takerSide);
        Assert.Equal(new FixVector3(spotX, spotY, 0), game.Restart.position);
        Assert.Equal(kind == SetPieceType.Corner ? 1 : 0, game.match.GetStatistics().GetCorners(takerSide));
        AssertRestart(game, 1000, 1000);
    }

    /// <summary>Follows a restart from its award to the taker's touch, with which play resumes.</summary>
    static void AssertRestart(TestGame game, ulong toStart, ulong toBegin)
    {
        RestartState restart = game.Restart;
        ulong award = restart.awardTime;
        Assert.False(game.match.IsHoldFlagSet());
        Assert.Equal(award + toStart, restart.startTime);
        Assert.Equal(restart.startTime + toBegin, restart.beginTime);

        game.StepUntil(() => game.Now > restart.startTime);
        FixVector3 ball = game.match.GetBall().CurrentPos();
        Assert.InRange(FixVector3.Distance(restart.position, ball.FlattenZ()), 0, 1);
        Assert.NotNull(restart.taker);
        Assert.Equal(restart.takerSide, restart.taker.GetTeamIndex());
        Assert.False(game.match.IsHoldFlagSet());

        game.StepUntil(() => game.Now > restart.beginTime);
        Assert.True(game.match.IsHoldFlagSet() && game.match.IsPlayStopped() && restart.active);
        Assert.Equal(restart.kind, game.match.GetSetPieceType());
        game.StepUntil(() => !restart.active, 1000);
        Assert.True(game.match.IsClockRunning());
    }

    /// <summary>A free kick is taken from the spot of the foul, even if the fouled player had run slightly off the
    /// pitch.</summary>
    [Theory]
    [InlineData(0, 10000, SetPieceType.FreeKick)]
    [InlineData(-450000, 10000, SetPieceType.FreeKick)]
    [InlineData(-270000, 334000, SetPieceType.FreeKick)]
    [InlineData(450000, 10000, SetPieceType.Penalty)]
    public void FoulsLeadToAFreeKickOrAPenalty(long x, long y, SetPieceType kind)
    {
        TestGame game = new TestGame().Play();
        MatchPlayer victim = game.match.GetTeam(0)!.GetPlayerAt(8);
        MatchPlayer offender = game.match.GetTeam(1)!.GetPlayerAt(3);
        game.Foul(offender, victim, x, y);
        game.ControlOfFirstTeam = SFix.kHalf;
        game.StepUntil(() => game.Restart.active, 400);
        Assert.Equal(kind, game.Restart.kind);
        Assert.Equal(0, game.Restart.takerSide);
        Assert.Equal(kind == SetPieceType.Penalty ? 420000 : x, game.Restart.position.x);
        Assert.Equal(1, game.match.GetStatistics().GetFoul(1));
        AssertRestart(game, 1000, 1000);
    }

    /// <summary>A player collides with the ball carrier. If he challenged for the ball and missed it, it is his foul, not the
    /// ball carrier's. If he got the ball, there is no foul.</summary>
    [Theory]
    [InlineData(PlayerActionType.Interfere, false, true)]
    [InlineData(PlayerActionType.Movement, false, true)]
    [InlineData(PlayerActionType.Interfere, true, false)]
    public void ChallengesThatMissTheBallAreFouls(PlayerActionType challenge, bool getsBall, bool isFoul)
    {
        TestGame game = new TestGame().Play();
        MatchPlayer dribbler = game.match.GetTeam(0)!.GetPlayerAt(8), opponent = game.match.GetTeam(1)!.GetPlayerAt(3);
        game.match.GetTeam(0)!.SetControlRatio(SFix.kOneAndHalf);
        dribbler.SetBodyPosition(game.match.GetBall().CurrentPos().FlattenZ());
        dribbler.GetPlayback().actionType = PlayerActionType.BallControl;
        opponent.GetPlayback().actionType = challenge;
        if (getsBall) opponent.TakeBallTouch(null, BallTouchKind.Accidental);
        // The two are in contact for several steps.
        for (int i = 0; i < 3; i++)
        {
            if (challenge == PlayerActionType.Interfere) game.Referee.JudgeContactFoul(opponent, dribbler, 2);
            game.Referee.JudgeContactFoul(dribbler, opponent, 2);
        }
        Assert.Equal(isFoul ? 1 : 0, game.Referee.GetFoulSeverity());
        Assert.Same(isFoul ? opponent : null, game.Referee.GetFoulOffender());
    }

    [Theory]
    [InlineData(450000, 0, 1)]
    [InlineData(450000, 10000, 0)]
    [InlineData(0, 10000, 1)]
    public void InTheAreaALightPushIsOnlyAFoulCloseToTheBall(long x, long fromBall, int severity)
    {
        TestGame game = new TestGame().Play();
        MatchPlayer dribbler = game.match.GetTeam(0)!.GetPlayerAt(8), opponent = game.match.GetTeam(1)!.GetPlayerAt(3);
        game.match.GetTeam(0)!.SetControlRatio(SFix.kOneAndHalf);
        game.PutBall(x, 10000);
        dribbler.SetBodyPosition(game.match.GetBall().PredictL(0).FlattenZ().WithY(10000 + fromBall));
        dribbler.TakeBallTouch(null, BallTouchKind.IntentionalKicked);
        game.Referee.JudgeContactFoul(dribbler, opponent, 1);
        Assert.Equal(severity, game.Referee.GetFoulSeverity() > 0 ? 1 : 0);
    }

    [Theory]
    [InlineData(-1, 1)]
    [InlineData(1, 0)]
    public void RunningIntoAStandingOpponentIsNoFoul(int ahead, int severity)
    {
        TestGame game = new TestGame().Play();
        MatchPlayer runner = game.match.GetTeam(0)!.GetPlayers().MaxBy(player => player.GetVelocity().Magnitude())!;
        MatchPlayer opponent = game.match.GetTeam(1)!.GetPlayerAt(3);
        game.match.GetTeam(0)!.SetControlRatio(SFix.kOneAndHalf);
        runner.SetBodyPosition(game.match.GetBall().CurrentPos().FlattenZ());
        opponent.PlaceAndFace(runner.GetPosition() + runner.GetVelocity().NormalizedOr(default) * ahead, runner.GetPosition());
        game.Referee.JudgeContactFoul(runner, opponent, 2);
        Assert.Equal(severity, game.Referee.GetFoulSeverity());
    }

    /// <summary>An attacker on his way to the goal is brought down from behind: a red card if only the goalkeeper was left.
    /// `ahead` and `beside`: position of another defender relative to the attacker, in ten-thousandths of a metre. If the
    /// attacker comes from the wing, a defender in front of the goal is far to the side, but still counts.</summary>
    [Theory]
    [InlineData(false, 150000, 0, 2)]
    [InlineData(false, -50000, 0, 3)]
    [InlineData(false, 150000, 250000, 3)]
    [InlineData(true, 150000, 250000, 2)]
    public void DenyingAnObviousGoalscoringChanceIsARedCard(bool fromWing, long ahead, long beside, int severity)
    {
        var game = new TestGame(options => options with
        {
            MatchRule = options.MatchRule | MatchRuleFlags.FoulCard,
            MatchPlayer1 = [1, 7, 9],
            MatchPlayer2 = [1, 4, 5],
        });
        game.Play();
        MatchTeam attackers = game.match.GetTeam(0)!;
        game.StepUntil(() => game.match.GetPossessionPlayer() is { } owner && owner.GetTeam() == attackers
            && !owner.IsGoalkeeper() && owner.GetPosition().x is > 0 and < 300000 && owner.GetVelocity().x > 35000, 20000);
        MatchPlayer victim = game.match.GetPossessionPlayer()!;
        MatchPlayer[] defenders = [.. game.match.GetTeam(1)!.GetPlayers().Where(player => !player.IsGoalkeeper())];
        FixVector3 position = fromWing ? new(300000, 320000, 0) : victim.GetPosition();
        defenders[1].SetBodyPosition(position + new FixVector3(ahead, position.y > 0 ? -beside : beside, 0));
        attackers.SetControlRatio(SFix.kOneAndHalf);
        game.Foul(defenders[0], victim, position.x, position.y);
        Assert.Equal(severity, game.Referee.GetFoulSeverity());
    }

    /// <summary>A tackle from behind, far from the ball. `ahead`: 1 if the offender runs into the victim at full speed, which is
    /// dangerous; -1 if he only brings him down.</summary>
    [Theory]
    [InlineData(1, 3)]
    [InlineData(-1, 2)]
    public void SlidingTacklesAreOnlyARedCardAtFullSpeed(int ahead, int severity)
    {
        TestGame game = new TestGame(options => options with { MatchRule = options.MatchRule | MatchRuleFlags.FoulCard }).Play();
        MatchPlayer Fastest() => game.match.GetTeam(1)!.GetPlayers().MaxBy(player => player.GetVelocity().Magnitude())!;
        game.StepUntil(() => Fastest().GetVelocity().Magnitude() > 60000, 20000);
        MatchPlayer offender = Fastest(),
            victim = game.match.GetTeam(0)!.GetPlayers().MinBy(player => player.GetVelocity().Magnitude())!;
        FixVector3 offset = offender.GetVelocity().NormalizedOr(default) * ahead;
        offender.SetBodyPosition(new FixVector3(-200000, 0, 0));
        victim.PlaceAndFace(offender.GetPosition() + offset, offender.GetPosition() + offset * 2);
        offender.GetPlayback().actionType = PlayerActionType.Sliding;
        (offender.GetPlayback().contactFrame, offender.GetPlayback().frame) = (20, 0);
        game.PutBall(300000, 100000);
        game.Referee.JudgeContactFoul(victim, offender, 3);
        Assert.Equal(severity, game.Referee.GetFoulSeverity());
    }

    /// <summary>The fouled team keeps the ball for three seconds, so there is no free kick. The card is shown at the next
    /// stoppage.</summary>
    [Fact]
    public void AdvantageReplacesTheFreeKickButNotTheCard()
    {
        // With so few players, nobody else commits a foul in the meantime.
        var game = new TestGame(options => options with
        {
            MatchRule = options.MatchRule | MatchRuleFlags.FoulCard,
            MatchPlayer1 = [1, 7, 9],
            MatchPlayer2 = [1, 4],
        });
        game.Play();
        MatchPlayer victim = game.match.GetTeam(0)!.GetPlayers().Last(player => player != game.match.GetPossessionPlayer());
        MatchPlayer offender = game.match.GetTeam(1)!.GetPlayers()[^1];
        game.Foul(offender, victim);
        Assert.InRange(game.Referee.GetFoulSeverity(), 2, 3);
        offender.SetBodyPosition(new FixVector3(400000, -200000, 0));
        game.ControlOfFirstTeam = SFix.kOneAndHalf;
        for (int i = 0; i < 310; i++) game.Step();
        Assert.Equal(0, game.Referee.GetFoulSeverity());
        Assert.False(game.Restart.active);
        Assert.Equal(0, offender.GetPlayerData().YellowCards + offender.GetPlayerData().RedCards);

        game.PutBall(0, 340000);
        for (int i = 0; i < 5; i++) game.Step();
        Assert.Equal(SetPieceType.ThrowIn, game.Restart.kind);
        Assert.Equal(1, offender.GetPlayerData().YellowCards + offender.GetPlayerData().RedCards);
        Assert.Equal(1, game.match.GetStatistics().GetFoul(1));
        // The referee holds up the card, as after a free kick.
        game.StepUntil(() => game.match.GetOfficialsCrew().Referee.GetBody().GetPlaybackActionKind() == PlayerActionType.Special,
            200);
        Assert.Same(offender, game.Referee.GetFoulOffender());
        game.StepUntil(game.match.IsClockRunning, 2000);
    }

    /// <summary>Regression: such a slide during an advantage erased the foul before it, and with it the penalty.</summary>
    [Fact]
    public void ALightSlideInTheAreaIsNoFoulAndLeavesTheLastOneAsItWas()
    {
        TestGame game = new TestGame().Play();
        MatchTeam attackers = game.match.GetTeam(0)!, defenders = game.match.GetTeam(1)!;
        MatchPlayer offender = defenders.GetPlayerAt(3), tackler = defenders.GetPlayerAt(4), victim = attackers.GetPlayerAt(7);
        game.Foul(offender, attackers.GetPlayerAt(8), 450000, 10000);
        victim.PlaceAndFace(new FixVector3(470000, 0, 0), new FixVector3(480000, 0, 0));
        // The tackler comes from the front and from the side.
        tackler.SetBodyPosition(new FixVector3(475000, 8500, 0));
        tackler.GetPlayback().actionType = PlayerActionType.Sliding;
        tackler.GetPlayback().contactFrame = -1;
        game.Referee.JudgeContactFoul(victim, tackler, 3);
        Assert.Same(offender, game.Referee.GetFoulOffender());
        Assert.True(game.Referee.GetFoulSeverity() > 0);
    }

    /// <summary>Regression: when two players fouled together, the referee blamed them in turn, in every step, and both were sent
    /// off.</summary>
    [Fact]
    public void TwoPlayersWhoFoulTogetherGetOneCardEach()
    {
        var game = new TestGame(options => options with
        {
            MatchRule = options.MatchRule | MatchRuleFlags.FoulCard,
            MatchPlayer1 = [1, 7, 9],
            MatchPlayer2 = [1, 4, 7],
        });
        game.Play();
        MatchPlayer victim = game.match.GetTeam(0)!.GetPlayers().Last(player => player != game.match.GetPossessionPlayer());
        MatchPlayer[] offenders = [game.match.GetTeam(1)!.GetPlayers()[^1], game.match.GetTeam(1)!.GetPlayers()[^2]];
        for (int i = 0; i < 8; i++) game.Foul(offenders[i % 2], victim);
        game.PutBall(0, 340000);
        game.StepUntil(() => game.Restart.active, 5);
        game.StepUntil(game.match.IsClockRunning, 3000);
        Assert.All(offenders, offender =>
            Assert.Equal((1, 0), (offender.GetPlayerData().YellowCards, offender.GetPlayerData().RedCards)));
    }

    /// <summary>Regression: if a user had requested the replay during the celebration, the replay was shown again, without the
    /// goal.</summary>
    [Theory]
    [InlineData(0, AudioPhase.HomeGoal, false)]
    [InlineData(1, AudioPhase.AwayGoal, true)]
    public void AfterAGoalTheOtherTeamKicksOff(int scorer, AudioPhase cheer, bool requestsReplay)
    {
        TestGame game = new TestGame().Play(scorer);
        int goal = scorer == 0 ? 1 : -1;
        game.PutBall(529000 * goal, 0);
        game.match.GetBall().SetMomentum(new FixVector3(250000 * goal, 0, 20000));
        game.StepUntil(() => game.Restart.active, 30);
        Assert.Equal(1, game.match.GetStatistics().GetGoalCount(scorer));
        Assert.Equal((SetPieceType.KickOff, 1 - scorer, true),
            (game.Restart.kind, game.Restart.takerSide, game.Restart.afterGoal));
        Assert.Equal(game.Restart.awardTime + 3000, game.Restart.startTime);
        Assert.Equal(game.Restart.startTime + 3200, game.Restart.beginTime);

        // The crowd cheers once, and not again when the ball is back on the centre spot.
        if (requestsReplay) game.match.EnterPlayback();
        game.StepUntil(game.match.IsPlayback);
        game.match.CloseReplay();
        game.StepUntil(() => game.Now > game.Restart.beginTime);
        Assert.Equal(1, game.Count(MatchSignalKind.ReplayBegins));
        Assert.Single(game.signals, signal => signal.Kind == MatchSignalKind.CrowdPhase && signal.A == (long)cheer);
        // The goalkeeper who has conceded the goal recovers some stamina.
        Assert.Equal(1 - scorer, Assert.Single(game.signals, signal => signal.Text == "StrategyEvent").Side);
    }

    /// <summary>A forward is offside, but only touches the ball when it is already in the goal. The goal counts.</summary>
    [Fact]
    public void GoalsAreNotDisallowedForTouchesBehindTheLine()
    {
        TestGame game = new TestGame().Play();
        MatchTeam team = game.match.GetTeam(0)!;
        MatchPlayer forward = team.GetPlayers()[^1], passer = team.GetPlayerAt(6);
        forward.SetBodyPosition(new FixVector3(510000, 0, 0));
        game.match.Perception.GetEvaluatorAtTime(0);
        team.TakeBall(passer, null, BallTouchKind.IntentionalKicked);
        game.PutBall(529000, 0);
        game.match.GetBall().SetMomentum(new FixVector3(250000, 0, 20000));
        game.StepUntil(() => game.match.GetBall().CurrentPos().x > 531198, 30);
        team.TakeBall(forward, null, BallTouchKind.IntentionalKicked);
        game.Step();
        Assert.Equal(1, game.match.GetStatistics().GetGoalCount(0));
        Assert.Equal((SetPieceType.KickOff, true), (game.Restart.kind, game.Restart.active));
    }

    /// <summary>A user's first match contains lessons, which begin without covering the screen. Its second half is a match like
    /// any other.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void TheScreenIsCoveredBeforeAKickOffUnlessALessonIsRunning(bool isLesson)
    {
        TestGame game = new TestGame(options => options with { RecorderEnable = true }).Play();
        game.Referee.LessonArrangesRestart = () => isLesson;
        game.signals.Clear();
        game.Referee.EndPeriod(false);
        game.StepUntil(() => game.Now > game.Restart.pauseCheckTime);
        Assert.Equal(!isLesson, game.signals.Exists(signal => signal.Text == "ShowMatchMask"));
    }

    /// <summary>The user has no control while the referee is about to award a penalty. If there is no penalty after all, the user
    /// plays on.</summary>
    [Fact]
    public void OnlyAPendingPenaltyDisablesTheInput()
    {
        TestGame game = new TestGame().Play();
        MatchTeam attackers = game.match.GetTeam(0)!, defenders = game.match.GetTeam(1)!;
        Assert.True(game.match.IsInputEnabled());
        game.Foul(defenders.GetPlayerAt(3), attackers.GetPlayerAt(8), 450000, 10000);
        game.Step();
        Assert.False(game.match.IsInputEnabled());
        game.Foul(defenders.GetPlayerAt(4), attackers.GetPlayerAt(7));
        game.Step();
        Assert.True(game.match.IsInputEnabled());
    }

    [Fact]
    public void AHalfEndsWithThreeWhistlesAndTheOtherTeamKicksOff()
    {
        var game = new TestGame(options => options with { MatchTime = 16, MatchTimeNormal = 12 });
        game.Play(1);
        game.PutBall(0, 0);
        game.signals.Clear();
        // An attack is played to its end, and so are corners that result from it.
        game.StepUntil(() => game.match.GetPeriod() == MatchPeriod.SecondHalf, 8000);
        Assert.Single(game.signals, signal => signal is { Kind: MatchSignalKind.Whistle, A: 3 });
        Assert.Equal((SetPieceType.KickOff, 1, true), (game.Restart.kind, game.Restart.takerSide, game.Restart.periodStart));
    }

    /// <summary>The half ends as soon as the defenders win the ball, not only when they have left their own third.</summary>
    [Fact]
    public void AnAttackIsOverWhenTheDefendersWinTheBall()
    {
        var game = new TestGame(options => options with { MatchTime = 2, MatchTimeNormal = 1, MatchPlayer2 = [1, 9] });
        game.Play(1);
        game.PutBall(-480000, 100000);
        MatchTeam defenders = game.match.GetTeam(0)!;
        MatchPlayer defender = defenders.GetPlayerAt(3);
        defender.SetBodyPosition(new FixVector3(-478000, 100000, 0));
        defenders.TakeBall(defender, null, BallTouchKind.IntentionalKicked);
        game.StepUntil(() => game.match.GetPeriod() == MatchPeriod.SecondHalf, 230);
        Assert.True(game.match.GetBall().CurrentPos().x < -250000);
    }

    /// <summary>Time is up when a foul happens in midfield. The half ends when the free kick has reached another
    /// player.</summary>
    [Fact]
    public void TheLastFreeKickOfAHalfIsStillTaken()
    {
        var game = new TestGame(options => options with { MatchTime = 2, MatchTimeNormal = 1 });
        game.Play();
        game.Foul(game.match.GetTeam(1)!.GetPlayerAt(3), game.match.GetTeam(0)!.GetPlayerAt(8));
        game.StepUntil(() => game.Restart.active, 60);
        Assert.True(game.Referee.IsPeriodOver());
        Assert.Equal(SetPieceType.FreeKick, game.Restart.kind);
        game.StepUntil(() => !game.Restart.active);
        MatchPlayer taker = game.Restart.taker!;
        game.StepUntil(() => game.match.GetPeriod() == MatchPeriod.SecondHalf);
        Assert.NotSame(taker, game.match.GetPossessionTeamLeadPlayer());
    }

    /// <summary>Decisions in a predicted step must not cause sounds, count in the statistics or leave any other trace.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void NothingIsAwardedInPredictedSteps(bool isFoul)
    {
        TestGame game = new TestGame().Play();
        MatchPlayer victim = game.match.GetTeam(0)!.GetPlayerAt(8);
        MatchPlayer offender = game.match.GetTeam(1)!.GetPlayerAt(3);
        game.ControlOfFirstTeam = SFix.kHalf;
        StateImage? before = null;
        game.Step(() =>
        {
            game.match.TakeSnapshot();
            before = StateImage.Of(game.match);
        });
        game.signals.Clear();

        game.match.SetPredictionAllowed(true);
        game.match.SetPredicting(true);
        if (isFoul) game.Foul(offender, victim);
        else game.PutBall(0, 340000);
        for (int i = 0; i < 200 && game.match.IsPredictionAllowed(); i++) game.Step(game.match.TakeSnapshot);
        Assert.False(game.match.IsPredictionAllowed());
        Assert.False(game.Restart.active);
        Assert.Equal(0, game.Count(MatchSignalKind.Whistle));
        Assert.Equal(0, game.match.GetStatistics().GetFoul(1));

        game.match.RestoreSnapshot(true);
        Assert.Empty(before!.DifferencesTo(StateImage.Of(game.match), "match"));
        Assert.Equal(0, game.Referee.GetFoulSeverity());
    }

    [Theory]
    [InlineData(SetPieceType.ThrowIn)]
    [InlineData(SetPieceType.KickOff)]
    public void RestartsContinueIfTheTakerLeavesThePitch(SetPieceType kind)
    {
        var game = new TestGame();
        if (kind == SetPieceType.ThrowIn)
        {
            game.Play();
            game.PutBall(0, 340000);
        }
        game.StepUntil(() => game.match.IsPlayStopped(), 800);
        Assert.Equal(kind, game.Restart.kind);
        MatchPlayer first = game.Restart.taker!;
        first.LeaveMatch();
        game.Step();
        Assert.NotSame(first, game.Restart.taker);
        Assert.Equal(first.GetTeamIndex(), game.Restart.taker!.GetTeamIndex());
        game.StepUntil(() => !game.match.IsPlayStopped(), 1200);
    }

    /// <summary>A penalty is taken at the goal that the taker's team attacks, whichever team and half the story match begins
    /// with.</summary>
    [Theory]
    [InlineData(0, 10, 420000)]
    [InlineData(1, 10, -420000)]
    [InlineData(0, 60, -420000)]
    public void PenaltiesInStoryMatchesAreTakenAtTheOpponentsGoal(int side, int minute, long x)
    {
        var game =
            new TestGame(options =>
                options with { UserSide = 0, MatchBG = new() { StartMinute = minute, StartSide = side, StartRestartType = 4 } });
        Assert.Equal((SetPieceType.Penalty, side, x), (game.Restart.kind, game.Restart.takerSide, game.Restart.position.x));
    }

    /// <summary>A story match may have been designed for a larger pitch. Its free kick is moved onto the pitch: behind the line,
    /// it could not be taken.</summary>
    [Fact]
    public void FreeKicksInStoryMatchesAreOnThePitch()
    {
        StoryMatchConfig story = new() { StartMinute = 60, StartSide = 0, StartRestartType = 5, FreeKickSpot = [60, -20] };
        var game = new TestGame(options => options with { UserSide = 0, MatchBG = story });
        Assert.Equal(-525000, game.Restart.position.x);
    }

    /// <summary>After the second half, extra time requires a level score. A story match may begin in extra time with any
    /// score.</summary>
    [Fact]
    public void StoryMatchesCanStartInExtraTimeWhateverTheScore()
    {
        StoryMatchConfig story = new() { StartMinute = 100, InitScore = [1, 2] };
        var game = new TestGame(options => options with { UserSide = 0, MatchBG = story });
        game.StepUntil(() => game.match.IsPlayStopped(), 400);
        Assert.Equal(MatchEndType.None, game.match.AnnouncedEnd);
    }

    /// <summary>A player without teammates has nobody to throw the ball to, but has to take the throw-in all the same.</summary>
    [Fact]
    public void TheOnlyPlayerOfATeamCanTakeAThrowIn()
    {
        TestGame game = new TestGame(options => options with { MatchPlayer1 = [9], MatchPlayer2 = [9] }).Play();
        game.PutBall(0, 340000);
        game.StepUntil(() => game.match.IsPlayStopped(), 800);
        game.StepUntil(() => !game.match.IsPlayStopped(), 1200);
    }

    [Fact]
    public void RequestedTimeOutsBeginAtTheNextStoppage()
    {
        TestGame game = new TestGame(options => options with { UserSide = 0 }).Play();
        game.match.GetTeam(0)!.RequestPause(0);
        for (int i = 0; i < 10; i++) game.Step();
        Assert.False(game.match.IsSetting());
        game.PutBall(0, 340000);
        game.StepUntil(game.match.IsSetting, 200);
        // The opponent has given up just before. The match must end although its clock stands still.
        game.match.GetStatistics().SetMatchEndTime(game.match.GetMatchTimeMs() + 1000, (int)MatchEndType.MatchOppoForceEnd);
        game.match.CheckMatchEnd();
        Assert.Equal(MatchEndType.MatchOppoForceEnd, game.match.AnnouncedEnd);
    }

    [Fact]
    public void TimeOutsHelpTheTeamThatRequestedThemRecover()
    {
        TestGame game = new TestGame(options => options with { UserSide = 0 }).Play();
        game.match.GetTeam(0)!.RequestPause(0);
        for (int i = 0; i < 10; i++) game.Step();
        game.PutBall(0, 340000);
        game.StepUntil(game.match.IsSetting, 200);
        game.match.ContinueAfterPause();
        game.StepUntil(game.match.IsClockRunning, 1200);
        Assert.True(GetRecovery(0) > GetRecovery(1) * new SFix(11, 10));

        SFix GetRecovery(int side)
        {
            Stamina stamina = game.match.GetTeam(side)!.GetPlayerAt(5).Stamina;
            stamina.AddFatigueFactorInv(-SFix.kDotTwo);
            SFix before = stamina.Fraction;
            for (int i = 0; i < 100; i++) stamina.PayForRunning(0);
            return stamina.Fraction - before;
        }
    }

    [Theory]
    [InlineData(0, 0)]
    [InlineData(4000, 0)]
    [InlineData(6000, 1)]
    public void BeingLevelWithTheLastDefenderIsNotOffside(long beyond, int offsides)
    {
        TestGame game = new TestGame().Play();
        MatchTeam team = game.match.GetTeam(0)!;
        MatchPlayer forward = team.GetPlayers()[^1];
        long line = DribbleEvaluator.ComputeOffsideLineX(game.match, game.match.Perception.GetEvaluatorAtTime(0), 1, 0);
        forward.SetBodyPosition(new FixVector3(line + beyond, 0, 0));
        team.TakeBall(team.GetPlayerAt(6), null, BallTouchKind.IntentionalKicked);
        team.TakeBall(forward, null, BallTouchKind.IntentionalKicked);
        for (int i = 0; i < 3; i++) game.Step();
        Assert.Equal(offsides, game.match.GetStatistics().GetOffSide(0));
    }

    /// <summary>A forward behind all defenders may receive a throw-in, but not a pass.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void ThereIsNoOffsideAtAThrowIn(bool isThrowIn)
    {
        TestGame game = new TestGame().Play();
        MatchTeam team = game.match.GetTeam(0)!;
        MatchPlayer forward = team.GetPlayers()[^1], passer = team.GetPlayerAt(6);
        if (isThrowIn)
        {
            game.match.BeginSetPiece(SetPieceType.ThrowIn);
            game.match.EndSetPiece();
        }
        forward.SetBodyPosition(new FixVector3(510000, 0, 0));
        game.match.Perception.GetEvaluatorAtTime(0);
        team.TakeBall(passer, null, BallTouchKind.IntentionalKicked);
        team.TakeBall(forward, null, BallTouchKind.IntentionalKicked);
        for (int i = 0; i < 3; i++) game.Step();
        Assert.Equal(isThrowIn ? 0 : 1, game.match.GetStatistics().GetOffSide(0));
        if (isThrowIn) return;

        // The linesman who follows the opponents' defence holds up his flag until the free kick may be taken.
        MatchOfficial linesman = game.match.GetOfficialsCrew().Linesmen[0];
        bool Flags() => linesman.GetBody().GetPlaybackActionKind() == PlayerActionType.Special;
        game.StepUntil(() => game.Now > game.Restart.startTime);
        game.StepUntil(Flags, 50);
        Assert.True(linesman.GetPosition().y < 0);
        game.StepUntil(game.match.IsClockRunning);
        game.StepUntil(() => !Flags(), 200);
    }

    /// <summary>When the free kick is shot, the whole wall jumps, and nobody leaves it while the ball is on its way.</summary>
    [Fact]
    public void TheWallJumpsWhenTheFreeKickIsShot()
    {
        StoryMatchConfig story = new() { StartMinute = 10, StartSide = 0, StartRestartType = 5, FreeKickSpot = [30, 4] };
        // Not every taker shoots directly. This looks for a seed with which one does.
        TestGame Begin(uint seed)
        {
            var begun = new TestGame(options => options with { MatchBG = story, Seed = seed });
            begun.StepUntil(() => begun.match.IsPlayStopped(), 400);
            return begun;
        }
        bool Shoots(uint seed)
        {
            TestGame attempt = Begin(seed);
            attempt.StepUntil(attempt.match.IsClockRunning);
            return attempt.match.GetBall().GetBallTouchType() == PlayerActionType.Shot;
        }
        TestGame game = Begin(Enumerable.Range(1, 12).Select(seed => (uint)seed * 7919).First(Shoots));
        MatchPlayer[] wall = [.. game.match.GetTeam(1)!.GetPlayers().Where(new FreeKickWall(game.match.GetTeam(1)!).IsWaiting)];
        Assert.InRange(wall.Length, 4, 6);
        game.StepUntil(game.match.IsClockRunning);
        Assert.Equal(PlayerActionType.Shot, game.match.GetBall().GetBallTouchType());
        for (int i = 0; i < 40; i++) game.Step();
        Assert.All(wall, player => Assert.Equal(PlayerActionType.Special, player.GetBody().GetPlaybackActionKind()));
    }
}
