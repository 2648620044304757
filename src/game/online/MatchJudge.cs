using System.Collections.Concurrent;
using System.Runtime.InteropServices;
using Server;
using Simulation;

namespace LuaFramework;

/// <summary>Replays matches that end differently for the two players, from the record that the server has kept, so that neither
/// has to be trusted. One thread sets up all matches, because scripts are bound to it; several threads play them.</summary>
sealed class MatchJudge : IDisposable
{
    /// <summary>Number of matches that can be replayed at once. The other half of the processors is left to games.</summary>
    public static readonly int MaxMatches = Math.Max(1, Environment.ProcessorCount / 2);

    readonly SemaphoreSlim freeSlots = new(MaxMatches);
    readonly BlockingCollection<(MatchDispute Dispute, TaskCompletionSource<MatchVerdict?> Result)> waiting = [];
    readonly Func<string, string, TeamData[]>? createTeams;
    readonly Func<string, string?> findFiles;
    readonly Thread thread;
    volatile bool isStopping;
    ScriptEngine? scripts;
    /// <summary>Hash of the game files in use.</summary>
    string contentHash = "";

    /// <summary>Starts the judge. `teams`: creates both teams from what the players have sent; by default the scripts do, as in
    /// every game. `findFiles`: returns the folder of the game files with a given hash. Game files are loaded for the whole
    /// process, so nothing else in it may need other ones.</summary>
    public MatchJudge(Func<string, string, TeamData[]>? teams = null, Func<string, string?>? findFiles = null)
    {
        createTeams = teams;
        this.findFiles = findFiles ?? LocalServer.FindFiles;
        thread = new Thread(Work) { IsBackground = true, Name = "judge" };
        thread.Start();
    }

    /// <summary>Number of objects held by the judge's scripts. For tests.</summary>
    internal int ObjectCount => scripts?.ObjectCount ?? 0;

    /// <summary>Replays a match. Returns null if no verdict is possible. Thread-safe. Takes some seconds, and longer while others
    /// are waiting.</summary>
    public Task<MatchVerdict?> Judge(MatchDispute dispute)
    {
        TaskCompletionSource<MatchVerdict?> result = new(TaskCreationOptions.RunContinuationsAsynchronously);
        waiting.Add((dispute, result));
        return result.Task;
    }

    void Work()
    {
        LowerPriority();
        foreach (var (dispute, result) in waiting.GetConsumingEnumerable())
        {
            freeSlots.Wait();
            Try(result, () =>
            {
                if (dispute.ContentHash != contentHash) UseFiles(dispute.ContentHash);
                OnlineMatch match = CreateMatch(dispute);
                Thread replayThread = new(() => Try(result, () =>
                {
                    LowerPriority();
                    result.SetResult(Play(match, dispute.Step));
                    freeSlots.Release();
                }));
                (replayThread.IsBackground, replayThread.Name) = (true, "judge's match");
                replayThread.Start();
            });
        }
        // Wait for the matches still running, which stop by themselves.
        for (int i = 0; i < MaxMatches; i++) freeSlots.Wait();
        scripts?.Dispose();
    }

    /// <summary>Runs a part of the work. If it fails, for example because scripts cannot run, there is no verdict.</summary>
    void Try(TaskCompletionSource<MatchVerdict?> result, Action work)
    {
        try
        {
            if (isStopping) throw new OperationCanceledException("The server is shutting down.");
            work();
        }
        catch (Exception fault)
        {
            if (!isStopping) Log.Error($"A match cannot be replayed: {fault.Message}");
            result.SetResult(null);
            freeSlots.Release();
        }
    }

    /// <summary>Lowers the priority of the current thread, so that games have precedence. On Linux .NET ignores priorities, and
    /// the thread has to set its own nice value.</summary>
    static void LowerPriority()
    {
        const int process = 0, self = 0, niceness = 10;
        Thread.CurrentThread.Priority = ThreadPriority.BelowNormal;
        if (OperatingSystem.IsLinux()) _ = setpriority(process, self, niceness);
    }

    [DllImport("libc")] static extern int setpriority(int which, int who, int niceness);

    /// <summary>Switches to the game files with which the match was played: the players may have an update that is not in use
    /// here, or one may have been released since.</summary>
    void UseFiles(string hash)
    {
        string files = findFiles(hash) ?? throw new FileNotFoundException("The players' game files are no longer available.");
        GameContent.UseFolder(files);
        LuaLoader packed = new();
        LuaManager.AddBundles(packed, files);
        scripts?.Dispose();
        scripts = null;
        scripts = new(packed.ReadFile);
        contentHash = hash;
    }

    TeamData[] CreateTeams(string first, string second)
    {
        if (createTeams != null) return createTeams(first, second);
        if (scripts == null)
        {
            LuaLoader files = new();
            LuaManager.AddScripts(files);
            scripts = new(files.ReadFile);
        }
        try
        {
            if (scripts.CallFunction("FriendMatch.AreValid", [new[] { first, second }]) is not [true])
                throw new InvalidDataException("One of the teams is invalid.");
            return [.. scripts.CallFunction("FriendMatch.CreateTeams", first, second)!.Take(2).Cast<TeamData>()];
        }
        // Free the teams now: otherwise those of every match would stay in memory until the server ends.
        finally { scripts.Collect(); }
    }

    OnlineMatch CreateMatch(MatchDispute dispute)
    {
        OnlineMatch match = new(null, OnlineMatch.CreateMatch(dispute.Seed, dispute.Define, 0, dispute.HelpsIdle,
            CreateTeams(dispute.LineUps[0], dispute.LineUps[1]), createTeams == null), true);
        match.Receive(MessageId.KickOff, new());
        foreach (byte[] part in dispute.Record) match.Receive(MessageId.Record, new(part[2..]));
        return match;
    }

    /// <summary>Plays a match to its end, and returns the result. `step`: the step whose checksums are returned with
    /// it.</summary>
    MatchVerdict Play(OnlineMatch online, int step)
    {
        MatchSimulation match = online.Match;
        uint[]? checksums = null;
        // Stop at the end of the match, or after 100 ticks without progress: then all recorded input has been played.
        for (int idle = 0; idle < 100 && match.AnnouncedEnd == MatchEndType.None; idle++)
        {
            if (isStopping) throw new OperationCanceledException();
            ulong before = match.GetMatchTimeMs();
            online.Runner.Tick();
            if (match.GetMatchTimeMs() != before) idle = 0;
            while (match.SyncReports.Reports.TryDequeue(out StateReport? report))
                if (report.Step == step) checksums = report.Checksums;
            match.SyncReports.BallTrackQueue.Clear();
        }
        MatchStatistics statistics = match.GetStatistics();
        int[] goals = [statistics.GetGoalCount(0), statistics.GetGoalCount(1)];
        return new(match.AnnouncedEnd == MatchEndType.None ? null : goals, checksums);
    }

    /// <summary>Stops the judge. Matches without a verdict so far get none.</summary>
    public void Dispose()
    {
        if (isStopping) return;
        isStopping = true;
        waiting.CompleteAdding();
        thread.Join();
        waiting.Dispose();
        freeSlots.Dispose();
    }
}
