using System.Globalization;
using Simulation;

namespace Content;

/// <summary>Parses a table. Lines of `every Column=value` set values for all rows below; then come a line with column names and
/// one line per row. Later values override earlier ones. Lists are written as 1,2,3, empty lists as `-`. Without an ID column,
/// rows are numbered from 1.</summary>
static class TableText
{
    const string every = "every";

    public static void Read(Config.Table table, Config.TableSchema schema, string text, Faults faults)
    {
        Dictionary<Config.TableColumn, string> shared = [];
        Config.TableColumn?[]? columns = null;
        System.Collections.IList rows = schema.RowsOf(table);
        foreach ((int number, string[] words) in WordLines.Read(text))
        {
            string location = $"tables/{schema.Name}.txt, line {number}";
            if (words[0] == every)
            {
                foreach (string word in words[1..])
                {
                    int equals = word.IndexOf('=');
                    if (equals < 0) faults.Add($"{location}: {word} is not of the form Column=value");
                    else if (Column(word[..equals]) is { } column) shared[column] = word[(equals + 1)..];
                }
            }
            else if (columns == null) columns = [.. words.Select(Column)];
            else if (words.Length != columns.Length)
                faults.Add($"{location}: {words.Length} values for {columns.Length} columns");
            else
            {
                object row = schema.NewRow();
                if (!columns.Contains(schema.Columns[0])) schema.Columns[0].Store(row, rows.Count + 1);
                foreach (var (column, value) in shared)
                    if (!columns.Contains(column)) Store(row, column, value, location, faults);
                foreach (var (column, value) in columns.Zip(words))
                    if (column != null) Store(row, column, value, location, faults);
                rows.Add(row);
            }

            Config.TableColumn? Column(string name)
            {
                Config.TableColumn? column = schema.Find(name);
                faults.Expect(column != null, $"{location}: the table has no column {name}");
                return column;
            }
        }
    }

    static void Store(object row, Config.TableColumn column, string text, string location, Faults faults)
    {
        foreach (string part in !column.IsList ? [text] : text == "-" ? [] : text.Split(','))
        {
            if (Parse(column.ValueType, part) is { } value) column.Store(row, value);
            else faults.Add($"{location}: {part} is not a valid {column.Name}");
        }
    }

    static object? Parse(Type type, string text)
    {
        if (type == typeof(string)) return text;
        if (type == typeof(bool)) return text switch { "yes" => true, "no" => false, _ => null };
        if (type == typeof(int)) return int.TryParse(text, CultureInfo.InvariantCulture, out int whole) ? whole : null;
        return float.TryParse(text, CultureInfo.InvariantCulture, out float number) ? number : null;
    }
}
