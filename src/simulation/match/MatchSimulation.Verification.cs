using System.Text;

namespace Simulation;

/// What two machines that play the same match tell a server, so that it can see whether they still do.
public sealed partial class MatchSimulation
{
    const int kKeptLines = 50;
    /// Once in a second.
    const int kStepsPerReport = 100;

    [Scratch] readonly Queue<int> ballTrackQueue = new();
    /// From steps that may still be taken back.
    [Scratch] readonly Queue<int> ballTrackQueuePending = new();
    [Scratch] readonly Queue<StateReport> reports = new();
    [Scratch] readonly Queue<StateReport> pendingReports = new();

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

    /// What everybody did, once in a second: for the server, in the order of the steps.
    public Queue<StateReport> Reports => reports;

    void RecordBallTrack()
    {
        if (!netplayMode || stepClock % 100 != 0) return;
        var position = ball.PredictL(0);
        (snapshots.GetCount() == 0 ? ballTrackQueue : ballTrackQueuePending).Enqueue((int)(position.x + position.y));
    }

    void ReleaseVerificationData(ulong confirmedTime)
    {
        // The step that is confirmed now is the oldest one that was guessed.
        int confirmed = snapshots.Peek(true).stepCount + 1;
        if (pendingReports.TryPeek(out var report) && report.Step <= confirmed) reports.Enqueue(pendingReports.Dequeue());
        if (confirmedTime % 100 == 0 && ballTrackQueuePending.TryDequeue(out int value)) ballTrackQueue.Enqueue(value);
    }

    void ClearVerificationData()
    {
        pendingReports.Clear();
        ballTrackQueuePending.Clear();
        ClearDebugText();
    }

    public void ClearDebugText()
    {
        foreach (var lines in reportLines) lines.Clear();
    }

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

        (snapshots.GetCount() > 0 ? pendingReports : reports).Enqueue(new StateReport(stepCount, sums));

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
