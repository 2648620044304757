namespace LuaFramework;

/// <summary>A server as this session knows it: its number, its name for short, and the whole one.</summary>
public sealed class ServerInfo
{
    public int ID { get; init; }
    public string SN { get; private set; } = "";
    public string FullName { get; private set; } = "";

    public void AddInfo(string shortName, string fullName) => (SN, FullName) = (shortName, fullName);
}
