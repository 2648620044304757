namespace Game;

/// <summary>A table for the terminal.</summary>
sealed class TextTable
{
    public List<string>? columnNames;
    public List<List<string>>? rows;

    /// <summary>Returns the table as text. All columns are aligned to the right.</summary>
    public override string ToString()
    {
        List<List<string>> lines = [columnNames ?? [], .. rows ?? []];
        int[] widths = [.. lines[0].Select((_, column) => lines.Max(line => line[column].Length))];
        return string.Join('\n', lines.Select(line =>
            string.Join("  ", line.Select((word, column) => word.PadLeft(widths[column])))));
    }
}
