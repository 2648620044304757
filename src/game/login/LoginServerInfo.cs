using System.Globalization;

namespace Game;

/// <summary>A server to play on, with the user's club there, if any.</summary>
public sealed class LoginServerInfo : IComparable<LoginServerInfo>
{
    public const int Recommended = 2;

    public string id { get; init; } = "";
    public string name { get; set; } = "";
    public int state { get; set; }
    public int tag { get; set; }
    public string userName { get; init; } = "";
    public int userLevel { get; init; }
    public int userIcon { get; init; }

    /// <summary>The ID as a number, which identifies the server. `null` if it is not one.</summary>
    public int? Number =>
        int.TryParse(id, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int number) ? number : null;

    /// <summary>Sorts by the level of the club, highest first.</summary>
    public int CompareTo(LoginServerInfo? other) => Math.Sign((other?.userLevel ?? int.MinValue).CompareTo(userLevel));
}

/// <summary>A group of servers: those on which the user has a club, or all of an area.</summary>
public sealed class LoginServerGroup(string name, List<LoginServerInfo> servers)
{
    public string name { get; } = name;
    public List<LoginServerInfo> servers { get; } = servers;
}
