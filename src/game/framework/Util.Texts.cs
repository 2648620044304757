using System.Security.Cryptography;
using System.Text;
using Simulation;

namespace LuaFramework;

// Conversions of numbers, texts and match time, mostly for scripts.
partial class Util
{
    /// <summary>Displayed seconds per second of match time, used while there is no match.</summary>
    const int defaultMatchTimeSpeed = 24;

    static ulong MatchTimeSpeed => (ulong)(Launch.Instance?.Match?.Defines.kMatchTimeSpeed ?? defaultMatchTimeSpeed);

    public static int Int(object value) => Convert.ToInt32(value);
    public static long Long(object value) => Convert.ToInt64(value);
    public static float Float(object value) => MathF.Round(Convert.ToSingle(value), 2);

    /// <summary>Returns a random number from `min` to `max` - 1. Don't use it in the simulation, which needs
    /// `match.Random`.</summary>
    public static int Random(int min, int max) => System.Random.Shared.Next(min, Math.Max(min, max));
    public static float Randomf(float min, float max) => min + (max - min) * System.Random.Shared.NextSingle();

    /// <summary>Returns the text after the last "_".</summary>
    public static string Uid(string text) => text[(text.LastIndexOf('_') + 1)..];

    /// <summary>Returns the width of a text in columns. A Chinese character takes two.</summary>
    public static int GetLength(string? text) => text?.Sum(letter => letter is > (char)127 or '?' ? 2 : 1) ?? 0;

    public static string RemoveNumber(string text) => string.Concat(text.Where(letter => letter is < '0' or > '9'));
    public static string md5(string text) => Convert.ToHexStringLower(MD5.HashData(Encoding.UTF8.GetBytes(text)));

    public static long GetTime() => DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();

    /// <summary>Converts match time in ms to displayed minutes.</summary>
    public static int GetShowTimemin(ulong clock) => (int)(clock * MatchTimeSpeed / 60000);
    public static int GetShowTimesec(ulong clock) => (int)(clock * MatchTimeSpeed / 1000);
    public static string FormatMatchTime(ulong clock) => timeStr = ScoreBoard.FormatMatchTime(clock, (int)MatchTimeSpeed);
    /// <summary>The last result of `FormatMatchTime`.</summary>
    public static string timeStr { get; private set; } = "";

    /// <summary>Converts displayed minutes to match time in ms.</summary>
    public static ulong GetMatchTimeByShowTime(ulong minutes) => MatchTimeSpeed == 0 ? 0 : minutes * 60000 / MatchTimeSpeed;

    public static void LogD(string text) => MatchDebugLog.LogTrace(text);
    public static void LogWarning(string text) => MatchDebugLog.LogDebug(text);
    public static void LogError(string text) => Log.Error(text);

    /// <summary>Converts red, green and blue from 0 to 255 to a colour. Returns red if there are not three numbers.</summary>
    public static Color ReverToColor(IReadOnlyList<int>? parts)
    {
        if (parts is { Count: 3 }) return new(parts[0] / 255f, parts[1] / 255f, parts[2] / 255f, 1);
        MatchDebugLog.Log("颜色错误"); // invalid colour
        return new(1, 0, 0, 1);
    }

    /// <summary>Returns the properties that make up each of the values on a player's radar chart, with their weights.</summary>
    public static Dictionary<int, Dictionary<int, int>> GetSixDimensionDic()
    {
        if (sixDimensionDic is { } known && known.Of == GameContent.Instance.Tables) return known.Groups;
        Dictionary<int, Dictionary<int, int>> groups = [];
        foreach (Config.PropertyListDefine row in GameContent.Instance.Tables.PropertyList)
        {
            if (row.PropertyType != 1 || row.StatType == 0) continue;
            if (!groups.TryGetValue(row.StatType - 1, out Dictionary<int, int>? group)) groups[row.StatType - 1] = group = [];
            group.Add(row.PropertyNum, row.PropertyValue);
        }
        sixDimensionDic = (GameContent.Instance.Tables, groups);
        return groups;
    }

    /// <summary>Result of `GetSixDimensionDic`, with the tables for which it is valid. An update can replace the
    /// tables.</summary>
    static (Config.Table Of, Dictionary<int, Dictionary<int, int>> Groups)? sixDimensionDic;

    public static int TryGetIntValue(ScriptTable table, object key) => table[key] is { } value ? Convert.ToInt32(value) : 0;
    public static bool TryGetBooleanValue(ScriptTable table, object key) => table[key] is { } value && Convert.ToBoolean(value);

    /// <summary>Returns a list from a table of a script. If it is missing, returns `length` zeros, or `null` for length
    /// 0.</summary>
    public static int[]? TryGetIntArrayValue(ScriptTable table, object key, int length) =>
        table.Get<int[]>(key) is { Length: > 0 } values ? values : length < 1 ? null : new int[length];
}
