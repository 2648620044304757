using System.Runtime.Versioning;
using Microsoft.Data.Sqlite;

namespace Server;

public sealed record Account(int Id, string Code, string Name, int Crest);

/// <summary>A match that was played, as it is kept.</summary>
sealed record PlayedMatch(int[] Users, uint Seed, int Define, string[] LineUps, int[] Goals, string Kind, byte[] Record);

/// <summary>Everything that outlives the process, in one file.</summary>
public sealed class Store : IDisposable
{
    const int keptMatches = 200;
    /// <summary>Without letters that are easily taken for others.</summary>
    const string codeLetters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
    const string tables = """
        PRAGMA journal_mode = WAL;
        PRAGMA synchronous = NORMAL;
        PRAGMA foreign_keys = ON;
        CREATE TABLE IF NOT EXISTS account (id INTEGER PRIMARY KEY, secret BLOB NOT NULL UNIQUE, code TEXT NOT NULL UNIQUE,
            name TEXT NOT NULL DEFAULT '', crest INTEGER NOT NULL DEFAULT 0, seen INTEGER NOT NULL);
        CREATE TABLE IF NOT EXISTS club (account INTEGER PRIMARY KEY REFERENCES account, rev INTEGER NOT NULL,
            data TEXT NOT NULL);
        CREATE TABLE IF NOT EXISTS friend (account INTEGER NOT NULL REFERENCES account,
            friend INTEGER NOT NULL REFERENCES account, PRIMARY KEY (account, friend)) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS match (id INTEGER PRIMARY KEY AUTOINCREMENT, side0 INTEGER NOT NULL,
            side1 INTEGER NOT NULL, seed INTEGER NOT NULL, define INTEGER NOT NULL, lineup0 TEXT NOT NULL,
            lineup1 TEXT NOT NULL, goals0 INTEGER NOT NULL, goals1 INTEGER NOT NULL, kind TEXT NOT NULL,
            record BLOB NOT NULL);
        CREATE TABLE IF NOT EXISTS missed (id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES account,
            result BLOB NOT NULL);
        CREATE TABLE IF NOT EXISTS own (name TEXT PRIMARY KEY, value BLOB NOT NULL);
        """;

    readonly Lock gate = new();
    readonly SqliteConnection connection;

    public Store(string file)
    {
        if (Path.GetDirectoryName(file) is { Length: > 0 } folder) Directory.CreateDirectory(folder);
        if (!OperatingSystem.IsWindows()) KeepPrivate(file);
        connection = new SqliteConnection(new SqliteConnectionStringBuilder { DataSource = file, Pooling = false }.ToString());
        try
        {
            connection.Open();
            Run(tables);
        }
        // The file is none of ours, or damaged.
        catch
        {
            connection.Dispose();
            throw;
        }
    }

    /// <summary>The server's own key lies in it: no other user of this machine may read it. What the database writes beside it is
    /// as private as the file.</summary>
    [UnsupportedOSPlatform("windows")]
    static void KeepPrivate(string file)
    {
        const UnixFileMode own = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        new FileStream(file, new FileStreamOptions
        {
            Mode = FileMode.OpenOrCreate, Access = FileAccess.ReadWrite, Share = FileShare.ReadWrite, UnixCreateMode = own,
        }).Dispose();
        if (File.GetUnixFileMode(file) != own) File.SetUnixFileMode(file, own);
    }

    public void Dispose()
    {
        lock (gate) connection.Dispose();
    }

    // Accounts

    /// <summary>`secret` is the hash of what the player's machine keeps to itself. Unknown: a new account.</summary>
    public Account SignIn(byte[] secret)
    {
        lock (gate)
        {
            long now = DateTimeOffset.UtcNow.ToUnixTimeSeconds();
            while (true)
            {
                if (ReadAccount("secret = $key", secret) is { } known)
                {
                    RunIfPossible("UPDATE account SET seen = $now WHERE id = $id", ("$now", now), ("$id", known.Id));
                    return known;
                }
                string code = System.Security.Cryptography.RandomNumberGenerator.GetString(codeLetters, 6);
                Run("INSERT OR IGNORE INTO account (secret, code, seen) VALUES ($secret, $code, $now)",
                    ("$secret", secret), ("$code", code), ("$now", now));
            }
        }
    }

    public Account? FindByCode(string code)
    {
        lock (gate) return ReadAccount("code = $key", code.Trim().ToUpperInvariant());
    }

    Account? ReadAccount(string where, object key) =>
        Read($"SELECT id, code, name, crest FROM account WHERE {where}", AccountOf, ("$key", key)).FirstOrDefault();

    static Account AccountOf(SqliteDataReader row) => new(row.GetInt32(0), row.GetString(1), row.GetString(2), row.GetInt32(3));

    // Clubs

    public (long Rev, string Data)? LoadClub(int account)
    {
        lock (gate)
            return Read("SELECT rev, data FROM club WHERE account = $id",
                row => ((long, string)?)(row.GetInt64(0), row.GetString(1)), ("$id", account)).FirstOrDefault();
    }

    /// <summary>Null: saved. Otherwise the stored one is as new or newer, and this is it.</summary>
    public (long Rev, string Data)? SaveClub(int account, long rev, string data, string name, int crest)
    {
        lock (gate)
        {
            if (LoadClub(account) is { } stored && stored.Rev >= rev) return stored;
            Run("""
                INSERT INTO club VALUES ($id, $rev, $data) ON CONFLICT (account) DO UPDATE SET rev = $rev, data = $data;
                UPDATE account SET name = $name, crest = $crest WHERE id = $id
                """, ("$id", account), ("$rev", rev), ("$data", data), ("$name", name), ("$crest", crest));
            return null;
        }
    }

    // Friends

    public void AddFriends(int one, int other)
    {
        lock (gate) Run("INSERT OR IGNORE INTO friend VALUES ($a, $b), ($b, $a)", ("$a", one), ("$b", other));
    }

    public List<Account> Friends(int account)
    {
        lock (gate)
            return Read("SELECT id, code, name, crest FROM account JOIN friend ON friend.friend = account.id "
                + "WHERE friend.account = $id ORDER BY name, id", AccountOf, ("$id", account));
    }

    // Matches

    /// <summary>The last ones stay, and all in which two machines disagreed.</summary>
    internal void AddMatch(PlayedMatch match)
    {
        lock (gate) Run("""
            INSERT INTO match (side0, side1, seed, define, lineup0, lineup1, goals0, goals1, kind, record)
                VALUES ($side0, $side1, $seed, $define, $lineup0, $lineup1, $goals0, $goals1, $kind, $record);
            DELETE FROM match WHERE kind <> 'differs' AND id <= (SELECT max(id) FROM match) - $kept
            """,
            ("$side0", match.Users[0]), ("$side1", match.Users[1]), ("$seed", match.Seed), ("$define", match.Define),
            ("$lineup0", match.LineUps[0]), ("$lineup1", match.LineUps[1]),
            ("$goals0", match.Goals[0]), ("$goals1", match.Goals[1]), ("$kind", match.Kind),
            ("$record", match.Record), ("$kept", keptMatches));
    }

    /// <summary>The message that says how his match has ended, for when he signs in again.</summary>
    internal void KeepResult(int account, byte[] message)
    {
        lock (gate) Run("INSERT INTO missed (account, result) VALUES ($id, $result)", ("$id", account), ("$result", message));
    }

    /// <summary>Each is given out once.</summary>
    internal List<byte[]> TakeResults(int account)
    {
        lock (gate)
        {
            List<byte[]> results = Read("SELECT result FROM missed WHERE account = $id ORDER BY id",
                row => row.GetFieldValue<byte[]>(0), ("$id", account));
            if (results.Count > 0) RunIfPossible("DELETE FROM missed WHERE account = $id", ("$id", account));
            return results;
        }
    }

    // What the server keeps for itself

    /// <summary>The value of this name; made at the first time.</summary>
    internal byte[] Own(string name, Func<byte[]> make)
    {
        lock (gate)
        {
            if (Read("SELECT value FROM own WHERE name = $name", row => row.GetFieldValue<byte[]>(0), ("$name", name))
                is [var known]) return known;
            byte[] value = make();
            Run("INSERT INTO own VALUES ($name, $value)", ("$name", name), ("$value", value));
            return value;
        }
    }

    void Run(string text, params ReadOnlySpan<(string Name, object Value)> values)
    {
        using SqliteCommand command = Command(text, values);
        command.ExecuteNonQuery();
    }

    /// <summary>For what nobody would miss: a full disk keeps no player out.</summary>
    void RunIfPossible(string text, params ReadOnlySpan<(string Name, object Value)> values)
    {
        try { Run(text, values); }
        catch (SqliteException) { }
    }

    List<T> Read<T>(string text, Func<SqliteDataReader, T> make, params ReadOnlySpan<(string Name, object Value)> values)
    {
        using SqliteCommand command = Command(text, values);
        using SqliteDataReader row = command.ExecuteReader();
        List<T> found = [];
        while (row.Read()) found.Add(make(row));
        return found;
    }

    SqliteCommand Command(string text, ReadOnlySpan<(string Name, object Value)> values)
    {
        SqliteCommand command = connection.CreateCommand();
        command.CommandText = text;
        foreach (var (name, value) in values) command.Parameters.AddWithValue(name, value);
        return command;
    }
}
