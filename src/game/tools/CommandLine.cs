namespace Game;

/// <summary>What stands behind the name of a command.</summary>
static class CommandLine
{
    /// <summary>Option by option. Switches and bare words have no value.</summary>
    public static IEnumerable<(string Name, string Value)> Options(string[] arguments, params string[] switches)
    {
        for (int i = 0; i < arguments.Length; i++)
        {
            string name = arguments[i];
            bool hasValue = name.StartsWith('-') && !switches.Contains(name) && i + 1 < arguments.Length;
            yield return (name, hasValue ? arguments[++i] : "");
        }
    }

    /// <summary>"1024x768"; a third number says how many pixels the screen hides on its left and on its right.</summary>
    public static bool IsSize(string text, out (int Width, int Height, int Hidden) size)
    {
        int[] numbers = [.. text.Split('x').Select(part => int.TryParse(part, out int number) ? number : -1)];
        size = numbers is [var width, var height, .. var hidden] && hidden.Length < 2 ? (width, height, hidden.Sum()) : default;
        return size is { Width: > 0, Height: > 0, Hidden: >= 0 };
    }
}
