namespace Server.Tests;

/// The memory of the whole process is measured here: nothing else runs beside it.
[CollectionDefinition(nameof(StoreTests), DisableParallelization = true)]
[Collection(nameof(StoreTests))]
public sealed class StoreTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("store").FullName;

    public void Dispose() => Directory.Delete(folder, true);

    /// A server runs for months, and is asked for clubs and friends all the time.
    [Fact]
    public void AskingTheStoreLeavesNothingBehind()
    {
        const int times = 40000;
        using Store store = new(Path.Combine(folder, "store.db"));
        for (int i = 0; i < 100; i++) store.LoadClub(1);
        long before = GC.GetTotalMemory(true);
        for (int i = 0; i < times; i++) store.LoadClub(1);
        Assert.InRange((GC.GetTotalMemory(true) - before) / (double)times, double.MinValue, 4);
    }
}
