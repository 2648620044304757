using System.Globalization;

namespace Game;

/// <summary>Parses the arguments of a command. Options are taken by their names; what remains is invalid.</summary>
sealed class CommandLine(string command, string[] arguments)
{
    public delegate bool Reader<T>(string text, out T value);

    readonly List<string> left = [.. arguments];

    public bool Has(string name) => left.RemoveAll(word => word == name) > 0;

    /// <summary>Returns the value of an option, or `usual` without it. If it is repeated, the last one counts.</summary>
    public T Take<T>(string name, T usual, Reader<T> read)
    {
        for (int at; (at = left.IndexOf(name)) >= 0 && at + 1 < left.Count && read(left[at + 1], out T value);
            left.RemoveRange(at, 2)) usual = value;
        return usual;
    }

    public string? Text(string name, Predicate<string>? fits = null) => Take(name, null,
        (string text, out string? value) => (value = text) != "" && fits?.Invoke(text) != false);

    public string Squad(string name, string usual) => Text(name, squad => GameContent.FindSquad(squad) != null) ?? usual;

    public T Number<T>(string name, T usual, Predicate<T>? fits = null) where T : INumber<T> => Take(name, usual,
        (string text, out T value) => T.TryParse(text, NumberStyles.AllowDecimalPoint, CultureInfo.InvariantCulture, out value!)
            && fits?.Invoke(value) != false);

    /// <summary>By name, ignoring case.</summary>
    public T Kind<T>(string name, T usual = default, Predicate<T>? fits = null) where T : struct, Enum => Take(name, usual,
        (string text, out T value) => Enum.TryParse(text, true, out value) && fits?.Invoke(value) != false);

    public string[] List(string name) => Text(name)?.Split(',') ?? [];

    /// <summary>Written as "1024x768".</summary>
    public (int Width, int Height) Size() => Take("--size", (AppConst.DesignResolutionX, AppConst.DesignResolutionY),
        static (string text, out (int Width, int Height) size) =>
        {
            size = text.Split('x') is [var wide, var high] && int.TryParse(wide, out int width)
                && int.TryParse(high, out int height) ? (width, height) : default;
            return size is { Width: > 0, Height: > 0 };
        });

    /// <summary>Arguments that are not options. Call it after all options have been taken.</summary>
    public List<string> Words()
    {
        List<string> words = [.. left.TakeWhile(word => !word.StartsWith('-'))];
        left.RemoveRange(0, words.Count);
        return words;
    }

    /// <summary>If arguments remain, prints an error with the help of the command, and returns false.</summary>
    public bool IsUnderstood()
    {
        if (left.Count == 0) return true;
        if (left[0].StartsWith('-')) HelpCommand.Refuse(command, left[0], left.ElementAtOrDefault(1) ?? "");
        else HelpCommand.Refuse(command, command, left[0]);
        return false;
    }
}
