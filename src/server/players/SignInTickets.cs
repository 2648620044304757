using System.Data.Common;
using System.Security.Cryptography;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Server;

/// <summary>Allows a player to sign in. `Key`: encrypts the messages of the next connection. `ContentHash`: checksum of the
/// game's files.</summary>
sealed record SignInTicket(Account Account, ClientNetwork Network, string Key, string ContentHash, long Expires);

/// <summary>The first step of signing in: a game proves which account it has, and gets a ticket for its next connection. Creates
/// accounts for new players.</summary>
sealed class SignInTickets(ServerOptions options, Store store, OperatorLog log, int port, Func<int, ClientNetwork, bool> hasRoom)
{
    /// <summary>Time in ms until a ticket expires.</summary>
    const int lifetime = 60000;

    readonly Dictionary<string, SignInTicket> tickets = [];
    /// <summary>Limits for new accounts, per client network and in total. If an attack uses up the total, each internet provider
    /// still gets a few accounts: the attackers can only come from some of the providers.</summary>
    readonly RateLimiter accountsPerNetwork = new(options.NewAccountsPerHour, 60),
        accountsInTotal = new(20 * options.NewAccountsPerHour, 60),
        accountsPerProvider = new(Math.Max(1, options.NewAccountsPerHour / 10), 60);
    /// <summary>Why a sign-in was refused, for the operator's log.</summary>
    static readonly Dictionary<string, string> reasons = new()
    {
        ["version"] = "another version of the game.", ["disk"] = "a new account could not be saved.",
        ["out"] = "banned.", ["busy"] = "too many sign-ins.",
    };

    static long Now => Environment.TickCount64;

    public void SignIn(Connection from, JsonElement json)
    {
        JsonObject answer;
        try
        {
            string content = options.GetContentHash();
            bool hasSameContent = content == "" || json.Text("content", 100) == content;
            answer = hasSameContent ? CreateAnswer(json, from.Network, content) : new() { ["error"] = "version" };
        }
        // A new account could not be saved, for example because the disk is full.
        catch (DbException fault)
        {
            log.Warn(from.Network, $"A new account could not be created: {fault.Message}");
            answer = new() { ["error"] = "disk" };
        }
        if (answer.TryGetPropertyValue("error", out JsonNode? error)) log.ReportRefusal(from.Network, reasons[$"{error}"]);
        from.Send(MessageId.Ticket, answer);
        from.CloseAfterSending();
    }

    JsonObject CreateAnswer(JsonElement json, ClientNetwork network, string content)
    {
        byte[] secret = Convert.FromHexString(json.Text("secret", 64));
        if (secret.Length != 32) throw new InvalidDataException("The secret is invalid.");
        if (store.SignIn(SHA256.HashData(secret), CanCreateAccount) is not { } account) return new() { ["error"] = "busy" };
        if (store.IsBanned(account.Id)) return new() { ["error"] = "out" };
        if (!hasRoom(account.Id, network)) return new() { ["error"] = "busy" };
        string name = Convert.ToHexString(RandomNumberGenerator.GetBytes(16)), key = MessageCipher.NewKey();
        lock (tickets)
        {
            foreach (var (other, ticket) in tickets)
                if (ticket.Expires < Now) tickets.Remove(other);
            // There are too many tickets: remove the oldest one of the client network that has the most.
            if (tickets.Count >= options.MaxTickets)
            {
                ClientNetwork largest = tickets.Values.CountBy(ticket => ticket.Network).MaxBy(count => count.Value).Key;
                tickets.Remove(tickets.Where(entry => entry.Value.Network == largest).MinBy(entry => entry.Value.Expires).Key);
            }
            tickets[name] = new(account, network, key, content, Now + lifetime);
        }
        return new()
        {
            ["user"] = account.Id, ["code"] = account.Code, ["ticket"] = name, ["key"] = key, ["port"] = port,
        };

        bool CanCreateAccount() =>
            accountsPerNetwork.TryTake(network)
            && (accountsInTotal.TryTake(default) || accountsPerProvider.TryTake(network.Provider));
    }

    /// <summary>Returns a ticket, which can only be used once. Throws if it does not exist or has expired.</summary>
    public SignInTicket Take(string name)
    {
        lock (tickets)
            return tickets.Remove(name, out SignInTicket? ticket) && ticket.Expires >= Now
                ? ticket : throw new InvalidDataException("The ticket is not valid.");
    }
}
