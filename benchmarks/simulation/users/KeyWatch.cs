using Game;
using Simulation;
using static Simulation.ButtonFunction;

namespace Benchmarks;

/// <summary>The outcome of a tap within 2 s.</summary>
enum TapOutcome { Kept, Refused, Whistled, Robbed, Intercepted, LostByReceiver, Out }

/// <summary>A tap of a key for a kick, and what has come of it so far.</summary>
sealed class Tap
{
    public ButtonFunction Button;
    public MatchPlayer Player = null!;
    public ulong Time;
    /// <summary>Whether the player had the ball at his feet already. Otherwise, it was still on its way to him.</summary>
    public bool AtFeet;
    /// <summary>Number of shots of the team before the tap.</summary>
    public int Shots;

    /// <summary>Time until the ball was kicked, in ms; 0: never.</summary>
    public long KickDelay;
    /// <summary>Whether a teammate has had the ball since.</summary>
    public bool Received;
    /// <summary>Whether the opponents have won the ball, and whether the team has won it back.</summary>
    public bool Lost, Regained;
    /// <summary>Whether play has stopped, or the receiver has shot.</summary>
    public bool Stopped;

    public TapOutcome End => (KickDelay > 0, Lost, Stopped) switch
    {
        (false, true, _) => TapOutcome.Robbed,
        (false, false, true) => TapOutcome.Whistled,
        (false, false, false) => TapOutcome.Refused,
        (true, true, _) => Received ? TapOutcome.LostByReceiver : TapOutcome.Intercepted,
        (true, false, true) => TapOutcome.Out,
        (true, false, false) => TapOutcome.Kept,
    };

    /// <summary>Whether there was no kick, or the ball was lost. Shots always give the ball away, and winning a free kick is no
    /// failure.</summary>
    public bool IsWasted => End is TapOutcome.Refused or TapOutcome.Robbed
        || Button != e_ButtonFunction_Shot && End is TapOutcome.Intercepted or TapOutcome.LostByReceiver;
}

/// <summary>Watches how a match responds to the keys of a simulated user.</summary>
sealed class KeyWatch(MatchSimulation match, KeyPlayer player)
{
    /// <summary>Time in ms within which a tap or a turn must show its effect.</summary>
    public const ulong TimeLimit = 2000;

    public List<Tap> Kicks { get; } = [];
    public List<double> TurnsWith { get; } = [];
    public List<double> TurnsWithout { get; } = [];
    public List<(double Seconds, double Metres)> Stops { get; } = [];
    public long WrongKeysMs { get; private set; }
    public long OpponentBallMs { get; private set; }

    MatchTeam Team => match.GetLocalTeam();
    public int Goals => match.GetStatistics().GetGoalCount(Team.GetIndex());
    public int Against => match.GetStatistics().GetGoalCount(1 - Team.GetIndex());
    public int Shots => match.GetStatistics().GetShots(Team.GetIndex());

    ulong lastTime;
    FixVector3 stick, velocity;
    MatchPlayer? turning;
    ulong turnSince;
    bool turnsWithBall;

    public void Update()
    {
        ulong now = match.GetMatchTimeMs();
        if (now <= lastTime) return;
        long passed = (long)(now - lastTime);
        lastTime = now;
        WatchKeys(passed);
        if (player.TappedButton is { } button && Team.GetActiveSlotPlayer() is { } active && match.IsClockRunning())
        {
            bool atFeet = active.Reach.CanPlayBall && match.GetPossessionTeamIndex() == Team.GetIndex();
            Kicks.Add(new() { Button = button, Player = active, Time = now - (ulong)passed, AtFeet = atFeet, Shots = Shots });
        }
        foreach (Tap tap in Kicks.Skip(Math.Max(0, Kicks.Count - 3))) Follow(tap, now);
        WatchTurn(now);
        WatchStops(now);
    }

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
        if (now > tap.Time + TimeLimit) return;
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
        if (me != turning || !match.IsClockRunning() || now > turnSince + TimeLimit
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
