namespace LuaFramework;

/// <summary>Textures of shirts and crests: those shipped with the game, else those in a package from an update.</summary>
public sealed partial class PlayerModelManager
{
    public const string TeamLogoAndShirtPath = UpdatePaths.ExtrasFolder;

    Bundle? teamLogoAndShirtAB;

    /// <summary>Whether loading has finished, even if there is no such package.</summary>
    public bool teamLogoAndShirtABLoaded { get; set; }

    public void LoadTeamLogoAndShirtAB()
    {
        if (AppConst.DebugMode) teamLogoAndShirtABLoaded = true;
        else Run(OnLoadAB());
    }

    IEnumerator<Wait> OnLoadAB()
    {
        if (teamLogoAndShirtAB == null && ResManager is { } resources)
            yield return Run(
                resources.LoadAssetBundleAsync(TeamLogoAndShirtPath.ToLowerInvariant() + AppConst.ExtName,
                    bundle => teamLogoAndShirtAB = bundle));
        teamLogoAndShirtABLoaded = true;
    }

    public Texture? GetTeamShirtorLogo(string path, string fullName) =>
        Assets.Has<Texture>(path)
            ? Assets.Load<Texture>(path) : teamLogoAndShirtAB?.Find<Texture>(Path.GetFileNameWithoutExtension(fullName));

    public object? LoadGoFromHotFixAB(string fullName) => teamLogoAndShirtAB?.Find(Path.GetFileNameWithoutExtension(fullName));

    void ReleaseTeamLogoAndShirtAB()
    {
        teamLogoAndShirtABLoaded = false;
        if (teamLogoAndShirtAB != null) ResManager?.UnloadAssetBundle(TeamLogoAndShirtPath);
        teamLogoAndShirtAB = null;
    }
}
