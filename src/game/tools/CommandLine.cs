using System.Globalization;

namespace Game;

/// <summary>What stands behind the name of a command. It takes its options by their names; what is left then nobody has
/// understood.</summary>
sealed class CommandLine(string command, string[] arguments)
{
    public delegate bool Reader<T>(string text, out T value);

    readonly List<string> left = [.. arguments];

    public bool Has(string name) => left.RemoveAll(word => word == name) > 0;

    /// <summary>The value behind this option; `usual` without it. Whoever says it twice means the last one.</summary>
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

    /// <summary>By its name, in large or small letters.</summary>
    public T Kind<T>(string name, T usual = default, Predicate<T>? fits = null) where T : struct, Enum => Take(name, usual,
        (string text, out T value) => Enum.TryParse(text, true, out value) && fits?.Invoke(value) != false);

    public string[] List(string name) => Text(name)?.Split(',') ?? [];

    /// <summary>"1024x768".</summary>
    public (int Width, int Height) Size() => Take("--size", (AppConst.DesignResolutionX, AppConst.DesignResolutionY),
        static (string text, out (int Width, int Height) size) =>
        {
            size = text.Split('x') is [var wide, var high] && int.TryParse(wide, out int width)
                && int.TryParse(high, out int height) ? (width, height) : default;
            return size is { Width: > 0, Height: > 0 };
        });

    /// <summary>What is neither an option nor its value: those have been taken before.</summary>
    public List<string> Words()
    {
        List<string> words = [.. left.TakeWhile(word => !word.StartsWith('-'))];
        left.RemoveRange(0, words.Count);
        return words;
    }

    /// <summary>False: he reads what was not, and what would be.</summary>
    public bool IsUnderstood()
    {
        if (left.Count == 0) return true;
        if (left[0].StartsWith('-')) HelpCommand.Refuse(command, left[0], left.ElementAtOrDefault(1) ?? "");
        else HelpCommand.Refuse(command, command, left[0]);
        return false;
    }
}
