using static Simulation.ButtonFunction;

namespace Simulation.Tests;

public class AiPlayerControllerTests
{
    readonly InputController input = new();

    /// <summary>Gives the player the ball, and his controller the user's buttons if `withInput` is set.</summary>
    AiPlayerController GiveBall(Situation situation, MatchPlayer player, bool withInput = true)
    {
        var at = player.GetPosition();
        situation.Ball(at.x / 10000.0 + (player.GetTeamIndex() == 0 ? 0.4 : -0.4), at.y / 10000.0);
        player.GetTeam().SetControlledPlayer(player);
        player.GetTeam().SetControlRatio(SFix.kOneAndHalf);
        situation.Match.Possession.Owner = player;
        player.Reach.Update();
        var controller = player.GetAiController()!;
        if (withInput) controller.InputController = input;
        return controller;
    }

    void Press(params ButtonFunction[] buttons)
    {
        for (var button = e_ButtonFunction_Up; button < e_ButtonFunction_Size; button++)
        {
            input.SetPreviousButton(button, input.GetButton(button));
            input.SetButton(button, buttons.Contains(button));
        }
    }

    static List<PlayerCommand> Decide(AiPlayerController controller)
    {
        var commands = new PlayerCommandList();
        controller.ProcessInput();
        controller.Step(commands);
        return commands.commands.Where(command => !command.isFree).ToList();
    }

    [Fact]
    public void AKickPressedWhileSprintIsHeldIsNotLost()
    {
        var situation = new Situation();
        var controller = GiveBall(situation, situation.Place(0, 9, 0, 0));
        Press(e_ButtonFunction_Sprint);
        controller.ProcessInput();
        Assert.True(controller.GetPrivate<bool>("sprintHeld"));
        Press(e_ButtonFunction_Sprint, e_ButtonFunction_ShortPass);
        controller.ProcessInput();
        Press(e_ButtonFunction_Sprint, e_ButtonFunction_ShortPass);
        controller.ProcessInput();
        Assert.True(controller.GetPrivate<bool>("shortPassCommanded"));
        Assert.False(controller.GetPrivate<bool>("sprintHeld"));
    }

    /// <summary>The AI controls the player, but still listens to the user.</summary>
    [Theory]
    [InlineData(e_ButtonFunction_HighPass)]
    [InlineData(e_ButtonFunction_ChipPass)]
    public void TheAiPlaysAHighBallIfTheUserRequestsIt(ButtonFunction button)
    {
        foreach (bool isRequested in (bool[])[false, true])
        {
            var situation = new Situation();
            var passer = situation.Place(0, 6, -10, 0);
            situation.Place(0, 9, 10, 4);
            situation.Place(1, 4, -7, -0.5);
            situation.Place(1, 3, 30, 0);
            situation.Place(1, 0, 52, 0);
            situation.Settle();
            var controller = GiveBall(situation, passer);
            if (isRequested) Press(button);
            else Press();
            var kinds = Decide(controller).Select(command => command.actionType).ToList();
            Assert.True(isRequested == kinds.Contains(PlayerActionType.HighPass), string.Join(" ", kinds));
        }
    }

    /// <summary>If the user presses a second kick button before the first kick has been played, the second one counts.</summary>
    [Fact]
    public void TheLastKickButtonCounts()
    {
        var situation = new Situation();
        var controller = GiveBall(situation, situation.Place(0, 9, 30, 0));
        Press(e_ButtonFunction_HighPass);
        controller.ProcessInput();
        Press(e_ButtonFunction_Shot);
        controller.ProcessInput();
        Assert.True(controller.GetPrivate<bool>("shotCommanded"));
        Assert.False(controller.GetPrivate<bool>("highPassCommanded"));
    }

    [Fact]
    public void TheUserCanRequestAForwardRunAndASecondPresser()
    {
        var situation = new Situation();
        var controller = GiveBall(situation, situation.Place(0, 9, 0, 0));
        situation.Place(0, 10, 10, 10);
        Decide(controller);
        Press(e_ButtonFunction_Switch);
        Decide(controller);
        Assert.NotNull(situation.Team(0).GetPositioning().GetPrivate<MatchPlayer?>("specialRolePlayer"));

        situation.Match.Possession.Owner = situation.Place(1, 9, 2, 0);
        situation.Team(0).SetControlRatio(SFix.kHalf);
        Press(e_ButtonFunction_TeamPressure);
        Decide(controller);
        Assert.NotNull(situation.Team(0).GetPositioning().GetPresser());
    }

    [Fact]
    public void PressingStopsWhenTheUserNoLongerControlsThePlayer()
    {
        var situation = new Situation();
        var controller = GiveBall(situation, situation.Place(0, 9, 0, 0));
        situation.Team(0).SetControlRatio(SFix.kHalf);
        Press(e_ButtonFunction_Pressure);
        controller.ProcessInput();
        Assert.True(controller.GetPrivate<bool>("pressureHeld"));
        // A restart, after which the user controls another player.
        controller.Reset();
        controller.InputController = null;
        controller.ProcessInput();
        Assert.False(controller.GetPrivate<bool>("pressureHeld"));
    }

    [Theory]
    [InlineData(41, true)]
    [InlineData(20, false)]
    public void ALowCrossIsWorthItWhenSomebodyWaitsInTheBox(double x, bool isWorthIt)
    {
        var situation = new Situation();
        var winger = situation.Place(0, 7, 44, 26);
        var striker = situation.Place(0, 9, x, 0);
        situation.Place(1, 4, x + 2, 2);
        situation.Place(1, 0, 52, 0);
        situation.Settle();
        var receiver = GiveBall(situation, winger).FindReceiver(SpecialMoveCommand.CrossGroudPass);
        Assert.Equal(isWorthIt ? striker : null, receiver);
    }

    [Fact]
    public void PendingCommandsAreRolledBack()
    {
        var situation = new Situation();
        var controller = GiveBall(situation, situation.Place(0, 9, 0, 0));
        controller.ProcessInput();
        controller.TakeSnapshot();
        // The effect that confirms a command is part of the skill hub, so the hub has to be rolled back, too.
        situation.Player(0, 9).Skills.SkillHub!.TakeSnapshot();
        var before = StateImage.Of(controller);

        Press(e_ButtonFunction_Shot);
        input.SetSwipeDirection(SwipeDirection.Left);
        controller.ProcessInput();
        Press();
        controller.ProcessInput();
        controller.SaveAlert = true;
        Assert.NotEmpty(before.DifferencesTo(StateImage.Of(controller), "controller"));

        controller.RestoreSnapshot(false);
        situation.Player(0, 9).Skills.SkillHub!.RestoreSnapshot(false);
        Assert.Empty(before.DifferencesTo(StateImage.Of(controller), "controller"));
    }

    [Fact]
    public void AButtonOnlyUsesUpTheSwipeOfItsOwnTeam()
    {
        var situation = new Situation(userSide: 0);
        var local = situation.Match.DeviceController;
        local.SetSwipeDirection(SwipeDirection.Up);
        var controller = GiveBall(situation, situation.Place(1, 9, 0, 0));
        Press(e_ButtonFunction_ShortPass);
        controller.ProcessInput();
        Assert.True(controller.GetPrivate<bool>("shortPassCommanded"));
        Assert.Equal(SwipeDirection.Up, local.GetSwipeDirection());
    }

    [Fact]
    public void ACommandIsConfirmedOnceHoweverOftenItsStepIsRepeated()
    {
        var situation = new Situation();
        var controller = GiveBall(situation, situation.Place(0, 9, 0, 0));
        var hub = situation.Player(0, 9).Skills.SkillHub!;
        controller.TakeSnapshot();
        hub.TakeSnapshot();
        Press(e_ButtonFunction_Shot);
        controller.ProcessInput();
        hub.RestoreSnapshot(false);
        controller.RestoreSnapshot(false);
        controller.ProcessInput();
        hub.ClearSnapshots();
        controller.ClearSnapshots();
        situation.Step(9);
        var effects = new List<string>();
        situation.Match.Signals.DispatchQueued(new EffectLog(effects));
        Assert.Equal(["Fx_body_buff5_red"], effects);
    }

    sealed class EffectLog(List<string> effects) : IMatchView
    {
        public void Show(in MatchSignal signal)
        {
            if (signal is { Kind: MatchSignalKind.PlayerEffect, A: (int)EffectAction.Add }) effects.Add(signal.Text);
        }
    }

    [Fact]
    public void ABallCarrierUnderPressurePassesToTheFreeTeammateAhead()
    {
        var situation = new Situation();
        var carrier = situation.Place(0, 6, -5, 0);
        var free = situation.Place(0, 9, 10, 4);
        situation.Place(1, 4, -2, -0.5);
        situation.Place(1, 3, 30, 0);
        situation.Place(1, 0, 52, 0);
        situation.Settle();
        var controller = GiveBall(situation, carrier, false);
        var pass = Decide(controller)
            .FirstOrDefault(command => command.actionType is PlayerActionType.ShortPass or PlayerActionType.ThroughPass);
        Assert.NotNull(pass);
        Assert.Same(free, pass.kickMotion.receiver);
        Assert.True(pass.kickMotion.kickDirection.x > 5000);
    }

    [Fact]
    public void AnUnmarkedStrikerInFrontOfTheGoalShoots()
    {
        var situation = new Situation();
        var striker = situation.Place(0, 9, 42, 2);
        situation.Settle();
        var shot = Decide(GiveBall(situation, striker, false))
            .FirstOrDefault(command => command.actionType == PlayerActionType.Shot);
        Assert.NotNull(shot);
        Assert.InRange(shot.kickMotion.kickDirection.x, 6000, 10000);
        Assert.InRange((float)shot.kickMotion.kickPower, 0.05f, 0.8f);
    }

    [Fact]
    public void BetterShootersAreMoreAccurate()
    {
        Assert.True(Spread(95) < Spread(40));

        long Spread(int skill)
        {
            var situation = new Situation();
            var striker = situation.Place(0, 9, 42, 2);
            striker.GetPlayerData().SetStat((int)PlayerProperty.TechShot, new SFix(skill, 100), true);
            situation.Settle();
            var controller = GiveBall(situation, striker, false);
            long[] directions = [.. Enumerable.Range(0, 40).SelectMany(_ => Decide(controller))
                .Where(command => command.actionType == PlayerActionType.Shot)
                .Select(command => command.kickMotion.kickDirection.y)];
            return directions.Max() - directions.Min();
        }
    }

    [Theory]
    [InlineData(-50, 0, false)]
    [InlineData(-50, 21, true)]
    [InlineData(-35, 0, true)]
    public void GoalkeepersKnowWhenTheBallIsOutsideTheirArea(double x, double y, bool isOutside)
    {
        var situation = new Situation();
        situation.Ball(x, y);
        Assert.Equal(isOutside, situation.Team(0).FindGoalkeeper()!.GetAiController()!.IsBallOutsideOwnBoxAhead());
    }

    [Fact]
    public void WithoutTheBallAPlayerStaysOnsideAndOnThePitch()
    {
        var situation = new Situation();
        var forward = situation.Place(0, 9, 20, 0);
        situation.Place(0, 6, 10, 0);
        situation.Place(1, 0, 50, 0);
        situation.Place(1, 4, 24, 3);
        situation.Ball(10, 0);
        situation.Step(2);
        var controller = forward.GetAiController()!;
        controller.ProcessInput();
        var target = controller.ComputeOffBallTarget(situation.Perceive(), Situation.Point(60, 5), OffBallRunKind.ForwardRun);
        Assert.InRange(target.x, 210000, 231000);
        Assert.Equal(80000, controller.ChooseRunSpeed(200000));
    }

    /// <summary>The target positions shift in every step, and players must not follow each change at once.</summary>
    [Fact]
    public void PlayersWithoutTheBallDoNotKeepStoppingAndStarting()
    {
        const long standingSpeed = 7000, runningSpeed = 20000;
        const ulong shortStop = 700, minute = 60000;
        const int playerCount = 22;
        // Single minutes vary a lot, so this adds up several.
        uint[] seeds = [5, 6, 7, 8];
        Assert.InRange(seeds.AsParallel().Sum(StopsInAMinute), 0, 7 * playerCount * seeds.Length);

        static int StopsInAMinute(uint seed)
        {
            var match = TestMatch.New(o => o with { Seed = seed });
            var runner = new MatchRunner(match) { StepsPerTick = 1, HasFixedPace = true };
            var players = match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers()).ToArray();
            var lastRunTime = new ulong[players.Length];
            var hasStopped = new bool[players.Length];
            int stops = 0;
            while (match.GetMatchTimeMs() < minute)
            {
                runner.Tick();
                ulong now = match.GetMatchTimeMs();
                for (int i = 0; i < players.Length; i++)
                {
                    long speed = players[i].GetVelocity().Magnitude();
                    if (speed < standingSpeed) hasStopped[i] = true;
                    if (speed <= runningSpeed) continue;
                    if (hasStopped[i] && now - lastRunTime[i] < shortStop) stops++;
                    (lastRunTime[i], hasStopped[i]) = (now, false);
                }
            }
            return stops;
        }
    }
}
