using System.Collections.Frozen;
using System.Runtime.InteropServices;

namespace Game;

/// <summary>The words of the game by their keys, in the player's language. Read on the main thread, then only looked up:
/// the match asks from its own.</summary>
public static class LTLocalization
{
    const string usual = "english";

    static FrozenDictionary<string, string>? textData;

    /// <summary>"english" or "chinese": what the player's system speaks, if the game does.</summary>
    public static string languageName { get; set; } = SystemLanguage();

    const string chosenKey = AppConst.AppPrefix + "Language";

    /// <summary>What the player wants to read from the next start on.</summary>
    public static string Chosen { get => Settings.Get(chosenKey, languageName); set => Settings.Set(chosenKey, value); }

    /// <summary>Reads the table anew. False without one.</summary>
    public static bool Init()
    {
        Text.Words = GetText;
        if (Settings.Has(chosenKey)) languageName = Chosen;
        Dictionary<string, string> read = new(StringComparer.Ordinal);
        // What nobody has translated yet is said in English.
        foreach (string language in new[] { usual, languageName }.Distinct())
            if (Assets.Load<string>("texts/" + language) is { } file)
                foreach (var (key, text) in Read(language, file)) read[key] = text;
        textData = read.ToFrozenDictionary(StringComparer.Ordinal);
        return read.Count > 0;
    }

    public static string GetText(string key)
    {
        // The match asks from its own thread: reading the table is not its business.
        if (textData == null && !(App.IsMainThread && Init())) Log.Error("Error 多语言表尚未初始化 key = " + key); // not loaded yet
        return textData != null && textData.TryGetValue(key, out string? text) ? text : "[NoDefine]" + key;
    }

    /// <summary>A sentence of a script or a story: as it stands there, or as the player's language has it.</summary>
    public static string Say(string sentence) => textData?.GetValueOrDefault(sentence) ?? sentence;

    /// <summary>What a server says to everybody stands there in English, below a line of dashes in Chinese: the player's half of
    /// it.</summary>
    public static string Half(string text) =>
        text.ReplaceLineEndings("\n").Split("\n----\n") is [string first, string second]
            ? (languageName == usual ? first : second).Trim() : text;

    /// <summary>Every key is unknown until the next Init.</summary>
    public static void Clear()
    {
        if (textData != null) textData = FrozenDictionary<string, string>.Empty;
    }

    /// <summary>A comma ends the text, so the file writes ";" for it. A faulty line is told and left out;
    /// of two with one key the first counts.</summary>
    internal static Dictionary<string, string> Read(string language, string file)
    {
        Dictionary<string, string> read = new(StringComparer.Ordinal);
        int number = 1;
        foreach (string row in file.Split('\n').Skip(1))
        {
            number++;
            string line = ConfigMgr.NewLineHandle(row.TrimEnd('\r'));
            if (line is "" or " ") continue;
            string[] parts = line.Split(',');
            string? fault = parts.Length < 2 ? "There is no comma between key and text."
                : read.TryAdd(parts[0], parts[1].Replace(';', ',')) ? null : $"\"{parts[0]}\" stands there twice.";
            if (fault != null) Log.Error($"多语言表{language}第{number}行报错! {fault}"); // a faulty line in the texts of a language
        }
        return read;
    }

    [DllImport("kernel32.dll")] static extern ushort GetUserDefaultUILanguage();

    static string SystemLanguage()
    {
        const int chinese = 4, primary = 0x3ff;
        if (OperatingSystem.IsWindows()) return (GetUserDefaultUILanguage() & primary) == chinese ? "chinese" : usual;
        // The first of them that is set counts.
        string? name = new[] { "LC_ALL", "LC_MESSAGES", "LANG" }.Select(Environment.GetEnvironmentVariable)
            .FirstOrDefault(value => !string.IsNullOrEmpty(value));
        return name?.StartsWith("zh", StringComparison.OrdinalIgnoreCase) == true ? "chinese" : usual;
    }
}
