/*
 * Turns the state of a running match into the keys of one user, without a reaction delay. Take
 * first ends an expired key, then lets TakeRestart, Attack or Defend update the fields, and
 * finally writes these to the input of the user's side. The fields keep their values between
 * calls, so a direction lasts until the next thought. nextThought limits the steering and nextTap
 * the kicks, so a kick can come between two thoughts.
 */
using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>A simulated beginner at the keyboard: runs at the goal, passes when an opponent comes close, shoots when near the
/// goal, and presses without the ball. Makes a few decisions per second and taps keys for a tenth of a second.</summary>
sealed class KeyPlayer(MatchSimulation match, int seed) : IMatchInput
{
    const long metre = 10000;

    enum Key { None, Pass, Through, High, Shoot }

    readonly Random random = new(seed);
    Key key;
    /// <summary>Whether the key meant a kick when it was pressed.</summary>
    bool isKick;
    /// <summary>
    /// Match times in milliseconds. ballSince is 0 while the controlled player is without the ball
    /// in open play.
    /// </summary>
    ulong keyUntil, nextThought, ballSince, nextTap;
    FixVector3 stick;
    bool isSprinting, switchesPlayer;

    public int AvailableInputs => 1;
    /// <summary>The button whose tap began with this input, for measurements.</summary>
    public ButtonFunction? TappedButton { get; private set; }
    public FixVector3 Stick => stick;

    MatchTeam Team => match.GetLocalTeam();

    public void Take(FrameInput side0, FrameInput side1)
    {
        FrameInput record = match.GetUserSide() == 1 ? side1 : side0;
        record.modeSwitch = 1;
        // Cleared at each input, so a tap is reported once although its key stays down longer.
        TappedButton = null;
        ulong now = match.GetMatchTimeMs();
        bool attacks = Team.HasBallToPlay;
        if (key != Key.None && now >= keyUntil) key = Key.None;
        if (match.IsPlayStopped()) TakeRestart(now);
        else if (Team.GetActiveSlotPlayer() is { } me)
        {
            if (attacks && match.GetPossessionPlayer() == me) Attack(me, now);
            else Defend(me, now, attacks);
        }
        // If the ball is lost during a tap, the key is dropped here, before the test for pressure,
        // so that pressing begins with the same input.
        if (key != Key.None && isKick)
        {
            if (attacks) record.Press(Button);
            else key = Key.None;
        }
        if (!attacks && key == Key.None) record.Press(e_ButtonFunction_Pressure);
        if (isSprinting) record.Press(e_ButtonFunction_Sprint);
        if (switchesPlayer && !attacks) record.Press(e_ButtonFunction_Switch);
        switchesPlayer = false;
        (record.joystickX, record.joystickY) = ((int)stick.x, (int)stick.y);
    }

    ButtonFunction Button => key switch
    {
        Key.Pass => e_ButtonFunction_ShortPass,
        Key.Through => e_ButtonFunction_LongPass,
        Key.High => e_ButtonFunction_HighPass,
        _ => e_ButtonFunction_Shot,
    };

    /// <summary>
    /// The key has to be set before TappedButton, because Button is derived from it.
    /// </summary>
    void Tap(Key newKey, ulong now, int ms = 90)
    {
        (key, isKick, keyUntil) = (newKey, true, now + (ulong)ms);
        nextTap = now + 900;
        // Keep the direction until the ball has been kicked.
        nextThought = Math.Max(nextThought, now + 300);
        TappedButton = Button;
    }

    FixVector3 Goal => new(Team.GetAttackDirection() * match.Defines.pitchHalfWL, 0, 0);

    void TakeRestart(ulong now)
    {
        isSprinting = false;
        // Moves along with the clock while play is stopped, so time spent waiting does not count
        // as holding the ball.
        ballSince = now;
        if (match.GetReferee().GetRestartState().taker?.GetTeam() != Team || now < nextTap) return;
        bool penalty = match.GetSetPieceType() == SetPieceType.Penalty;
        // Half of all penalties go into each corner. The diagonal direction means a corner.
        if (penalty && stick.y == 0)
            stick = new FixVector3(Team.GetAttackDirection() * 7071, random.Next(2) == 0 ? 7071 : -7071, 0);
        Tap(penalty ? Key.Shoot : Key.Pass, now, penalty ? 150 : 120);
        // A restart is not reported as a tap, and the next try waits 1.5 seconds instead of 0.9.
        // Both lines must follow Tap, which sets the same members.
        TappedButton = null;
        nextTap = now + 1500;
    }

    void Attack(MatchPlayer me, ulong now)
    {
        if (ballSince == 0) ballSince = now;
        FixVector3 position = me.GetPosition(), toGoal = Goal - position;
        long near = me.GetDistanceToNearestOpponent();
        if (now >= nextThought)
        {
            nextThought = now + (ulong)random.Next(350, 700);
            FixVector3 direction = toGoal.NormalizedOr(FixVector3.UnitX);
            // An opponent close ahead turns the run by one radian, about 57 degrees, to a random
            // side. A run along x becomes (5403, 8415), which ToArrowKeys rounds to a diagonal.
            if (match.GetTeam(1 - Team.GetIndex())!.GetPlayers().Where(opponent => opponent.IsOnPitch())
                .Any(opponent => IsAhead(opponent.GetPosition() - position, direction)))
                direction = direction.RotateXYRaw(random.Next(2) == 0 ? 10000 : -10000);
            stick = ToArrowKeys(direction);
            isSprinting = near > 6 * metre;
        }
        if (now < nextTap) return;
        if (toGoal.Magnitude() < 20 * metre)
        {
            // The last thought may have steered around an opponent, so the stick is aimed again
            // before the kick.
            stick = ToArrowKeys(toGoal.NormalizedOr(FixVector3.UnitX));
            Tap(Key.Shoot, now);
            return;
        }
        // With an opponent 3 metres away, a pass is possible after 0.4 seconds; with nobody within
        // 4 metres, only after 2.5. The subtraction is unsigned, so ballSince must not be later
        // than now.
        if (near > 4 * metre && now - ballSince < 2500 || now - ballSince < 400) return;
        // Nine metres of forward gain count as much as three metres of space. MaxBy returns null
        // if no teammate passes the filter, and the player then keeps running.
        MatchPlayer? teammate = Team.GetPlayers()
            .Where(other => other != me && other.IsOnPitch() && !other.IsGoalkeeper()
                && FixVector3.Distance(other.GetPosition(), position) is > 6 * metre and < 30 * metre
                && !IsBetween(position, other.GetPosition()))
            .MaxBy(other => other.GetDistanceToNearestOpponent()
                + Team.GetAttackDirection() * (other.GetPosition().x - position.x) / 3);
        if (teammate == null) return;
        stick = ToArrowKeys((teammate.GetPosition() - position).NormalizedOr(FixVector3.UnitX));
        int roll = random.Next(10);
        Tap(roll < 6 ? Key.Pass : roll < 8 ? Key.Through : Key.High, now);
    }

    /// <summary>Whether an opponent blocks the path of a pass.</summary>
    bool IsBetween(FixVector3 from, FixVector3 to)
    {
        FixVector3 direction = (to - from).NormalizedOr(FixVector3.UnitX);
        long length = FixVector3.Distance(from, to);
        foreach (MatchPlayer opponent in Team.GetOpponent().GetPlayers())
        {
            if (!opponent.IsOnPitch()) continue;
            FixVector3 offset = opponent.GetPosition() - from;
            long along = FixVector3.Dot(offset, direction), aside = (offset - direction.WithLength(along)).Magnitude();
            // An opponent blocks within 1 metre of the line at the start and within 3 metres after
            // 12. Goalkeepers count too.
            if (along > 0 && along < length && aside < metre + along / 6) return true;
        }
        return false;
    }

    /// <summary>
    /// A product above 8000 means less than about 37 degrees off the direction. An opponent on the
    /// very same spot counts as ahead, since the fallback is the direction itself.
    /// </summary>
    static bool IsAhead(FixVector3 away, FixVector3 direction) =>
        away.Magnitude() < 5 * metre && FixVector3.Dot(away.NormalizedOr(direction), direction) > 8000;

    void Defend(MatchPlayer? me, ulong now, bool attacks)
    {
        // Reset before the early return, so that Attack times the next possession from its start.
        ballSince = 0;
        if (me == null || now < nextThought) return;
        nextThought = now + (ulong)random.Next(200, 400);
        FixVector3 toBall = match.GetBall().PredictL(200).FlattenZ() - me.GetPosition();
        stick = ToArrowKeys(toBall.NormalizedOr(FixVector3.UnitX));
        isSprinting = toBall.Magnitude() > 5 * metre;
        // Take clears this after each input, so a distant ball causes one tap per thought, not a
        // held key.
        switchesPlayer = toBall.Magnitude() > 12 * metre && !attacks;
    }

    /// <summary>Rounds to one of the eight directions of the arrow keys.</summary>
    static FixVector3 ToArrowKeys(FixVector3 direction)
    {
        // The limits only suit a vector of length 10000, so callers normalize first. One component
        // is then at least about 7071, and the result cannot be zero.
        int x = Math.Abs(direction.x) > 3827 ? Math.Sign(direction.x) : 0,
            y = Math.Abs(direction.y) > 3827 ? Math.Sign(direction.y) : 0;
        return new FixVector3(x * 10000, y * 10000, 0).NormalizedOr(FixVector3.UnitX);
    }
}
