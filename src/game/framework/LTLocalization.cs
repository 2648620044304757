using System.Collections.Frozen;
using System.Runtime.InteropServices;

namespace Game;

/// <summary>All texts of the game by key, in the user's language. Loaded on the main thread; after that, any thread may read
/// them.</summary>
public static class LTLocalization
{
    const string defaultLanguage = "english";

    static FrozenDictionary<string, string>? textData;

    /// <summary>Current language, "english" or "chinese": the one that the user has chosen, else that of the system, else
    /// English.</summary>
    public static string languageName { get; set; } = GetSystemLanguage();

    const string chosenKey = AppConst.AppPrefix + "Language";

    /// <summary>Language that the user has chosen, which applies from the next start on.</summary>
    public static string Chosen { get => Settings.Get(chosenKey, languageName); set => Settings.Set(chosenKey, value); }

    /// <summary>Loads the texts. Returns false if there are none.</summary>
    public static bool Init()
    {
        Text.Translate = GetText;
        if (Settings.Has(chosenKey)) languageName = Chosen;
        Dictionary<string, string> texts = new(StringComparer.Ordinal);
        // Missing translations fall back to English.
        foreach (string language in new[] { defaultLanguage, languageName }.Distinct())
            if (Assets.Load<string>("texts/" + language) is { } file)
                foreach (var (key, text) in Read(language, file)) texts[key] = text;
        textData = texts.ToFrozenDictionary(StringComparer.Ordinal);
        return texts.Count > 0;
    }

    public static string GetText(string key)
    {
        // The thread of the match also gets here, but must not load texts.
        if (textData == null && !(App.IsMainThread && Init())) Log.Error("Error 多语言表尚未初始化 key = " + key); // not loaded yet
        return textData != null && textData.TryGetValue(key, out string? text) ? text : "[NoDefine]" + key;
    }

    /// <summary>Returns the translation of a sentence from a script or a story. Without one, returns the sentence
    /// itself.</summary>
    public static string Say(string sentence) => textData?.GetValueOrDefault(sentence) ?? sentence;

    /// <summary>Returns the part of an announcement that suits the user's language. Announcements contain an English text, a line
    /// of four dashes, and a Chinese text.</summary>
    public static string Half(string text) =>
        text.ReplaceLineEndings("\n").Split("\n----\n") is [string english, string chinese]
            ? (languageName == "chinese" ? chinese : english).Trim() : text;

    /// <summary>Removes all texts until the next `Init`.</summary>
    public static void Clear()
    {
        if (textData != null) textData = FrozenDictionary<string, string>.Empty;
    }

    /// <summary>Reads a file with a key, a comma and a text in each line. A ";" stands for a comma within the text. Logs and
    /// skips wrong lines and repeated keys.</summary>
    internal static Dictionary<string, string> Read(string language, string file)
    {
        Dictionary<string, string> texts = new(StringComparer.Ordinal);
        int number = 1;
        foreach (string row in file.Split('\n').Skip(1))
        {
            number++;
            string line = ConfigMgr.NewLineHandle(row.TrimEnd('\r'));
            if (line is "" or " ") continue;
            string[] parts = [.. line.Split(',').Select(part => part.Replace(';', ','))];
            string? fault = parts.Length < 2 ? "The comma between key and text is missing."
                : texts.TryAdd(parts[0], parts[1]) ? null : $"Duplicate key \"{parts[0]}\".";
            if (fault != null) Log.Error($"多语言表{language}第{number}行报错! {fault}"); // error in a line of a language's texts
        }
        return texts;
    }

    [DllImport("kernel32.dll")] static extern ushort GetUserDefaultUILanguage();

    static string GetSystemLanguage()
    {
        const int chineseLanguage = 4, primaryLanguageMask = 0x3ff;
        if (OperatingSystem.IsWindows())
            return (GetUserDefaultUILanguage() & primaryLanguageMask) == chineseLanguage ? "chinese" : defaultLanguage;
        // The first of these variables that is set determines the language.
        string? name = new[] { "LC_ALL", "LC_MESSAGES", "LANG" }.Select(Environment.GetEnvironmentVariable)
            .FirstOrDefault(value => !string.IsNullOrEmpty(value));
        return name?.StartsWith("zh", StringComparison.OrdinalIgnoreCase) == true ? "chinese" : defaultLanguage;
    }
}
