/*
 * Tests the event-driven skill system with small scripts that Event, If, Do and Say put together
 * as XML. A test loads such a script into a match, raises match events by hand or lets the match
 * run, and then reads what happened: the texts of Say, or state such as stamina, cooldowns and
 * kick commands. TakeTexts also empties the list, so a call marks the start of the next
 * observation. Skills and routines listen from the moment they are constructed, so they have to
 * exist before an event is raised. Several tests take a snapshot, change something and restore it,
 * because rollbacks must bring back the whole state of a skill.
 */
using static Simulation.MatchEventKind;
using static Simulation.SkillBehaviourKind;
using static Simulation.SkillConditionType;
using static Simulation.Tests.SkillSituation;

namespace Simulation.Tests;

public class SkillSystemTests
{
    /// <summary>An action that costs all opponents stamina.</summary>
    static readonly string Tire = Do(ChanegeRage, "2|3|3", "1|22|-2000");

    /// <summary>
    /// Runs the same step three times from one snapshot: without a swipe nothing fires, with the
    /// swipe the opponent loses stamina, and the repetition must give exactly the same loss. In
    /// between, the restored match is compared with an image taken right after the snapshot.
    /// </summary>
    [Fact]
    public void ASkillTiresOpponentsAndARollbackRestoresThem()
    {
        var files = new Dictionary<string, string>
        {
            ["SkillEvent_1003"] =
                $"<Events>{Event(ClickButton, If(SkillConditionType.IsReady), Active)}{Event(Active, Tire)}</Events>",
        };
        // Replacing the row fixes the button, trigger and times that the test relies on. The table
        // must already contain skill 1003, since an index of -1 would throw.
        var situation = new Situation(0, options => options with
        {
            SkillFiles = files,
            Tables = Tables(tables =>
            tables.PlayerSkillList[tables.PlayerSkillList.FindIndex(row => row.ID == 1003)] =
                new() { ID = 1003, ButtonType = 3, Trigger_type = 2, Type = [3, 10], CD = 25, ActiveTime = 4000 })
        });
        var match = situation.Match;
        var owner = situation.Team(0).GetPlayers().First(player => player.GetPlayerData().SkillID == 1003);
        var opponent = situation.Player(1, 5);
        situation.Step();
        situation.Team(0).SetControlledPlayer(owner);
        var input = match.DeviceController;
        input.SetButton(ButtonFunction.e_ButtonFunction_Shot, true);
        Assert.False(owner.Skills.GetSkillComboTrigger()!.IsActive());

        match.Pace.SkipToNextStep();
        match.ApplyFrameInput();
        // Skills don't react to buttons during a restart. The flag has to be cleared before the
        // snapshot, so that the restored runs start in open play as well.
        match.GetReferee().GetRestartState().active = false;
        match.TakeSnapshot();
        var before = StateImage.Of(match);
        SFix fresh = opponent.Stamina.GetFatigueFactorInv();
        match.Step();
        Assert.False(owner.Skills.GetSkillComboTrigger()!.IsActive());

        // This skill also needs an upward swipe.
        input.SetSwipeDirection(SwipeDirection.Up);
        match.RestoreSnapshot(true);
        input.SetSwipeDirection(SwipeDirection.Up);
        match.Pace.SkipToNextStep();
        match.Step();
        SFix tired = opponent.Stamina.GetFatigueFactorInv();
        Assert.True(owner.Skills.GetSkillComboTrigger()!.IsActive());
        Assert.True(tired < fresh - new SFix(2, 100), $"{fresh} -> {tired}");

        match.RestoreSnapshot(true);
        // The image was taken without a swipe, so the swipe has to be cleared before the
        // comparison and set again for the last run.
        input.SetSwipeDirection(SwipeDirection.None);
        Assert.Empty(before.DifferencesTo(StateImage.Of(match), "match"));
        input.SetSwipeDirection(SwipeDirection.Up);
        match.Pace.SkipToNextStep();
        match.Step();
        // Exact equality is intended: replaying a step with the same input may not deviate even
        // slightly.
        Assert.Equal(tired, opponent.Stamina.GetFatigueFactorInv());
    }

    /// <summary>
    /// Type 1 fires without a swipe, type 2 fires on a downward swipe but not on an upward one, and
    /// type 3 ignores a downward one. The last row repeats the first during a restart, so only the
    /// restart can be what stops it.
    /// </summary>
    [Theory]
    [InlineData(1, SwipeDirection.None, false, true)]
    [InlineData(2, SwipeDirection.Up, false, false)]
    [InlineData(2, SwipeDirection.Down, false, true)]
    [InlineData(3, SwipeDirection.Down, false, false)]
    [InlineData(1, SwipeDirection.None, true, false)]
    public void TechniquesNeedTheirButtonTheirSwipeAndRunningPlay(int trigger, SwipeDirection swipe, bool restart, bool fires)
    {
        // The last but one row has to be that of the tested technique, or the changed trigger type
        // would have no effect on it.
        var s = new SkillSituation(Event(ClickButton, Say("pressed")), tables => tables.PlayerTechList[^2].TriggerType = trigger,
            userSide: 0);
        s.Situation.Team(0).SetControlledPlayer(s.Owner);
        var input = s.Match.DeviceController;
        input.SetButton(ButtonFunction.e_ButtonFunction_Shot, true);
        input.SetSwipeDirection(swipe);
        s.Match.GetReferee().GetRestartState().active = restart;
        s.Match.Events.FireClickButton();
        // Exactly one text counts as fired, so a technique that reacts twice to one click fails
        // the rows that expect it to fire.
        Assert.Equal(fires, s.TakeTexts().Count == 1);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void TheAiUsesNoTechniquesDuringRestarts(bool restart)
    {
        var s = new SkillSituation(Event(MatchEventKind.OwnBehavior, Say("steps over")));
        s.Match.GetReferee().GetRestartState().active = restart;
        // Raising the event directly leaves the restart flag as the only difference between the
        // two rows.
        s.Match.Events.Raise(MatchEventKind.OwnBehavior, s.Owner, (int)PlayerActionType.Movement);
        Assert.Equal(restart ? 0 : 1, s.TakeTexts().Count);
    }

    /// <summary>
    /// The tested player belongs to side 0. Where the user plays side 1, the rows fit 10000 * (200
    /// - level) / 100: level 150 gives 5000 and level 80 gives 12000. If the user has side 0 or
    /// there is no user (-1), the cooldown is 10000, even at level 150.
    /// </summary>
    [Theory]
    [InlineData(0, 100, 10000)]
    [InlineData(1, 150, 5000)]
    [InlineData(1, 80, 12000)]
    [InlineData(-1, 150, 10000)]
    public void TheCooldownsOfTheAiDependOnItsStrength(int userSide, int level, int cooldown)
    {
        var s = new Situation(userSide, options => options with
        {
            AILevel = level,
            Tables = Tables(null),
            SkillFiles = new Dictionary<string, string>
            {
                ["TechEvent_7000"] = $"<Events>{Event(GoalEvent, leadsTo: Active)}{Event(Active)}</Events>",
            },
        });
        // The trigger must be created before the goal event is raised, because that event
        // activates it and thereby starts the cooldown.
        var skill = new SkillKeyTrigger(Technique, s.Player(0, 9));
        s.Match.Events.Raise(GoalEvent);
        s.Match.SetHoldFlag();
        // A step covers 10 units of the cooldown, so this waits for half of it: 250 steps for
        // 5000, 600 for 12000. The progress must then be 0.5, give or take 0.01.
        s.Step(Math.Max(1, cooldown / 10 / 2));
        Assert.Equal(0.5f, skill.GetCooldownProgress(), 0.01f);
    }

    [Fact]
    public void EventsOfTheActivePhaseFireOncePerActivation()
    {
        var s = new SkillSituation(Event(GoalEvent, leadsTo: Active) + Event(Active) + Event(TouchBall, Say("always"))
            + Event(TouchBall, If(SkillConditionType.IsActive) + Say("active")));
        void Touch() => s.Match.Events.Raise(TouchBall, s.Owner);

        Touch();
        Assert.Equal(["always"], s.TakeTexts());
        s.Match.Events.Raise(GoalEvent);
        Touch();
        Touch();
        // The first touch fires both events. The second one only fires the unconditional event,
        // because the event of the phase has been used up.
        Assert.Equal(["always", "active", "always"], s.TakeTexts());

        // A restart disables the events of the phase, although its time goes on.
        s.Skill.ResetSituation();
        Assert.True(s.Skill.IsActive());
        Touch();
        Assert.Equal(["always"], s.TakeTexts());

        // These 101 steps make 1010 units of time, enough for the phase to run out. The skill is
        // then stepped by hand so that it can notice this.
        s.Step(101);
        s.Skill.Step();
        // Players may touch the ball during these steps, so their texts are dropped before the
        // touch that counts.
        s.TakeTexts();
        Touch();
        Assert.False(s.Skill.IsActive());
        Assert.Equal(["always"], s.TakeTexts());
    }

    /// <summary>Events that the activation itself triggers already belong to the active phase. For match events, the phase only
    /// begins when the activation is complete.</summary>
    [Fact]
    public void AnActivationCanTriggerAnEventOfItsOwnPhase()
    {
        // The goal leads to Active, whose event leads to BallOwnerInDistance. The text only
        // appears if IsActive already holds at the end of this chain.
        var s = new SkillSituation(Event(GoalEvent, leadsTo: Active) + Event(Active, leadsTo: BallOwnerInDistance)
            + Event(BallOwnerInDistance, If(SkillConditionType.IsActive) + Say("near")));
        s.Match.Events.Raise(GoalEvent);
        Assert.Equal(["near"], s.TakeTexts());
    }

    /// <summary>
    /// The routine is only stepped at every third match step here. The three offsets shift these
    /// calls against the step count of the match, so the end must be found whatever the remainder
    /// of that count by three is.
    /// </summary>
    [Fact]
    public void TheEndOfThePhaseIsNoticedByPollingEveryThirdStep()
    {
        var s = new SkillSituation("", strategyEvents: Event(Active) + Event(ActiveTimeEnd, Say("end")));
        for (int offset = 0; offset < 3; offset++)
        {
            var strategy = new SkillActionSet(Technique, s.Owner.GetTeam());
            strategy.Activate(s.Owner, 1);
            s.Step(offset);
            for (int i = 0; i < 4; i++)
            {
                strategy.Step();
                s.Step(3);
            }
            // A single text shows that the end was noticed and that later polls did not report it
            // again.
            Assert.Equal(["end"], s.TakeTexts());
        }
    }

    /// <summary>
    /// The condition lets an event fire twice. One goal is counted before the snapshot and two
    /// after it, of which the last is blocked. Restoring sets the count back to one, so just one of
    /// the next two goals gets through. A count that was not restored would give no text, and one
    /// reset to zero would give two.
    /// </summary>
    [Fact]
    public void EventCountsAreRolledBack()
    {
        var s = new SkillSituation(Event(GoalEvent, If(EventDoCount, "2") + Say("goal")));
        s.Match.Events.Raise(GoalEvent);
        s.Skill.TakeSnapshot();
        s.Match.Events.Raise(GoalEvent);
        s.Match.Events.Raise(GoalEvent);
        Assert.Equal(2, s.TakeTexts().Count);
        s.Skill.RestoreSnapshot(true);
        s.Match.Events.Raise(GoalEvent);
        s.Match.Events.Raise(GoalEvent);
        Assert.Single(s.TakeTexts());
    }

    /// <summary>
    /// The snapshot is taken before Activate names the finisher. Restoring it must remove him
    /// again, and without a finisher the routine's goal event stays silent.
    /// </summary>
    [Fact]
    public void TheFinisherOfARoutineIsRolledBack()
    {
        var s = new SkillSituation("", strategyEvents: Event(Active) + Event(GoalEvent, Say("for somebody")));
        var strategy = new SkillActionSet(Technique, s.Owner.GetTeam());
        strategy.TakeSnapshot();
        strategy.Activate(s.Owner, 1);
        s.Match.Events.Raise(GoalEvent);
        Assert.Single(s.TakeTexts());
        strategy.RestoreSnapshot(true);
        s.Match.Events.Raise(GoalEvent);
        Assert.Empty(s.TakeTexts());
    }

    /// <summary>Firing a skill is itself an action of the player. A skill that his actions trigger must not trigger itself with
    /// it.</summary>
    [Fact]
    public void SkillsDoNotTriggerThemselvesAgain()
    {
        // This keeps the Active event from passing, since the match is nowhere near that time. In
        // ConditionsAreEvaluated, even 2700 is not reached yet.
        string never = If(SkillConditionType.MatchTime, "99999");
        var situation = new Situation(0, options => options with
        {
            SkillFiles = new Dictionary<string, string>
            {
                ["SkillEvent_1003"] =
                    $"<Events>{Event(MatchEventKind.OwnBehavior, Say("did"), Active)}{Event(Active, never)}</Events>",
            },
        });
        situation.Match.SetHoldFlag();
        situation.Step();
        situation.Match.GetReferee().GetRestartState().active = false;
        // Taking the signals empties the list, so texts from the preparing step can't distort the
        // count below.
        situation.Match.TakeSignals();
        var owner = situation.Team(0).GetPlayers().First(player => player.GetPlayerData().SkillID == 1003);
        situation.Match.Events.Raise(MatchEventKind.OwnBehavior, owner, (int)PlayerActionType.Movement);
        // The number is exact: if the skill kept answering its own action, there would be more
        // than two texts.
        Assert.Equal(2, situation.Match.TakeSignals().Count(signal => signal.Text == "did"));
    }

    [Fact]
    public void EndlessChainsOfSkillsAreStopped()
    {
        // When both sides use this script, a stamina loss on one side makes the other side answer
        // with a loss of its own, which is answered in turn. PreActive, which leads to itself
        // below, adds a second loop inside a single skill.
        string answer = Event(RageChange, Tire) + Event(GoalEvent, Tire + Say("goal"));
        var s = new SkillSituation(answer + Event(PreActive, leadsTo: PreActive) + Event(CenterKickOff, leadsTo: PreActive),
            otherEvents: answer);
        _ = new SkillKeyTrigger(Technique + 1, s.Situation.Player(1, 9));
        s.Match.Events.Raise(CenterKickOff);
        s.Match.Events.Raise(GoalEvent);
        // Where the chains are cut off is not specified, so these texts are thrown away unchecked.
        // That the calls above return at all is the first half of the test.
        s.TakeTexts();
        // Later events still work.
        s.Match.Events.Raise(GoalEvent);
        Assert.NotEmpty(s.TakeTexts());
    }

    /// <summary>Each chain is short, but together they take longer than a step may last.</summary>
    [Fact]
    public void TheNumberOfSkillEventsPerStepIsLimited()
    {
        var s = new SkillSituation(Event(GoalEvent, Say("goal")));
        for (int i = 0; i < 5000; i++) s.Match.Events.Raise(GoalEvent);
        // Only the rough size of the limit is fixed: of 5000 events, between 500 and 2000 may take
        // effect.
        Assert.InRange(s.TakeTexts().Count, 500, 2000);
        // A new step makes room for events again, so the next goal is answered exactly once.
        s.Step();
        s.Match.Events.Raise(GoalEvent);
        Assert.Equal(["goal"], s.TakeTexts());
    }

    /// <summary>A button that fires a skill must not also pass the ball away, unless the skill is a kick.</summary>
    [Theory]
    [InlineData("", false)]
    [InlineData("12", true)]
    public void AButtonThatFiresASkillDoesNotAlsoKick(string move, bool kicks)
    {
        // With an empty move the skill merely shows a text, so the button must not kick. Move 12
        // is one that kicks, and there the same button press has to lead to a kick.
        string grants = move == "" ? Say("shields") : Do(ChoosedAnimation, move);
        // ButtonType 2 has to belong to the short pass button that is pressed below, or the click
        // would not reach the technique.
        var s = new SkillSituation(Event(ClickButton, If(SkillConditionType.IsReady), Active) + Event(Active, grants),
            tables => tables.PlayerTechList[^2].ButtonType = 2, userSide: 0);
        s.Situation.Team(0).SetControlledPlayer(s.Owner);
        s.Match.DeviceController.SetButton(ButtonFunction.e_ButtonFunction_ShortPass, true);
        s.Match.GetReferee().GetRestartState().active = false;
        s.Match.Events.FireClickButton();
        // Without this check, a skill that never fired could be mistaken for one that changed the
        // kick.
        Assert.True(s.Skill.IsActive());
        // The controller has to read the button after the click event, because its decision
        // depends on the skill that the click has activated.
        s.Owner.GetHumanController()!.ProcessInput();
        Assert.Equal(kicks, s.Owner.GetHumanController()!.IsAboutToKick);
    }

    [Fact]
    public void OtherPlayersAreNotifiedOfStaminaLosses()
    {
        // The script doubles as a format string: {0} becomes the side to listen for and {1} the
        // text. Any other brace in it would make string.Format fail.
        string listen = Event(RageChange, If(SkillConditionType.CheckRageChange, "{0}|1|1|0") + Say("{1}"));
        string Listen(int side, string text) => string.Format(listen, side, text);
        var s = new SkillSituation(Event(GoalEvent, Tire) + Listen(0, "myself"), otherEvents: Listen(1, "other"));
        _ = new SkillKeyTrigger(Technique + 1, s.Situation.Player(1, 9));
        _ = new SkillKeyTrigger(Technique + 1, s.Situation.Player(1, 8));
        s.Match.Events.Raise(GoalEvent);
        // Tire hits the whole opposing team, but the two listeners on that team report once each.
        // The skill of the player who caused the loss stays silent, because it listens for side 0
        // only.
        Assert.Equal(["other", "other"], s.TakeTexts());
    }

    /// <summary>
    /// The snapshot is taken while the skill is active and its handlers are registered, so
    /// restoring the events after Release brings these handlers back. They must then do nothing,
    /// neither for the unconditional touch event nor for the line event, whose IsActive condition
    /// was met when the snapshot was taken.
    /// </summary>
    [Fact]
    public void ReleasedSkillsDoNotReactEvenIfARollbackRestoresTheirHandlers()
    {
        var s = new SkillSituation(Event(GoalEvent, leadsTo: Active) + Event(Active) + Event(TouchBall, Say("touch"))
            + Event(LineCollision, If(SkillConditionType.IsActive) + Say("line")));
        s.Match.Events.Raise(GoalEvent);
        s.Match.Events.TakeSnapshot();
        s.Skill.Release();
        s.Match.Events.RestoreSnapshot(true);
        s.Match.Events.Raise(TouchBall, s.Owner);
        s.Owner.OnLineCollision(s.Owner);
        Assert.Empty(s.TakeTexts());
    }

    [Fact]
    public void TheBonusOfARoutineOnlyAppliesToTheNextStaminaLoss()
    {
        var s = new SkillSituation(Event(GoalEvent, Tire));
        var opponents = s.Situation.Team(1).GetPlayers();
        SFix[] before = [.. opponents.Select(player => player.Stamina.GetFatigueFactorInv())];
        s.Owner.GetTeam().KeeperStaminaPenalty.ApplyCapacityEffect(5, s.Owner);
        s.Match.Events.Raise(GoalEvent);
        // Converts each loss to whole percentage points, rounded to the nearest: a loss of 0.034
        // becomes (34 + 5) / 10 = 3, and one of 0.036 becomes 4. The comparison below thus isn't
        // disturbed by tiny differences in the fixed-point values.
        int[] lost =
            [.. opponents.Select((player, i) => (int)((before[i] - player.Stamina.GetFatigueFactorInv()) * 1000 + 5) / 10)];
        // Only the first opponent gets the 5 extra points, while the others all lose the same. The
        // stored bonus must be back at its default afterwards, so that a second loss would not use
        // it again.
        Assert.Equal(lost[1] + 5, lost[0]);
        Assert.All(lost[1..], points => Assert.Equal(lost[1], points));
        Assert.Equal(default, s.Owner.GetTeam().KeeperStaminaPenalty.CapacityEffectValue);
    }

    /// <summary>The kind of text decides: effects with green texts do not help exhausted players.</summary>
    [Theory]
    [InlineData(HeadBarTextType.Green, false)]
    [InlineData(HeadBarTextType.Yellow, true)]
    public void OnlySomeEffectsHelpExhaustedPlayers(HeadBarTextType kind, bool helps)
    {
        var s = new SkillSituation(Event(GoalEvent, Do(ChanegeRage, $"{(int)kind}|2|3", "1|22|2000")));
        var tired = s.Situation.Player(0, 5);
        // He starts at the exact value that the result is compared with, so any gain at all counts
        // as help and no gain leaves the two equal.
        tired.GetPlayerData().FatigueFactorInv = SFix.kDot01;
        s.Match.Events.Raise(GoalEvent);
        Assert.Equal(helps, tired.Stamina.GetFatigueFactorInv() > SFix.kDot01);
    }

    [Fact]
    public void SkillsCanStrengthenOnePartOfARoutine()
    {
        var s = new SkillSituation(Event(RoutineActivated,
            Do(ModifyRoutinePower, "2", "30") + Do(ModifyRoutinePower, "1", "50")));
        int own = s.Owner.GetPlayerData().DatabaseID;
        var routine = new RoutineActivation { TeamIndex = 0, DatabaseIDs = [1, own, own], Modifiers = new SFix[3] };
        s.Match.Events.Raise(RoutineActivated, new TriggerArguments { Routine = routine });
        // Parts are counted from one. The first action raises part 2, which the owner performs, by
        // 30 percent. The second names part 1, which belongs to the player with ID 1, and so
        // changes nothing. Part 3 is the owner's too, but no action names it.
        Assert.Equal([default, new SFix(30, 100), default], routine.Modifiers);
    }

    /// <summary>The player has the ball in the opponents' half, with an opponent 6 m in front of him and nobody behind
    /// him.</summary>
    [Theory]
    [InlineData(IsBallOwner, "1", "2")]
    [InlineData(SkillConditionType.PitchArea, "1", "2")]
    [InlineData(InArea, "1|2|3|4|5|6|7|8|9|10|11|12|13|14|15|16|17|18|19|20|21|22|23|24|25|26|27", "28|29|30|40|50|54")]
    [InlineData(PlayerInFront, "10|90|3|1", "5|90|3|1")]
    [InlineData(PlayerInFront, "5|90|3|0", "10|90|3|0")]
    [InlineData(GetPlayerInFrontOrBehind, "0|10|90|3|1", "1|10|90|3|1")]
    [InlineData(PlayerInArea, "1|1|1", "2|1|1")]
    [InlineData(PlayerInRectangle, "1|1|400|1000|3|1", "1|1|100|1000|3|1")]
    [InlineData(BallDistance, "1|1", "2|1")]
    [InlineData(MoveDirection, "0|0|-1|10", "0|0|5|10")]
    [InlineData(HalfTime, "1", "2")]
    [InlineData(SkillConditionType.MatchTime, "0", "2700")]
    [InlineData(BeforeActiveTime, "1000", "5")]
    [InlineData(AfterActiveTime, "5", "1000")]
    [InlineData(AnimModifyID, "3", "4")]
    [InlineData(TouchBallRole, "3|3|1|0", "2|1")]
    [InlineData(SkillConditionType.OwnBehavior, "1|0", "1|17")]
    [InlineData(SkillConditionType.AtkDefState, "1|5000", "2|5000")]
    [InlineData(CheckFatigue, "0|1|50", "0|2|50")]
    [InlineData(TriggerProbability, "100|0|0", "-1|0|0")]
    [InlineData(Controler, "1", "0")]
    [InlineData(IsRageEnough, "0|0", "0")]
    [InlineData(GoalTeam, "2", "1")]
    [InlineData(SkillConditionType.EventFrameCount, "0", "1")]
    public void ConditionsAreEvaluated(SkillConditionType kind, string holds, string fails)
    {
        // Both events listen for the same touch and differ only in the values of their condition,
        // so a kind that ignores its values or never holds can't pass.
        var s = new SkillSituation(
            Event(TouchBall, If(kind, holds) + Say("holds")) + Event(TouchBall, If(kind, fails) + Say("fails")));
        s.Situation.Place(0, 9, 10, 0);
        s.Situation.Place(1, 9, 16, 1);
        s.Situation.Ball(10.5, 0);
        s.Step();
        // The step may have moved the player, and the conditions on distance and area depend on
        // his exact place, so he is put back.
        s.Situation.Place(0, 9, 10, 0);
        s.Match.Possession.Owner = s.Owner;
        // The scoring side is counted from zero, but the condition counts teams from one: side 1
        // here is what makes the GoalTeam value 2 hold.
        s.Match.GetPrivate<GoalDetector>("goalDetector").SetPrivate("ScoringSide", 1);
        s.TakeTexts();
        s.Match.Events.Raise(TouchBall, s.Owner, (int)SpecialMoveCommand.Charge);
        Assert.Equal(["holds"], s.TakeTexts());
    }

    /// <summary>Actions with invalid values are skipped, and so are actions that need a player if the event concerns
    /// none.</summary>
    [Theory]
    [InlineData(ChanegeRageAtk, "2|3|3", "1|22|-2000")]
    [InlineData(TripOpp, "3", "")]
    [InlineData(ModifyRoutinePower, "0", "10")]
    [InlineData(ChoosedAnimation, "", "")]
    [InlineData(ChoosedAnimation, "3", "2")]
    [InlineData(LockInput, "99", "")]
    [InlineData(SkillBehaviourKind.SpecialProperty, "99", "1|2|3")]
    [InlineData(SpecialPropertyFake, "12", "1|2|3")]
    [InlineData(GiveTargetRole, "1", "")]
    [InlineData(TacticBuff, "1", "1|2")]
    [InlineData(PlayerEffect, "Fx", "1")]
    [InlineData(AddRageParamByBall, "", "")]
    public void IncompleteActionsAreSkipped(SkillBehaviourKind kind, string values, string value1)
    {
        // The text comes after the faulty action, so it only appears if that action is skipped
        // without ending the whole event.
        string events = Event(CenterKickOff, Do(kind, values, value1) + Say("next"));
        var s = new SkillSituation(events, strategyEvents: events);
        // The routine gets the same script but has no finisher, so it must not add a second text.
        // It still has to survive the faulty action.
        _ = new SkillActionSet(Technique, s.Owner.GetTeam());
        s.Match.Events.Raise(CenterKickOff);
        Assert.Equal(["next"], s.TakeTexts());
    }

    /// <summary>As long as no routine has been completed, there is no finisher.</summary>
    [Fact]
    public void TeamConditionsDoNotHoldWithoutAFinisher()
    {
        // Taking the kinds from the enum includes new ones without a change here. Each event says
        // the name of its kind, so a failure shows which condition held.
        string conditions = string.Concat(Enum.GetValues<SkillConditionType>()
            .Select(kind => Event(CenterKickOff, If(kind, "1|1|1|1") + Tire + Say(kind.ToString()))));
        var s = new SkillSituation("", strategyEvents: conditions);
        _ = new SkillActionSet(Technique, s.Owner.GetTeam());
        s.Match.Events.Raise(CenterKickOff);
        Assert.Empty(s.TakeTexts());
    }

    [Theory]
    [InlineData("<Event")]
    [InlineData("<Event ID='x' Name='' Comment=''/>")]
    public void SkillsWithAFaultyFileNeverFire(string events)
    {
        // The first script is XML that breaks off, the second is well-formed but has an ID that is
        // not a number. Neither may throw or let the skill become active, even when OnActive is
        // called directly.
        var s = new SkillSituation(events);
        s.Skill.OnActive();
        s.Skill.Step();
        Assert.False(s.Skill.IsActive());
    }

    /// <summary>Every player uses many features of the skill system at once. Rollbacks have to restore all of their
    /// state.</summary>
    [Fact]
    public void AMatchFullOfSkillsCanBeRolledBack()
    {
        string events = Event(MatchEventKind.AtkDefState,
            If(SkillConditionType.IsReady) + If(SkillConditionType.TriggerProbability, "5|0|0"), Active)
            + Event(Active,
                Tire + Do(SkillBehaviourKind.Buff, "101|105") + Do(SkillBehaviourKind.FindTeammate, "2") + Do(LinkTarget)
                + Do(SkillBehaviourKind.FindTeammate, "0") + Do(LinkTarget)
                + Do(LockInput, "2") + Do(PlayerEffect, "Fx", "700|0|0", "3|2|10") + Do(VoluationRoutine, "2"))
            + Event(LineCollision, Do(ChanegeRage, "2") + Do(ImmuneDebuff, "500|2|3"))
            + Event(TouchBall,
                If(SkillConditionType.IsActive) + If(EventDoCount, "2") + Do(AddRageParamByBall, "2|10", "1|22|-500"))
            + Event(RageChange, If(SkillConditionType.CheckRageChange, "1|1|1|1") + Do(ChangeColddown, "1|-500"))
            + Event(ActiveTimeEnd, Do(DispelBuff, "101") + Do(DeletePlayerEffect, "Fx", "0|0|0", "3|3"));
        var tables = Tables(tables => tables.PlayerTechList[tables.PlayerTechList.FindIndex(row => row.ID == 999)] =
            new() { ID = 999, Type = [0, 0], RageRequire = [0, 0, 100], CD = 8, ActiveTime = 2500 });
        // Both matches use the same tables and scripts and differ only in the undo check, so any
        // difference between them must come from a rollback.
        MatchRunner Runner(UndoCheck? undo) => new(TestMatch.New(options => options with
        {
            Tables = tables,
            SkillFiles = new Dictionary<string, string> { ["TechEvent_999"] = $"<Events>{events}</Events>" },
        }))
        { UndoCheck = undo };

        var undo = new UndoCheck { StepsAhead = 4, Interval = 3 };
        var undone = Runner(undo);
        // State that a rollback forgets makes the two matches drift apart, which this comparison
        // over a long run reveals.
        Expect.NoDifference(UndoCheck.FindDifference(Runner(null), undone, 30000));
        // If no skill had been used, the comparison would prove nothing. A cooldown in progress
        // shows that at least one was.
        Assert.Contains(undone.Match.GetTeam(0)!.GetPlayers(), player => player.Skills.KeyTriggers[0].GetCooldownProgress() > 0);
        Assert.True(undo.Faults.Count == 0, string.Join("\n", undo.Faults));
    }

    /// <summary>The game's skill files only leave out conditions and actions that have no function.</summary>
    [Fact]
    public void AllFeaturesOfTheSkillSystemAreUsed()
    {
        // The two lists must keep the order of the enum values, because the comparison below is of
        // sequences. It works in both directions: a kind missing from the files has to be listed,
        // and a listed one must not appear in them.
        SkillConditionType[] alwaysOrNever =
        [
            SkillConditionType.None, ButtonActive, HeaderPosition, SilentCheck, PlayerInBuff, SpeciaScene,
            SkillConditionType.StartStrategy, StrategyLevel,
        ];
        SkillBehaviourKind[] noEffect =
        [
            SkillBehaviourKind.None, TriggerProbabilityChange, CancelChangeBodyCollider, CancelChangeBallCollider, UnlockSkill,
            SkillBehaviourKind.EndStrategy, UseStrategyLevel, ShowStrategyUI,
        ];
        string all = string.Concat(TestContent.SkillFiles.Values);
        // The search text includes the closing quote, so that kind 1 is not found in the ID of
        // kind 10.
        Assert.Equal(alwaysOrNever,
            Enum.GetValues<SkillConditionType>().Where(kind => !all.Contains($"<Condition ID=\"{(int)kind}\"")));
        Assert.Equal(noEffect, Enum.GetValues<SkillBehaviourKind>().Where(kind => !all.Contains($"<Action ID=\"{(int)kind}\"")));
    }

    /// <summary>
    /// The value 25 shifts the point by 0.25 and 500 is the duration. After 51 steps, which make
    /// 510, the shift must be gone.
    /// </summary>
    [Fact]
    public void TechniquesCanShiftAPlayersPositionForSomeTime()
    {
        var s = new SkillSituation(Event(GoalEvent, Do(ActivateTechnique, "9|24|1|500", "", "25")));
        s.Match.Events.Raise(GoalEvent);
        Assert.Equal(new SFix(25, 100), s.Owner.Skills.GetSkillHubPoint().x);
        s.Step(51);
        Assert.Equal(default, s.Owner.Skills.GetSkillHubPoint());
    }

    /// <summary>AI players fire such a skill for their next kick, so that kick has to use it.</summary>
    [Theory]
    [InlineData(4, PlayerActionType.Shot)]
    [InlineData(16, PlayerActionType.Shot)]
    public void AiKicksUseTheSpecialMoveThatASkillGrants(int move, PlayerActionType action)
    {
        var situation = new Situation();
        var player = situation.Place(0, 9, 36, 2);
        situation.Ball(36.5, 2);
        // The effect lasts 4000, longer than the 300 steps (3000) that the player has for his
        // shot, so it can't run out before the loop ends.
        player.Skills.SetTimedSkillEffect(new SkillEffectDefine { ActionValues = [move] }, 4000);
        bool isUsed = false;
        for (int i = 0; i < 300 && !isUsed; i++)
        {
            situation.Step();
            var command = player.GetPlayback().command;
            // The flags are compared as a whole, so a shot that combines the granted move with
            // another one would not count.
            isUsed = command.actionType == action && (int)command.specialMoves == SkillUtil.GetAnimModifyFlag(move);
        }
        Assert.True(isUsed);
    }

    /// <summary>The AI never shoots just to use a skill. Instead, the skill improves a shot that has already begun.</summary>
    [Fact]
    public void SkillsCanImproveAShotThatHasBegun()
    {
        const int powerShot = 4;
        var s = new SkillSituation(Event(MatchEventKind.OwnBehavior,
            If(SkillConditionType.OwnBehavior, "7") + Do(ChoosedAnimation, $"{powerShot}")));
        s.Match.GetReferee().GetRestartState().active = false;
        s.Situation.Place(0, 9, 40, 2);
        s.Situation.Ball(40.5, 2);
        // Stops at the first step in which the player is shooting, or gives up after 500. The
        // special move must already be part of the command at that moment.
        for (int i = 0; i < 500 && s.Owner.GetCurrentActionType() != PlayerActionType.Shot; i++) s.Step();
        Assert.Equal(SpecialMoveCommand.PowerShot, s.Owner.GetPlayback().command.specialMoves);
    }

    /// <summary>Curled shots at an empty goal end in the net, from near and from far.</summary>
    [Theory]
    [InlineData(40)]
    [InlineData(32)]
    public void CurledShotsBendBackToTheirTarget(int from)
    {
        const int curler = 16, tries = 12;
        int goals = 0;
        for (uint seed = 1; seed <= tries; seed++)
        {
            var situation = new Situation(configure: options => options with { Seed = seed });
            var player = situation.Place(0, 9, from, 5);
            situation.Ball(from + 0.5, 5);
            var effect = new SkillEffectDefine { ActionValues = [curler] };
            (effect.Values[0], effect.Values[1]) = ([1, 450], [2, (int)ShotAimMode.BestShotAngle, 78]);
            player.Skills.SetTimedSkillEffect(effect, 10000);
            // A try ends with a goal or after 600 steps, which make 6000 and stay within the 10000
            // for which the effect lasts.
            for (int i = 0; i < 600 && !situation.Match.IsBallInGoal(); i++) situation.Step();
            if (situation.Match.IsBallInGoal()) goals++;
        }
        // Seeds lead to different shots, so two of the twelve may miss.
        Assert.True(goals >= tries - 2, $"{goals} of {tries}");
    }

    /// <summary>The AI presses no buttons: its skills are triggered by what the players do.</summary>
    [Fact]
    public void AiPlayersUseTheirSkills()
    {
        HashSet<string> used = [];
        for (uint seed = 1; seed <= 4; seed++)
        {
            var match = TestMatch.New(options => options with { Seed = seed });
            match.Step(6000);
            foreach (var signal in match.TakeSignals())
                if (signal.Kind == MatchSignalKind.HeadBarText && signal.A == (long)HeadBarTextType.SkillText)
                    used.Add(signal.Text);
        }
        // The set keeps different texts only, so a single skill used many times in the four
        // matches is not enough.
        Assert.True(used.Count > 1, string.Join(' ', used));
    }
}
