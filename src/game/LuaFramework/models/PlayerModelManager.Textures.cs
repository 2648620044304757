namespace LuaFramework;

/// Shirts and crests: those that came with the game, then those of a package that was loaded later.
public sealed partial class PlayerModelManager
{
    public const string TeamLogoAndShirtPath = "TeamShirtAndLogoHotFix";

    /// Whether the package has been looked for.
    public bool teamLogoAndShirtABLoaded { get; set; }

    public void LoadTeamLogoAndShirtAB() => teamLogoAndShirtABLoaded = true;

    public Texture? GetTeamShirtorLogo(string path, string fullName) => Assets.Has<Texture>(path) ? Assets.Load<Texture>(path) : null;

    void ReleaseTeamLogoAndShirtAB() => teamLogoAndShirtABLoaded = false;
}
