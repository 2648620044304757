using System.Text.RegularExpressions;

namespace Simulation;

/// <summary>Splits hand-written tables, squads and formations into lines of words. "Quotes" keep spaces together, # starts a
/// comment.</summary>
public static partial class WordLines
{
    public static IEnumerable<(int Number, string[] Words)> Read(string text)
    {
        int number = 0;
        foreach (string line in text.Split('\n'))
        {
            number++;
            string[] words = [.. Word().Matches(line).Select(match => match.Value).TakeWhile(word => word[0] != '#')
                .Select(word => word.Replace("\"", ""))];
            if (words.Length > 0) yield return (number, words);
        }
    }

    [GeneratedRegex("""(?:"[^"]*"|[^\s"])+""")]
    private static partial Regex Word();
}
