namespace LuaFramework;

/// Where the game's files are: as they came with the program, and the player's own copy that updates change.
public static class GameFolders
{
    /// With the program, never written to.
    public static string Packaged { get; internal set; } = GameContent.FindFolder();

    /// This player's, where his system keeps such things. Everything in it can be made anew.
    public static string Data { get; internal set; } = Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify),
        "Vela", AppConst.AppName.ToLowerInvariant());
}
