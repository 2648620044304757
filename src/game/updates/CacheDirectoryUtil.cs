namespace LuaFramework;

/// <summary>A disk cache for texts that can be downloaded again, with one entry for each kind.</summary>
public static class CacheDirectoryUtil
{
    public static string PersistentRoot => Path.GetDirectoryName(GameFolders.Data.TrimEnd('/'))! + "/";
    /// <summary>The folder for newer versions of the program.</summary>
    public static string FootballFolder => PersistentRoot + "football";

    public static string CacheFolder(string kind)
    {
        string folder = $"{PersistentRoot}cache/{kind}/";
        Directory.CreateDirectory(folder);
        return folder;
    }

    public static string CacheFilePath(string kind, string entry) => $"{CacheFolder(kind)}{entry}.json";

    /// <summary>Deletes the files in a folder, but not its subfolders.</summary>
    public static bool ClearFolder(string folder) => Try(() =>
    {
        foreach (string file in ListFileNames(folder)) File.Delete(Path.Combine(folder, file));
    });

    /// <summary>Saves a text, replacing the previous entry of this kind. Returns false if that fails.</summary>
    public static bool WriteCache(string kind, string path, string text) =>
        ClearFolder(CacheFolder(kind)) && Try(() => File.WriteAllText(path, text));

    /// <summary>Returns the server's response and caches it. If there is none, returns the cached text, or null if that does not
    /// exist either.</summary>
    public static async Task<string?> GetResponseOrCached(string kind, string entry, Task<string> response)
    {
        string file = CacheFilePath(kind, entry);
        try
        {
            string text = await response;
            if (text != "") WriteCache(kind, file, text);
            return text;
        }
        catch (Exception fault) when (fault is HttpRequestException or OperationCanceledException)
        {
            Log.Info($"{kind}: {fault.Message}");
            return File.Exists(file) ? ReadText(file) : null;
        }
    }

    public static string ReadText(string path) => File.ReadAllText(path);

    public static string[] ListFileNames(string folder) =>
        [.. Directory.EnumerateFiles(folder).Select(file => Path.GetFileName(file))];

    static bool Try(Action work)
    {
        try
        {
            work();
            return true;
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException) { return false; }
    }
}
