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
}
