namespace Game;

/// What stands behind the name of a command.
static class CommandLine
{
    /// Option by option. Switches and bare words have no value.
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
