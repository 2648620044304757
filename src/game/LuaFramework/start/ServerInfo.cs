namespace LuaFramework;

/// <summary>A server as this session knows it: its number, its name for short, and the whole one.</summary>
public sealed class ServerInfo
{
    public int ID { get; init; }
    public string SN { get; init; } = "";
    public string FullName { get; init; } = "";
}
