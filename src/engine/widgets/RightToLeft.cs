using System.Text;

namespace Engine;

/// <summary>Puts Hebrew and Arabic into the order in which they are drawn, from left to right, and joins Arabic letters. Only
/// suits names and short lines: a text that wraps would begin on the lower line.</summary>
static class RightToLeft
{
    /// <summary>Arabic letters with the first of their presentation forms, which follow each other: isolated, final, initial,
    /// medial. Letters with two forms only join the letter before them, those with a single form join none.</summary>
    static readonly (char Letter, char Shape, int Shapes)[] shapes =
    [
        ('\u0621', '\ufe80', 1), ('\u0622', '\ufe81', 2), ('\u0623', '\ufe83', 2), ('\u0624', '\ufe85', 2),
        ('\u0625', '\ufe87', 2), ('\u0626', '\ufe89', 4), ('\u0627', '\ufe8d', 2), ('\u0628', '\ufe8f', 4),
        ('\u0629', '\ufe93', 2), ('\u062a', '\ufe95', 4), ('\u062b', '\ufe99', 4), ('\u062c', '\ufe9d', 4),
        ('\u062d', '\ufea1', 4), ('\u062e', '\ufea5', 4), ('\u062f', '\ufea9', 2), ('\u0630', '\ufeab', 2),
        ('\u0631', '\ufead', 2), ('\u0632', '\ufeaf', 2), ('\u0633', '\ufeb1', 4), ('\u0634', '\ufeb5', 4),
        ('\u0635', '\ufeb9', 4), ('\u0636', '\ufebd', 4), ('\u0637', '\ufec1', 4), ('\u0638', '\ufec5', 4),
        ('\u0639', '\ufec9', 4), ('\u063a', '\ufecd', 4), ('\u0641', '\ufed1', 4), ('\u0642', '\ufed5', 4),
        ('\u0643', '\ufed9', 4), ('\u0644', '\ufedd', 4), ('\u0645', '\ufee1', 4), ('\u0646', '\ufee5', 4),
        ('\u0647', '\ufee9', 4), ('\u0648', '\ufeed', 2), ('\u0649', '\ufeef', 2), ('\u064a', '\ufef1', 4),
        ('\u067e', '\ufb56', 4), ('\u0686', '\ufb7a', 4), ('\u0698', '\ufb8a', 2), ('\u06a9', '\ufb8e', 4),
        ('\u06af', '\ufb92', 4), ('\u06cc', '\ufbfc', 4),
    ];
    static readonly Dictionary<char, (char Shape, int Shapes)> byLetter =
        shapes.ToDictionary(static entry => entry.Letter, static entry => (entry.Shape, entry.Shapes));

    /// <summary>Lam and a following alef form a ligature.</summary>
    const char lam = '\u0644';
    static readonly Dictionary<char, char> withLam =
        new() { ['\u0622'] = '\ufef5', ['\u0623'] = '\ufef7', ['\u0625'] = '\ufef9', ['\u0627'] = '\ufefb' };

    static bool IsRightToLeft(char letter) => letter is >= '\u0590' and < '\u0900';

    public static string Order(string text)
    {
        if (!text.AsSpan().ContainsAnyInRange('\u0590', '\u08ff')) return text;
        StringBuilder result = new(text.Length);
        for (int i = 0; i < text.Length; i++)
        {
            if (!IsRightToLeft(text[i])) { result.Append(text[i]); continue; }
            // A run of such letters includes the spaces and numbers between its words.
            int end = i;
            for (int at = i; at < text.Length
                && (IsRightToLeft(text[at]) || text[at] is ' ' or '-' || char.IsAsciiDigit(text[at])); at++)
                if (IsRightToLeft(text[at])) end = at;
            // Names are written without vowel marks.
            char[] letters = [.. text[i..(end + 1)].Where(static letter => letter is not (>= '\u064b' and <= '\u065f'))];
            AppendReversed(JoinLetters(letters), result);
            i = end;
        }
        return result.ToString();
    }

    static string JoinLetters(ReadOnlySpan<char> word)
    {
        StringBuilder result = new(word.Length);
        bool joinsNext = false;
        for (int i = 0; i < word.Length; i++)
        {
            if (!byLetter.TryGetValue(word[i], out var letter))
            {
                joinsNext = word[i] == '\u0640';
                result.Append(word[i]);
                continue;
            }
            char next = i + 1 < word.Length ? word[i + 1] : ' ';
            bool joinsPrevious = joinsNext && letter.Shapes > 1;
            if (word[i] == lam && withLam.TryGetValue(next, out char ligature))
            {
                result.Append((char)(ligature + (joinsPrevious ? 1 : 0)));
                (joinsNext, i) = (false, i + 1);
                continue;
            }
            joinsNext = letter.Shapes == 4 && (next == '\u0640' || byLetter.TryGetValue(next, out var other) && other.Shapes > 1);
            result.Append((char)(letter.Shape + (joinsPrevious ? 1 : 0) + (joinsNext ? 2 : 0)));
        }
        return result.ToString();
    }

    /// <summary>Reverses the text, except for numbers, which are read from left to right, too.</summary>
    static void AppendReversed(string word, StringBuilder result)
    {
        for (int i = word.Length - 1; i >= 0; i--)
        {
            int last = i;
            while (i > 0 && char.IsAsciiDigit(word[i]) && char.IsAsciiDigit(word[i - 1])) i--;
            result.Append(word, i, last + 1 - i);
        }
    }
}
