namespace Server.Tests;

/// <summary>Measures the memory of the whole process, so no other tests may run at the same time.</summary>
[CollectionDefinition(nameof(StoreTests), DisableParallelization = true)]
[Collection(nameof(StoreTests))]
public sealed class StoreTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("store").FullName;

    public void Dispose() => Directory.Delete(folder, true);

    /// <summary>Only the owner can read the database: with the key in it, other users of this machine could impersonate the
    /// server. The permissions of an existing file are corrected, too.</summary>
    [Fact]
    public void OtherUsersCannotReadTheServersKey()
    {
        if (OperatingSystem.IsWindows()) return;
        string file = Path.Combine(folder, "store.db");
        File.WriteAllBytes(file, []);
        File.SetUnixFileMode(file, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.OtherRead);
        using Store store = new(file);
        store.GetOrCreate("certificate", () => [1]);
        foreach (string written in Directory.GetFiles(folder))
            Assert.Equal(UnixFileMode.UserRead | UnixFileMode.UserWrite, File.GetUnixFileMode(written));
    }

    /// <summary>A server runs for months, so queries for clubs and friends must not leak any memory.</summary>
    [Fact]
    public void QueriesLeakNoMemory()
    {
        const int times = 40000;
        using Store store = new(Path.Combine(folder, "store.db"));
        for (int i = 0; i < 100; i++) store.LoadClub(1);
        long before = GC.GetTotalMemory(true);
        for (int i = 0; i < times; i++) store.LoadClub(1);
        Assert.InRange((GC.GetTotalMemory(true) - before) / (double)times, double.MinValue, 4);
    }
}
