using System.Globalization;

namespace Game;

/// <summary>Parses the arguments of a command. Each method removes the arguments that it reads; any that remain are
/// invalid.</summary>
sealed class CommandLine(string command, string[] arguments)
{
    public delegate bool Reader<T>(string text, out T value);

    readonly List<string> remaining = [.. arguments];

    public bool Has(string name) => remaining.RemoveAll(word => word == name) > 0;

    /// <summary>Returns the value of an option, or `fallback` without it. If it is repeated, the last one counts.</summary>
    public T Take<T>(string name, T fallback, Reader<T> read)
    {
        for (int at; (at = remaining.IndexOf(name)) >= 0 && at + 1 < remaining.Count && read(remaining[at + 1], out T value);
            remaining.RemoveRange(at, 2)) fallback = value;
        return fallback;
    }

    public string? Text(string name, Predicate<string>? fits = null) => Take(name, null,
        (string text, out string? value) => (value = text) != "" && fits?.Invoke(text) != false);

    public string Squad(string name, string fallback) => Text(name, squad => GameContent.FindSquad(squad) != null) ?? fallback;

    public T Number<T>(string name, T fallback, Predicate<T>? fits = null) where T : INumber<T> => Take(name, fallback,
        (string text, out T value) => T.TryParse(text, NumberStyles.AllowDecimalPoint, CultureInfo.InvariantCulture, out value!)
            && fits?.Invoke(value) != false);

    /// <summary>Returns the value of an option that takes the name of an enum member, in upper or lower case.</summary>
    public T Kind<T>(string name, T fallback = default, Predicate<T>? fits = null) where T : struct, Enum => Take(name, fallback,
        (string text, out T value) => Enum.TryParse(text, true, out value) && fits?.Invoke(value) != false);

    /// <summary>Returns the keys that an option lists, such as "Left,E".</summary>
    public string[] Keys(string name) => Take<string[]>(name, [], static (string text, out string[] keys) =>
    {
        keys = [.. text.Split(',', StringSplitOptions.RemoveEmptyEntries)
            .Select(key => char.ToUpperInvariant(key[0]) + key[1..])];
        return Array.TrueForAll(keys, key => Input.IsKnownSource("key:" + key));
    });

    /// <summary>Returns the window size given by `--size`, such as "1024x768".</summary>
    public (int Width, int Height) Size() => Take("--size", (AppConst.DesignResolutionX, AppConst.DesignResolutionY),
        static (string text, out (int Width, int Height) size) =>
        {
            size = text.Split('x') is [var wide, var high] && int.TryParse(wide, out int width)
                && int.TryParse(high, out int height) ? (width, height) : default;
            return size is { Width: > 0, Height: > 0 };
        });

    /// <summary>Returns the arguments that are not options. Call it after all options have been taken.</summary>
    public List<string> Words()
    {
        List<string> words = [.. remaining.TakeWhile(word => !word.StartsWith('-'))];
        remaining.RemoveRange(0, words.Count);
        return words;
    }

    /// <summary>Returns false, and prints an error, if arguments remain.</summary>
    public bool IsValid()
    {
        if (remaining.Count > 0) HelpText.ReportInvalid(command, remaining);
        return remaining.Count == 0;
    }
}
