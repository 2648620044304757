namespace Content.Tests;

public sealed class KitBuildTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("kits").FullName;

    public void Dispose() => Directory.Delete(folder, true);

    [Fact]
    public void ShirtsWithoutAKitAreReported()
    {
        string table = Path.Combine(folder, "TeamShirt.txt");
        File.WriteAllText(table, "every SelectType=yes\nID ShirtType KeeperType\n1 shirt_blue keeper_red\n");
        ContentException fault = Assert.Throws<ContentException>(() => KitBuild.CheckKits(table, ["shirt_blue"]));
        Assert.Equal("tables/TeamShirt.txt: kits/kits.txt has no keeper_red", fault.Message);
    }
}
