using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>Packages of panels and bundles of files.</summary>
public sealed class PackageTests : HeadlessGameTest
{
    readonly AtlasManager atlases;
    readonly ResourceManager resources;

    public PackageTests()
    {
        resources = AppFacade.Instance.AddManager<ResourceManager>("ResourceManager");
        resources.Initialize();
        atlases = AppFacade.Instance.AddManager<AtlasManager>("AtalsManager");
        App.Tick();
    }

    [Fact]
    public void APackageStaysLoadedAsLongAsItIsUsed()
    {
        atlases.AddToSet("EnterBattleLoad", "Pause", "Pause");
        atlases.AddToSet("EnterBattleLoad", "Finish", "Finish");
        atlases.AddToSet("EnterMainDel", "Pause", "Pause");
        atlases.AddToSet("EnterMainDel", "Finish", "Finish");
        atlases.AddToSet("Stay", "Finish", "Finish");
        atlases.LoadSceneAtlas(SceneAtlas.EnterBattleLoad, 30, 46, 2);
        while (!atlases.AtalsLoaded) App.Tick();
        Assert.True(atlases.AddPackage("Finish", "Finish", "FinishPanel"));
        Assert.False(atlases.AddPackage("Nowhere", "Nowhere", "FinishPanel"));
        atlases.UnLoadAtlas(SceneAtlas.EnterMainDel);
        WaitSeconds(0.2);
        Assert.Equal(["Finish"], atlases.Packages.Keys);
        Assert.Equal(["finish.zip"], resources.Bundles.Where(bundle => bundle.Value != null).Select(bundle => bundle.Key));
        atlases.RemoveAltalsPackage("Finish", "Finish", "FinishPanel", true);
        Assert.Equal(["Finish"], atlases.Packages.Keys);
        atlases.UnLoadAtlas(SceneAtlas.Stay);
        WaitSeconds(0.2);
        Assert.Empty(atlases.Packages);
        // At the end of a match, the package of the result panel stays loaded when the panel closes; otherwise, it does not.
        atlases.AddToSet("BattleFinishStay", "Result", "Result");
        foreach (bool ends in (bool[])[true, false])
        {
            Assert.True(atlases.AddPackage("Result", "Result", "ResultPanel"));
            if (ends) atlases.AddBattleFinishStayToStay();
            atlases.RemoveAltalsPackage("Result", "Result", "ResultPanel", true);
            atlases.RemoveBattleFinishStayToStay();
            Assert.Equal(ends, atlases.Packages.ContainsKey("Result"));
            atlases.RemoveAltalsPackage("Result", "Result", "AtlasManager", false);
        }
        Assert.DoesNotContain(resources.Bundles, bundle => bundle.Value != null);
    }

    /// <summary>If the connection is lost while a match loads, the next match can still be loaded.</summary>
    [Fact]
    public void ACancelledLoadDoesNotBlockTheNextOne()
    {
        const string large = "SceneBattlePrefab";
        Component first = new Node("first").Add<Speaker>();
        first.Run(resources.LoadAssetBundleAsync(large, _ => { }));
        Assert.Empty(resources.Bundles);
        first.Destroy();
        Bundle? loaded = null;
        resources.Run(resources.LoadAssetBundleAsync(large, bundle => loaded = bundle));
        Ticks(5000, () => loaded != null);
        Assert.NotNull(loaded);
    }
}
