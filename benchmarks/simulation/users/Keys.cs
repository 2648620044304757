using System.Collections.Concurrent;
using Game;
using Simulation;
using static Simulation.ButtonFunction;

namespace Benchmarks;

/// <summary>Measures how a match responds to the keys that a simulated user presses in whole matches. All times are match time,
/// which passes as fast as real time.</summary>
static class Keys
{
    const int matches = 96, penalties = 64;
    const ulong timeLimit = 2000;

    static readonly (ButtonFunction Button, string Name)[] kicks =
    [
        (e_ButtonFunction_ShortPass, "pass"), (e_ButtonFunction_LongPass, "through pass"), (e_ButtonFunction_Shot, "shot"),
        (e_ButtonFunction_HighPass, "high pass"),
    ];

    public static void Measure(int[] levels)
    {
        GameContent content = GameContent.Instance;
        foreach (int level in levels.Length > 0 ? levels : [40, 80])
        {
            var watches = new ConcurrentBag<Watch>();
            Each(matches, seed => watches.Add(Play(content, seed, level)));
            Print(level, [.. watches]);
        }
        if (levels.Length > 0) return;
        int scored = 0;
        Each(penalties, seed => Interlocked.Add(ref scored, ScoresPenalty(content, seed) ? 1 : 0));
        Console.WriteLine($"penalties into a corner {100.0 * scored / penalties,6:f0} % scored");
    }

    static void Each(int count, Action<int> play) =>
        Parallel.For(1, count + 1, new ParallelOptions { MaxDegreeOfParallelism = Environment.ProcessorCount }, play);

    /// <summary>A match in which the user plays for one team with odd seeds and for the other with even ones.</summary>
    internal static MatchSimulation Begin(GameContent content, int seed, int level) =>
        new(content.Options((uint)seed) with { UserSide = seed % 2, AILevel = level }, content.LineUp("redmoor"),
            content.LineUp("bluehaven"));

    static Watch Play(GameContent content, int seed, int level)
    {
        MatchSimulation match = Begin(content, seed, level);
        var player = new KeyPlayer(match, seed);
        var runner = new MatchRunner(match, player);
        var watch = new Watch(match, player);
        while (!match.IsGameOver() && match.GetMatchTimeMs() < 1800000)
        {
            runner.Tick();
            watch.Update();
        }
        return watch;
    }

    static bool ScoresPenalty(GameContent content, int seed)
    {
        var match = new MatchSimulation(content.Options((uint)seed) with
        {
            UserSide = 0,
            IsRolePlay = true,
            AILevel = 80,
            MatchBG = new() { StartMinute = 60, StartSide = 0, StartRestartType = 4 },
        }, content.LineUp("redmoor"), content.LineUp("bluehaven"));
        var runner = new MatchRunner(match, new KeyPlayer(match, seed));
        ulong taken = 0;
        while (!match.IsGameOver() && (taken == 0 || match.GetMatchTimeMs() < taken + timeLimit))
        {
            runner.Tick();
            if (taken == 0 && match.IsClockRunning()) taken = match.GetMatchTimeMs();
            if (match.GetStatistics().GetGoalCount(0) > 0) return true;
        }
        return false;
    }

    static void Print(int level, Watch[] watches)
    {
        Console.WriteLine(
            $"level {level,3}: won {watches.Count(w => w.Goals > w.Against)}, drawn {watches.Count(w => w.Goals == w.Against)}"
            + $" of {watches.Length}; goals {watches.Sum(w => w.Goals)}:{watches.Sum(w => w.Against)}, shots "
            + $"{watches.Sum(w => w.Shots)}");
        foreach (var (button, name) in kicks)
        {
            double[] times =
                [.. watches.SelectMany(w => w.Kicks).Where(k => k.Button == button && k.KickDelay > 0)
                    .Select(k => k.KickDelay / 1000.0)];
            Tap[] all = [.. watches.SelectMany(w => w.Kicks).Where(k => k.Button == button)];
            Console.WriteLine($"  {name,-14} {Median(times),5:f2} s from the tap to the kick, {all.Length} taps, "
                + $"{Share(all, k => k.KickDelay == 0):f0} % without a kick, "
                + $"{Share(all, k => k.Lost && k.KickDelay == 0):f0} % tackled before, "
                + $"{Share(all, k => k.Lost && k.KickDelay > 0):f0} % lost afterwards");
        }
        Tap[] taps = [.. watches.SelectMany(w => w.Kicks).Where(k => k.AtFeet)];
        foreach (var (button, name) in kicks)
        {
            Tap[] all = [.. taps.Where(k => k.Button == button)];
            Line("", $"{name}: {all.Length}, " + string.Join(", ", all.GroupBy(k => k.End).OrderByDescending(g => g.Count())
                .Select(g => $"{Share(all, k => k.End == g.Key):f0} % {Describe(g.Key)}")));
        }
        Line("wasted taps",
            $"{Share(taps, k => k.IsWasted):f1} % of those with the ball at the feet (no kick, or the ball lost within 2 s), "
            + $"{Share(taps, k => k.End is Outcome.Refused or Outcome.Robbed):f1} % without a kick, "
            + $"{Share(taps, k => k.Regained && k.Button != e_ButtonFunction_Shot):f1} % won the ball back");
        Line("turn",
            $"{MedianOf(w => w.TurnsWith):f2} s after the stick with the ball ({watches.Sum(w => w.TurnsWith.Count)} times), "
            + $"{MedianOf(w => w.TurnsWithout):f2} s without it ({watches.Sum(w => w.TurnsWithout.Count)})");
        Line("standstill",
            $"{MedianOf(w => w.Stops.Select(s => s.Seconds)):f2} s and {MedianOf(w => w.Stops.Select(s => s.Metres)):f1} m "
            + $"from a sprint ({watches.Sum(w => w.Stops.Count)} times)");
        Line("wrong keys",
            $"{100.0 * watches.Sum(w => w.WrongKeysMs) / Math.Max(1, watches.Sum(w => w.OpponentBallMs)):f1} % of the opponent's "
            + "possession with the keys for attacking");

        static void Line(string name, string text) => Console.WriteLine($"  {name,-14} {text}");
        double MedianOf(Func<Watch, IEnumerable<double>> values) => Median([.. watches.SelectMany(values)]);
    }

    static string Describe(Outcome end) => end switch
    {
        Outcome.Kept => "kept",
        Outcome.Refused => "not kicked",
        Outcome.Whistled => "stopped by the referee before the kick",
        Outcome.Robbed => "tackled before the kick",
        Outcome.Intercepted => "intercepted",
        Outcome.LostByReceiver => "lost by the receiver",
        _ => "out of play",
    };

    static double Share(Tap[] taps, Func<Tap, bool> condition) => 100.0 * taps.Count(condition) / Math.Max(1, taps.Length);

    static double Median(double[] values)
    {
        Array.Sort(values);
        return values.Length == 0 ? 0 : values[values.Length / 2];
    }

    /// <summary>The outcome of a tap within 2 s.</summary>
    enum Outcome { Kept, Refused, Whistled, Robbed, Intercepted, LostByReceiver, Out }

    sealed class Tap
    {
        /// <summary>Whether a teammate has had the ball since.</summary>
        public bool Received;
        public bool Stopped;
        /// <summary>Shots of his team before the tap.</summary>
        public int Shots;

        public Outcome End => KickDelay == 0 ? Lost ? Outcome.Robbed : Stopped ? Outcome.Whistled : Outcome.Refused
            : Lost ? Received ? Outcome.LostByReceiver : Outcome.Intercepted
            : Stopped ? Outcome.Out : Outcome.Kept;
        /// <summary>Whether there was no kick, or the ball was lost. Shots always give the ball away, and winning a free kick is
        /// no failure.</summary>
        public bool IsWasted => End is Outcome.Refused or Outcome.Robbed
            || Button != e_ButtonFunction_Shot && End is Outcome.Intercepted or Outcome.LostByReceiver;

        public ButtonFunction Button;
        public MatchPlayer Player = null!;
        public ulong Time;
        /// <summary>Time until the ball was kicked, in ms; 0: never.</summary>
        public long KickDelay;
        /// <summary>Whether the ball was at his feet already, and not still on its way to him.</summary>
        public bool AtFeet;
        public bool Lost;
        /// <summary>Whether the team has won the ball back after losing it.</summary>
        public bool Regained;
    }

    /// <summary>Observes a match after each tick.</summary>
    sealed class Watch(MatchSimulation match, KeyPlayer player)
    {
        public List<Tap> Kicks { get; } = [];
        public List<double> TurnsWith { get; } = [];
        public List<double> TurnsWithout { get; } = [];
        public long WrongKeysMs { get; private set; }
        public long OpponentBallMs { get; private set; }

        MatchTeam Team => match.GetLocalTeam();
        public int Goals => match.GetStatistics().GetGoalCount(Team.GetIndex());
        public int Against => match.GetStatistics().GetGoalCount(1 - Team.GetIndex());
        public int Shots => match.GetStatistics().GetShots(Team.GetIndex());

        ulong before;
        FixVector3 stick, velocity;
        MatchPlayer? turning;
        ulong turnSince;
        bool turnsWithBall;

        public void Update()
        {
            ulong now = match.GetMatchTimeMs();
            if (now <= before) return;
            long passed = (long)(now - before);
            before = now;
            WatchKeys(passed);
            if (player.Tapped is { } button && Team.GetActiveSlotPlayer() is { } active && match.IsClockRunning())
            {
                bool atFeet = active.Reach.CanPlayBall && match.GetPossessionTeamIndex() == Team.GetIndex();
                Kicks.Add(new() { Button = button, Player = active, Time = now - (ulong)passed, AtFeet = atFeet, Shots = Shots });
            }
            foreach (Tap tap in Kicks.Skip(Math.Max(0, Kicks.Count - 3))) Follow(tap, now);
            WatchTurn(now);
            WatchStops(now);
        }

        public List<(double Seconds, double Metres)> Stops { get; } = [];
        readonly long[] speeds = new long[2 * GameDefines.kPlayerNum];
        readonly (ulong Time, FixVector3 Place)[] sprints = new (ulong, FixVector3)[2 * GameDefines.kPlayerNum];

        /// <summary>Measures how long and how far players take to stop from a sprint, from the moment they start to
        /// brake.</summary>
        void WatchStops(ulong now)
        {
            const long sprint = 70000, stand = 3000, braking = 1000;
            foreach (MatchPlayer footballer in Team.GetPlayers().Concat(Team.GetOpponent().GetPlayers()))
            {
                ref var last = ref sprints[footballer.GetPlayerIndex()];
                long speed = footballer.GetVelocity().Magnitude();
                bool brakes = speed < speeds[footballer.GetPlayerIndex()] - braking;
                speeds[footballer.GetPlayerIndex()] = speed;
                if (speed > sprint && !brakes) last = (now, footballer.GetPosition());
                else if (speed < stand && last.Time != 0)
                {
                    if (now < last.Time + 1200 && match.IsClockRunning())
                        Stops.Add(((now - last.Time) / 1000.0,
                            FixVector3.Distance(footballer.GetPosition(), last.Place) / 10000.0));
                    last = default;
                }
            }
        }

        void WatchKeys(long passed)
        {
            if (!match.IsClockRunning() || match.GetPossessionPlayer() is not { } owner || owner.GetTeam() == Team
                || !owner.Reach.CanPlayBall)
                return;
            OpponentBallMs += passed;
            if (Team.HasBallToPlay) WrongKeysMs += passed;
        }

        void Follow(Tap tap, ulong now)
        {
            if (now > tap.Time + timeLimit) return;
            ClipPlayback clip = tap.Player.GetPlayback();
            bool kicks = clip.actionType is PlayerActionType.ShortPass or PlayerActionType.ThroughPass
                or PlayerActionType.HighPass
                or PlayerActionType.CrossPass or PlayerActionType.ChipPass or PlayerActionType.Shot;
            if (tap.KickDelay == 0 && !tap.Lost && kicks && clip.clockMark > tap.Time && clip.clockMark <= now)
                tap.KickDelay = (long)(clip.clockMark - tap.Time);
            tap.Regained = tap.Lost && match.IsClockRunning() && match.GetPossessionTeamIndex() == Team.GetIndex();
            if (tap.Lost || tap.Stopped) return;
            if (!match.IsClockRunning()) tap.Stopped = true;
            if (tap.KickDelay > 0 && Team.GetBallHolder() is { } holder && holder != tap.Player
                && Team.GetBallHolderTime() > tap.Time + (ulong)tap.KickDelay)
                tap.Received = true;
            if (match.IsClockRunning() && match.GetPossessionTeamIndex() == 1 - Team.GetIndex())
            {
                // The receiver has shot, so the pass has served its purpose.
                if (tap.Received && tap.Shots < Shots) tap.Stopped = true;
                else tap.Lost = true;
            }
        }

        /// <summary>Measures turns: from the moment when the stick moves by at least 45 degrees until the player is 1 m/s faster
        /// in the new direction.</summary>
        void WatchTurn(ulong now)
        {
            MatchPlayer? me = Team.GetActiveSlotPlayer();
            if (player.Stick != stick)
            {
                bool turns = FixVector3.Dot(player.Stick, stick) < 7500 && stick != default;
                stick = player.Stick;
                turning = turns && me != null && match.IsClockRunning() && me.GetVelocity().Magnitude() > 30000
                    && FixVector3.Dot(me.GetVelocity().NormalizedOr(default), stick) < 7500
                    && Kicks.All(k => k.Time + 1200 < now) ? me : null;
                if (turning == null) return;
                (turnSince, velocity) = (now, turning.GetVelocity());
                turnsWithBall = match.GetPossessionPlayer() == turning && turning.Reach.CanPlayBall;
                return;
            }
            if (turning == null) return;
            if (me != turning || !match.IsClockRunning() || now > turnSince + timeLimit
                || turnsWithBall != (match.GetPossessionPlayer() == turning))
            {
                turning = null;
                return;
            }
            if (FixVector3.Dot(turning.GetVelocity() - velocity, stick) < 10000) return;
            (turnsWithBall ? TurnsWith : TurnsWithout).Add((now - turnSince) / 1000.0);
            turning = null;
        }
    }
}
