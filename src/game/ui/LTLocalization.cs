using System.Collections.Frozen;
using System.Runtime.InteropServices;

namespace Game;

/// The words of the game by their keys, in the player's language. Read on the main thread, then only looked up: the match asks from its own.
public static class LTLocalization
{
    const string usual = "english";

    static FrozenDictionary<string, string>? textData;

    /// "english" or "chinese": what the player's system speaks, if the game does.
    public static string languageName { get; set; } = SystemLanguage();

    /// Reads the table anew. False without one.
    public static bool Init()
    {
        Dictionary<string, string> read = new(StringComparer.Ordinal);
        Text.Words = GetText;
        bool found = Read(languageName, read);
        // What nobody has translated yet is said in English.
        if (languageName != usual) found |= Read(usual, read, true);
        textData = read.ToFrozenDictionary(StringComparer.Ordinal);
        return found;
    }

    public static string GetText(string key)
    {
        if (textData == null) Log.Error("Error 多语言表尚未初始化 key = " + key); // the texts are not loaded yet
        return textData != null && textData.TryGetValue(key, out string? text) ? text : "[NoDefine]" + key;
    }

    /// Every key is unknown until the next Init.
    public static void Clear()
    {
        if (textData != null) textData = FrozenDictionary<string, string>.Empty;
    }

    static bool Read(string language, Dictionary<string, string> into, bool onlyMissing = false)
    {
        if (Assets.Load<string>("texts/" + language) is not { } file) return false;
        HashSet<string> own = [];
        int number = 1;
        foreach (string row in file.Split('\n').Skip(1))
        {
            number++;
            string line = row.TrimEnd('\r').Replace('^', '\n');
            if (line is "" or " ") continue;
            string[] parts = line.Split(',');
            if (parts.Length < 2 || !own.Add(parts[0]))
                Log.Error($"多语言表{language}第{number}行报错! {(parts.Length < 2 ? "There is no comma between key and text." : $"\"{parts[0]}\" stands there twice.")}");
            else if (!onlyMissing || !into.ContainsKey(parts[0])) into[parts[0]] = parts[1];
        }
        return true;
    }

    [DllImport("kernel32.dll")] static extern ushort GetUserDefaultUILanguage();

    static string SystemLanguage()
    {
        const int chinese = 4, primary = 0x3ff;
        if (OperatingSystem.IsWindows()) return (GetUserDefaultUILanguage() & primary) == chinese ? "chinese" : usual;
        // The first of them that is set counts.
        string? name = new[] { "LC_ALL", "LC_MESSAGES", "LANG" }.Select(Environment.GetEnvironmentVariable).FirstOrDefault(value => !string.IsNullOrEmpty(value));
        return name?.StartsWith("zh", StringComparison.OrdinalIgnoreCase) == true ? "chinese" : usual;
    }
}
