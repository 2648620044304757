using System.Globalization;
using System.Text.RegularExpressions;

namespace Engine;

/// What the player has chosen, kept from one start to the next: lines "key=value" in one file.
public static class Settings
{
    static readonly SortedDictionary<string, string> values = new(StringComparer.Ordinal);
    static string? file;
    static bool changed;

    /// Null: nothing is kept. Setting it reads what is there.
    public static string? File
    {
        get => file;
        set
        {
            file = value;
            values.Clear();
            changed = false;
            if (file == null || !System.IO.File.Exists(file)) return;
            try
            {
                foreach (string line in System.IO.File.ReadLines(file))
                    if (line.IndexOf('=') is > 0 and var at)
                        values[line[..at]] = Regex.Replace(line[(at + 1)..], @"\\(.)",
                            one => one.Value == @"\n" ? "\n" : one.Groups[1].Value);
            }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
            {
                Log.Warn($"The settings could not be read: {fault.Message}");
            }
        }
    }

    public static bool Has(string key) => values.ContainsKey(key);

    /// The fallback, too, when what is stored is of another kind.
    public static T Get<T>(string key, T fallback)
    {
        if (!values.TryGetValue(key, out string? text)) return fallback;
        try
        {
            return typeof(T).IsEnum
                ? Enum.TryParse(typeof(T), text, true, out object? member) ? (T)member : fallback
                : (T)Convert.ChangeType(text, typeof(T), CultureInfo.InvariantCulture);
        }
        catch (Exception fault) when (fault is FormatException or OverflowException or InvalidCastException) { return fallback; }
    }

    public static void Set<T>(string key, T value)
    {
        string text = Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
        if (values.TryGetValue(key, out string? old) && old == text) return;
        values[key] = text;
        changed = true;
    }

    public static void Save()
    {
        if (file == null || !changed) return;
        try
        {
            Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(file))!);
            string fresh = file + ".new";
            // What is in it is nobody else's business on this machine.
            FileStreamOptions own = new() { Mode = FileMode.Create, Access = FileAccess.Write };
            if (!OperatingSystem.IsWindows()) own.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
            using (StreamWriter to = new(fresh, own))
                foreach (var (key, value) in values) to.WriteLine($"{key}={value.Replace("\\", "\\\\").Replace("\n", "\\n")}");
            System.IO.File.Move(fresh, file, true);
            changed = false;
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            Log.Warn($"The settings could not be kept: {fault.Message}");
        }
    }
}
