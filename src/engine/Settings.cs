using System.Globalization;
using System.Text;
using System.Text.RegularExpressions;

namespace Engine;

/// <summary>The user's settings, kept between starts as lines "key=value" in one file.</summary>
public static class Settings
{
    /// <summary>Seconds between the last change and saving, so that stepping through the options of a setting does not write the
    /// file each time.</summary>
    const double saveDelay = 1;

    static readonly SortedDictionary<string, string> values = new(StringComparer.Ordinal);
    /// <summary>Keys whose changes are not saved yet. Locked, because another thread may be saving.</summary>
    static readonly HashSet<string> unsavedKeys = [];
    static string? file;
    static bool isUnreadable;
    static double saveAt = double.MaxValue;
    static Task saving = Task.CompletedTask;

    /// <summary>Path of the settings file. Setting it loads the file. `null`: nothing is saved.</summary>
    public static string? File
    {
        get => file;
        set
        {
            saving.Wait();
            file = value;
            values.Clear();
            unsavedKeys.Clear();
            isUnreadable = false;
            if (file == null) return;
            try { ReadInto(values, file, []); }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
            {
                isUnreadable = true;
                Log.Warn($"The settings cannot be read, so changes will not be saved: {fault.Message}");
            }
        }
    }

    /// <summary>Whether the file exists but could not be read: another program has locked it, or access is denied.</summary>
    public static bool IsUnreadable => isUnreadable;

    public static bool Has(string key) => values.ContainsKey(key);

    /// <summary>Returns a setting, or the fallback if it is missing or has another type.</summary>
    public static T Get<T>(string key, T fallback)
    {
        if (!values.TryGetValue(key, out string? text)) return fallback;
        try
        {
            if (typeof(T).IsEnum) return Enum.TryParse(typeof(T), text, true, out object? member) ? (T)member : fallback;
            return (T)Convert.ChangeType(text, typeof(T), CultureInfo.InvariantCulture);
        }
        catch (Exception fault) when (fault is FormatException or OverflowException or InvalidCastException) { return fallback; }
    }

    public static void Set<T>(string key, T value)
    {
        string text = Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
        if (values.TryGetValue(key, out string? old) && old == text) return;
        values[key] = text;
        lock (unsavedKeys) unsavedKeys.Add(key);
        saveAt = App.Now + saveDelay;
    }

    /// <summary>Saves changes a moment after the last one, in the background, so that no frame waits for a slow disk.</summary>
    internal static void Tick()
    {
        if (App.Now < saveAt || !saving.IsCompleted) return;
        saveAt = double.MaxValue;
        if (TakeChanges() is { } save) saving = Task.Run(save);
    }

    /// <summary>Saves at once, for use before anything that might crash.</summary>
    public static void Save()
    {
        saving.Wait();
        TakeChanges()?.Invoke();
    }

    /// <summary>Returns an action that writes all unsaved changes, or `null` if there are none.</summary>
    static Action? TakeChanges()
    {
        lock (unsavedKeys)
        {
            if (file is not { } path || unsavedKeys.Count == 0 || isUnreadable) return null;
            SortedDictionary<string, string> all = new(values, StringComparer.Ordinal);
            HashSet<string> changedKeys = [.. unsavedKeys];
            unsavedKeys.Clear();
            return () => Write(path, all, changedKeys);
        }
    }

    static void ReadInto(SortedDictionary<string, string> into, string path, HashSet<string> exceptKeys)
    {
        if (!System.IO.File.Exists(path)) return;
        foreach (string line in System.IO.File.ReadLines(path))
            if (line.IndexOf('=') is > 0 and var separator && !exceptKeys.Contains(line[..separator]))
                into[line[..separator]] = Regex.Replace(line[(separator + 1)..], @"\\(.)",
                    escape => escape.Value switch { @"\n" => "\n", @"\r" => "\r", _ => escape.Groups[1].Value });
    }

    /// <summary>Merges the changes into the file, so that settings saved by a second window of the game are kept.</summary>
    static void Write(string path, SortedDictionary<string, string> values, HashSet<string> changedKeys)
    {
        try
        {
            using FileStream? fileLock = AtomicFile.Lock(path);
            ReadInto(values, path, changedKeys);
            StringBuilder text = new();
            foreach (var (key, value) in values)
                text.Append(key).Append('=')
                    .Append(value.Replace("\\", "\\\\").Replace("\n", "\\n").Replace("\r", "\\r")).Append('\n');
            AtomicFile.Write(path, text.ToString(), true);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            // Tries again with the next save.
            lock (unsavedKeys) unsavedKeys.UnionWith(changedKeys);
            Log.Warn($"The settings could not be saved: {fault.Message}");
        }
    }
}
