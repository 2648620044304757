using System.Globalization;

namespace Game;

/// A server that one can play on, and the player's club there if he has one.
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

    /// Servers are told apart by numbers. Null when this is none.
    public int? Number =>
        int.TryParse(id, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int number) ? number : null;

    /// The best club first.
    public int CompareTo(LoginServerInfo? other) => Math.Sign((other?.userLevel ?? int.MinValue).CompareTo(userLevel));
}

/// "My servers", or those of an area.
public sealed class LoginServerGroup(string name, List<LoginServerInfo> servers)
{
    public string name { get; } = name;
    public List<LoginServerInfo> servers { get; } = servers;
}
