/*
 * Checks who keeps goal, who takes restarts, whom the user controls and how stats, stamina and
 * skills act on the players of a team. Match builds a complete match from two line-ups, while
 * Situation places single players and the ball for tests that depend on distances. Cards,
 * possession and restarts take effect only when the match steps, so those tests set up, step and
 * then assert. Sides are 0 and 1, and slots and player indices count from 0. Controllers are
 * tested by sampling them many times without new input, which shows whether the user or the AI
 * ends up in control.
 */
using static Simulation.ButtonFunction;

namespace Simulation.Tests;

/// <summary>Tests of teams in a real match, with the ball in play on the centre spot.</summary>
public class MatchTeamTests
{
    /// <summary>
    /// `change` receives options that already contain `userSide`, so it can override that too.
    /// Without it the options are used as they are.
    /// </summary>
    static MatchSimulation Match(int userSide = -1, Func<MatchOptions, MatchOptions>? change = null)
    {
        var options = TestContent.Options() with { UserSide = userSide };
        var match = new MatchSimulation(change?.Invoke(options) ?? options, TestContent.LineUp("redmoor"),
            TestContent.LineUp("bluehaven"));
        match.SetHoldFlag();
        return match;
    }

    [Fact]
    public void PlayerIndicesAreUniqueWhateverTheSizeOfTheTeams()
    {
        // MatchPlayer1 counts slots from 1, so [1, 6, 9] leaves the indices 0, 5 and 8. The other
        // team starts at 11 although only three players precede it, and GetPlayerByIndex(8) has to
        // search by index, since the list has no ninth entry.
        var match = Match(change: options => options with { MatchPlayer1 = [1, 6, 9] });
        var indices = match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers())
            .Select(player => player.GetPlayerIndex());
        Assert.Equal([0, 5, 8, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21], indices);
        Assert.Equal(8, match.GetTeam(0)!.GetPlayerByIndex(8)!.GetPlayerIndex());
    }

    [Fact]
    public void PlayersGetTheSkillsOfTheirFormationSlot()
    {
        var home = TestContent.LineUp("redmoor");
        // The entries are filled before the match is built, because the players get their skills
        // from the line-up during construction.
        for (int slot = 0; slot < TeamData.SlotCount; slot++)
        {
            home.GetFormationEntry(slot).skillID = 1003;
            home.GetFormationEntry(slot).addTechIDs = [2001];
        }
        MatchSimulation match = new(TestContent.Options(), home, TestContent.LineUp("bluehaven"));
        Assert.All(match.GetTeam(0)!.GetPlayers(), player =>
        {
            Assert.Equal(1003, player.Skills.GetSkillComboTrigger()!.skillId);
            // Players who already knew the technique have it only once.
            Assert.Single(player.Skills.KeyTriggers, technique => technique.skillId == 2001);
        });
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void PlayersOnlyHaveSkillsIfTheRulesAllowThem(bool isAllowed)
    {
        var match = Match(change: options => options with { SkillRule = isAllowed });
        var players = match.GetTeam(0)!.GetPlayers();
        // A combo trigger exists even when skills are forbidden, but its `skillId` is then 0. Key
        // triggers are therefore also judged by number: only those above 1000 count as skills
        // here.
        Assert.Equal(isAllowed, players.Any(player => player.Skills.GetSkillComboTrigger()!.skillId != 0));
        Assert.Equal(isAllowed, players.Any(player => player.Skills.KeyTriggers.Any(technique => technique.skillId > 1000)));
    }

    /// <summary>Regression: a pass came to rest at the feet of a teammate, who left the ball to its intended receiver.</summary>
    [Theory]
    [InlineData(40, 1)]
    [InlineData(8, 2)]
    public void MisplacedPassesAreForTheTeammateWhoIsThereFirst(int distance, int expected)
    {
        var situation = new Situation();
        // The teammate stands 2 from the ball. A receiver 40 away loses his claim to him, but one
        // who is 8 away keeps it although he is not the nearest.
        situation.Place(0, 1, 2, 0);
        MatchPlayer receiver = situation.Place(0, 2, distance, 0);
        situation.Ball(0, 0);
        situation.Settle();
        MatchTeam team = situation.Team(0);
        // The override names the intended receiver. UpdateReachTime then decides whether it still
        // holds, so it must be called after the override is set.
        team.SetFirstToBallOverride(receiver);
        team.UpdateReachTime();
        Assert.Same(situation.Player(0, expected), team.GetFirstToBall());
    }

    [Fact]
    public void ASentOffGoalkeeperIsReplacedByAnOutfieldPlayer()
    {
        var match = Match();
        var team = match.GetTeam(0)!;
        var keeper = team.FindGoalkeeper()!;
        var replacement = team.GetPlayerAt(4);
        // The high value for saving makes the player in slot 4 the best choice as substitute
        // keeper, so the outcome does not depend on the line-up.
        replacement.GetPlayerData().SetStat((int)PlayerProperty.KeeperSave, 1, true);
        Assert.Same(keeper, team.GetControlledPlayer());

        keeper.GiveRedCard(match.GetMatchTimeMs());
        // The card alone does not remove the keeper; the step does, and it also passes on his role
        // and the user's control.
        match.Step(1);
        Assert.False(keeper.IsOnPitch());
        Assert.Same(replacement, team.FindGoalkeeper());
        Assert.Equal(PlayerRole.GK, replacement.GetAssignedFormationEntry().role);
        Assert.NotSame(keeper, team.GetControlledPlayer());
        // Setting up a new situation chooses the controlled player again, and must not fall back
        // on the one who was sent off.
        match.ResetSituation(default);
        Assert.True(team.GetControlledPlayer().IsOnPitch());

        // A restart undoes the sending-off and gives the keeper his role back. The steps after it
        // show that the old card is not carried out a second time.
        match.RestartMatch();
        Assert.Equal(11, team.GetPlayers().Count(player => player.IsOnPitch()));
        Assert.Same(keeper, team.FindGoalkeeper());
        match.Step(3);
        Assert.True(keeper.IsOnPitch());
    }

    [Fact]
    public void PlayersLeaveThePitchOnceAndOnlyInConfirmedSteps()
    {
        var match = Match();
        var player = match.GetTeam(1)!.GetPlayerAt(6);
        // Both a red card and an injury are pending, so a single step has two reasons to remove
        // the same player.
        player.GiveRedCard(match.GetMatchTimeMs());
        player.GetPlayerData().SetInjuryState(2);
        match.SetPredicting(true);
        match.SetPredictionAllowed(true);
        match.TakeSnapshot();
        // A predicted step must not remove him, as it may be rolled back. It withdraws the
        // permission to predict instead, so that a confirmed step has to come next.
        match.Step(1);
        Assert.True(player.IsOnPitch());
        Assert.False(match.IsPredictionAllowed());

        match.RestoreSnapshot(true);
        match.ClearSnapshots();
        match.SetPredicting(false);
        // Taking the signals empties the queue, so the check below sees only those of the
        // confirmed step.
        match.TakeSignals();
        match.Step(1);
        Assert.False(player.IsOnPitch());
        // The red card is handled first: the injury alone would have requested a time-out.
        Assert.DoesNotContain(match.TakeSignals(), signal => signal.Text.StartsWith("MatchPause", StringComparison.Ordinal));
    }

    [Fact]
    public void StaminaChangesBySkillsAreAppliedOnce()
    {
        var match = Match();
        var player = match.GetTeam(0)!.GetPlayerAt(5);
        // Signals from the start of the match are taken out first, so that Assert.Single counts
        // only the change made here.
        match.TakeSignals();
        SFix before = player.Stamina.GetFatigueFactorInv();
        player.Stamina.AddFromSkill(-20, HeadBarTextType.Yellow);
        long factor = (long)match.Defines.FatigueSkillDamBias;
        // The loss is scaled by FatigueSkillDamBias as a percentage: with a factor of 100 the
        // player would lose 20, with 50 only 10. If it were applied twice, the difference would be
        // double.
        Assert.Equal(before - (SFix)(20 * factor) / 100, player.Stamina.GetFatigueFactorInv());
        Assert.Single(match.TakeSignals(), signal => signal.Kind == MatchSignalKind.StaminaChange && signal.Player == 5);
    }

    /// <summary>
    /// The stats are given in hundredths, so 75 means 0.75. The first one is stored as KeeperSave
    /// for slot 0 and as TechMarking for other slots. With the factor of 1.4, a keeper's 0.77
    /// counts as 1.078.
    /// </summary>
    [Theory]
    [InlineData(4, 75, 75, 75, 199)]
    // A goalkeeper with full stamina is 1.4 times as good as his stats.
    [InlineData(0, 77, 0, 50, 135)]
    public void ReactionDelaysDependOnThePlayersStats(int slot, int markingOrSaving, int agility, int reaction, int delay)
    {
        var match = Match(userSide: 0);
        var player = match.GetTeam(0)!.GetPlayerAt(slot);
        var data = player.GetPlayerData();
        data.SetStat((int)(slot == 0 ? PlayerProperty.KeeperSave : PlayerProperty.TechMarking),
            new SFix(markingOrSaving, 100), true);
        data.SetStat((int)PlayerProperty.PhyAgility, new SFix(agility, 100), true);
        data.SetStat((int)PlayerProperty.PhyReaction, new SFix(reaction, 100), true);
        Assert.Equal(delay, player.GetAiController()!.GetReactionDelay());
    }

    [Fact]
    public void AllFieldsOfATeamAreRolledBack()
    {
        var match = Match(userSide: 0);
        var team = match.GetTeam(0)!;
        // A few steps move the team away from its initial state, so a restore that only reset the
        // fields would be noticed.
        match.Step(5);
        match.TakeSnapshot();
        var before = StateImage.Of(team);

        var player = team.GetPlayerAt(7);
        // A field that keeps its value cannot show whether it is restored. These calls change
        // fields that ordinary play may leave alone for the next 40 steps, and the steps then
        // change the rest.
        player.ExtraHitForce = 1;
        player.SetInDragClip(true);
        player.SetDribbling(true);
        player.CreditShot();
        player.AnimationStarted += _ => { };
        player.Piercing.SetTouchLevel(3, 100);
        player.Skills.SetTimedSkillEffect(null, 100);
        player.SetAssignedPlayerId(12);
        team.RequestReselect();
        team.SetFocusPlayer(player);
        team.AddGoal();
        team.KeeperStaminaPenalty.AddStaminaDrain(300);
        team.TakeBall(player, null, BallTouchKind.Accidental);
        match.DeviceController.SetButton(e_ButtonFunction_Shot, true);
        match.Step(40);

        match.RestoreSnapshot(false);
        Assert.Equal("", string.Join("\n", before.DifferencesTo(StateImage.Of(team), "team")));
    }

    /// <summary>The shot that completes a routine is itself a touch of the ball, and must not end the routine's effect.</summary>
    [Fact]
    public void ACompletedRoutineHasAnEffectUntilAnotherPlayerHasTheBall()
    {
        var match = Match(userSide: 0);
        var team = match.GetTeam(0)!;
        MatchPlayer finisher = team.GetPlayerAt(9), teammate = team.GetPlayerAt(8);
        SFix fresh = team.KeeperStaminaPenalty.GetStaminaChange();
        // The effect is tied to the finisher. His own shot leaves it in place, and the first touch
        // by a teammate ends it and brings back the value measured before.
        team.KeeperStaminaPenalty.ApplyCapacityEffect(30, finisher);
        match.GetBall().Touch(new(200000, 0, 0), PlayerActionType.Shot, finisher);
        Assert.True(team.KeeperStaminaPenalty.GetStaminaChange() < fresh);
        match.GetBall().Touch(default, PlayerActionType.Trap, teammate);
        Assert.Equal(fresh, team.KeeperStaminaPenalty.GetStaminaChange());
    }

    /// <summary>The technique with the lowest number comes first. Techniques that are not available, begin later or have the
    /// number 100 do not count.</summary>
    [Fact]
    public void TheActiveTechniqueWithTheLowestNumberCounts()
    {
        var skills = Match(userSide: 0).GetTeam(0)!.GetPlayerAt(7).Skills;
        // The match has not been stepped, so a record that starts at 1000 is not active yet. That
        // rules out number 0, and number 1 is not available, which leaves 2 as the lowest. Among
        // passes, and among marked techniques, it is 3.
        Add(TechniqueActionKind.Pass, 5);
        Add(TechniqueActionKind.Pass, 3, marked: 1);
        Add(TechniqueActionKind.Shot, 2);
        Add(TechniqueActionKind.Pass, 1, available: 0);
        Add(TechniqueActionKind.Pass, 0, from: 1000);
        Add(TechniqueActionKind.Header, 100);
        Assert.Equal(2, skills.FindActiveBuff()?.priority);
        Assert.Equal(3, skills.FindActiveMarkedBuff()?.priority);
        Assert.Equal(3, skills.FindActiveBuffForCommand(TechniqueActionKind.Pass)?.priority);
        Assert.Null(skills.FindActiveBuffForCommand(TechniqueActionKind.Header));

        // `marked` is stored in `enabled`, which matters only to FindActiveMarkedBuff: the shot
        // with number 2 is not marked and is still found by FindActiveBuff.
        void Add(TechniqueActionKind kind, int priority, int marked = 0, int available = 1, ulong from = 0) =>
            skills.AddBuffState(new TechniqueActivationRecord
            {
                actionKind = kind, priority = priority, enabled = marked, available = available, startTime = from, endTime = 2000,
            });
    }

    [Fact]
    public void MissingFormationPositionsDefaultToThoseOfTheRole()
    {
        var lineUp = TestContent.LineUp();
        // An empty entry has no position, so the match must take the one that belongs to the
        // player's role.
        lineUp.SetFormationEntry(9, new FormationEntry());
        var match = new MatchSimulation(TestContent.Options(), lineUp, TestContent.LineUp("bluehaven"));
        var player = match.GetTeam(0)!.GetPlayerAt(9);
        var position = GameDefines.GetDefaultRolePosition((PlayerRole)player.GetPlayerData().Currole);
        // If the default were zero, the next check would also pass for a player who was simply
        // left at the origin.
        Assert.NotEqual(default, position);
        // Formation positions are multiplied by 25 to get positions on the pitch, so 100 in the
        // table is 2500 in the match.
        Assert.Equal(FixVector3.FromSVector3(position) * 25, player.GetPosition());
    }

    /// <summary>When a story match is repeated after a failure, the players must keep the bonus for the club that they
    /// support.</summary>
    [Fact]
    public void TheBonusForTheSupportedClubAppliesInEveryAttempt()
    {
        var lineUp = TestContent.LineUp();
        PlayerData player = lineUp.GetPlayerData(5);
        // The values are read before the bonus is added, because the expected results are worked
        // out from them.
        SFix body = player.GetGreenStat(PlayerGreenStat.Body), maxStamina = player.FatigueFactorInvMax;
        player.ActiveAddSupportClubValue(player.ClubID);
        var match = new MatchSimulation(TestContent.Options(), lineUp, TestContent.LineUp("bluehaven"));
        for (int attempt = 0; attempt < 2; attempt++)
        {
            // The bonus is a twentieth: 100 becomes 105. The second round, after a restart, must
            // give 105 again, neither 100 because the bonus was lost nor about 110 because it was
            // added twice. Stamina must also be full at each start.
            Assert.Equal((body + body / 20, maxStamina + maxStamina / 20),
                (player.GetGreenStat(PlayerGreenStat.Body), player.FatigueFactorInv));
            match.RestartMatch();
        }
    }

    [Fact]
    public void StoryMatchesCanNameATakerWhoIsNotOnThePitch()
    {
        var story = new StoryMatchConfig { StartTakerPosition = 7 };
        var match = Match(change: options => options with { MatchPlayer1 = [1, 6, 9], MatchBG = story });
        var team = match.GetTeam(0)!;
        // The position counts the players present, starting from 1. With three players, 3 means
        // the last of them, GetPlayerAt(2), while 7 names nobody and gives 0. The kick-off must
        // still find a taker in the team.
        Assert.Equal(0, SetPieceTakers.GetStoryTakerDatabaseId(team, 7));
        Assert.Equal(team.GetPlayerAt(2).GetPlayerData().DatabaseID, SetPieceTakers.GetStoryTakerDatabaseId(team, 3));
        Assert.Contains(SetPieceTakers.ChooseSetPieceTaker(team, SetPieceType.KickOff), team.GetPlayers());
    }

    [Theory]
    [InlineData(0, 5, true)]
    [InlineData(5, 0, true)]
    [InlineData(5, 5, false)]
    [InlineData(12, 5, false)]
    [InlineData(-1, 5, false)]
    public void PassesBetweenAnyTwoOpponentsAreDetected(int from, int to, bool isPass)
    {
        // Team 1 is asked, so its opponents have the indices 0 to 10. A pass from or to index 0
        // must count like any other. 5 to 5 is the same player, 12 is one of team 1's own, and -1
        // means that nobody had the ball before.
        var match = Match(userSide: 1);
        match.Possession.SetPrivate("previousOwnerId", from);
        match.Possession.Owner = match.FindPlayerById(to)!;
        Assert.Equal(isPass, match.GetTeam(1)!.HasOpponentPassed());
    }

    [Fact]
    public void TheUserControlsTheGoalkeeperWhileHisTeamHasTheBall()
    {
        var situation = new Situation(userSide: 0);
        var keeper = situation.Place(0, 0, -50, 0);
        var defender = situation.Place(0, 2, -40, 8);
        var striker = situation.Place(1, 9, -42, 0);
        // The keeper gets the ball first and is held by the user's slot. When the striker takes
        // it, control moves to the defender, and the accidental touch that follows must not move
        // it back to the keeper.
        Give(keeper, -49.5);
        Assert.True(keeper.HeldBySlot);

        Give(striker, -42.5);
        Assert.Same(defender, situation.Team(0).GetActiveSlotPlayer());
        // The ball bounces off the goalkeeper, so the opponents may still score.
        situation.Team(0).TakeBall(keeper, null, BallTouchKind.Accidental);
        situation.Step(2);
        Assert.False(keeper.HeldBySlot);

        void Give(MatchPlayer player, double x)
        {
            // The ball is put next to the player before he is given possession, and three steps
            // let the choice of the controlled player follow.
            situation.Ball(x, 0);
            situation.Match.Possession.GiveTo(player);
            situation.Step(3);
        }
    }

    [Theory]
    [InlineData(SetPieceType.GoalKick, 1, true)]
    [InlineData(SetPieceType.Corner, 0, false)]
    public void TheUserTakesGoalKicksWithTheGoalkeeper(SetPieceType restart, int lastTouch, bool isHis)
    {
        // If the opponents touched the ball last, the user's team has a goal kick and the user
        // gets the keeper. If his own team did, it is a corner for the opponents and the keeper is
        // left alone.
        Situation situation = OverOurGoalLine(lastTouch);
        Assert.Equal(restart, situation.Match.GetSetPieceType());
        Assert.Equal(isHis, situation.Team(0).FindGoalkeeper()!.HeldBySlot);
    }

    /// <summary>At the opponents' corner, the user's buttons must defend, even if the team was attacking until just
    /// now.</summary>
    [Theory]
    [InlineData(0, ControlMode.Defence, ControlMode.OwnRestart)]
    [InlineData(1, ControlMode.OwnRestart, ControlMode.Defence)]
    public void TheControlModeDependsOnWhoTakesTheRestart(int lastTouch, ControlMode own, ControlMode other)
    {
        Situation situation = OverOurGoalLine(lastTouch);
        // The two modes are always opposite: the side that did not touch the ball last has the
        // restart, and the other one defends.
        Assert.Equal((own, other), (situation.Team(0).ButtonMode, situation.Team(1).ButtonMode));
        Assert.Equal(own == ControlMode.OwnRestart, situation.Team(0).HasBallToPlay);
    }

    /// <summary>
    /// Sends the ball out beside the goal of side 0 after a touch by slot 4 of side `lastTouch`,
    /// and waits for the restart. At most 600 steps are played, so a restart that never comes shows
    /// up as a failed assertion in the caller and not as an endless loop.
    /// </summary>
    static Situation OverOurGoalLine(int lastTouch)
    {
        var situation = new Situation(userSide: 0);
        situation.Match.Possession.GiveTo(situation.Player(lastTouch, 4));
        situation.Ball(-54, 15);
        // Both conditions are needed: play has to be stopped and the hold flag has to be set. The
        // two steps after the loop let the teams react to the restart.
        for (int i = 0; i < 600 && !(situation.Match.IsPlayStopped() && situation.Match.IsHoldFlagSet()); i++) situation.Step();
        situation.Step(2);
        return situation;
    }

    [Fact]
    public void PagesAndLessonsOnlyAffectTheControlOfTheLocalUser()
    {
        var match = Match(userSide: 0);
        var own = match.DeviceController;
        var remote = match.GetTeamController(0);
        // Both controllers start in manual mode and get no input. The one for the local user has
        // to stay manual while its idle timer is paused; the one of the team must ignore such
        // contexts and pass to the AI within the 90 samples.
        own.RequestManualMode(true);
        remote.RequestManualMode(true);
        for (int i = 0; i < 90; i++)
        {
            own.Sample(new InputContext(PausesIdleTimer: true, AutoMode: true));
            remote.Sample(new InputContext(PausesIdleTimer: true, IsLessonRunning: true));
        }
        Assert.True(own.IsManualControl());
        Assert.False(remote.IsManualControl());
    }

    /// <summary>Regression: for users without assistance from the AI, the button that hands over to the AI had no
    /// effect.</summary>
    [Fact]
    public void UsersWithoutAssistanceCanStillHandOverToTheAi()
    {
        var own = TestMatch.InPlay().DeviceController;
        // The four calls share one controller, so their order matters. After `modeSwitch` 1, a 0
        // hands over to the AI, moving the stick takes control back, and an input without any
        // action then leaves it with the user.
        Assert.True(StaysManual(new() { modeSwitch = 1 }));
        Assert.False(StaysManual(new() { modeSwitch = 0 }));
        Assert.True(StaysManual(new() { joystickX = 10000 }));
        Assert.True(StaysManual(new()));

        bool StaysManual(FrameInput input)
        {
            own.SetInput(input);
            // 100 samples with the same input give an idle timer the time to run out, so the
            // result is the lasting state and not the first reaction.
            for (int i = 0; i < 100; i++) own.Sample(default);
            return own.IsManualControl();
        }
    }

    [Fact]
    public void UsersWithoutAssistanceOnlyGetItWhileDisconnected()
    {
        // AutoMode is given per side: side 0 has assistance and passes to the AI when idle, while
        // side 1 stays manual until it receives a 0.
        var match = TestMatch.InPlay(options => options with { AutoMode = [true, false] });
        var (helped, alone) = (match.GetTeamController(0), match.GetTeamController(1));
        Idle();
        Assert.Equal((false, true), (helped.IsManualControl(), alone.IsManualControl()));
        // The server sends `modeSwitch` 0 when the user disconnects, and 1 when the user is back.
        alone.SetInput(new FrameInput { modeSwitch = 0 });
        Idle();
        Assert.False(alone.IsManualControl());
        alone.SetInput(new FrameInput { modeSwitch = 1 });
        Idle();
        Assert.True(alone.IsManualControl());

        void Idle()
        {
            for (int i = 0; i < 100; i++)
            {
                helped.Sample(default);
                alone.Sample(default);
            }
        }
    }

    /// <summary>Regression: the user was offered a player twice as far away from the ball carrier as the nearest one.</summary>
    [Fact]
    public void SwitchingOffersThePlayerNextToTheBallCarrier()
    {
        var situation = new Situation(0);
        situation.Match.DeviceController.SetInput(new FrameInput { modeSwitch = 1 });
        // The side serves as the sign of the direction towards the own goal, so the positions
        // below hold whichever goal the team defends.
        int back = situation.Team(0).GetDefendedSide();
        situation.Place(1, 9, 0, 0);
        // This player is only 2 from the ball carrier but on the far side from the own goal, the
        // next one 12 away on the near side. Distance has to decide. The controlled player, 20
        // away, cannot be offered himself.
        situation.Place(0, 3, -2 * back, 0);
        situation.Place(0, 4, 12 * back, 0);
        situation.Team(0).SetControlledPlayer(situation.Place(0, 9, 20 * back, 0));
        situation.Ball(0, 0);
        situation.Match.Possession.Owner = situation.Player(1, 9);
        situation.Team(0).UpdateControlledPlayer();
        Assert.Equal(situation.Player(0, 3), situation.Team(0).GetSwitchCandidate());
    }

    [Theory]
    [InlineData(PlayerActionType.ShortPass)]
    [InlineData(PlayerActionType.ThroughPass)]
    [InlineData(PlayerActionType.HighPass)]
    [InlineData(PlayerActionType.Shot)]
    [InlineData(PlayerActionType.Sliding)]
    public void ActionsCostStaminaAndLessForFitterPlayers(PlayerActionType action)
    {
        MatchPlayer player = Match().GetTeam(0)!.GetPlayerAt(9);
        // The same player pays several times, so Cost compares the stamina before and after each
        // payment and not the totals.
        Assert.True(Cost(90) > default(SFix) && Cost(90) < Cost(50));

        SFix Cost(int fitness)
        {
            player.GetPlayerData().SetStat((int)PlayerProperty.PhyStamina, new SFix(fitness, 100), true);
            SFix before = player.Stamina.GetFatigueFactorInv();
            player.Stamina.PayForAction(action);
            return before - player.Stamina.GetFatigueFactorInv();
        }
    }

    /// <summary>Regression: players ran right through the referee, since he does not collide with them.</summary>
    [Fact]
    public void TheRefereeStepsOutOfTheWay()
    {
        var situation = new Situation();
        MatchPlayer player = situation.Place(0, 9, 0, 0);
        // The player's route leads to the place where he already stands, so the referee is the one
        // who has to move.
        player.SetOverrideController(new HumanoidBodyTests.RouteRunner(situation.Match, 0, player.GetPosition()));
        MatchOfficial referee = situation.Match.GetOfficialsCrew().Referee;
        situation.Step();
        referee.PlaceAndFace(Situation.Point(0.3, 0.1), default);
        situation.Step(15);
        // The lower limit shows that the referee has made room, the upper one that he has only
        // stepped aside and not run away.
        Assert.InRange(FixVector3.Distance(referee.GetPosition(), player.GetPosition()), 6000, 11000);
    }

    [Fact]
    public void TallerPlayersAreBetterAtHighBalls()
    {
        var situation = new Situation();
        MatchPlayer player = situation.Place(0, 9, 0, 0);
        situation.Place(1, 4, 1, 0);
        // Only the height changes between the two ratings. The opponent stays 1 away, so he cannot
        // account for the difference.
        Assert.True(Rating(195) > Rating(170));

        SFix Rating(int height)
        {
            player.GetPlayerData().Height = height;
            return player.AerialDuel.GetAerialRating(false);
        }
    }

    [Fact]
    public void BothTeamsRecoverAtHalfTime()
    {
        MatchSimulation match = Match();
        Stamina[] tired = [.. new[] { 0, 1 }.Select(side => match.GetTeam(side)!.GetPlayerAt(9).Stamina)];
        // Both players are tired first, because full stamina could not rise any further.
        foreach (Stamina stamina in tired) stamina.AddFatigueFactorInv(-SFix.kHalf);
        SFix[] before = [.. tired.Select(stamina => stamina.Fraction)];
        // The change of period itself brings the recovery, so no step is needed before the check.
        // One player from each side is compared, which would show a recovery that reached only one
        // team.
        match.SetPeriod(MatchPeriod.SecondHalf);
        Assert.All(tired.Zip(before), pair => Assert.True(pair.First.Fraction > pair.Second));
    }
}
