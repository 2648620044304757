using System.Collections.Concurrent;
using Server;
using Simulation;

namespace LuaFramework;

/// <summary>Plays again what two players disagree about, from the record that the server has kept: nobody has to be believed.
/// One match after the other, on a thread of its own.</summary>
sealed class MatchJudge : IDisposable
{
    readonly BlockingCollection<(MatchDispute Dispute, TaskCompletionSource<MatchVerdict?> Answer)> waiting = [];
    readonly Func<string, string, TeamData[]>? named;
    readonly Func<string, string?> filesOf;
    readonly Thread thread;
    ScriptEngine? scripts;
    /// <summary>The sum of the files that it plays with.</summary>
    string content = "";

    /// <summary>`teams` makes both sides out of what the players sent; without it the scripts do, as in every game. `filesOf`:
    /// where the files with this sum lie. Nobody else in this process plays with others.</summary>
    public MatchJudge(Func<string, string, TeamData[]>? teams = null, Func<string, string?>? filesOf = null)
    {
        named = teams;
        this.filesOf = filesOf ?? OwnServer.FilesOf;
        // Each player's machine has more time than this one.
        thread = new Thread(Work) { IsBackground = true, Name = "judge", Priority = ThreadPriority.BelowNormal };
        thread.Start();
    }

    /// <summary>Null: it cannot tell. From any thread; it takes some seconds, and longer while others wait.</summary>
    public Task<MatchVerdict?> Judge(MatchDispute dispute)
    {
        TaskCompletionSource<MatchVerdict?> answer = new(TaskCreationOptions.RunContinuationsAsynchronously);
        waiting.Add((dispute, answer));
        return answer.Task;
    }

    void Work()
    {
        foreach (var (dispute, answer) in waiting.GetConsumingEnumerable())
        {
            MatchVerdict? verdict = null;
            try
            {
                if (dispute.Content != content) Take(dispute.Content);
                verdict = Play(dispute);
            }
            // Without scripts, for one thing: then the two are told as before.
            catch (Exception fault) { Log.Error($"A match cannot be played again: {fault.Message}"); }
            answer.SetResult(verdict);
        }
        scripts?.Dispose();
    }

    /// <summary>An update may lie here that only the players have, and another one may have come since they began.</summary>
    void Take(string wanted)
    {
        string files = filesOf(wanted) ?? throw new FileNotFoundException("The files of its players are no longer here.");
        GameContent.Use(files);
        LuaLoader packed = new();
        LuaManager.AddBundles(packed, files);
        scripts?.Dispose();
        scripts = new(packed.ReadFile);
        content = wanted;
    }

    TeamData[] Teams(string first, string second)
    {
        if (named != null) return named(first, second);
        if (scripts == null)
        {
            LuaLoader files = new();
            LuaManager.AddScripts(files);
            scripts = new(files.ReadFile);
        }
        if (scripts.CallFunction("Friendly.AreSound", [new[] { first, second }]) is not [true])
            throw new InvalidDataException("Nobody can have such a side.");
        return [.. scripts.CallFunction("Friendly.Sides", first, second)!.Take(2).Cast<TeamData>()];
    }

    MatchVerdict Play(MatchDispute dispute)
    {
        MatchSimulation match = OnlineMatch.Make(dispute.Seed, dispute.Define, 0, dispute.Helped,
            Teams(dispute.LineUps[0], dispute.LineUps[1]), named == null);
        OnlineMatch online = new(null, match, true);
        online.Receive(MessageId.KickOff, new());
        foreach (byte[] part in dispute.Record) online.Receive(MessageId.Record, new(part[2..]));
        uint[]? sums = null;
        // Once all pieces are played nothing moves any more.
        for (int idle = 0; idle < 100 && match.AnnouncedEnd == MatchEndType.None; idle++)
        {
            ulong before = match.GetMatchTimeMs();
            online.Runner.Tick();
            if (match.GetMatchTimeMs() != before) idle = 0;
            while (match.SyncReports.Reports.TryDequeue(out StateReport? report))
                if (report.Step == dispute.Step) sums = report.Sums;
            match.SyncReports.BallTrackQueue.Clear();
        }
        MatchStatistics statistics = match.GetStatistics();
        int[] goals = [statistics.GetGoalCount(0), statistics.GetGoalCount(1)];
        return new(match.AnnouncedEnd == MatchEndType.None ? null : goals, sums);
    }

    public void Dispose()
    {
        waiting.CompleteAdding();
        thread.Join();
        waiting.Dispose();
    }
}
