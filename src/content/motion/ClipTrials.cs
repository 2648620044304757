/*
 * Stages single ball actions in a live match simulation and measures how near the body comes to
 * the ball. The constructor builds one match from files in the build folder, lines the players up
 * in a row and gives two of them controllers of their own. `Try` warms the player up, places the
 * ball relative to him and swaps the order that his controller hands out; `Wait` then steps the
 * match until the clip reaches its mark. The trials share that match and its running clock, so
 * each begins by resetting ball and player.
 */
using Simulation;

namespace Content;

/// Puts a footballer and a ball on the pitch of a real match, orders a touch, and sees whether and how he meets the ball.
sealed class ClipTrials
{
    /// <summary>
    /// Units of the match per metre. `At` casts to long, so anything finer than a tenth of a
    /// millimetre is cut off.
    /// </summary>
    const double Metre = 10000;

    readonly MatchSimulation _match;
    readonly MatchPlayer _player, _keeper;
    readonly Orders _orders, _save;

    /// <summary>
    /// `Wait` is in seconds from the order to the step that first shows the clip, -1 if none came.
    /// `Touched` says that the clip reached its mark in time; how near the ball was is in
    /// `Distance`, in metres, 99 if nothing was measured.
    /// </summary>
    public readonly record struct Result(string Clip, double Wait, double Distance, string Limb, bool Touched);

    public ClipTrials(string build, AnimationLibrary library, Rig rig)
    {
        using FileStream file = File.OpenRead(Path.Combine(build, "ConfigData.bin"));
        Config.Table tables = Config.Table.Read(file);
        TeamData Side(string squad) => Squad.Parse(File.ReadAllText(Path.Combine(build, "squads", squad + ".txt")))
            .LineUp(tables, Formation.Parse(tables, File.ReadAllText(Path.Combine(build, "formations", "4-4-2.txt"))));
        _match = new(new MatchOptions { Tables = tables, Animations = library, Rig = rig, Seed = 1, MatchRule = MatchRuleFlags.None, IsShowReferee = false },
            Side("redmoor"), Side("bluehaven"));
        _match.SetHoldFlag();
        Step();
        var aside = new Orders(_match);
        int place = 0;
        foreach (MatchPlayer other in _match.GetTeam(0)!.GetPlayers().Concat(_match.GetTeam(1)!.GetPlayers()))
        {
            other.SetOverrideController(aside);
            // A row at y = 32 m, 2 m apart and beginning at x = -22 m, while the trials run along
            // y = 0.
            other.PlaceAndFace(new((long)((place++ - 11) * 2 * Metre), (long)(32 * Metre), 0), default);
        }
        _player = _match.GetTeam(0)!.GetPlayerAt(8);
        _keeper = _match.GetTeam(0)!.GetPlayerAt(0);
        // The loop has given these two the shared controller as well, so their own must be set
        // after it.
        _player.SetOverrideController(_orders = new(_match));
        _keeper.SetOverrideController(_save = new(_match));
    }

    sealed class Orders(MatchSimulation match) : PlayerControllerBase(match)
    {
        /// <summary>
        /// Runs again in each step, so an order can follow the player's current position. While it
        /// is null, the command goes out unfilled.
        /// </summary>
        public Action<PlayerCommand>? Give;

        public override void Step(PlayerCommandList commands)
        {
            PlayerCommand command = commands.AcquireCommand();
            Give?.Invoke(command);
            command.isFree = false;
        }
    }

    void Step()
    {
        while (!_match.AdvanceTimeBudget()) { }
        _match.ApplyFrameInput();
        _match.Step();
    }

    static FixVector3 At(double x, double y, double z = 0) => new((long)(x * Metre), (long)(y * Metre), (long)(z * Metre));

    /// The player runs toward +x. Ball and directions are as he sees them: ahead and to his left.
    public Result Try(PlayerActionType action, double speed, int phase, (double Ahead, double Left, double High) ball,
        (double Ahead, double Left, double Up) roll, double turn = 0, double wanted = -1, double kick = 0)
    {
        Ball theBall = _match.GetBall();
        theBall.ResetSituation(new SVector3(SFix.FromInt(-40), SFix.FromInt(-28), SFix.FromInt(0)));
        _player.PlaceAndFace(At(-20, 0), At(0, 0));
        var ahead = At(1, 0);
        _orders.Give = command =>
        {
            command.actionType = PlayerActionType.Movement;
            command.hasDesiredDirection = command.hasDesiredLookAt = true;
            command.desiredDirection = ahead;
            command.desiredVelocity = new SFix((int)(speed * 10), 10);
            command.desiredLookAt = _player.GetPosition() + ahead * 10;
        };
        // A runner gets 100 steps to reach his speed, a standing player 20. `phase` adds steps, so
        // that the order comes at another moment of the stride.
        int warm = speed == 0 ? 20 : 100;
        for (int i = 0; i < warm + phase; i++) Step();

        FixVector3 body = _player.GetPosition();
        theBall.ResetSituation((body + At(ball.Ahead, ball.Left)).ToSVector3());
        // The reset above leaves out `High`, and only a height of more than 0.2 m is applied here.
        if (ball.High > 0.2) theBall.SetPosition(body.FlattenZ() + At(ball.Ahead, ball.Left, ball.High));
        theBall.SetMomentum(At(roll.Ahead, roll.Left, roll.Up));
        // Angles count from +x to the player's left: 0 gives (1, 0), 90 gives (0, 1).
        double way = (turn) * Math.PI / 180, kicked = kick * Math.PI / 180;
        FixVector3 direction = At(Math.Cos(way), Math.Sin(way)), aim = At(Math.Cos(kicked), Math.Sin(kicked));
        double pace = wanted < 0 ? speed : wanted;
        _orders.Give = command =>
        {
            command.actionType = action;
            command.hasDesiredDirection = command.hasDesiredLookAt = true;
            command.desiredDirection = direction;
            command.desiredVelocity = new SFix((int)(pace * 10), 10);
            command.desiredLookAt = _player.GetPosition() + direction * 10;
            if (action is not (PlayerActionType.ShortPass or PlayerActionType.HighPass or PlayerActionType.Shot)) return;
            command.hasKickMotion = true;
            command.kickMotion.aimDirection = command.kickMotion.kickDirection = aim;
            command.kickMotion.power = command.kickMotion.kickPower = new SFix(5, 10);
        };
        return Wait(_player, action, 90);
    }

    Result Wait(MatchPlayer player, PlayerActionType action, int steps)
    {
        MatchHumanoid body = player.GetMatchHumanoid();
        string clip = "";
        double wait = -1;
        for (int i = 0; i < steps; i++)
        {
            // Taken before the step, because the mark is compared with the time at which the step
            // began.
            ulong now = _match.GetMatchTimeMs();
            Step();
            ClipPlayback play = body.GetPlayback();
            if (play.clockMark == 0 || play.actionType != action) continue;
            if (clip == "") wait = i / 100.0;
            clip = play.anim.GetName();
            if (play.clockMark != now) continue;
            body.UpdateHitBoxes();
            FixVector3 ball = _match.GetBall().CurrentPos();
            (string Limb, double Distance) nearest = ("", 99);
            foreach (string limb in new[] { "left_foot", "right_foot", "left_lowerarm", "right_lowerarm", "head", "left_lowerleg", "right_lowerleg", "chest" })
            {
                if (body.GetHitBoxBounds(limb) is not { } box) continue;
                // Gap along one axis, 0 inside the box: if the box ends at 10000, a ball at 12500
                // is 0.25 m away.
                double Out(long v, long min, long max) => Math.Max(0, Math.Max(min - v, v - max)) / Metre;
                double distance = new Point(Out(ball.x, box.Min.x, box.Max.x), Out(ball.y, box.Min.y, box.Max.y), Out(ball.z, box.Min.z, box.Max.z)).Length;
                if (distance < nearest.Distance) nearest = (limb, distance);
            }
            return new(clip, wait, nearest.Distance, nearest.Limb, true);
        }
        return new(clip, wait, 99, "", false);
    }
}
