using static Simulation.ButtonFunction;

namespace Simulation.Tests;

/// <summary>The user controls a player with the ball at his feet. Nobody else moves.</summary>
public class HumanPlayerControllerTests
{
    readonly MatchSimulation match = new(TestContent.Options() with { UserSide = 0 },
        TestContent.LineUp("redmoor"), TestContent.LineUp("bluehaven"));
    readonly MatchPlayer player;
    readonly HumanPlayerController controller;

    public HumanPlayerControllerTests()
    {
        // Long enough for the user to have taken control of the player.
        match.SetHoldFlag();
        Step(35);
        player = match.GetTeam(0)!.GetActiveSlotPlayer()!;
        controller = player.GetHumanController()!;
        PutAt(100000, 0);
    }

    void Step(int steps) => match.Step(steps);

    /// <summary>Puts the player at a position with the ball at his feet, and clears his commands.</summary>
    void PutAt(long x, long y)
    {
        for (int i = 0; i < 3; i++)
        {
            if (i > 0) Step(1);
            player.PlaceAndFace(new FixVector3(x, y, 0), new FixVector3(530000, 0, 0));
            match.GetBall().ResetSituation(new FixVector3(x + 5000, y, 0).ToSVector3());
        }
        controller.CancelUserCommand();
    }

    void Hold(ButtonFunction? button, int duration, SwipeDirection swipe = SwipeDirection.None, int stick = 10000)
    {
        for (int time = 0; time < duration; time += 10)
        {
            var input = new FrameInput { joystickX = stick, swipe = time == 0 ? SwipeDirection.None : swipe };
            if (button is { } down) input.Press(down);
            match.DeviceController.SetInput(input);
            match.DeviceController.Sample(default);
            controller.ProcessInput();
        }
    }

    List<PlayerCommand> GetCommands()
    {
        var list = new PlayerCommandList();
        controller.Step(list);
        return list.commands.FindAll(command => !command.isFree);
    }

    PlayerActionType[] GetKicks() => GetCommands().Select(command => command.actionType)
        .Where(action => action is >= PlayerActionType.ShortPass and <= PlayerActionType.ChipShot).ToArray();

    [Theory]
    [InlineData(e_ButtonFunction_ShortPass, SwipeDirection.None, 10, 0, PlayerActionType.ShortPass)]
    [InlineData(e_ButtonFunction_ShortPass, SwipeDirection.Up, 10, 0, PlayerActionType.HighPass)]
    [InlineData(e_ButtonFunction_ShortPass, SwipeDirection.Up, 45, 28, PlayerActionType.CrossPass)]
    [InlineData(e_ButtonFunction_HighPass, SwipeDirection.None, 10, 0, PlayerActionType.HighPass)]
    [InlineData(e_ButtonFunction_HighPass, SwipeDirection.None, 45, 28, PlayerActionType.CrossPass)]
    [InlineData(e_ButtonFunction_ChipPass, SwipeDirection.None, 10, 0, PlayerActionType.ChipPass)]
    [InlineData(e_ButtonFunction_LongPass, SwipeDirection.None, 10, 0, PlayerActionType.ThroughPass)]
    [InlineData(e_ButtonFunction_LongPass, SwipeDirection.Up, 10, 0, PlayerActionType.ChipPass)]
    [InlineData(e_ButtonFunction_Shot, SwipeDirection.None, 10, 0, PlayerActionType.Shot)]
    [InlineData(e_ButtonFunction_Shot, SwipeDirection.None, -20, 0, PlayerActionType.HighPass, PlayerActionType.ThroughPass)]
    public void ReleasingAButtonKicksTheBall(ButtonFunction button, SwipeDirection swipe, int x, int y,
        params PlayerActionType[] kicks)
    {
        PutAt(x * 10000, y * 10000);
        Hold(null, 400);
        Hold(button, 300, swipe);
        Assert.Empty(GetKicks());
        Hold(null, 10);
        Assert.Equal(kicks, GetKicks());
    }

    /// <summary>Regression: the arc ended at the nearest teammate, up to 7 m away from the ring.</summary>
    [Fact]
    public void TheArcOfACrossEndsInTheAimingRing()
    {
        PutAt(450000, 280000);
        Hold(null, 400);
        Hold(e_ButtonFunction_HighPass, 300);
        FixVector3 ring = player.AimPoint;
        Hold(null, 10);
        GetCommands();
        MatchSignal arc = Assert.Single(match.TakeSignals(), signal => signal.Kind == MatchSignalKind.PassRoute);
        Assert.Equal((ring.x, ring.y), (arc.B, arc.C));
    }

    /// <summary>After a back pass, the user's stick still points towards the team's own goal. Near that goal, the player must
    /// turn round.</summary>
    [Theory]
    [InlineData(-46, true)]
    [InlineData(-20, false)]
    public void PlayersDoNotDribbleIntoTheirOwnGoal(int x, bool turnsBack)
    {
        PutAt(x * 10000, 0);
        Hold(null, 400, stick: -10000);
        var touch = Assert.Single(GetCommands(), command => command.actionType == PlayerActionType.BallControl);
        Assert.Equal(turnsBack, touch.desiredDirection.x > 0);
    }

    /// <summary>A chip needs two keys. The one that is pressed first must not play an ordinary pass.</summary>
    [Theory]
    [InlineData(e_ButtonFunction_LongPass)]
    [InlineData(e_ButtonFunction_HighPass)]
    public void ASecondKeyTurnsAPassIntoAChip(ButtonFunction first)
    {
        Hold(null, 400);
        Hold(first, 60);
        Hold(e_ButtonFunction_ChipPass, 100);
        Assert.Empty(GetKicks());
        Hold(null, 10);
        Assert.Equal([PlayerActionType.ChipPass], GetKicks());
    }

    /// <summary>A second kick button replaces the first kick while that is still pending, because the ball is too far
    /// ahead.</summary>
    [Fact]
    public void AnotherKickReplacesThePendingOne()
    {
        Hold(null, 400);
        Hold(e_ButtonFunction_HighPass, 60);
        Hold(null, 10);
        Assert.Equal([PlayerActionType.HighPass], GetKicks());
        Hold(null, 100);
        Hold(e_ButtonFunction_ShortPass, 60);
        Assert.Empty(GetKicks());
        Hold(null, 10);
        Assert.Equal([PlayerActionType.ShortPass], GetKicks());
    }

    [Fact]
    public void AStepOverDoesNotReplaceAKick()
    {
        const int crossOver = 8;
        PutAt(300000, 0);
        player.Skills.SetTimedSkillEffect(new SkillEffectDefine { ActionValues = [crossOver] }, 5000);
        Assert.Contains(PlayerActionType.FakeShot, GetCommands().Select(command => command.actionType));
        Hold(e_ButtonFunction_Shot, 100);
        Assert.Empty(GetKicks());
        Hold(null, 10);
        Assert.Equal([PlayerActionType.Shot], GetKicks());
    }

    /// <summary>There is no clip from standing to sprinting, and no charge clip for every situation. A player with such a special
    /// move has to run anyway.</summary>
    [Theory]
    [InlineData(powerDribble, false)]
    [InlineData(powerDribble, true)]
    [InlineData(charge, false)]
    [InlineData(charge, true)]
    public void SpecialMovesDoNotKeepPlayersFromRunning(int move, bool isRunning)
    {
        PutAt(-300000, 0);
        for (int i = 0; isRunning && i < 6; i++) Run(25);
        player.Skills.SetTimedSkillEffect(new SkillEffectDefine { ActionValues = [move] }, 5000);
        for (int i = 0; i < 8; i++)
        {
            Run(25);
            if (isRunning || i > 3) Assert.InRange(player.GetVelocity().Magnitude(), 30000, 90000);
        }

        void Run(int steps)
        {
            FrameInput input = new() { joystickX = 10000 };
            input.Press(e_ButtonFunction_Sprint);
            if (move == charge && player.Skills.GetTimedMoveCommand() != 0) input.Press(e_ButtonFunction_Sliding);
            match.DeviceController.SetInput(input);
            // Keeps opponents out of his way.
            foreach (MatchPlayer other in match.GetTeam(1)!.GetPlayers())
                other.SetBodyPosition(new FixVector3(400000, (other.GetPlayerIndex() - 16) * 50000, 0));
            // Keeps the ball ahead of him, or the user would get another player.
            match.GetBall().ResetSituation((player.GetPosition() + new FixVector3(80000, 0, 0)).ToSVector3());
            Step(steps);
        }
    }

    const int charge = 3, powerDribble = 10;

    /// <summary>A shot that the skill itself grants is taken as soon as the button is pressed, any other shot when it is
    /// released.</summary>
    [Fact]
    public void TheShotButtonShootsDuringEverySpecialMove()
    {
        for (int move = 1; move <= 20; move++)
        {
            PutAt(300000, 0);
            player.Skills.SetTimedSkillEffect(new SkillEffectDefine { ActionValues = [move] }, 5000);
            HashSet<PlayerActionType> kicks = [];
            for (int i = 0; i < 12; i++)
            {
                Hold(i < 10 ? e_ButtonFunction_Shot : null, 10);
                kicks.UnionWith(GetKicks());
            }
            Assert.True(kicks.SetEquals([PlayerActionType.Shot]),
                $"{(SpecialMoveCommand)(1 << move - 1)}: {string.Join(' ', kicks)}");
            Hold(null, 600);
        }
    }

    [Fact]
    public void TheExtraPowerOfASpecialMoveEndsWithIt()
    {
        var powerShot = new SkillEffectDefine { ActionValues = [4] };
        (powerShot.Values[0], powerShot.Values[1]) = ([1, 800], [2, 1, 60]);
        player.Skills.SetTimedSkillEffect(powerShot, 300);
        Assert.Equal((800, ShotAimMode.GoalCenter), (player.Skills.GrantedKickCharge, player.Skills.GrantedShotAim));
        match.SetHoldFlag();
        Step(31);
        Assert.Equal((0, ShotAimMode.None), (player.Skills.GrantedKickCharge, player.Skills.GrantedShotAim));
    }

    /// <summary>Special moves expire by the clock of live play, which only runs again after the restart was taken.</summary>
    [Fact]
    public void SpecialMovesDoNotBlockRestarts()
    {
        const int shot = 11;
        player.Skills.SetTimedSkillEffect(new SkillEffectDefine { ActionValues = [shot] }, 5000);
        Assert.Equal(SpecialMoveCommand.Shot, player.Skills.GetTimedMoveCommand());
        match.BeginSetPiece(SetPieceType.FreeKick);
        match.GetTeam(0)!.GetPositioning().SetSetPieceTakerById(player.GetPlayerData().DatabaseID);
        Hold(null, 400);
        Hold(e_ButtonFunction_ShortPass, 100);
        Assert.Empty(GetKicks());
        Hold(null, 10);
        Assert.Equal([PlayerActionType.ShortPass], GetKicks());
    }

    [Fact]
    public void OnePressSendsOnePlayerForward()
    {
        Hold(null, 400);
        Step(1);
        int before = match.GetTeam(0)!.GetPlayers().Count(teammate => teammate.IsLockActive());
        match.DeviceController.SetInput(new FrameInput { buttons = 1 << (int)e_ButtonFunction_Switch });
        // Three steps share an input.
        for (int i = 0; i < 3; i++) controller.ProcessInput();
        Assert.Equal(before + 1, match.GetTeam(0)!.GetPlayers().Count(teammate => teammate.IsLockActive()));
    }

    /// <summary>If the user's command did not end with the kick, the power bar at the player's feet would stay full, and
    /// opponents would keep away from a ball that has gone.</summary>
    [Theory]
    [InlineData(e_ButtonFunction_Shot)]
    [InlineData(e_ButtonFunction_ShortPass)]
    public void TheCommandEndsWithTheKick(ButtonFunction button)
    {
        PutAt(350000, 0);
        Hold(button, 200);
        Hold(null, 10);
        match.TakeSignals();
        int steps = 0;
        while (!match.TakeSignals().Exists(signal => signal.Kind is MatchSignalKind.ShotSound or MatchSignalKind.PassSound))
        {
            Assert.True(controller.IsKickDue && ++steps < 200);
            Step(1);
        }
        Assert.False(controller.IsAboutToKick);
        Assert.Equal(0, controller.ChargeMs);
    }

    [Fact]
    public void AFullyChargedKickIsPlayedWhileTheButtonIsStillHeld()
    {
        Hold(null, 400);
        Hold(e_ButtonFunction_LongPass, 800);
        Assert.Empty(GetKicks());
        Hold(e_ButtonFunction_LongPass, 10);
        Assert.Equal([PlayerActionType.ThroughPass], GetKicks());
    }

    [Fact]
    public void TheLongerTheButtonIsHeldTheHarderThePass()
    {
        Hold(null, 400);
        Hold(e_ButtonFunction_ShortPass, 790);
        Assert.Equal(790, controller.ChargeMs);
        Hold(null, 10);
        Assert.Equal(SFix.Pow(SFix.FromRaw(64240), SFix.kDotSeven), GetCommands()[0].kickMotion.power);

        controller.CancelUserCommand();
        Hold(null, 10);
        Hold(e_ButtonFunction_ShortPass, 60);
        Hold(null, 10);
        Assert.Equal(SFix.kDot01, GetCommands()[0].kickMotion.power);
    }

    /// <summary>At a corner, play has already resumed when the foot meets the ball. The kick must still count as a
    /// corner.</summary>
    [Fact]
    public void CornersGoWhereTheyAreAimedNotToATeammate()
    {
        PutAt(520000, 320000);
        match.BeginSetPiece(SetPieceType.Corner);
        match.EndSetPiece();
        var kick = new PlayerPairMotion
        {
            aimDirection = FixVector3.NegUnitY, power = SFix.kDotThree, autoDirection = SFix.kDotSeven, autoPower = SFix.kDotNine,
        };
        var target = DribbleEvaluator.EvaluatePassTarget(player, SpecialMoveCommand.None, PlayerActionType.HighPass, kick,
            null, false);
        Assert.Null(kick.receiver);
        Assert.InRange(target.y, 130000, 150000);
    }

    /// <summary>Lobs go to the intended receiver, because the aim is inaccurate: a short press gives little power, and arrow keys
    /// only have eight directions.</summary>
    [Fact]
    public void LobsGoToTheIntendedReceiverNotToThePointOfTheAim()
    {
        const long metre = 10000;
        MatchPlayer receiver = match.GetTeam(0)!.GetPlayers().First(teammate => teammate != player && !teammate.IsGoalkeeper());
        receiver.PlaceAndFace(player.GetPosition() + new FixVector3(15 * metre, 6 * metre, 0), FixVector3.UnitX);
        var kick = new PlayerPairMotion
        {
            aimDirection = FixVector3.UnitX, power = SFix.kDotOne, autoDirection = SFix.kDotSeven, autoPower = SFix.kDotNine,
        };
        var target = DribbleEvaluator.EvaluatePassTarget(player, SpecialMoveCommand.None, PlayerActionType.HighPass, kick,
            receiver, false);
        Assert.InRange(FixVector3.Distance(target, receiver.GetPosition()), 0, metre);
    }

    /// <summary>Regression: right after winning the ball, a player still pressed the opponent who had lost it, and only reacted
    /// to the button for the short pass.</summary>
    [Theory]
    [InlineData(e_ButtonFunction_ShortPass, PlayerActionType.ShortPass)]
    [InlineData(e_ButtonFunction_LongPass, PlayerActionType.ThroughPass)]
    [InlineData(e_ButtonFunction_HighPass, PlayerActionType.HighPass)]
    [InlineData(e_ButtonFunction_ChipPass, PlayerActionType.ChipPass)]
    [InlineData(e_ButtonFunction_Shot, PlayerActionType.Shot)]
    public void KicksRightAfterWinningTheBallCount(ButtonFunction button, PlayerActionType kick)
    {
        match.Possession.Owner = match.GetTeam(1)!.GetPlayerAt(9);
        Hold(e_ButtonFunction_Pressure, 200);
        match.Possession.Owner = player;
        // The kick also counts if the user has only just taken control of the player.
        player.SetOverrideController(controller);
        Assert.True(player.ThroughBallBlockedUntil > match.GetMatchTimeMs());
        Hold(button, 100);
        Hold(null, 10);
        Assert.Equal([kick], GetKicks());
    }

    /// <summary>A player who has just won the ball finishes his tackle before he passes.</summary>
    [Fact]
    public void PassesRequestedDuringATackleArePlayedAfterIt()
    {
        Hold(null, 400);
        player.GetPlayback().actionType = PlayerActionType.Interfere;
        player.GetPlayback().startClock = match.GetMatchTimeMs() - 100;
        Hold(e_ButtonFunction_ShortPass, 100);
        Hold(null, 10);
        Assert.Equal([PlayerActionType.ShortPass], GetKicks());
    }

    [Theory]
    [InlineData(null, 5000)]
    [InlineData(e_ButtonFunction_Sprint, 8000)]
    [InlineData(e_ButtonFunction_Pressure, 8000)]
    [InlineData(e_ButtonFunction_Dribble, 3500)]
    public void ButtonsChooseTheGait(ButtonFunction? button, int millimetresPerSecond)
    {
        // Holding the switch button stops the player, but only until it is released.
        Hold(e_ButtonFunction_Switch, 400);
        Assert.Equal(default, controller.GetMoveSpeed());
        Hold(button, 10);
        Assert.Equal(new SFix(millimetresPerSecond, 1000), controller.GetMoveSpeed());
    }

    [Fact]
    public void PlayersCannotRunThroughTheAdvertisingBoards()
    {
        PutAt(590000, 0);
        Hold(null, 10);
        Assert.Equal(default, controller.GetMoveSpeed());
        // Running back towards the pitch is possible.
        PutAt(-590000, 0);
        Hold(null, 10);
        Assert.Equal(new SFix(5, 1), controller.GetMoveSpeed());
    }

    [Fact]
    public void TheStickHasADeadZone()
    {
        match.DeviceController.SetInput(new FrameInput());
        match.DeviceController.Sample(default);
        Assert.Equal(default, controller.GetMoveSpeed());
    }
}
