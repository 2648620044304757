namespace LuaFramework;

/// <summary>The folders with the game's files: those shipped with the program, and the user's copy, which updates
/// modify.</summary>
public static class GameFolders
{
    /// <summary>Shipped with the program. Read-only.</summary>
    public static string Packaged { get; internal set; } = GameContent.FindFolder();

    /// <summary>The user's copy, in the system's folder for application data. Everything in it can be recreated.</summary>
    public static string Data { get; internal set; } = Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify),
        "Vela", AppConst.AppName.ToLowerInvariant());

    /// <summary>Runs `work`, which uses files. Returns the error message, or null if it has succeeded.</summary>
    internal static string? TryFileWork(Action work)
    {
        try
        {
            work();
            return null;
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or InvalidDataException)
        {
            return fault.Message;
        }
    }
}
