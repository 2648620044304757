using System.Runtime.CompilerServices;
using Microsoft.Data.Sqlite;

namespace Server;

// Backups: the database is copied once a day. If it is damaged when the server starts, the backup replaces it.
partial class Store
{
    const int maxInactiveDays = 90, maxClubs = 5000;
    static readonly TimeSpan copyInterval = TimeSpan.FromHours(20), upkeepInterval = TimeSpan.FromHours(1),
        checkpointInterval = TimeSpan.FromSeconds(10);

    static readonly Lock copying = new();
    readonly CancellationTokenSource stopping = new();
    Task upkeep = Task.CompletedTask;

    /// <summary>Path of a database's backup, and of a damaged database that has been replaced.</summary>
    internal static string CopyOf(string file) => file + ".before";
    internal static string DamagedOf(string file) => file + ".damaged";

    /// <summary>Opens a database, and checks all of it first. If it is damaged or missing, replaces it by its backup and calls
    /// `report`. Without a backup, creates a new database if `onReset` is set, and otherwise throws an exception with a message
    /// for the server's operator.</summary>
    public static Store Open(string file, Action<string> report, Action? onReset = null)
    {
        string copy = CopyOf(file);
        // A missing or empty database with a backup was lost. Without a backup, this is the first start.
        bool isLost = new FileInfo(file) is not { Exists: true, Length: > 0 } && HasCopy();
        Store? store = isLost ? null : OpenIfWhole(file);
        if (store == null)
        {
            bool hasCopy = isLost || HasCopy();
            if (!hasCopy && onReset == null)
                throw new InvalidDataException(
                    $"{file} is damaged, and there is no copy of it. Move it away to start with an empty database.");
            foreach (string part in (string[])["", "-wal", "-shm"])
            {
                File.Delete(DamagedOf(file) + part);
                if (File.Exists(file + part)) File.Move(file + part, DamagedOf(file) + part);
            }
            string replacement = hasCopy ? $"the copy of {File.GetLastWriteTime(copy):yyyy-MM-dd HH:mm}" : "a new one";
            if (hasCopy) File.Copy(copy, file);
            store = new Store(file);
            if (!hasCopy) onReset!();
            report($"{file} was {(isLost ? "missing" : "damaged")} and has been replaced by {replacement}"
                + (isLost ? $", {Path.GetFileName(copy)}." : $". It is kept as {Path.GetFileName(DamagedOf(file))}."));
        }
        store.upkeep = Task.WhenAll(Task.Run(() => store.RunUpkeep(file, report)), Task.Run(() => store.RunCheckpoints(file)));
        return store;

        bool HasCopy() => File.Exists(copy) && IsWhole(copy);
    }

    static Store? OpenIfWhole(string file)
    {
        Store? store = null;
        try
        {
            store = new Store(file);
            if (store.Read("PRAGMA quick_check(1)", row => row.GetString(0)) is ["ok"]) return store;
        }
        catch (SqliteException fault) when (IsDamage(fault)) { }
        store?.Dispose();
        return null;
    }

    static bool IsWhole(string copy)
    {
        try
        {
            using SqliteConnection connection = Connect(copy, SqliteOpenMode.ReadOnly);
            using SqliteCommand check = connection.CreateCommand();
            check.CommandText = "PRAGMA quick_check(1)";
            return check.ExecuteScalar() is "ok";
        }
        catch (SqliteException) { return false; }
    }

    static bool IsDamage(SqliteException fault)
    {
        const int corrupt = 11, notADatabase = 26;
        return fault.SqliteErrorCode is corrupt or notADatabase;
    }

    static SqliteConnection Connect(string file, SqliteOpenMode mode)
    {
        SqliteConnectionStringBuilder settings = new() { DataSource = file, Pooling = false, Mode = mode };
        SqliteConnection made = new(settings.ToString());
        made.Open();
        return made;
    }

    async Task RunUpkeep(string file, Action<string> report)
    {
        while (!stopping.IsCancellationRequested)
        {
            try
            {
                DeleteInactive(maxInactiveDays);
                DeleteExcess(maxClubs);
                // The copy can have a time in the future, if the clock was wrong. `Duration` makes the difference positive.
                if ((DateTime.UtcNow - File.GetLastWriteTimeUtc(CopyOf(file))).Duration() > copyInterval) Copy(file);
            }
            catch (Exception fault) when (fault is SqliteException or IOException or UnauthorizedAccessException)
            {
                report($"{file} could not be copied: {fault.Message}");
            }
            await Pause(upkeepInterval);
        }
    }

    /// <summary>Regularly moves saved data from SQLite's write-ahead log to the database. Otherwise a player's sign-in would have
    /// to do it now and then, which takes long on a slow disk.</summary>
    async Task RunCheckpoints(string file)
    {
        while (!stopping.IsCancellationRequested)
        {
            await Pause(checkpointInterval);
            try
            {
                using SqliteConnection connection = Connect(file, SqliteOpenMode.ReadWrite);
                using SqliteCommand command = connection.CreateCommand();
                command.CommandText = "PRAGMA wal_checkpoint(PASSIVE)";
                command.ExecuteNonQuery();
            }
            // The data stays in the log until the next attempt. If the disk is at fault, the next save reports it.
            catch (SqliteException) { }
        }
    }

    /// <summary>Waits for `time`, or until the server ends.</summary>
    ConfiguredTaskAwaitable Pause(TimeSpan time) =>
        Task.Delay(time, stopping.Token).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);

    /// <summary>Replaces the backup by a new copy of the database. Uses a connection of its own, so that other database calls
    /// need not wait.</summary>
    internal static void Copy(string file)
    {
        using Lock.Scope copyLock = copying.EnterScope();
        string newCopy = CopyOf(file) + "-new";
        File.Delete(newCopy);
        if (!OperatingSystem.IsWindows()) MakePrivate(newCopy);
        using (SqliteConnection connection = Connect(file, SqliteOpenMode.ReadOnly))
        using (SqliteCommand command = connection.CreateCommand())
        {
            command.CommandText = "VACUUM INTO $to";
            command.Parameters.AddWithValue("$to", newCopy);
            command.ExecuteNonQuery();
        }
        File.Move(newCopy, CopyOf(file), true);
    }
}
