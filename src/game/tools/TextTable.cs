namespace Game;

/// <summary>Words in columns, for the terminal.</summary>
sealed class TextTable
{
    public List<string>? names;
    public List<List<string>>? rows;

    /// <summary>All columns end at the right, each as wide as its longest word.</summary>
    public override string ToString()
    {
        List<List<string>> lines = [names ?? [], .. rows ?? []];
        int[] widths = [.. lines[0].Select((_, column) => lines.Max(line => line[column].Length))];
        return string.Join('\n', lines.Select(line =>
            string.Join("  ", line.Select((word, column) => word.PadLeft(widths[column])))));
    }
}
