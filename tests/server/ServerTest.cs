using Microsoft.Data.Sqlite;

namespace Server.Tests;

/// <summary>A test with a server of its own.</summary>
public abstract class ServerTest : IAsyncLifetime
{
    /// <summary>Shortest duration of a match, in seconds.</summary>
    protected const int minDuration = 5;

    protected readonly string folder = Directory.CreateTempSubdirectory("server").FullName;
    protected readonly List<string> activityLog = [];
    protected GameServer server = null!;

    protected virtual ServerOptions Options => new()
    {
        Port = 0, DataFile = Path.Combine(folder, "data.db"), UdpTimeout = 0.1, MinMatchDuration = minDuration,
        RequestBurst = 8000, NewConnectionsPerMinute = 1000, LogActivity = text => { lock (activityLog) activityLog.Add(text); },
    };

    public async ValueTask InitializeAsync() => server = (await GameServer.Start(Options))!;

    public virtual async ValueTask DisposeAsync()
    {
        await server.DisposeAsync();
        Directory.Delete(folder, true);
    }

    protected async Task Restart(ServerOptions options)
    {
        await server.DisposeAsync();
        server = (await GameServer.Start(options))!;
    }

    /// <summary>Runs a query on a database, and returns its first value.</summary>
    protected static string RunQuery(string file, string sql)
    {
        using SqliteConnection data = new($"Data Source={file};Pooling=False");
        data.Open();
        using SqliteCommand command = data.CreateCommand();
        command.CommandText = sql;
        return $"{command.ExecuteScalar()}";
    }
}
