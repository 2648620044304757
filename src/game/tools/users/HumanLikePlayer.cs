/*
 * Produces the stick and buttons of one user from the state of a running match, with a reaction
 * time. At random intervals, Take asks Decide for a Decision, queues it and plays it only after
 * the delay, so the player acts on a slightly older view of the match. Decide hands over to
 * Restart while play is stopped and to Attack when the controlled player has the ball; otherwise
 * it chases the ball itself. nextKick and ballSince link the decisions, as they limit how soon a
 * kick may follow another kick, a restart or the winning of the ball.
 */
using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>A simulated human, who reacts with a delay. A beginner decides twice per second, shoots as soon as the goal is near,
/// and often loses the ball before. A good player decides five times per second, passes before being tackled, aims and
/// crosses.</summary>
sealed class HumanLikePlayer(MatchSimulation match, int seed, bool isGood) : IMatchInput
{
    /// <summary>
    /// Unit vectors also have length 10000, so a direction times 5 is an offset of 5 metres.
    /// </summary>
    const long metre = 10000;

    /// <summary>
    /// Press is how long Key is held, in milliseconds. The default value has a zero stick and no
    /// key: the player stands still.
    /// </summary>
    readonly record struct Decision(FixVector3 Stick, bool Sprint, ButtonFunction? Key, int Press, bool Switch);

    readonly Random random = new(seed);
    /// <summary>
    /// The delay is the same for every entry, so the queue stays in order of At and only its head
    /// has to be checked.
    /// </summary>
    readonly Queue<(ulong At, Decision Next)> pending = [];
    readonly ulong delay = isGood ? 190u : 280u;
    Decision current;
    /// <summary>
    /// A ballSince of 0 means that holding the ball is not being timed yet; Attack then starts the
    /// count.
    /// </summary>
    ulong nextDecision, keyUntil, ballSince, nextKick;
    bool switchesPlayer;

    public int AvailableInputs => 1;

    MatchTeam Team => match.GetLocalTeam();

    public void Take(FrameInput side0, FrameInput side1)
    {
        FrameInput record = match.GetUserSide() == 1 ? side1 : side0;
        record.modeSwitch = 1;
        ulong time = match.GetMatchTimeMs();
        if (time >= nextDecision)
        {
            // This has to come before Decide: a kick in Attack sets its own nextDecision, which
            // would be lost in the other order.
            nextDecision = time + (ulong)(isGood ? random.Next(140, 260) : random.Next(350, 650));
            pending.Enqueue((time + delay, Decide(time)));
        }
        while (pending.Count > 0 && pending.Peek().At <= time)
        {
            current = pending.Dequeue().Next;
            // The press is timed from when the decision takes effect, not from when it was made.
            if (current.Key != null) keyUntil = time + (ulong)current.Press;
            switchesPlayer = current.Switch;
        }
        if (current.Key is { } key && time < keyUntil) record.Press(key);
        if (current.Sprint) record.Press(e_ButtonFunction_Sprint);
        if (switchesPlayer) record.Press(e_ButtonFunction_Switch);
        // Switching is a tap of a single input, while stick and sprint last until the next
        // decision takes effect.
        switchesPlayer = false;
        (record.joystickX, record.joystickY) = ((int)current.Stick.x, (int)current.Stick.y);
    }

    Decision Decide(ulong time)
    {
        if (match.IsPlayStopped()) return Restart(time);
        if (Team.GetActiveSlotPlayer() is not { } me) return default;
        if (Team.HasBallToPlay && match.GetPossessionPlayer() == me) return Attack(me, time);
        ballSince = 0;
        FixVector3 ball = match.GetBall().PredictL(isGood ? 350 : 150).FlattenZ(), toBall = ball - me.GetPosition();
        bool hasBall = Team.HasBallToPlay;
        // A good player gets goal-side of the ball.
        if (isGood && !hasBall && toBall.Magnitude() > 4 * metre)
            toBall += (Team.OwnGoal - ball).NormalizedOr(default) * 3;
        // For a good player toBall may include the shift towards the own goal, so the limits for
        // sprinting and switching are measured to that point.
        return new(ToArrowKeys(toBall), toBall.Magnitude() > 4 * metre, hasBall ? null : e_ButtonFunction_Pressure, 600,
            !hasBall && toBall.Magnitude() > (isGood ? 9 : 14) * metre);
    }

    Decision Restart(ulong time)
    {
        ballSince = 0;
        // Without a taker the left side is null, which differs from Team, so nothing is pressed.
        if (match.GetReferee().GetRestartState().taker?.GetTeam() != Team || time < nextKick) return default;
        nextKick = time + 1500;
        bool penalty = match.GetSetPieceType() == SetPieceType.Penalty;
        // 7071 on both axes makes a diagonal of length 10000. The number is drawn at every
        // restart, so drawing it only for penalties would change all later random choices of a
        // seed.
        FixVector3 aim = new(Team.GetAttackDirection() * 7071, random.Next(2) == 0 ? 7071 : -7071, 0);
        return penalty ? new(aim, false, e_ButtonFunction_Shot, 150, false)
            : new(default, false, e_ButtonFunction_ShortPass, match.GetSetPieceType() == SetPieceType.Corner ? 500 : 120, false);
    }

    Decision Attack(MatchPlayer me, ulong time)
    {
        if (ballSince == 0) ballSince = time;
        FixVector3 position = me.GetPosition(), toGoal = Team.AttackedGoal - position;
        long ahead = Team.GetAttackDirection(), near = me.GetDistanceToNearestOpponent(), goal = toGoal.Magnitude();
        FixVector3 direction = ChooseDirection(me, toGoal);
        var run = new Decision(direction, near > 3 * metre, null, 0, false);
        if (time < nextKick || time < ballSince + (isGood ? 150u : 350u)) return run;

        bool isWide = Math.Abs(position.y) > 18 * metre && position.x * ahead > 33 * metre;
        bool isNear = goal < (isGood ? 19 : 21) * metre && !isWide;
        // A good player shoots freely within 13 metres, but from 13 to 19 metres only if the way
        // is clear.
        if (isNear && (!isGood || goal < 13 * metre || !IsBlocked(position, Team.AttackedGoal)))
        {
            FixVector3 corner = Team.AttackedGoal.WithY((random.Next(2) * 2 - 1) * 30000);
            return Kick(isGood ? corner - position : toGoal, e_ButtonFunction_Shot, isGood ? 130 : random.Next(80, 300));
        }
        if (isWide && random.Next(2) == 0) return Kick(new(0, -position.y, 0), e_ButtonFunction_HighPass, random.Next(100, 700));
        // A pass is sought once an opponent is close or the ball has been held too long.
        if (near > (isGood ? 3 : 4) * metre && time < ballSince + (isGood ? 2500u : 2000u)) return run;
        MatchPlayer? teammate = null;
        double best = double.MinValue;
        foreach (MatchPlayer other in Team.GetPlayers())
        {
            long distance = FixVector3.Distance(other.GetPosition(), position);
            if (other == me || !other.IsOnPitch() || other.IsGoalkeeper() || distance < 5 * metre || distance > 28 * metre)
                continue;
            // Space, forward gain and a clear path are all weighed in metres. For a good player, a
            // teammate 10 metres ahead with 6 metres of space is worth 6 + 5 = 11, but 11 - 12 =
            // -1 if the path is blocked, less than a free one level with the ball.
            double value = Math.Min(other.GetDistanceToNearestOpponent(), 8 * metre)
                + ahead * (other.GetPosition().x - position.x) * (isGood ? 0.5 : 0.25)
                - (IsBlocked(position, other.GetPosition()) ? isGood ? 12 : 4 : 0) * metre + random.Next(isGood ? 1 : 6) * metre;
            if (value > best) (teammate, best) = (other, value);
        }
        if (teammate == null) return run;
        bool through = (teammate.GetPosition().x - position.x) * ahead > 6 * metre && random.Next(isGood ? 2 : 4) == 0;
        return Kick(teammate.GetPosition() - position, through ? e_ButtonFunction_LongPass : e_ButtonFunction_ShortPass, 90);

        Decision Kick(FixVector3 aim, ButtonFunction key, int press)
        {
            nextKick = time + 900;
            // All decisions are delayed equally, so the next one takes effect at least 200 ms
            // after the key's full press and cannot cut it short.
            nextDecision = time + (ulong)press + 200;
            return new(ToArrowKeys(aim), false, key, press, false);
        }
    }

    /// <summary>Returns where to run with the ball: a good player runs into space, a beginner straight on until an opponent is in
    /// the way.</summary>
    FixVector3 ChooseDirection(MatchPlayer me, FixVector3 toGoal)
    {
        FixVector3 position = me.GetPosition(), best = ToArrowKeys(toGoal);
        double bestValue = double.MinValue;
        for (int i = 0; i < 8; i++)
        {
            // 7854 is 45 degrees in 1/10000 radian.
            FixVector3 direction = FixVector3.UnitX.RotateXYRaw(i * 7854);
            FixVector3 point = position + direction * (isGood ? 5 : 3);
            double space = 8 * metre;
            foreach (MatchPlayer opponent in Team.GetOpponent().GetPlayers())
                if (opponent.IsOnPitch())
                    space = Math.Min(space, FixVector3.Distance(opponent.GetPosition() + opponent.GetVelocity() / 3, point));
            if (Math.Abs(point.y) > 31 * metre || Math.Abs(point.x) > 51 * metre) space -= 6 * metre;
            // Straight at the goal with 1 metre of space, against sideways with 8: a good player
            // gets 1 + 5 = 6 against 8 and turns away, a beginner 0.5 + 4 = 4.5 against 4 and runs
            // on.
            double value = space * (isGood ? 1 : 0.5) + FixVector3.Dot(direction, toGoal.NormalizedOr(direction))
                * (isGood ? 5 : 4);
            if (value > bestValue) (best, bestValue) = (direction, value);
        }
        return best;
    }

    bool IsBlocked(FixVector3 from, FixVector3 to)
    {
        FixVector3 direction = (to - from).NormalizedOr(FixVector3.UnitX);
        long length = FixVector3.Distance(from, to);
        foreach (MatchPlayer opponent in Team.GetOpponent().GetPlayers())
        {
            if (!opponent.IsOnPitch() || opponent.IsGoalkeeper()) continue;
            FixVector3 offset = opponent.GetPosition() - from;
            long along = FixVector3.Dot(offset, direction);
            FixVector3 aside = offset - direction.WithLength(along);
            // The corridor widens with distance: 1 metre to each side at the start, 3 metres after
            // 14. Opponents behind the start or beyond the target do not count.
            if (along > 0 && along < length && aside.Magnitude() < metre + along / 7) return true;
        }
        return false;
    }

    static FixVector3 ToArrowKeys(FixVector3 direction)
    {
        if (direction == default) return default;
        direction = direction.NormalizedOr(default);
        // 3827 is the sine of 22.5 degrees, half the angle between two arrow-key directions. So
        // (9000, 4359) becomes (7071, 7071), but (9500, 3122) becomes (10000, 0).
        int x = Math.Abs(direction.x) > 3827 ? Math.Sign(direction.x) : 0,
            y = Math.Abs(direction.y) > 3827 ? Math.Sign(direction.y) : 0;
        return new FixVector3(x * 10000, y * 10000, 0).NormalizedOr(default);
    }
}
