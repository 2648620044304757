using System.Text;

namespace Simulation;

/// What two machines that play the same match tell a server, so that it can see whether they still do.
public sealed partial class MatchSimulation
{
    const int kKeptLines = 50;
    const int kReportNumber = 108;

    [Scratch] readonly Queue<int> ballTrackQueue = new();
    /// From steps that may still be taken back.
    [Scratch] readonly Queue<int> ballTrackQueuePending = new();
    [Scratch] readonly Queue<StateReport> pendingReports = new();
    [Scratch] int netSequence;

    /// The last lines written for each player and, at the end, the ball; with the number of their step.
    [Scratch] readonly Queue<(int step, string line)>[] reportLines = NewReportLines();

    static Queue<(int, string)>[] NewReportLines()
    {
        var lines = new Queue<(int, string)>[2 * GameDefines.kPlayerNum + 1];
        for (int i = 0; i < lines.Length; i++) lines[i] = new();
        return lines;
    }

    /// Where the ball was every 100 ms, as one number; each message with inputs takes one along.
    public Queue<int> BallTrackQueue => ballTrackQueue;

    void RecordBallTrack()
    {
        if (!netplayMode || stepClock % 100 != 0) return;
        var position = ball.PredictL(0);
        (snapshots.GetCount() == 0 ? ballTrackQueue : ballTrackQueuePending).Enqueue((int)(position.x + position.y));
    }

    void ReleaseVerificationData(ulong confirmedTime)
    {
        if (pendingReports.TryDequeue(out var report))
        {
            if (report.Step == netSequence + 1) netSequence = report.Step;
            else MatchDebugLog.LogError($"ver: {report.Step}, {netSequence}");
            Send(report);
        }
        if (confirmedTime % 100 == 0 && ballTrackQueuePending.TryDequeue(out int value)) ballTrackQueue.Enqueue(value);
    }

    void ClearVerificationData()
    {
        stepCount -= pendingReports.Count;
        pendingReports.Clear();
        ballTrackQueuePending.Clear();
        ClearDebugText();
    }

    public void ClearDebugText()
    {
        foreach (var lines in reportLines) lines.Clear();
    }

    void Send(StateReport report) => View.Show(new MatchSignal(MatchSignalKind.ServerReport, A: kReportNumber, Record: report));

    /// Writes down what everybody does in this step. A server that finds two machines apart knows the player from the sums,
    /// the lines that are kept here tell the rest.
    public void SendStateReport()
    {
        var sums = new uint[reportLines.Length];
        var text = new StringBuilder();
        int place = 0;
        foreach (var team in teams)
        {
            foreach (var player in team.GetPlayers())
            {
                text.Clear();
                Describe(player, text);
                Keep(place++, text.ToString());
            }
        }
        Keep(place, $"<color=blue>pos: </color>{ball.PredictL(0)}, <color=blue>momentum: </color>{ball.GetMovementL()} {runningTime}");

        var report = new StateReport(stepCount, sums);
        if (snapshots.GetCount() > 0)
        {
            pendingReports.Enqueue(report);
            return;
        }
        netSequence = stepCount;
        Send(report);

        void Keep(int place, string line)
        {
            reportLines[place].Enqueue((stepCount, line));
            if (reportLines[place].Count > kKeptLines) reportLines[place].Dequeue();
            sums[place] = ChecksumCrc32.Compute(line);
        }
    }

    void Describe(MatchPlayer player, StringBuilder text)
    {
        var clip = player.GetPlayback();
        var command = clip.command;
        text.Append($"<color=red>ID: </color>{player.GetPlayerIndex() % GameDefines.kPlayerNum},  <color=red>pos: </color>{player.GetPosition()}");
        text.Append($", <color=red>angle: </color>{player.GetMotionAngle()}, <color=red> direction: </color>{player.GetRunDirection()}");
        text.Append($", <color=red>velocity type: </color>{player.GetMoveState()}, <color=red>float velocity: </color>{player.GetMoveStateVelocity()}");
        text.Append($", animName: {clip.anim?.GetName()}, frameNum: {clip.frame}");
        text.Append($", desiredDir: {command.desiredDirection}, desiredLookat: {command.desiredLookAt}, desiredVel: {command.desiredVelocity}");
        text.Append($", is human: {player.GetTeam().IsPlayerControlled(player.GetPlayerIndex())}, time: {stepClock}");
        text.Append($", fatigue: {player.GetStaminaPercent()}, marking: {player.GetAssignedIndex()}");
    }
}

/// Checksums of what every player and, last, the ball did in a step.
public sealed record StateReport(int Step, uint[] Sums);
