using System.Globalization;

namespace Game;

/// <summary>A server that one can play on, and the player's club there if he has one.</summary>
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

    /// <summary>Servers are told apart by numbers. Null when this is none.</summary>
    public int? Number =>
        int.TryParse(id, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int number) ? number : null;

    /// <summary>The best club first.</summary>
    public int CompareTo(LoginServerInfo? other) => Math.Sign((other?.userLevel ?? int.MinValue).CompareTo(userLevel));
}

/// <summary>"My servers", or those of an area.</summary>
public sealed class LoginServerGroup(string name, List<LoginServerInfo> servers)
{
    public string name { get; } = name;
    public List<LoginServerInfo> servers { get; } = servers;
}
