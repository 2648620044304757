using System.Text.Json.Nodes;

namespace Server.Tests;

/// <summary>What the server stores, whatever happens to its clock and disk.</summary>
[Collection(nameof(AttackTests))]
public sealed class DatabaseTests : ServerTest
{
    /// <summary>Regression: after the clock had been months ahead for an hour, all players without friends were
    /// deleted.</summary>
    [Fact]
    public void InactiveAccountsAreDeletedWhateverTheClockSays()
    {
        const int day = 24 * 60 * 60;
        using Store store = new(Path.Combine(folder, "store.db"));
        Account[] all = [.. Enumerable.Range(0, 4).Select(i => Visit(i, 1000 * day))];
        store.AddFriend(all[1].Id, all[2].Id);
        store.SaveClub(all[0].Id, 1, "{}", "", 0);
        foreach (int today in (int[])[1001, 1400, 0, 1002, 9000, 1003])
        {
            Visit(9, today * day);
            store.DeleteInactive(7);
            Assert.All(all, account => Assert.NotNull(store.FindByCode(account.Code)));
        }
        for (int today = 1004; today < 1012; today++) Visit(9, today * day);
        store.DeleteInactive(7);
        Assert.Equal([false, true, true, false], all.Select(account => store.FindByCode(account.Code) != null));
        Assert.Null(store.LoadClub(all[0].Id));

        Account Visit(int secret, long now) => store.SignIn([(byte)secret], () => true, now)!;
    }

    /// <summary>Matches that do not count are only kept up to a limit: a person with two accounts could produce any number of
    /// them.</summary>
    [Fact]
    public void DesyncedMatchesAreNotKeptForEver()
    {
        string file = Path.Combine(folder, "store.db");
        using (Store store = new(file))
            for (int i = 0; i < 500; i++)
                store.AddMatch(new([1, 2], 1, 1, ["", ""], [0, 0], i % 2 == 0 || i < 20 ? "differs" : "played", []));
        Assert.Equal("200 200", RunQuery(file, "SELECT sum(kind = 'differs') || ' ' || sum(kind = 'played') FROM match"));
    }

    /// <summary>Regression: an attacker's first account stayed silent, while the second one gave up each match after a second.
    /// That made six results a second that were never delivered, but stored.</summary>
    [Fact]
    public void UndeliveredResultsAreNotKeptForEver()
    {
        using Store store = new(Path.Combine(folder, "store.db"));
        int user = store.SignIn(new byte[32], () => true)!.Id;
        for (byte i = 0; i < 100; i++) store.SaveResult(user, [i]);
        Assert.Equal(Enumerable.Range(80, 20), store.GetResults(user).Select(result => (int)result.Message[0]));
    }

    /// <summary>Regression: if the clock was years ahead when a friend request was declined, no new one could be sent for
    /// years.</summary>
    [Fact]
    public void RefusalsLastForADayWhateverTheClockSaid()
    {
        string file = Path.Combine(folder, "store.db");
        using Store store = new(file);
        Account[] both = [.. Enumerable.Range(0, 2).Select(i => store.SignIn([(byte)i], () => true)!)];
        store.AddFriend(both[0].Id, both[1].Id);
        store.RemoveFriend(both[1].Id, both[0].Id);
        Assert.True(store.HasDeclined(both[1].Id, both[0].Id));
        RunQuery(file, "UPDATE refused SET since = since + 1000000");
        Assert.False(store.HasDeclined(both[1].Id, both[0].Id));
        store.DeleteExcess(1);
        Assert.Equal("0", RunQuery(file, "SELECT count(*) FROM refused"));
    }

    /// <summary>Regression: if the database was missing, or empty after a power failure, the server created a new one, which soon
    /// replaced the backup, too.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void ALostDatabaseIsRestoredFromItsBackup(bool isEmpty)
    {
        string file = Path.Combine(folder, "store.db");
        using (Store store = new(file)) store.SaveClub(store.SignIn([1], () => true)!.Id, 1, "{}", "Redmoor", 0);
        Store.Copy(file);
        foreach (string part in (string[])["-wal", "-shm", ""]) File.Delete(file + part);
        if (isEmpty) File.Create(file).Dispose();
        List<string> log = [];
        using Store next = Store.Open(file, log.Add);
        Assert.Contains("missing", Assert.Single(log));
        Assert.Equal("Redmoor", next.SignIn([1], () => false)?.Name);
    }

    /// <summary>Regression: with a damaged database, the server crashed, or ran and refused everybody. As the database also
    /// contains the server's key, friends no longer recognised the server.</summary>
    [Theory, InlineData(0), InlineData(8192)]
    public async Task ADamagedDatabaseIsReplacedByItsBackup(int from)
    {
        using TestClient ann = TestClient.New(server);
        ann.Send(MessageId.SaveClub, new() { ["rev"] = 1, ["club"] = new JsonObject { ["name"] = "Redmoor" } });
        ann.Wait(MessageId.SaveClub);
        string file = Options.DataFile;
        Store.Copy(file);
        Assert.True(OperatingSystem.IsWindows()
            || File.GetUnixFileMode(Store.CopyOf(file)) == (UnixFileMode.UserRead | UnixFileMode.UserWrite));
        int port = server.Port;
        await server.DisposeAsync();
        Damage(file);
        List<string> log = [];
        server = (await GameServer.Start(Options with { Port = port, Log = log.Add }))!;
        Assert.Contains("damaged", Assert.Single(log));
        ann.SignIn();
        ann.Send(MessageId.LoadClub, []);
        Assert.Equal("Redmoor", ann.Wait(MessageId.LoadClub).GetProperty("club").Text("name", 40));

        // Without a backup, the server reports the problem in one sentence and leaves the file alone.
        await server.DisposeAsync();
        File.Delete(Store.CopyOf(file));
        Damage(file);
        byte[] left = await File.ReadAllBytesAsync(file);
        var fault = await Assert.ThrowsAsync<InvalidDataException>(() => GameServer.Start(Options with { Port = port }));
        Assert.Contains(file, fault.Message);
        Assert.Equal(left, await File.ReadAllBytesAsync(file));

        // The local server of a game moves the damaged database away, and creates a new one.
        int resetCount = 0;
        server = (await GameServer.Start(Options with { Port = port, OnDatabaseReset = () => resetCount++ }))!;
        Assert.Equal(1, resetCount);
        Assert.Equal(left, await File.ReadAllBytesAsync(Store.DamagedOf(file)));
        using TestClient ben = TestClient.New(server);

        void Damage(string file)
        {
            using FileStream data = File.OpenWrite(file);
            data.Position = from;
            data.Write([.. Enumerable.Repeat((byte)0xAB, (int)Math.Min(20000, data.Length - from))]);
        }
    }
}
