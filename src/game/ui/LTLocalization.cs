namespace Game;

/// The words of the game by their keys, from a file of lines "key,text".
public sealed class LTLocalization
{
    const string languageName = "english";

    static LTLocalization? mInstance;

    readonly Dictionary<string, string> textData = new(StringComparer.Ordinal);

    /// Reads the table anew. False without one.
    public static bool Init()
    {
        mInstance = new();
        Text.Words = GetText;
        return Assets.Load<string>("texts/" + languageName) is { } file && mInstance.Read(file);
    }

    public static string GetText(string key)
    {
        if (mInstance == null && !Init()) Log.Error("Error 多语言表尚未初始化 key = " + key); // the texts are not loaded yet
        return mInstance!.textData.TryGetValue(key, out string? text) ? text : "[NoDefine]" + key;
    }

    public static void Clear() => mInstance?.textData.Clear();

    bool Read(string file)
    {
        foreach (string row in file.Split('\n').Skip(1))
        {
            string line = row.TrimEnd('\r').Replace('^', '\n');
            if (line is "" or " ") continue;
            string[] parts = line.Split(',');
            // What comes after a faulty line cannot be trusted.
            if (parts.Length < 2 || !textData.TryAdd(parts[0], parts[1])) break;
        }
        return true;
    }
}
