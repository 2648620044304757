using System.Globalization;
using System.Text;
using System.Text.RegularExpressions;

namespace Engine;

/// <summary>What the player has chosen, kept from one start to the next: lines "key=value" in one file.</summary>
public static class Settings
{
    /// <summary>Seconds from the last change until it is kept: who turns through what there is does not write each
    /// time.</summary>
    const double settles = 1;

    static readonly SortedDictionary<string, string> values = new(StringComparer.Ordinal);
    static string? file;
    static volatile bool changed;
    static bool isUnread;
    static double keepAt = double.MaxValue;
    static Task keeping = Task.CompletedTask;

    /// <summary>Null: nothing is kept. Setting it reads what is there.</summary>
    public static string? File
    {
        get => file;
        set
        {
            keeping.Wait();
            file = value;
            values.Clear();
            changed = isUnread = false;
            if (file == null || !System.IO.File.Exists(file)) return;
            try
            {
                foreach (string line in System.IO.File.ReadLines(file))
                    if (line.IndexOf('=') is > 0 and var at)
                        values[line[..at]] = Regex.Replace(line[(at + 1)..], @"\\(.)",
                            one => one.Value switch { @"\n" => "\n", @"\r" => "\r", _ => one.Groups[1].Value });
            }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
            {
                isUnread = true;
                Log.Warn($"The settings could not be read, so nothing is kept this time: {fault.Message}");
            }
        }
    }

    /// <summary>There are some, but somebody else holds them or has forbidden them.</summary>
    public static bool IsUnread => isUnread;

    public static bool Has(string key) => values.ContainsKey(key);

    /// <summary>The fallback, too, when what is stored is of another kind.</summary>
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
        keepAt = App.Now + settles;
    }

    /// <summary>A disk may take its time: no picture waits for it.</summary>
    internal static void Tick()
    {
        if (App.Now < keepAt || !keeping.IsCompleted) return;
        keepAt = double.MaxValue;
        if (file == null || !changed || isUnread) return;
        changed = false;
        var (to, text) = (file, Text());
        keeping = Task.Run(() => Write(to, text));
    }

    /// <summary>At once, before something may go wrong.</summary>
    public static void Save()
    {
        keeping.Wait();
        if (file == null || !changed || isUnread) return;
        changed = false;
        Write(file, Text());
    }

    static string Text()
    {
        StringBuilder text = new();
        foreach (var (key, value) in values)
            text.Append(key).Append('=')
                .Append(value.Replace("\\", "\\\\").Replace("\n", "\\n").Replace("\r", "\\r")).Append('\n');
        return text.ToString();
    }

    static void Write(string to, string text)
    {
        try { WholeFile.Write(to, text, true); }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            // The next time that something is kept.
            changed = true;
            Log.Warn($"The settings could not be kept: {fault.Message}");
        }
    }
}
