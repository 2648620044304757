using Simulation;

namespace Content;

/// <summary>Whether and how a player meets a ball. `Wait`: seconds from the order until he goes for it; `Distance`: metres from
/// the ball to the nearest part of his body; `Beaten`: a dive that was meant to fail.</summary>
readonly record struct TouchResult(string Clip, double Wait, double Distance, bool Touched, bool Beaten = false);

/// <summary>How a dribbler turns. `Time`: seconds until he runs within 25 degrees of the new direction; -1 if he lost the ball or
/// never turned. `Ball`: the greatest distance to the ball until then. `Clip`: the clip that turned him.</summary>
readonly record struct TurnResult(double Time, double Ball, string Clip);

/// <summary>Tries clips in a real match: places a player and a ball on the pitch, orders a touch, and measures whether and how he
/// meets the ball.</summary>
sealed class TrialMatch
{
    const double metre = 10000;

    readonly MatchSimulation match;
    readonly MatchPlayer player, keeper;
    readonly Orders playerOrders, keeperOrders;

    public TrialMatch(string build, AnimationLibrary library, Rig rig)
    {
        using FileStream file = File.OpenRead(Path.Combine(build, Config.Table.FileName));
        Config.Table tables = Config.Table.Read(file);
        TeamData Side(string squad) => Squad.Parse(File.ReadAllText(Path.Combine(build, "squads", squad + ".txt")))
            .CreateLineUp(tables, Formation.Parse(tables, File.ReadAllText(Path.Combine(build, "formations", "4-4-2.txt"))));
        match = new(new MatchOptions
        {
            Tables = tables, Animations = library, Rig = rig, Seed = 1, MatchRule = MatchRuleFlags.None, IsShowReferee = false,
        }, Side("redmoor"), Side("bluehaven"));
        match.SetHoldFlag();
        Step();
        var idleOrders = new Orders(match);
        int index = 0;
        foreach (MatchPlayer other in match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers()))
        {
            other.SetOverrideController(idleOrders);
            other.PlaceAndFace(new((long)((index++ - 11) * 2 * metre), (long)(32 * metre), 0), default);
        }
        player = match.GetTeam(0)!.GetPlayers().Last(p => !p.IsGoalkeeper());
        keeper = match.GetTeam(0)!.GetPlayers().First(p => p.IsGoalkeeper());
        player.SetOverrideController(playerOrders = new(match));
        keeper.SetOverrideController(keeperOrders = new(match));
        // Players who have had the ball make decisions more often, so let him touch it once before the first trial.
        TryTouch(PlayerActionType.Trap, 0, 0, (0.5, -0.1, 0.16), default);
    }

    sealed class Orders(MatchSimulation match) : PlayerControllerBase(match)
    {
        public Action<PlayerCommand>? First, Second;

        public override void Step(PlayerCommandList commands)
        {
            PlayerCommand command = commands.AcquireCommand();
            First?.Invoke(command);
            command.isFree = false;
            if (Second == null) return;
            command = commands.AcquireCommand();
            Second(command);
            command.isFree = false;
        }
    }

    void Step()
    {
        match.Pace.SkipToNextStep();
        match.ApplyFrameInput();
        match.Step();
    }

    /// <summary>Orders the player to run in a direction and to look there.</summary>
    void Move(PlayerCommand command, PlayerActionType action, FixVector3 direction, double speed)
    {
        command.actionType = action;
        command.hasDesiredDirection = command.hasDesiredLookAt = true;
        command.desiredDirection = direction;
        command.desiredVelocity = new SFix((int)(speed * 10), 10);
        command.desiredLookAt = player.GetPosition() + direction * 10;
    }

    static FixVector3 At(double x, double y, double z = 0) => new((long)(x * metre), (long)(y * metre), (long)(z * metre));

    /// <summary>Orders a touch from a player who runs towards +x. The ball's position and velocity are relative to him: ahead, to
    /// the left, and up.</summary>
    public TouchResult TryTouch(PlayerActionType action, double speed, int phase, (double Ahead, double Left, double Height) ball,
        (double Ahead, double Left, double Up) roll, double turn = 0, double targetSpeed = -1, double kick = 0)
    {
        match.SetBallHolder(null);
        Ball theBall = match.GetBall();
        theBall.ResetSituation(new SVector3(SFix.FromInt(-40), SFix.FromInt(-28), SFix.FromInt(0)));
        player.PlaceAndFace(At(-20, 0), At(0, 0));
        var ahead = At(1, 0);
        playerOrders.Second = null;
        playerOrders.First = command => Move(command, PlayerActionType.Movement, ahead, speed);
        int warmUpSteps = speed == 0 ? 20 : 100;
        for (int i = 0; i < warmUpSteps + phase; i++) Step();

        FixVector3 body = player.GetPosition();
        theBall.ResetSituation((body.FlattenZ() + At(ball.Ahead, ball.Left, Math.Max(0, ball.Height - 0.16))).ToSVector3());
        theBall.SetMomentum(At(roll.Ahead, roll.Left, roll.Up));
        double angle = turn * Math.PI / 180, kickAngle = kick * Math.PI / 180;
        FixVector3 direction = At(Math.Cos(angle), Math.Sin(angle)), aim = At(Math.Cos(kickAngle), Math.Sin(kickAngle));
        double newSpeed = targetSpeed < 0 ? speed : targetSpeed;
        playerOrders.Second = playerOrders.First;
        playerOrders.First = command =>
        {
            Move(command, action, direction, newSpeed);
            if (action is not (PlayerActionType.ShortPass or PlayerActionType.HighPass or PlayerActionType.Shot)) return;
            command.hasKickMotion = true;
            command.kickMotion.aimDirection = command.kickMotion.kickDirection = aim;
            command.kickMotion.power = command.kickMotion.kickPower = new SFix(5, 10);
        };
        return Wait(player, action, 90);
    }

    /// <summary>Shoots at a goalkeeper in the middle of his goal. `left` and `height` say where the ball passes him, as he sees
    /// it, and `flight` after how many seconds.</summary>
    public TouchResult TrySave(double left, double height, double flight, BallTouchOutcome outcome)
    {
        match.SetBallHolder(null);
        Ball theBall = match.GetBall();
        theBall.ResetSituation(new SVector3(SFix.FromInt(0), SFix.FromInt(-28), SFix.FromInt(0)));
        long side = match.GetTeam(0)!.GetAttackDirection();
        FixVector3 spot = new((long)(-side * 44 * metre), 0, 0);
        keeper.PlaceAndFace(spot, default);
        // Keep him in place; otherwise he would walk back to his position as soon as a clip is over.
        keeperOrders.Second = keeperOrders.First = command =>
        {
            command.actionType = PlayerActionType.Movement;
            command.hasDesiredLookAt = true;
            command.desiredLookAt = default;
        };
        keeperOrders.SaveAlert = false;
        // Time to get up from the last dive.
        for (int i = 0; i < 150; i++) Step();
        spot = keeper.GetPosition();
        // To the left of a goalkeeper who faces +x is +y.
        double distance = 18 * flight, rise = (height - 0.5 + 4.905 * flight * flight) / flight;
        theBall.ResetSituation((spot.FlattenZ()
            + new FixVector3((long)(side * distance * metre), (long)(side * left * metre), (long)(0.34 * metre))).ToSVector3());
        theBall.SetMomentum(new((long)(-side * 18.5 * metre), 0, (long)(rise * metre)));
        keeperOrders.SaveAlert = true;
        keeperOrders.First = command =>
        {
            command.actionType = PlayerActionType.Deflect;
            command.hasDesiredLookAt = true;
            command.desiredLookAt = theBall.CurrentPos().FlattenZ();
            command.touchOutcome = outcome;
        };
        TouchResult result = Wait(keeper, PlayerActionType.Deflect, 100);
        keeperOrders.SaveAlert = false;
        keeperOrders.First = keeperOrders.Second = null;
        return result;
    }

    /// <summary>Lets a player dribble towards +x for a while, and then orders him to turn `turn` degrees to the left.</summary>
    public TurnResult TryTurn(double speed, int phase, double turn)
    {
        match.SetBallHolder(null);
        Ball ball = match.GetBall();
        player.PlaceAndFace(At(-35, 0), At(0, 0));
        FixVector3 direction = At(1, 0);
        void Run(PlayerCommand command, PlayerActionType action)
        {
            Move(command, action, direction, speed);
            command.desiredLookAt += player.GetVelocity() / 5;
        }
        playerOrders.First = command => Run(command, PlayerActionType.Movement);
        playerOrders.Second = null;
        ball.ResetSituation(new SVector3(SFix.FromInt(-40), SFix.FromInt(-28), SFix.FromInt(0)));
        for (int i = 0; i < 100; i++) Step();
        ball.ResetSituation((player.GetPosition().FlattenZ() + At(1.2, -0.1)).ToSVector3());
        ball.SetMomentum(At(speed + 0.4, 0));
        playerOrders.First = command => Run(command, PlayerActionType.BallControl);
        playerOrders.Second = command => Run(command, PlayerActionType.Movement);
        for (int i = 0; i < 120 + phase; i++) Step();
        double Gap() => (ball.CurrentPos() - player.GetPosition()).FlattenZ().Magnitude() / metre;
        if (Gap() > 3) return new(-1, Gap(), "lost before");

        direction = At(Math.Cos(turn * Math.PI / 180), Math.Sin(turn * Math.PI / 180));
        double furthest = 0;
        for (int i = 1; i <= 200; i++)
        {
            Step();
            furthest = Math.Max(furthest, Gap());
            FixVector3 velocity = player.GetVelocity().FlattenZ();
            if (velocity.Magnitude() > 0.8 * metre && FixVector3.Dot(velocity.NormalizedOr(default), direction) > 9063)
                return new(i / 100.0, furthest, player.GetPlayback().anim.GetName());
        }
        return new(-1, furthest, player.GetPlayback().anim.GetName());
    }

    TouchResult Wait(MatchPlayer player, PlayerActionType action, int steps)
    {
        MatchHumanoid body = player.GetMatchHumanoid();
        string clip = "";
        double wait = -1;
        for (int i = 0; i < steps; i++)
        {
            ulong now = match.GetMatchTimeMs();
            Step();
            ClipPlayback play = body.GetPlayback();
            // Stop before the ball crosses the line: a goal would interrupt the trials.
            if (action == PlayerActionType.Deflect && Math.Abs(match.GetBall().CurrentPos().x) > 51 * metre) break;
            if (play.clockMark == 0 || play.actionType != action) continue;
            if (clip == "") wait = i / 100.0;
            clip = play.anim.GetName();
            if (play.clockMark != now) continue;
            // A dive that is meant to miss can be recognised because it is not adjusted to the ball.
            bool beaten = action == PlayerActionType.Deflect && play.anim.Info.failedSave == 1 && play.fitOffset == default;
            body.UpdateHitBoxes();
            // The jump of a header is only visual, so the ball is lowered by its height instead.
            FixVector3 ball = match.GetBall().CurrentPos() - new FixVector3(0, 0, play.touchValue);
            double nearest = 99;
            foreach (string limb in new[] { "left_foot", "right_foot", "left_lowerarm", "right_lowerarm", "head",
                "left_lowerleg", "right_lowerleg", "chest" })
            {
                if (body.GetHitBoxBounds(limb) is not { } box) continue;
                double Outside(long v, long min, long max) => Math.Max(0, Math.Max(min - v, v - max)) / metre;
                nearest = Math.Min(nearest, new Point(Outside(ball.x, box.Min.x, box.Max.x),
                    Outside(ball.y, box.Min.y, box.Max.y), Outside(ball.z, box.Min.z, box.Max.z)).Length);
            }
            return new(clip, wait, nearest, true, beaten);
        }
        return new(clip, wait, 99, false);
    }
}
