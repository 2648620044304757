using System.Security.Cryptography;
using System.Text;
using Simulation;

namespace LuaFramework;

// Numbers, texts and the clock of a match, mostly for scripts.
partial class Util
{
    /// <summary>What a second of a match counts on its clock when none is played.</summary>
    const int usualMatchTimeSpeed = 24;

    static ulong MatchTimeSpeed => (ulong)(Launch.Instance?.Match?.MatchTimeSpeed ?? usualMatchTimeSpeed);

    public static int Int(object value) => Convert.ToInt32(value);
    public static long Long(object value) => Convert.ToInt64(value);
    public static float Float(object value) => MathF.Round(Convert.ToSingle(value), 2);

    /// <summary>For the show only: a match draws its own.</summary>
    public static int Random(int min, int max) => System.Random.Shared.Next(min, Math.Max(min, max));
    public static float Randomf(float min, float max) => min + (max - min) * System.Random.Shared.NextSingle();

    /// <summary>What stands behind the last "_".</summary>
    public static string Uid(string text) => text[(text.LastIndexOf('_') + 1)..];

    /// <summary>How wide a text is: Chinese letters count two.</summary>
    public static int GetLength(string? text) => text?.Sum(letter => letter is > (char)127 or '?' ? 2 : 1) ?? 0;

    public static string RemoveNumber(string text) => string.Concat(text.Where(letter => letter is < '0' or > '9'));
    public static string md5(string text) => Convert.ToHexStringLower(MD5.HashData(Encoding.UTF8.GetBytes(text)));

    public static long GetTime() => DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();

    /// <summary>Clock: milliseconds of a match.</summary>
    public static int GetShowTimemin(ulong clock) => (int)(clock * MatchTimeSpeed / 60000);
    public static int GetShowTimesec(ulong clock) => (int)(clock * MatchTimeSpeed / 1000);
    public static string FormatMatchTime(ulong clock) => timeStr = MatchPanelView.FormatMatchTime(clock, (int)MatchTimeSpeed);
    /// <summary>What FormatMatchTime has said last.</summary>
    public static string timeStr { get; private set; } = "";

    /// <summary>When the clock will show that minute.</summary>
    public static ulong GetMatchTimeByShowTime(ulong minutes) => MatchTimeSpeed == 0 ? 0 : minutes * 60000 / MatchTimeSpeed;

    public static void LogD(string text) => MatchDebugLog.LogTrace(text);
    public static void LogWarning(string text) => MatchDebugLog.LogDebug(text);
    public static void LogError(string text) => Log.Error(text);

    /// <summary>Red, green and blue from 0 to 255; red for anything else.</summary>
    public static Color ReverToColor(IReadOnlyList<int>? parts)
    {
        if (parts is { Count: 3 }) return new(parts[0] / 255f, parts[1] / 255f, parts[2] / 255f, 1);
        MatchDebugLog.Log("颜色错误"); // that is no colour
        return new(1, 0, 0, 1);
    }

    /// <summary>What each number of a player's web is made of: by stat, and how many percent of it that one counts.</summary>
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

    /// <summary>An update brings other tables.</summary>
    static (Config.Table Of, Dictionary<int, Dictionary<int, int>> Groups)? sixDimensionDic;

    public static int TryGetIntValue(ScriptTable table, object key) => table[key] is { } value ? Convert.ToInt32(value) : 0;
    public static bool TryGetBooleanValue(ScriptTable table, object key) => table[key] is { } value && Convert.ToBoolean(value);

    /// <summary>Zeros when there is no list; null when none are wanted either.</summary>
    public static int[]? TryGetIntArrayValue(ScriptTable table, object key, int length) =>
        table.Get<int[]>(key) is { Length: > 0 } values ? values : length < 1 ? null : new int[length];
}
