namespace LuaFramework;

/// <summary>Where the game's files are: as they came with the program, and the player's own copy that updates change.</summary>
public static class GameFolders
{
    /// <summary>With the program, never written to.</summary>
    public static string Packaged { get; internal set; } = GameContent.FindFolder();

    /// <summary>This player's, where his system keeps such things. Everything in it can be made anew.</summary>
    public static string Data { get; internal set; } = Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify),
        "Vela", AppConst.AppName.ToLowerInvariant());
}
