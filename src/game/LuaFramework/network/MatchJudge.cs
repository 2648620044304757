using System.Collections.Concurrent;
using System.Runtime.InteropServices;
using Server;
using Simulation;

namespace LuaFramework;

/// <summary>Plays again what two players disagree about, from the record that the server has kept: nobody has to be believed.
/// One thread puts the matches together, as scripts run on no other; several play them.</summary>
sealed class MatchJudge : IDisposable
{
    /// <summary>So many at once: the other half of this computer is for those who play.</summary>
    public static readonly int Places = Math.Max(1, Environment.ProcessorCount / 2);

    readonly SemaphoreSlim places = new(Places);
    readonly BlockingCollection<(MatchDispute Dispute, TaskCompletionSource<MatchVerdict?> Answer)> waiting = [];
    readonly Func<string, string, TeamData[]>? named;
    readonly Func<string, string?> filesOf;
    readonly Thread thread;
    volatile bool stops;
    ScriptEngine? scripts;
    /// <summary>The sum of the files that it plays with.</summary>
    string content = "";

    /// <summary>`teams` makes both sides out of what the players sent; without it the scripts do, as in every game. `filesOf`:
    /// where the files with this sum lie. Nobody else in this process plays with others.</summary>
    public MatchJudge(Func<string, string, TeamData[]>? teams = null, Func<string, string?>? filesOf = null)
    {
        named = teams;
        this.filesOf = filesOf ?? OwnServer.FilesOf;
        thread = new Thread(Work) { IsBackground = true, Name = "judge" };
        thread.Start();
    }

    /// <summary>What its scripts hold on to. For tests.</summary>
    internal int Handles => scripts?.Handles ?? 0;

    /// <summary>Null: it cannot tell. From any thread; it takes some seconds, and longer while others wait.</summary>
    public Task<MatchVerdict?> Judge(MatchDispute dispute)
    {
        TaskCompletionSource<MatchVerdict?> answer = new(TaskCreationOptions.RunContinuationsAsynchronously);
        waiting.Add((dispute, answer));
        return answer.Task;
    }

    void Work()
    {
        GiveWay();
        foreach (var (dispute, answer) in waiting.GetConsumingEnumerable())
        {
            places.Wait();
            Try(answer, () =>
            {
                if (dispute.Content != content) Take(dispute.Content);
                OnlineMatch match = Make(dispute);
                Thread plays = new(() => Try(answer, () =>
                {
                    GiveWay();
                    answer.SetResult(Play(match, dispute.Step));
                    places.Release();
                }));
                (plays.IsBackground, plays.Name) = (true, "judge's match");
                plays.Start();
            });
        }
        // Those who still play have seen that it is over.
        for (int i = 0; i < Places; i++) places.Wait();
        scripts?.Dispose();
    }

    /// <summary>Without scripts, for one thing, nobody can tell.</summary>
    void Try(TaskCompletionSource<MatchVerdict?> answer, Action work)
    {
        try
        {
            if (stops) throw new OperationCanceledException("The server ends.");
            work();
        }
        catch (Exception fault)
        {
            if (!stops) Log.Error($"A match cannot be played again: {fault.Message}");
            answer.SetResult(null);
            places.Release();
        }
    }

    /// <summary>Each player's machine has more time than this one. On Linux all threads of a program are alike unless one asks
    /// himself.</summary>
    static void GiveWay()
    {
        const int thread = 0, own = 0, behind = 10;
        Thread.CurrentThread.Priority = ThreadPriority.BelowNormal;
        if (OperatingSystem.IsLinux()) _ = setpriority(thread, own, behind);
    }

    [DllImport("libc")] static extern int setpriority(int ofWhat, int who, int priority);

    /// <summary>An update may lie here that only the players have, and another one may have come since they began.</summary>
    void Take(string wanted)
    {
        string files = filesOf(wanted) ?? throw new FileNotFoundException("The files of its players are no longer here.");
        GameContent.Use(files);
        LuaLoader packed = new();
        LuaManager.AddBundles(packed, files);
        scripts?.Dispose();
        scripts = null;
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
        try
        {
            if (scripts.CallFunction("Friendly.AreSound", [new[] { first, second }]) is not [true])
                throw new InvalidDataException("Nobody can have such a side.");
            return [.. scripts.CallFunction("Friendly.Sides", first, second)!.Take(2).Cast<TeamData>()];
        }
        // Else each match would be kept with its sides for as long as the server runs, until there is room for no other.
        finally { scripts.Collect(); }
    }

    OnlineMatch Make(MatchDispute dispute)
    {
        OnlineMatch match = new(null, OnlineMatch.Make(dispute.Seed, dispute.Define, 0, dispute.Helped,
            Teams(dispute.LineUps[0], dispute.LineUps[1]), named == null), true);
        match.Receive(MessageId.KickOff, new());
        foreach (byte[] part in dispute.Record) match.Receive(MessageId.Record, new(part[2..]));
        return match;
    }

    /// <summary>`step`: of which the sums are wanted.</summary>
    MatchVerdict Play(OnlineMatch online, int step)
    {
        MatchSimulation match = online.Match;
        uint[]? sums = null;
        // Once all pieces are played nothing moves any more.
        for (int idle = 0; idle < 100 && match.AnnouncedEnd == MatchEndType.None; idle++)
        {
            if (stops) throw new OperationCanceledException();
            ulong before = match.GetMatchTimeMs();
            online.Runner.Tick();
            if (match.GetMatchTimeMs() != before) idle = 0;
            while (match.SyncReports.Reports.TryDequeue(out StateReport? report))
                if (report.Step == step) sums = report.Sums;
            match.SyncReports.BallTrackQueue.Clear();
        }
        MatchStatistics statistics = match.GetStatistics();
        int[] goals = [statistics.GetGoalCount(0), statistics.GetGoalCount(1)];
        return new(match.AnnouncedEnd == MatchEndType.None ? null : goals, sums);
    }

    /// <summary>What is not decided by now stays open.</summary>
    public void Dispose()
    {
        if (stops) return;
        stops = true;
        waiting.CompleteAdding();
        thread.Join();
        waiting.Dispose();
        places.Dispose();
    }
}
