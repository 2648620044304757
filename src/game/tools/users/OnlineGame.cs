using System.Diagnostics;
using Simulation;

namespace Game;

/// <summary>Two simulated users in a match over the real server, and statistics about their connections.</summary>
sealed class OnlineGame : IDisposable
{
    const double tickTime = 1000.0 / 30;
    /// <summary>Number of ticks for which each user holds the stick in one direction.</summary>
    const int ticksPerDirection = 20;

    readonly OnlinePlayer[] players;
    readonly BadConnection[] badConnections;
    readonly Random[] randoms;
    readonly FrameInput[] inputs = [new(), new()];
    readonly Dictionary<ulong, ulong>[] states = [new(), new()];
    readonly long[] ticks = new long[2], inputSentAt = new long[2], cutAt = new long[2];
    readonly FixVector3[] pendingDirections = new FixVector3[2];
    readonly List<double> inputLags = [];

    public OnlineGame(string host, int port, int seed, double ping, double jitter, double loss, double burst = 0)
    {
        badConnections = [new(seed * 2, ping, jitter, loss, burst), new(seed * 2 + 1, ping, jitter, loss, burst)];
        players = [new(host, port, "redmoor", badConnections[0]), new(host, port, "bluehaven", badConnections[1])];
        randoms = [new(seed * 2), new(seed * 2 + 1)];
    }

    public IReadOnlyList<OnlinePlayer> Players => players;
    public IReadOnlyList<BadConnection> BadConnections => badConnections;
    /// <summary>How often the states of both machines were compared, and how often they differed.</summary>
    public int Compared { get; private set; }
    public int Differences { get; private set; }
    public IReadOnlyList<double> InputLags => inputLags;
    public double Seconds { get; private set; }
    public int PredictionCount => players.Sum(player => player.Match?.Runner.PredictionCount ?? 0);
    public int RollbackCount => players.Sum(player => player.Match?.Runner.RollbackCount ?? 0);
    /// <summary>Whether the match has ended for everybody who is still connected.</summary>
    public bool IsOver => players.All(player =>
        player.Result != null || player.Error != "" || player.HasLeft || player.Match is { IsAlone: true });

    /// <summary>Called between two ticks of a user, to simulate broken connections and users who leave.</summary>
    public Action<OnlineGame, int>? BeforeTick { get; init; }

    /// <summary>Average time in seconds between interruptions of each user's main connection. 0: none.</summary>
    public double CutEvery { get; init; }

    void InterruptConnections(int side)
    {
        if (CutEvery <= 0 || players[side].Match is not { HasBegun: true }) return;
        long now = Stopwatch.GetTimestamp();
        if (cutAt[side] == 0 || now >= cutAt[side])
        {
            if (cutAt[side] != 0) players[side].InterruptConnection();
            cutAt[side] = now + (long)(CutEvery * (0.5 + randoms[side].NextDouble()) * Stopwatch.Frequency);
        }
    }

    /// <summary>Runs in real time until the match is over or `maxSeconds` seconds have passed.</summary>
    public void Play(double maxSeconds)
    {
        long start = Stopwatch.GetTimestamp();
        foreach (OnlinePlayer player in players) player.SignIn();
        double due = 0;
        bool befriended = false, invited = false;
        while (!IsOver && due < maxSeconds * 1000)
        {
            for (int side = 0; side < 2; side++)
            {
                BeforeTick?.Invoke(this, side);
                InterruptConnections(side);
                Tick(side);
                // The two machines tick at different times.
                due += tickTime / 2;
                double rest = due - Stopwatch.GetElapsedTime(start).TotalMilliseconds;
                if (rest > 0) Thread.Sleep((int)Math.Ceiling(rest));
                else if (rest < -500) due -= rest;
            }
            if (invited || players.Any(player => player.User == 0)) continue;
            if (!befriended)
                for (int side = 0; side < 2; side++) players[side].Befriend(players[1 - side].Code);
            befriended = true;
            if (!players[0].Friends.Contains(players[1].User)) continue;
            invited = true;
            players[0].Invite(players[1].User);
        }
        Seconds = Stopwatch.GetElapsedTime(start).TotalSeconds;
    }

    void Tick(int side)
    {
        OnlinePlayer player = players[side];
        UpdateInput(side);
        player.Tick(inputs[side]);
        if (player.Match is not { } online) return;
        MatchSimulation match = online.Match;
        // The input lag ends when the match uses the input, which is then about to appear on screen.
        if (online.HasBegun && pendingDirections[side] != default
            && (match.GetTeamController(player.Side).GetJoystick() - pendingDirections[side]).Magnitude() < 100)
        {
            inputLags.Add(Stopwatch.GetElapsedTime(inputSentAt[side]).TotalMilliseconds);
            pendingDirections[side] = default;
        }
        if (!online.Runner.IsConfirmed || match.IsPlayback()) return;
        ulong time = match.GetMatchTimeMs(), checksum = match.Checksum();
        states[side][time] = checksum;
        if (!states[1 - side].TryGetValue(time, out ulong other)) return;
        Compared++;
        if (other != checksum) Differences++;
    }

    /// <summary>Runs around, kicks and tackles. Each new direction measures the input lag: the time until the user's own match
    /// shows it.</summary>
    void UpdateInput(int side)
    {
        Random random = randoms[side];
        FrameInput hands = inputs[side];
        if (ticks[side]++ % ticksPerDirection == 0)
        {
            // Directions only repeat after ten seconds, so that on the worst connection a late one is not mistaken for the next.
            FixVector3 direction = GameplayTuning.SectorIndexToDirection((int)(ticks[side] / ticksPerDirection * 5 % 16));
            hands.Reset();
            (hands.joystickX, hands.joystickY) = ((int)direction.x, (int)direction.y);
            if (players[side].Match is not { HasBegun: true } online || !online.Match.IsClockRunning())
                pendingDirections[side] = default;
            else if (pendingDirections[side] == default)
                (pendingDirections[side], inputSentAt[side]) = (direction, Stopwatch.GetTimestamp());
        }
        hands.buttons = 0;
        if (ticks[side] % 60 > 45)
            hands.Press(random.Next(3) == 0 ? ButtonFunction.e_ButtonFunction_Shot : ButtonFunction.e_ButtonFunction_ShortPass);
        if (ticks[side] % 90 < 30) hands.Press(ButtonFunction.e_ButtonFunction_Sprint);
    }

    public void Dispose()
    {
        foreach (OnlinePlayer player in players) player.Dispose();
        foreach (BadConnection line in badConnections) line.Dispose();
    }
}
