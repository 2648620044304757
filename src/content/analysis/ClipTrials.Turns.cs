using System.Globalization;
using Simulation;

namespace Content;

// Measures how long dribblers take to change direction.
sealed partial class ClipTrials
{
    /// <summary>`Time`: seconds until he runs within 25 degrees of the new direction; -1 if he lost the ball or never turned.
    /// `Ball`: the greatest distance to the ball until then. `Clip`: the clip that turned him.</summary>
    public readonly record struct TurnResult(double Time, double Ball, string Clip);

    /// <summary>A player dribbles towards +x for a while and then has to turn `turn` degrees to the left.</summary>
    public TurnResult Turn(double speed, int phase, double turn)
    {
        match.SetBallHolder(null);
        Ball ball = match.GetBall();
        player.PlaceAndFace(At(-35, 0), At(0, 0));
        FixVector3 direction = At(1, 0);
        void SetMovement(PlayerCommand command, PlayerActionType action)
        {
            command.actionType = action;
            command.hasDesiredDirection = command.hasDesiredLookAt = true;
            command.desiredDirection = direction;
            command.desiredVelocity = new SFix((int)(speed * 10), 10);
            command.desiredLookAt = player.GetPosition() + player.GetVelocity() / 5 + direction * 10;
        }
        orders.First = command => SetMovement(command, PlayerActionType.Movement);
        orders.Second = null;
        ball.ResetSituation(new SVector3(SFix.FromInt(-40), SFix.FromInt(-28), SFix.FromInt(0)));
        for (int i = 0; i < 100; i++) Step();
        ball.ResetSituation((player.GetPosition().FlattenZ() + At(1.2, -0.1)).ToSVector3());
        ball.SetMomentum(At(speed + 0.4, 0));
        orders.First = command => SetMovement(command, PlayerActionType.BallControl);
        orders.Second = command => SetMovement(command, PlayerActionType.Movement);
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

    public readonly record struct Turns(double Speed, double Degrees, TurnResult[] All)
    {
        public double[] Times => [.. All.Where(r => r.Time > 0).Select(r => r.Time).Order()];
    }

    /// <summary>Turns at all speeds and angles, in all phases of the stride.</summary>
    public static Turns[] MeasureTurns(string build, AnimationLibrary library, Rig rig)
    {
        (double Speed, double Degrees)[] kinds =
            [.. new[] { 3.5, 5, 7 }.SelectMany(s => new[] { 45.0, 90, 135, 180 }.Select(t => (s, t)))];
        var turns = new Turns[kinds.Length];
        Parallel.For(0, kinds.Length, i =>
        {
            var trials = new ClipTrials(build, library, rig);
            var (speed, degrees) = kinds[i];
            turns[i] = new(speed, degrees, [.. Enumerable.Range(0, 24).Select(p => trials.Turn(speed, p * 4, degrees))]);
        });
        return turns;
    }

    public static void PrintTurns(string build, AnimationLibrary library, Rig rig)
    {
        foreach (Turns turn in MeasureTurns(build, library, rig))
        {
            string clips = string.Join(", ",
                turn.All.GroupBy(r => r.Clip.Replace("_mirror", "")).OrderByDescending(g => g.Count())
                .Select(g => $"{g.Key} {g.Count()}"));
            double[] times = turn.Times;
            string time = times.Length == 0 ? "never"
                : FormattableString.Invariant($"{times.Average():0.00} s, {times[0]:0.00} to {times[^1]:0.00}");
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                $"turn {turn.Degrees} at {turn.Speed}: {times.Length} of {turn.All.Length}, {time}, ball up to "
                + $"{turn.All.Max(r => r.Ball):0.0} m away: {clips}"));
        }
    }
}
