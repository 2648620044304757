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
    readonly Queue<int> guessedBallTrack = new();
    readonly Queue<StateReport> guessedReports = new();

    /// <summary>The last lines written for each player and, at the end, the ball; with the number of their step.</summary>
    readonly Queue<(int step, string line)>[] lines = new Queue<(int, string)>[2 * GameDefines.kPlayerNum + 1];

    public SyncReports(MatchSimulation match)
    {
        this.match = match;
        for (int i = 0; i < lines.Length; i++) lines[i] = new();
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
        (match.HoldsGuesses ? guessedBallTrack : BallTrackQueue).Enqueue((int)(position.x + position.y));
    }

    /// <summary>The step that ended at `time` as number `step` can't be taken back any more.</summary>
    public void Confirm(int step, ulong time)
    {
        if (guessedReports.TryPeek(out var report) && report.Step <= step) Reports.Enqueue(guessedReports.Dequeue());
        if (time % 100 == 0 && guessedBallTrack.TryDequeue(out int value)) BallTrackQueue.Enqueue(value);
    }

    /// <summary>Nothing that was written down on guesses holds any more.</summary>
    public void ClearVerificationData()
    {
        guessedReports.Clear();
        guessedBallTrack.Clear();
        foreach (var kept in lines) kept.Clear();
    }

    /// <summary>Writes down what everybody does in this step. A server that finds two machines apart knows the player from the
    /// sums, the lines that are kept here tell the rest.</summary>
    void SendStateReport()
    {
        var sums = new uint[lines.Length];
        var text = new StringBuilder();
        int place = 0;
        for (int side = 0; side < 2; side++)
        {
            foreach (var player in match.GetTeam(side)!.GetPlayers())
            {
                text.Clear();
                Describe(player, text);
                Keep(place++, text.ToString());
            }
        }
        var ball = match.GetBall();
        Keep(place, $"<color=blue>pos: </color>{ball.PredictL(0)}, "
            + $"<color=blue>momentum: </color>{ball.GetMovementL()} {match.GetMatchClock()}");

        (match.HoldsGuesses ? guessedReports : Reports).Enqueue(new StateReport(match.GetStepCount(), sums));

        void Keep(int place, string line)
        {
            lines[place].Enqueue((match.GetStepCount(), line));
            if (lines[place].Count > kKeptLines) lines[place].Dequeue();
            sums[place] = ChecksumCrc32.Compute(line);
        }
    }

    void Describe(MatchPlayer player, StringBuilder text)
    {
        var clip = player.GetPlayback();
        var command = clip.command;
        text.Append($"<color=red>ID: </color>{player.GetPlayerIndex() % GameDefines.kPlayerNum}");
        text.Append($",  <color=red>pos: </color>{player.GetPosition()}");
        text.Append($", <color=red>angle: </color>{player.GetMotionAngle()}");
        text.Append($", <color=red> direction: </color>{player.GetRunDirection()}");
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
