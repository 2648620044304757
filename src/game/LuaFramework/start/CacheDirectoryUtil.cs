namespace LuaFramework;

/// <summary>Texts that can be had again, kept for a while: one for each kind.</summary>
public static class CacheDirectoryUtil
{
    public static string PersistentRoot => Path.GetDirectoryName(GameFolders.Data.TrimEnd('/'))! + "/";
    public static string FootballFolder => PersistentRoot + "football";

    public static string CacheFolder(string kind)
    {
        string folder = $"{PersistentRoot}cache/{kind}/";
        Directory.CreateDirectory(folder);
        return folder;
    }

    public static string CacheFilePath(string kind, string entry) => $"{CacheFolder(kind)}{entry}.json";

    /// <summary>The folders in it stay.</summary>
    public static bool ClearFolder(string folder) => Try(() =>
    {
        foreach (string file in Directory.EnumerateFiles(folder)) File.Delete(file);
    });

    /// <summary>What was kept of this kind before is gone.</summary>
    public static bool WriteCache(string kind, string path, string text) =>
        ClearFolder(CacheFolder(kind)) && Try(() => File.WriteAllText(path, text));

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
