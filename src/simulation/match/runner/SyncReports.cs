using System.Text;

namespace Simulation;

/// <summary>Reports on the state of the match. A server compares those of two machines to detect when they are out of
/// sync.</summary>
[Scratch]
public sealed class SyncReports
{
    const int kKeptLines = 50;
    /// <summary>One report per second.</summary>
    const int kStepsPerReport = 100;

    readonly MatchSimulation match;
    /// <summary>Reports on steps that may still be rolled back.</summary>
    readonly Queue<int> pendingBallTrack = new();
    readonly Queue<StateReport> pendingReports = new();

    /// <summary>The last lines written for each player and for the ball, with the numbers of their steps.</summary>
    readonly Queue<(int step, string line)>[] playerLines = new Queue<(int, string)>[2 * GameDefines.kPlayerNum];
    readonly Queue<(int step, string line)> ballLines = new();
    readonly StringBuilder debugText = new();

    public SyncReports(MatchSimulation match)
    {
        this.match = match;
        for (int i = 0; i < playerLines.Length; i++) playerLines[i] = new();
    }

    /// <summary>Position of the ball every 100 ms, condensed to one number. Each message with inputs carries one.</summary>
    public Queue<int> BallTrackQueue { get; } = new();

    /// <summary>Checksums of all players and the ball, once per second, in the order of the steps.</summary>
    public Queue<StateReport> Reports { get; } = new();

    /// <summary>Records the ball's position and the checksums when they are due. Call at the end of each step.</summary>
    internal void RecordStep()
    {
        if (match.GetMatchTimeMs() % 100 == 0) RecordBallTrack();
        if (match.GetStepCount() % kStepsPerReport == 0) SendStateReport();
    }

    void RecordBallTrack()
    {
        var position = match.GetBall().PredictL(0);
        (match.HasPredictedSteps ? pendingBallTrack : BallTrackQueue).Enqueue((int)(position.x + position.y));
    }

    /// <summary>Releases the reports on a step that can no longer be rolled back. `time`: match time at its end.</summary>
    public void Confirm(int step, ulong time)
    {
        if (pendingReports.TryPeek(out var report) && report.Step <= step) Reports.Enqueue(pendingReports.Dequeue());
        if (time % 100 == 0 && pendingBallTrack.TryDequeue(out int value)) BallTrackQueue.Enqueue(value);
    }

    /// <summary>Discards everything that was recorded in predicted steps.</summary>
    internal void ClearVerificationData()
    {
        pendingReports.Clear();
        pendingBallTrack.Clear();
        ClearDebugText();
    }

    void ClearDebugText()
    {
        foreach (var kept in playerLines) kept.Clear();
        ballLines.Clear();
    }

    /// <summary>Describes all players and the ball as they were when last recorded, to compare two machines that are out of
    /// sync.</summary>
    public string GetDebugText()
    {
        debugText.Clear();
        foreach (var kept in playerLines.Append(ballLines))
            if (kept.Count > 0) debugText.Append(kept.Last().step).Append(": ").AppendLine(kept.Last().line);
        return debugText.ToString();
    }

    /// <summary>Queues a report on the current step. Its checksums tell a server which player differs between two machines; the
    /// lines that are kept here contain the details.</summary>
    void SendStateReport()
    {
        var sums = new uint[playerLines.Length + 1];
        int index = 0;
        for (int side = 0; side < 2; side++)
        {
            foreach (var player in match.GetTeam(side)!.GetPlayers())
            {
                debugText.Clear();
                Describe(player, debugText);
                AddLine(playerLines[index], debugText.ToString());
            }
        }
        var ball = match.GetBall();
        AddLine(ballLines, $"<color=blue>pos: </color>{ball.PredictL(0)}, "
            + $"<color=blue>momentum: </color>{ball.GetMovementL()} {match.GetMatchClock()}");

        (match.HasPredictedSteps ? pendingReports : Reports).Enqueue(new StateReport(match.GetStepCount(), sums));

        void AddLine(Queue<(int, string)> lines, string line)
        {
            lines.Enqueue((match.GetStepCount(), line));
            if (lines.Count > kKeptLines) lines.Dequeue();
            sums[index++] = ChecksumCrc32.Compute(line);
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

/// <summary>Checksums of the state of all players and, last, of the ball after a step.</summary>
public sealed record StateReport(int Step, uint[] Checksums);
