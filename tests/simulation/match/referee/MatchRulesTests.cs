/*
 * Runs simulated matches with particular options or staged positions and asserts on the state they
 * reach. Rule tests clear option flags through one helper and compare against a match that keeps
 * them all, while contact tests place players in a `Situation` and step it a little at a time.
 * Restart, extra time and goalkeeper tests play a match until a condition holds, with a limit on
 * match time or steps in the longer loops. Positions and distances are integers with 10000 units
 * to the metre, so the limits in the assertions are in those units.
 */
namespace Simulation.Tests;

/// <summary>Tests of rules that the options of a match enable or disable, and of their effects on the pitch.</summary>
public sealed class MatchRulesTests
{
    const MatchRuleFlags staminaRules = MatchRuleFlags.Stamina | MatchRuleFlags.Tired;

    /// <summary>
    /// Clears the given bits and leaves the other options alone. Passing `None` clears nothing,
    /// which gives the control match with the default rules.
    /// </summary>
    static MatchSimulation Without(MatchRuleFlags rules) =>
        TestMatch.New(options => options with { MatchRule = options.MatchRule & ~rules });

    /// <summary>
    /// Takes the lowest fraction in team 0, so a result of one proves that nobody in the team has
    /// lost stamina.
    /// </summary>
    static SFix MinStamina(MatchSimulation match) =>
        match.GetTeam(0)!.GetPlayers().Select(player => player.Stamina.Fraction).Min();

    [Fact]
    public void PlayersDoNotTireIfStaminaIsDisabled()
    {
        MatchSimulation drill = Without(staminaRules), match = Without(MatchRuleFlags.None);
        drill.Step(4000);
        match.Step(4000);
        Assert.Equal(SFix.kOne, MinStamina(drill));
        Assert.True(MinStamina(match) < new SFix(95, 100));
    }

    [Fact]
    public void LowStaminaHasNoEffectIfTirednessIsDisabled()
    {
        // With `None` cleared, tiredness still applies and the stat must change. With `Tired`
        // cleared, stamina still exists but the stat must stay the same.
        foreach (MatchRuleFlags rules in (MatchRuleFlags[])[MatchRuleFlags.None, MatchRuleFlags.Tired])
        {
            MatchPlayer player = Without(rules).GetTeam(0)!.GetPlayerAt(8);
            SFix fresh = player.GetStat(PlayerProperty.PhyVelocity);
            // Takes off the full maximum in one call, so the player is exhausted without any play.
            // The fresh value has to be read before this.
            player.Stamina.AddFatigueFactorInv(-player.Stamina.GetFatigueFactorInvMax());
            Assert.Equal(rules == MatchRuleFlags.Tired, player.GetStat(PlayerProperty.PhyVelocity) == fresh);
        }
    }

    [Theory]
    [InlineData(MatchRuleFlags.None)]
    [InlineData(MatchRuleFlags.Hurt)]
    public void PlayersAreOnlyInjuredIfInjuriesAreEnabled(MatchRuleFlags rules)
    {
        MatchSimulation match = Without(rules);
        MatchPlayer victim = match.GetTeam(0)!.GetPlayerAt(8);
        match.Step(300);
        bool isHurt = false;
        // A single collision need not injure, so it is repeated until one does. With injuries
        // disabled, all 2000 attempts have to fail.
        for (int i = 0; i < 2000 && !isHurt; i++)
        {
            // Forgets the previous contact so that each attempt counts as a new collision. The
            // field is looked up by its name in a string, so renaming it breaks this test only at
            // run time.
            victim.GetPrivate<LastContactTag>("lastCollision").Clear();
            isHurt = victim.OnBodyCollision(FixVector3.UnitX, 2, match.GetTeam(1)!.GetPlayerAt(8));
        }
        Assert.Equal(rules == MatchRuleFlags.None, isHurt);
        Assert.Equal(isHurt ? 1 : 0, victim.GetPlayerData().InjuryState);
    }

    [Fact]
    public void EachChangeOfPossessionIsReportedOnce()
    {
        MatchSimulation match = Without(MatchRuleFlags.None);
        int changes = 0;
        match.Events.BallOwnerTeamSwitch.Add(_ => changes++);
        new MatchRunner(match).RunUntil(120000);
        // The lower limit proves that the event fires at all; the upper one fails if the same
        // change is reported over and over.
        Assert.InRange(changes, 2, 80);
    }

    [Theory]
    [InlineData(0, 0)]
    [InlineData(1500, -1000)]
    public void PlayersCannotStandInsideAGoalPost(int along, int across)
    {
        var situation = new Situation();
        FixVector3 post = new(situation.Match.Defines.pitchHalfWL, situation.Match.Defines.goalHalfWidthL, 0);
        MatchPlayer keeper = situation.Player(0, 0);
        // Both cases start too close: the offset (1500, -1000) is about 1803 units from the post,
        // and the player must end more than 2800 away, or 0.28 m.
        keeper.PlaceAndFace(post + new FixVector3(along, across, 0), default);
        situation.Step(5);
        Assert.True(FixVector3.Distance(keeper.GetPosition(), post) > 2800);
    }

    /// <summary>Players who run against the back of the net, from outside or from inside, or against its side do not get
    /// through.</summary>
    [Theory]
    [InlineData(58, 0, 45, 0)]
    [InlineData(53.5, 0, 60, 0)]
    [InlineData(54, 7, 54, -7)]
    public void PlayersCannotRunThroughTheNet(double x, double y, double toX, double toY)
    {
        Situation situation = new();
        MatchPlayer runner = situation.Place(0, 4, x, y);
        GameDefines pitch = situation.Match.Defines;
        runner.SetOverrideController(
            new HumanoidBodyTests.RouteRunner(situation.Match, GameDefines.kSprintVelocity, Situation.Point(toX, toY)));
        // Remembered before the first step and compared after each one, so a runner who passes
        // through the net and leaves on the other side is caught too.
        bool wasInGoal = IsInGoal();
        for (int i = 0; i < 200; i++)
        {
            situation.Step();
            Assert.Equal(wasInGoal, IsInGoal());
        }

        // Looks only at the goal at positive x and ignores height. It reads the runner's position
        // anew on each call.
        bool IsInGoal() => runner.GetPosition() is var position && Math.Abs(position.y) < pitch.goalHalfWidthL
            && position.x > pitch.pitchHalfWL && position.x < pitch.pitchHalfWL + pitch.goalDepthL;
    }

    /// <summary>Regression: players stayed inside the body of an opponent whose skill lets him run through others.</summary>
    [Fact]
    public void PlayersWhoCannotBeStoppedPushOthersAside()
    {
        Situation situation = new();
        MatchPlayer strong = situation.Place(0, 9, 0, 0), other = situation.Place(1, 4, 0.25, 0.1);
        // A route at speed 0 to his own position keeps him from running away, so the gap has to
        // come from being pushed.
        other.SetOverrideController(new HumanoidBodyTests.RouteRunner(situation.Match, 0, other.GetPosition()));
        // Makes sure that the stronger player's team has the ball.
        situation.Match.SetBallHolder(strong);
        strong.Piercing.SetTouchLevel(1, 3000);
        situation.Step(15);
        // They start about 0.27 m apart and must end 0.5 to 0.65 m apart: separated, but not
        // thrown far away.
        Assert.InRange(FixVector3.Distance(strong.GetPosition(), other.GetPosition()), 5000, 6500);
    }

    /// <summary>At some restarts the linesmen are hidden, so at least the referee has to be visible.</summary>
    [Theory]
    [InlineData(3)]
    [InlineData(4)]
    [InlineData(1)]
    public void TheRefereeIsNearTheBallAtRestarts(int restart)
    {
        MatchSimulation match = TestMatch.New(options =>
            options with { MatchBG = new() { StartMinute = 10, StartSide = 0, StartRestartType = restart } });
        while (!match.IsPlayStopped()) match.Step(1);
        long distance = FixVector3.Distance(match.GetOfficialsCrew().Referee.GetPosition(), match.GetBall().CurrentPos());
        // Between 6 and 26 m: near enough to be seen with the ball, but not on top of it.
        Assert.InRange(distance, 60000, 260000);
    }

    /// <summary>A restart is recorded and then set up in another match. It must be the same restart, taken from the same
    /// spot.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    [InlineData(4)]
    [InlineData(5)]
    [InlineData(6)]
    public void RecordedRestartsAreTakenFromTheirOriginalSpot(int restart)
    {
        MatchSimulation match = TestMatch.New(options =>
            options with
            {
                MatchBG = new() { StartMinute = 10, StartSide = 1, StartRestartType = restart, FreeKickSpot = [30, 4] },
            });
        while (!match.IsPlayStopped()) match.Step(1);
        FixVector3 ball = match.GetBall().CurrentPos().FlattenZ();
        // Team 0 comes first, then team 1, and the array is handed to the second match in this
        // order.
        FixVector3[] positions = [.. match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers())
            .Select(player => player.GetPosition())];
        int holder = match.GetPossessionPlayer()!.GetPlayerIndex();
        SetPieceType kind = match.GetSetPieceType();

        MatchSimulation again = TestMatch.New();
        again.SetHoldFlag();
        again.EnableInput();
        again.BeginSetPiece(kind);
        // The taker is passed on by index, so the index must identify the same player in both
        // matches.
        again.GetReferee().SetupRecordedSituation(ball, again.FindPlayerById(holder), match.GetMatchClock(), -1, positions);
        RestartState state = again.GetReferee().GetRestartState();
        Assert.Equal((true, 1, ball), (state.active, state.takerSide, state.position));
        // The ball must stay within 3 m of the spot while play is stopped. The condition is tested
        // before the distance, so the ball is not measured once play has resumed.
        for (int i = 0; i < 1200 && again.IsPlayStopped(); i++)
        {
            Assert.True(FixVector3.Distance(again.GetBall().CurrentPos().FlattenZ(), ball) < 30000);
            again.Step(1);
        }
        Assert.True(again.IsClockRunning());
        Assert.Equal(1, again.GetPossessionTeamIndex());
    }

    /// <summary>A cup match as the menus start it: `Difficult` is the strength of the opponents. If it is level after 90 minutes,
    /// it goes to extra time, and then it ends, level or not.</summary>
    [Theory]
    [InlineData(1, 1, 5)]
    [InlineData(2, 1, 3)]
    public void AFinalThatIsLevelGoesToExtraTime(int own, int other, int periodCount)
    {
        MatchSimulation match = TestMatch.New(options => options.WithMatchDefine(90) with
        {
            UserSide = 0,
            IsChallenge = true,
            AILevel = 100,
            MatchBG = new() { Difficult = 130 },
            MatchRule = options.MatchRule | MatchRuleFlags.Overtime,
        });
        // `Difficult` decides the level here: 130 gives 1.3 although `AILevel` is 100.
        Assert.Equal(new SFix(130, 100), match.Difficulty.GetAiLevel());
        MatchRunner runner = new(match);
        List<MatchPeriod> periods = [];
        while (!match.IsGameOver() && match.GetMatchTimeMs() < 400000)
        {
            // The score is overwritten before every tick, so goals from play cannot change whether
            // the match is level.
            match.GetStatistics().SetGoalCount(0, own);
            match.GetStatistics().SetGoalCount(1, other);
            // Adds a period only when it differs from the last one, and none once an end is
            // announced. On an empty list the comparison is with the enum's default value.
            if (periods.LastOrDefault() != match.GetPeriod() && match.AnnouncedEnd == MatchEndType.None)
                periods.Add(match.GetPeriod());
            runner.Tick();
        }
        Assert.True(match.IsGameOver());
        Assert.Equal(periodCount, periods.Count);
    }

    sealed class Caller(bool calls) : IMatchInput
    {
        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            // Pressed at every call, so the button counts as held. Side 0 matches the `UserSide`
            // of the match below.
            if (calls) side0.Press(ButtonFunction.e_ButtonFunction_KeeperRush);
        }
    }

    /// <summary>The goalkeeper comes out whether the user controls the team or leaves play to the AI.</summary>
    [Fact]
    public void TheGoalkeeperComesOutWhileTheUserCallsHim()
    {
        double usual = Distance(false), called = Distance(true);
        Assert.True(called > usual + 2, $"{called:0.0} m when called, {usual:0.0} m otherwise");

        // Average distance to his goal over a minute, while the ball is in his half.
        static double Distance(bool calls)
        {
            // Both runs use the same seed and the same kind of input object, so the button is the
            // only difference between them.
            MatchSimulation match = TestMatch.New(options => options with { UserSide = 0, Seed = 3 });
            MatchRunner runner = new(match, new Caller(calls));
            MatchTeam team = match.GetTeam(0)!;
            List<long> seen = [];
            while (match.GetMatchTimeMs() < 60000)
            {
                runner.Tick();
                // The product is positive only if the ball's x and the defended side have the same
                // sign, so the test works at either end.
                if (match.IsClockRunning() && match.GetBall().CurrentPos().x * team.GetDefendedSide() > 0)
                    seen.Add(FixVector3.Distance(team.FindGoalkeeper()!.GetPosition(), team.OwnGoal));
            }
            return seen.Average() / 10000;
        }
    }

    /// <summary>The players start a second match fully recovered, with their original abilities.</summary>
    [Fact]
    public void LineUpsCanBeReusedForAnotherMatch()
    {
        MatchOptions options = TestContent.Options();
        TeamData home = TestContent.LineUp("redmoor"), away = TestContent.LineUp("bluehaven");
        SFix[] Abilities(MatchSimulation match) =>
            [.. match.GetTeam(0)!.GetPlayers().Select(player => player.GetPlayerData().GetStat(PlayerProperty.TechShortPass))];
        MatchSimulation first = new(options, home, away);
        // Has to be read before play starts, as the original values to compare with.
        SFix[] before = Abilities(first);
        first.Step(5000);
        first.GameOver(MatchEndType.MatchEnd);
        // Receives the same line-up objects that the finished match used, so anything left in them
        // would show up here.
        MatchSimulation second = new(options, home, away);
        Assert.Equal(before, Abilities(second));
        Assert.All(home.playerData, player => Assert.Equal((0, 0UL), (player.Passs, player.Minutes)));
    }
}
