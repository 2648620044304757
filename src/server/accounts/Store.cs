using System.Runtime.Versioning;
using System.Text.Json;
using System.Text.Json.Nodes;
using Microsoft.Data.Sqlite;

namespace Server;

public sealed record Account(int Id, string Code, string Name, int Crest)
{
    /// <summary>Returns what an opponent is told about this player.</summary>
    internal JsonObject Describe() => new() { ["user"] = Id, ["name"] = Name, ["crest"] = Crest };
}

/// <summary>A finished match, as it is stored.</summary>
sealed record PlayedMatch(int[] Users, uint Seed, int Define, string[] LineUps, int[] Goals, string Kind, byte[] Record);

/// <summary>A match that waits for the judge. `Goals`: the result that each player has reported; `null`: none.</summary>
sealed record DisputedMatch(Account[] Players, uint Seed, string[] LineUps, bool[] Auto, int[]?[] Goals, string Content,
    byte[] Record);

/// <summary>The server's database: everything that outlives the process, in one SQLite file.</summary>
public sealed partial class Store : IDisposable
{
    const int maxMatches = 200, maxResults = 20;
    // Contents of some tables. refused: declined friend requests. open: matches that wait for the judge. missed: results that a
    // player has not received. keptout: banned accounts. quarrel: opponents with whom a player's matches have diverged. visited:
    // days on which anybody signed in. own: the server's own data, such as its certificate.
    // Saving does not wait for the disk: `RunCheckpoints` moves the data to the database, unless 64 MB are pending.
    const string tables = """
        PRAGMA journal_mode = WAL;
        PRAGMA synchronous = NORMAL;
        PRAGMA wal_autocheckpoint = 16000;
        PRAGMA foreign_keys = ON;
        CREATE TABLE IF NOT EXISTS account (id INTEGER PRIMARY KEY, secret BLOB NOT NULL UNIQUE, code TEXT NOT NULL UNIQUE,
            name TEXT NOT NULL DEFAULT '', crest INTEGER NOT NULL DEFAULT 0, seen INTEGER NOT NULL);
        CREATE TABLE IF NOT EXISTS club (account INTEGER PRIMARY KEY REFERENCES account, rev INTEGER NOT NULL,
            data TEXT NOT NULL);
        CREATE TABLE IF NOT EXISTS friend (account INTEGER NOT NULL REFERENCES account,
            friend INTEGER NOT NULL REFERENCES account, PRIMARY KEY (account, friend)) WITHOUT ROWID;
        CREATE INDEX IF NOT EXISTS asked ON friend (friend);
        CREATE TABLE IF NOT EXISTS refused (account INTEGER NOT NULL, asker INTEGER NOT NULL, since INTEGER NOT NULL,
            PRIMARY KEY (account, asker)) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS match (id INTEGER PRIMARY KEY AUTOINCREMENT, side0 INTEGER NOT NULL,
            side1 INTEGER NOT NULL, seed INTEGER NOT NULL, define INTEGER NOT NULL, lineup0 TEXT NOT NULL,
            lineup1 TEXT NOT NULL, goals0 INTEGER NOT NULL, goals1 INTEGER NOT NULL, kind TEXT NOT NULL,
            record BLOB NOT NULL);
        CREATE TABLE IF NOT EXISTS open (seed INTEGER PRIMARY KEY, match BLOB NOT NULL);
        CREATE TABLE IF NOT EXISTS missed (id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES account,
            result BLOB NOT NULL);
        CREATE TABLE IF NOT EXISTS keptout (account INTEGER PRIMARY KEY REFERENCES account);
        CREATE TABLE IF NOT EXISTS quarrel (account INTEGER NOT NULL REFERENCES account, rival INTEGER NOT NULL
            REFERENCES account, PRIMARY KEY (account, rival)) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS visited (id INTEGER PRIMARY KEY, day INTEGER NOT NULL UNIQUE);
        CREATE TABLE IF NOT EXISTS own (name TEXT PRIMARY KEY, value BLOB NOT NULL);
        """;

    const int secondsPerDay = 24 * 60 * 60;
    /// <summary>SQL condition: a friend request was declined less than a day ago, and so blocks new ones. The stored time may be
    /// in the future, if the clock was wrong.</summary>
    const string isRecent = "abs(since - $now) < 86400";

    readonly Lock gate = new();
    readonly SqliteConnection connection;
    /// <summary>Days since 1970, by this computer's clock.</summary>
    long today;
    /// <summary>IDs of players whose visit has already been stored today.</summary>
    readonly HashSet<int> seenToday = [];

    public Store(string file)
    {
        if (Path.GetDirectoryName(file) is { Length: > 0 } folder) Directory.CreateDirectory(folder);
        if (!OperatingSystem.IsWindows()) MakePrivate(file);
        connection = new SqliteConnection(new SqliteConnectionStringBuilder { DataSource = file, Pooling = false }.ToString());
        try
        {
            connection.Open();
            Run(tables);
        }
        // The file is damaged, or not a database of ours.
        catch
        {
            connection.Dispose();
            throw;
        }
    }

    /// <summary>Makes the file inaccessible to other users of this machine, as it contains the server's private key. SQLite's
    /// additional files get the same permissions.</summary>
    [UnsupportedOSPlatform("windows")]
    static void MakePrivate(string file)
    {
        const UnixFileMode ownerOnly = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        new FileStream(file, new FileStreamOptions
        {
            Mode = FileMode.OpenOrCreate, Access = FileAccess.ReadWrite, Share = FileShare.ReadWrite, UnixCreateMode = ownerOnly,
        }).Dispose();
        if (File.GetUnixFileMode(file) != ownerOnly) File.SetUnixFileMode(file, ownerOnly);
    }

    static long Now => DateTimeOffset.UtcNow.ToUnixTimeSeconds();

    public void Dispose()
    {
        stopping.Cancel();
        upkeep.Wait();
        lock (gate) connection.Dispose();
    }

    // Accounts

    /// <summary>Returns the account with this secret. If there is none, creates one, unless `canCreate` returns false. `secret`:
    /// the hash of a secret that only the player's computer knows.</summary>
    public Account? SignIn(byte[] secret, Func<bool> canCreate) =>
        SignIn(secret, canCreate, Now);

    internal Account? SignIn(byte[] secret, Func<bool> canCreate, long now)
    {
        lock (gate)
        {
            if (now / secondsPerDay != today)
            {
                today = now / secondsPerDay;
                seenToday.Clear();
                TryRun("INSERT OR REPLACE INTO visited (day) VALUES ($day)", ("$day", today));
            }
            while (true)
            {
                if (ReadAccount("secret = $key", secret) is { } known)
                {
                    if (seenToday.Add(known.Id))
                        TryRun("UPDATE account SET seen = $now WHERE id = $id", ("$now", now), ("$id", known.Id));
                    return known;
                }
                if (!canCreate()) return null;
                string code = System.Security.Cryptography.RandomNumberGenerator.GetString(ServerFingerprint.Alphabet, 6);
                Run("INSERT OR IGNORE INTO account (secret, code, seen) VALUES ($secret, $code, $now)",
                    ("$secret", secret), ("$code", code), ("$now", now));
            }
        }
    }

    public Account? FindByCode(string code)
    {
        lock (gate) return ReadAccount("code = $key", code.Trim().ToUpperInvariant());
    }

    Account? ReadAccount(string condition, object key) =>
        Read($"SELECT id, code, name, crest FROM account WHERE {condition}", ToAccount, ("$key", key)).FirstOrDefault();

    static Account ToAccount(SqliteDataReader row) => new(row.GetInt32(0), row.GetString(1), row.GetString(2), row.GetInt32(3));

    // Clubs

    public (long Rev, string Data)? LoadClub(int account)
    {
        lock (gate)
            return Read("SELECT rev, data FROM club WHERE account = $id",
                row => ((long, string)?)(row.GetInt64(0), row.GetString(1)), ("$id", account)).FirstOrDefault();
    }

    /// <summary>Saves a club, and returns `null`. If the stored one is as new or newer, returns that instead.</summary>
    public (long Rev, string Data)? SaveClub(int account, long rev, string data, string name, int crest)
    {
        lock (gate)
        {
            if (Count("club WHERE account = $id AND rev >= $rev", ("$id", account), ("$rev", rev)) > 0) return LoadClub(account);
            Run("""
                INSERT INTO club VALUES ($id, $rev, $data) ON CONFLICT (account) DO UPDATE SET rev = $rev, data = $data;
                UPDATE account SET name = $name, crest = $crest WHERE id = $id
                """, ("$id", account), ("$rev", rev), ("$data", data), ("$name", name), ("$crest", crest));
            return null;
        }
    }

    /// <summary>Bans a player, on behalf of the server's operator.</summary>
    internal void Ban(int account)
    {
        lock (gate) Run("INSERT OR IGNORE INTO keptout VALUES ($id)", ("$id", account));
    }

    internal bool IsBanned(int account)
    {
        lock (gate) return Count("keptout WHERE account = $id", ("$id", account)) > 0;
    }

    /// <summary>Lifts a ban. Returns false if no player with this code is banned.</summary>
    internal bool Unban(string code)
    {
        lock (gate)
        {
            if (FindByCode(code) is not { } account || !IsBanned(account.Id)) return false;
            Run("DELETE FROM keptout WHERE account = $id", ("$id", account.Id));
            return true;
        }
    }

    /// <summary>Deletes accounts that have been inactive for `days` days, unless they are banned or connected to others by
    /// friendships or matches. Only counts days on which anybody signed in, so that a wrong clock cannot make all accounts look
    /// inactive. The players' own computers still have their clubs.</summary>
    internal void DeleteInactive(int days)
    {
        const string lastDays = "(SELECT day FROM visited ORDER BY id DESC LIMIT $days)", inactive = """
            (SELECT id FROM account WHERE seen < $then AND id NOT IN (SELECT account FROM friend UNION SELECT friend FROM friend
            UNION SELECT side0 FROM match UNION SELECT side1 FROM match UNION SELECT account FROM keptout
            UNION SELECT account FROM quarrel UNION SELECT rival FROM quarrel))
            """;
        lock (gate)
        {
            if (Count(lastDays, ("$days", days)) < days) return;
            long oldestDay = Read($"SELECT min(day) FROM {lastDays}", row => row.GetInt64(0), ("$days", days))[0] * secondsPerDay;
            Run($"DELETE FROM club WHERE account IN {inactive}; DELETE FROM missed WHERE account IN {inactive}; "
                + $"DELETE FROM account WHERE id IN {inactive}", ("$then", oldestDay));
        }
    }

    /// <summary>Deletes the clubs of the newest accounts if there are more than `maxClubs`, so that the database cannot grow
    /// without limit. Their players still have a copy. Also deletes friend requests that were declined more than a day
    /// ago.</summary>
    internal void DeleteExcess(int maxClubs)
    {
        lock (gate)
            Run("DELETE FROM club WHERE account IN (SELECT account FROM club ORDER BY account LIMIT -1 OFFSET $clubs); "
                + $"DELETE FROM refused WHERE NOT {isRecent}", ("$clubs", maxClubs), ("$now", Now));
    }

    // Friends. Each row is a friend request; two players are friends if there is one in each direction.

    public void AddFriend(int account, int friend)
    {
        lock (gate) Run("INSERT OR IGNORE INTO friend VALUES ($a, $b)", ("$a", account), ("$b", friend));
    }

    /// <summary>Ends a friendship, or declines a friend request, which blocks new ones for a day.</summary>
    public void RemoveFriend(int account, int friend)
    {
        lock (gate)
        {
            if (HasRequested(friend, account) && !HasRequested(account, friend))
                Run("INSERT OR REPLACE INTO refused VALUES ($a, $b, $now)", ("$a", account), ("$b", friend),
                    ("$now", Now));
            Run("DELETE FROM friend WHERE account = $a AND friend = $b OR account = $b AND friend = $a",
                ("$a", account), ("$b", friend));
        }
    }

    internal bool HasDeclined(int account, int asker)
    {
        lock (gate)
            return Count($"refused WHERE account = $a AND asker = $b AND {isRecent}", ("$a", account), ("$b", asker),
                ("$now", Now)) > 0;
    }

    public bool HasRequested(int account, int friend)
    {
        lock (gate) return Count("friend WHERE account = $a AND friend = $b", ("$a", account), ("$b", friend)) > 0;
    }

    public bool AreFriends(int account, int other)
    {
        lock (gate) return HasRequested(account, other) && HasRequested(other, account);
    }

    public List<Account> GetFriends(int account) => ReadFriends(account, "IN");

    /// <summary>Returns the players whose friend requests are not answered yet.</summary>
    public List<Account> GetFriendRequests(int account) => ReadFriends(account, "NOT IN");

    List<Account> ReadFriends(int account, string membership)
    {
        lock (gate)
            return Read("SELECT id, code, name, crest FROM account JOIN friend ON friend.account = account.id "
                + $"WHERE friend.friend = $id AND account.id {membership} (SELECT friend FROM friend WHERE account = $id) "
                + "ORDER BY name, id", ToAccount, ("$id", account));
    }

    // Matches

    /// <summary>Stores a finished match. Only the latest 200 are kept, and the latest 200 in which the clients
    /// disagreed.</summary>
    internal void AddMatch(PlayedMatch match)
    {
        lock (gate) Run("""
            INSERT INTO match (side0, side1, seed, define, lineup0, lineup1, goals0, goals1, kind, record)
                VALUES ($side0, $side1, $seed, $define, $lineup0, $lineup1, $goals0, $goals1, $kind, $record);
            DELETE FROM match WHERE (kind = 'differs') = ($kind = 'differs') AND id <= (SELECT id FROM match
                WHERE (kind = 'differs') = ($kind = 'differs') ORDER BY id DESC LIMIT 1 OFFSET $kept)
            """,
            ("$side0", match.Users[0]), ("$side1", match.Users[1]), ("$seed", match.Seed), ("$define", match.Define),
            ("$lineup0", match.LineUps[0]), ("$lineup1", match.LineUps[1]),
            ("$goals0", match.Goals[0]), ("$goals1", match.Goals[1]), ("$kind", match.Kind),
            ("$record", match.Record), ("$kept", maxMatches));
    }

    internal void SaveDisputed(DisputedMatch match)
    {
        byte[] json = JsonSerializer.SerializeToUtf8Bytes(match);
        lock (gate) TryRun("INSERT OR REPLACE INTO open VALUES ($seed, $match)", ("$seed", match.Seed), ("$match", json));
    }

    /// <summary>Returns the matches that wait for the judge, and deletes them from the database.</summary>
    internal List<DisputedMatch> TakeDisputed()
    {
        lock (gate)
            return Read("DELETE FROM open RETURNING match",
                row => JsonSerializer.Deserialize<DisputedMatch>(row.GetFieldValue<byte[]>(0))!);
    }

    /// <summary>Deletes a match that no longer needs the judge.</summary>
    internal void DeleteDisputed(uint seed)
    {
        lock (gate) TryRun("DELETE FROM open WHERE seed = $seed", ("$seed", seed));
    }

    /// <summary>Stores that the matches of a player and an opponent have diverged. Returns the number of different opponents with
    /// whom this has happened to the player.</summary>
    internal int AddDesync(int account, int rival)
    {
        lock (gate)
        {
            TryRun("INSERT OR IGNORE INTO quarrel VALUES ($id, $rival)", ("$id", account), ("$rival", rival));
            return Count("quarrel WHERE account = $id", ("$id", account));
        }
    }

    /// <summary>Stores the message with the result of a match until the player has received it. Only the latest ones are kept.
    /// Returns its ID.</summary>
    internal long SaveResult(int account, byte[] message)
    {
        lock (gate)
        {
            Run("""
                DELETE FROM missed WHERE id IN
                    (SELECT id FROM missed WHERE account = $id ORDER BY id DESC LIMIT -1 OFFSET $kept)
                """, ("$id", account), ("$kept", maxResults - 1));
            return Read("INSERT INTO missed (account, result) VALUES ($id, $result) RETURNING id", row => row.GetInt64(0),
                ("$id", account), ("$result", message))[0];
        }
    }

    internal List<(long Id, byte[] Message)> GetResults(int account)
    {
        lock (gate)
            return Read("SELECT id, result FROM missed WHERE account = $id ORDER BY id",
                row => (row.GetInt64(0), row.GetFieldValue<byte[]>(1)), ("$id", account));
    }

    /// <summary>Deletes a result that the player has received.</summary>
    internal void DeleteResult(long id)
    {
        lock (gate) TryRun("DELETE FROM missed WHERE id = $id", ("$id", id));
    }

    // The server's own data

    /// <summary>Returns the value with this name, which `make` creates if there is none yet.</summary>
    internal byte[] GetOrCreate(string name, Func<byte[]> make)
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

    void Run(string sql, params ReadOnlySpan<(string Name, object Value)> parameters)
    {
        using SqliteCommand command = Command(sql, parameters);
        command.ExecuteNonQuery();
    }

    /// <summary>Runs an SQL command and ignores errors, for data that is not essential: a full disk must not lock players
    /// out.</summary>
    void TryRun(string sql, params ReadOnlySpan<(string Name, object Value)> parameters)
    {
        try { Run(sql, parameters); }
        catch (SqliteException) { }
    }

    int Count(string rows, params ReadOnlySpan<(string Name, object Value)> parameters) =>
        Read("SELECT count(*) FROM " + rows, row => row.GetInt32(0), parameters)[0];

    List<T> Read<T>(string sql, Func<SqliteDataReader, T> read, params ReadOnlySpan<(string Name, object Value)> parameters)
    {
        using SqliteCommand command = Command(sql, parameters);
        using SqliteDataReader row = command.ExecuteReader();
        List<T> found = [];
        while (row.Read()) found.Add(read(row));
        return found;
    }

    SqliteCommand Command(string sql, ReadOnlySpan<(string Name, object Value)> parameters)
    {
        SqliteCommand command = connection.CreateCommand();
        command.CommandText = sql;
        foreach (var (name, value) in parameters) command.Parameters.AddWithValue(name, value);
        return command;
    }
}
