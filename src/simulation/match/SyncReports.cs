using System.Text;

namespace Simulation;

/// <summary>What two machines that play the same match tell a server, so that it can see whether they still do.</summary>
[Scratch]
public sealed class SyncReports
{
    const int kKeptLines = 50;
    /// <summary>Once in a second.</summary>
    const int kStepsPerReport = 100;

    readonly MatchSimulation match;
    /// <summary>From steps that may still be taken back.</summary>
    readonly Queue<int> ballTrackQueuePending = new();
    readonly Queue<StateReport> pendingNetBuffers = new();

    /// <summary>The last lines written for each player and for the ball, with the number of their step.</summary>
    readonly Queue<(int step, string line)>[] playerTextQueues = new Queue<(int, string)>[2 * GameDefines.kPlayerNum];
    readonly Queue<(int step, string line)> textQueue = new();
    readonly StringBuilder debugText = new();

    public SyncReports(MatchSimulation match)
    {
        this.match = match;
        for (int i = 0; i < playerTextQueues.Length; i++) playerTextQueues[i] = new();
    }

    /// <summary>Where the ball was every 100 ms, as one number; each message with inputs takes one along.</summary>
    public Queue<int> BallTrackQueue { get; } = new();

    /// <summary>What everybody did, once in a second, in the order of the steps.</summary>
    public Queue<StateReport> Reports { get; } = new();

    /// <summary>At the end of each step.</summary>
    public void RecordStep()
    {
        if (match.GetMatchTimeMs() % 100 == 0) RecordBallTrack();
        if (match.GetStepCount() % kStepsPerReport == 0) SendStateReport();
    }

    void RecordBallTrack()
    {
        var position = match.GetBall().PredictL(0);
        (match.HoldsGuesses ? ballTrackQueuePending : BallTrackQueue).Enqueue((int)(position.x + position.y));
    }

    /// <summary>The step that ended at `time` as number `step` can't be taken back any more.</summary>
    public void Confirm(int step, ulong time)
    {
        if (pendingNetBuffers.TryPeek(out var report) && report.Step <= step) Reports.Enqueue(pendingNetBuffers.Dequeue());
        if (time % 100 == 0 && ballTrackQueuePending.TryDequeue(out int value)) BallTrackQueue.Enqueue(value);
    }

    /// <summary>Nothing that was written down on guesses holds any more.</summary>
    public void ClearVerificationData()
    {
        pendingNetBuffers.Clear();
        ballTrackQueuePending.Clear();
        ClearDebugText();
    }

    void ClearDebugText()
    {
        foreach (var kept in playerTextQueues) kept.Clear();
        textQueue.Clear();
    }

    /// <summary>What everybody did in the last step that was written down: two machines that have come apart can be compared by
    /// it.</summary>
    public string GetDebugText()
    {
        debugText.Clear();
        foreach (var kept in playerTextQueues.Append(textQueue))
            if (kept.Count > 0) debugText.Append(kept.Last().step).Append(": ").AppendLine(kept.Last().line);
        return debugText.ToString();
    }

    /// <summary>Writes down what everybody does in this step. A server that finds two machines apart knows the player from the
    /// sums, the lines that are kept here tell the rest.</summary>
    void SendStateReport()
    {
        var sums = new uint[playerTextQueues.Length + 1];
        int place = 0;
        for (int side = 0; side < 2; side++)
        {
            foreach (var player in match.GetTeam(side)!.GetPlayers())
            {
                debugText.Clear();
                Describe(player, debugText);
                Keep(playerTextQueues[place], debugText.ToString());
            }
        }
        var ball = match.GetBall();
        Keep(textQueue, $"<color=blue>pos: </color>{ball.PredictL(0)}, "
            + $"<color=blue>momentum: </color>{ball.GetMovementL()} {match.GetMatchClock()}");

        (match.HoldsGuesses ? pendingNetBuffers : Reports).Enqueue(new StateReport(match.GetStepCount(), sums));

        void Keep(Queue<(int, string)> lines, string line)
        {
            lines.Enqueue((match.GetStepCount(), line));
            if (lines.Count > kKeptLines) lines.Dequeue();
            sums[place++] = ChecksumCrc32.Compute(line);
        }
    }

    void Describe(MatchPlayer player, StringBuilder text)
    {
        var clip = player.GetPlayback();
        var command = clip.command;
        text.Append($"<color=red>ID: </color>{player.GetPlayerIndex() % player.GetTeam().GetPlayersPerSide()}");
        text.Append($",  <color=red>pos: </color>{player.GetPosition()}");
        text.Append($", <color=red>angle: </color>{player.GetMotionAngle()}");
        text.Append($", <color=red> direction: </color>{player.GetFacing()}");
        text.Append($", <color=red>velocity type: </color>{player.GetMoveState()}");
        text.Append($", <color=red>float velocity: </color>{player.GetMoveStateVelocity()}");
        text.Append($", animName: {clip.anim?.GetName()}, frameNum: {clip.frame}");
        text.Append($", desiredDir: {command.desiredDirection}, desiredLookat: {command.desiredLookAt}");
        text.Append($", desiredVel: {command.desiredVelocity}");
        text.Append($", is human: {player.GetTeam().IsPlayerControlled(player.GetPlayerIndex())}");
        text.Append($", time: {match.GetMatchTimeMs()}, debug: {player.DebugText}, commandDebug: {command.debug}");
        text.Append($", fatigue: {player.Stamina.GetStaminaPercent()}, marking: {player.GetAssignedIndex()}");
    }
}

/// <summary>Checksums of what every player and, last, the ball did in a step.</summary>
public sealed record StateReport(int Step, uint[] Sums);
