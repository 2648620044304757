namespace LuaFramework;

/// <summary>A server in this session: its number, short name and full name.</summary>
public sealed class ServerInfo
{
    public int ID { get; init; }
    public string SN { get; private set; } = "";
    public string FullName { get; private set; } = "";

    public void AddInfo(string shortName, string fullName) => (SN, FullName) = (shortName, fullName);
}
