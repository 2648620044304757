namespace Simulation;

public static class StringParseUtil
{
    /// <summary>Parses up to three comma-separated numbers. Missing or invalid ones are 0.</summary>
    public static SVector3 VectorFromString(string? text)
    {
        if (string.IsNullOrEmpty(text))
        {
            MatchDebugLog.LogTrace("vectorfromstring warning, no value\n");
            return default;
        }
        string[] parts = text.Split(',');
        return new(Part(0), Part(1), Part(2));

        SFix Part(int i) => i < parts.Length ? SFix.Parse(parts[i]) : default;
    }
}
