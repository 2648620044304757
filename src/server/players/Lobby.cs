using System.Buffers.Binary;
using System.Data.Common;
using System.Globalization;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Server;

/// <summary>The signed-in players: lets them in, and handles what they send outside of matches.</summary>
sealed class Lobby
{
    const int maxClubBytes = 30000, maxNameLength = 40;

    readonly ServerOptions options;
    readonly Store store;
    readonly OperatorLog log;
    /// <summary>Players by their ID, including disconnected ones whose match is still running. Its lock also protects the players
    /// themselves.</summary>
    readonly Dictionary<int, Player> players = [];
    readonly SignInTickets tickets;
    readonly FriendLists friends;
    readonly Invitations invitations;

    public Lobby(ServerOptions options, Store store, MatchRelay relay, OperatorLog log)
    {
        this.options = options;
        this.store = store;
        this.log = log;
        tickets = new(options, store, log, relay.Port, HasRoom);
        friends = new(store, players);
        invitations = new(options, store, relay, log, players);
    }

    /// <summary>Handles a message. An exception thrown here ends this connection and no other.</summary>
    public void Receive(Connection from, byte[] message)
    {
        int id = ServerMessage.IdOf(message);
        if (from.Player is { } player)
        {
            if (player.Connection != from) throw new InvalidDataException("This player has signed in elsewhere.");
            try { Receive(player, from, id, message); }
            // A full disk is not the player's fault: the connection stays, and the player's own computer keeps the club.
            catch (DbException fault) { log.Warn(player.Network, $"{player.Account.Code}, message {id}: {fault.Message}"); }
        }
        else if (id == MessageId.SignIn) tickets.SignIn(from, ServerMessage.ParseJson(message));
        else if (id == MessageId.Enter) Enter(from, ServerMessage.ParseJson(message));
        else if (id == MessageId.Ping) from.Send(message.AsSpan(0, Math.Min(6, message.Length)));
        else throw new InvalidDataException($"Message {id} is not allowed before signing in.");
    }

    public void OnDisconnected(Connection connection)
    {
        if (connection.Player is not { } player) return;
        lock (players)
        {
            if (player.Connection != connection) return;
            player.Connection = null;
            if (player.Match == null) players.Remove(player.Id);
            Invitations.Decline(player);
            friends.UpdateFriendsOf(player);
        }
        log.Info(player.Network, $"{player} has disconnected.");
        player.Match?.OnPlayerLeft(player);
    }

    // For the server's operator

    public IReadOnlyList<ConnectedPlayer> GetConnectedPlayers()
    {
        lock (players)
            return [.. players.Values.Where(player => player.IsOnline).OrderBy(player => player.OnlineSince).Select(Describe)];
    }

    static ConnectedPlayer Describe(Player player) =>
        new(player.Account.Code, player.Account.Name, $"{player.Network}", player.OnlineSince,
            player.Match is { IsOver: false } match
                ? $"{Array.Find(match.Clients, client => client.Player != player)?.Player}" : null);

    public ConnectedPlayer? Ban(string codeOrName)
    {
        Player player;
        ConnectedPlayer description;
        Connection? connection;
        lock (players)
        {
            // Codes come first, as players can use somebody else's code as their name.
            Player[] named = FindOnline(account => account.Code);
            if ((named.Length > 0 ? named : FindOnline(account => account.Name)) is not [var only]) return null;
            player = only;
            description = Describe(only);
            connection = only.Connection;
        }
        store.Ban(player.Id);
        connection?.Close();
        return description;

        Player[] FindOnline(Func<Account, string> name) =>
            [.. players.Values.Where(player => player.IsOnline
                && name(player.Account).Equals(codeOrName, StringComparison.OrdinalIgnoreCase))];
    }

    /// <summary>Removes the players of a finished match if they are disconnected. Sends the result to those who have meanwhile
    /// signed in again.</summary>
    internal void OnMatchOver(RunningMatch match)
    {
        store.DeleteDisputed(match.Seed);
        List<Player> returned = [];
        lock (players)
        {
            foreach (MatchClient client in match.Clients)
            {
                // The player may have disconnected and signed in again since.
                if (client.HasLeft && players.TryGetValue(client.Player.Id, out Player? current) && current.IsOnline)
                    returned.Add(current);
                if (client.Player.Match != match) continue;
                client.Player.Match = null;
                if (!client.Player.IsOnline) players.Remove(client.Player.Id);
            }
        }
        foreach (Player player in returned) SendMissedResults(player);
    }

    /// <summary>Sends the results of matches that ended while the player was disconnected or already in another match.</summary>
    void SendMissedResults(Player player)
    {
        if (player.Connection is not { } connection) return;
        foreach (var (id, result) in store.GetResults(player.Id)) connection.SendResult(id, result);
    }

    /// <summary>Signs a player in with the ticket that the game got on its previous connection.</summary>
    void Enter(Connection from, JsonElement json)
    {
        string host = json.Text("host", 255);
        SignInTicket ticket = tickets.Take(json.Text("ticket", 32));
        Connection? previous;
        Player player;
        lock (players)
        {
            if (!HasRoom(ticket.Account.Id, from.Network, out Player? evicted))
                throw new InvalidDataException("The server is full.");
            if (evicted?.Connection is { } connection)
            {
                // Remove the evicted player at once, or the next player to arrive would evict the same one.
                OnDisconnected(connection);
                connection.Close();
            }
            if (!players.TryGetValue(ticket.Account.Id, out Player? known))
                players[ticket.Account.Id] = known = new Player(ticket.Account);
            player = known;
            previous = player.Connection;
            from.BeginEncrypt(ticket.Key);
            player.Connection = from;
            player.Network = from.Network;
            player.Host = host;
            player.ContentHash = ticket.ContentHash;
            from.Player = player;
            JsonObject answer = new() { ["user"] = player.Id };
            if (player.Match != null) answer["match"] = player.Match.Id;
            from.Send(MessageId.Entered, answer);
            Invitations.Decline(player);
            friends.UpdateFriendsOf(player);
        }
        if (previous == null) log.Info(from.Network, $"{player} has connected from {from.Network}.");
        // The same player signed in elsewhere, or reconnected before the server noticed that the last connection had failed.
        previous?.Send(MessageId.Ticket, new() { ["error"] = "elsewhere" });
        previous?.CloseAfterSending();
        player.Match?.OnPlayerReturned(player);
        // Send these last: the player's match may have ended just now.
        SendMissedResults(player);
    }

    bool HasRoom(int id, ClientNetwork network)
    {
        lock (players) return HasRoom(id, network, out _);
    }

    /// <summary>Whether there is room for a player. If the server is full, players from networks with few others take precedence,
    /// then older accounts, so that nobody can keep others out by signing in en masse. `evicted`: the player who has to
    /// leave.</summary>
    bool HasRoom(int id, ClientNetwork network, out Player? evicted)
    {
        evicted = null;
        if (players.Count < options.MaxPlayers) return true;
        Player[] online = [.. players.Values.Where(player => player.IsOnline && player.Id != id)];
        if (online.Length < options.MaxPlayers) return true;
        Dictionary<ClientNetwork, int> playersPerNetwork = online.CountBy(player => player.Network).ToDictionary();
        evicted = online.MaxBy(player => (playersPerNetwork[player.Network], player.IsFree, player.Id))!;
        return (playersPerNetwork[evicted.Network], evicted.Id)
            .CompareTo((playersPerNetwork.GetValueOrDefault(network) + 1, id)) > 0;
    }

    void Receive(Player player, Connection from, int id, byte[] message)
    {
        while (from.TryTakeReceived(out long result)) store.DeleteResult(result);
        switch (id)
        {
            case MessageId.Ping:
                from.Send(message.AsSpan(0, Math.Min(6, message.Length)));
                break;
            case MessageId.Time:
                string now = string.Create(CultureInfo.InvariantCulture, $"{DateTimeOffset.UtcNow.ToUnixTimeMilliseconds()}");
                from.Send(id, new JsonObject
                {
                    ["s"] = now, ["c"] = ServerMessage.ParseJson(message).Text("c", 40),
                    ["zone"] = DateTimeOffset.Now.Offset.Hours,
                });
                break;
            case MessageId.Invite:
                invitations.Invite(player, ServerMessage.ParseJson(message));
                break;
            case MessageId.Answer:
                invitations.Answer(player, ServerMessage.ParseJson(message));
                break;
            case MessageId.LoadClub:
                from.Send(CreateClubMessage(id, store.LoadClub(player.Id)));
                break;
            case MessageId.SaveClub:
                SaveClub(player, from, ServerMessage.ParseJson(message));
                break;
            case MessageId.Friends:
                lock (players) friends.Send(player);
                break;
            case MessageId.AddFriend:
                friends.Add(player, ServerMessage.ParseJson(message));
                break;
            case MessageId.RemoveFriend:
                friends.Remove(player, ServerMessage.ParseJson(message).Int("user", 1, int.MaxValue));
                break;
            case MessageId.Log when message.Length >= 8:
                // The length comes after a four-byte kind.
                int length = BinaryPrimitives.ReadUInt16LittleEndian(message.AsSpan(6));
                log.Info(from.Network,
                    $"{player} reports: {Encoding.UTF8.GetString(message, 8, Math.Min(length, message.Length - 8))}");
                break;
            case MessageId.Input or MessageId.GoOn or MessageId.Verify or MessageId.Help
                or (>= MessageId.Loading and <= MessageId.Result):
                // After a match its last messages may still arrive.
                player.Match?.Receive(player, id, message);
                break;
            default:
                throw new InvalidDataException($"Unknown message {id}.");
        }
    }

    /// <summary>Returns a message with a club, exactly as it was saved.</summary>
    static byte[] CreateClubMessage(int id, (long Rev, string Data)? stored) =>
        ServerMessage.Of(id, stored is { } club ? $$"""{"rev":{{club.Rev}},"club":{{club.Data}}}""" : "{}");

    void SaveClub(Player player, Connection from, JsonElement json)
    {
        long rev = json.Int("rev", 0, int.MaxValue);
        if (!json.TryGetProperty("club", out JsonElement club) || club.ValueKind != JsonValueKind.Object)
            throw new InvalidDataException("The message contains no club.");
        string data = club.GetRawText();
        if (Encoding.UTF8.GetByteCount(data) > maxClubBytes) throw new InvalidDataException("The club is too large.");
        // Other players see the name, in invitations and friend lists.
        string name = club.TryGetProperty("name", out _) ? PlainText.Clean(club.Text("name", maxNameLength), maxNameLength) : "";
        int crest = club.TryGetProperty("crest", out _) ? club.Int("crest", 0, 99) : 0;
        var newer = store.SaveClub(player.Id, rev, data, name, crest);
        if (newer == null) from.Send(MessageId.SaveClub, new() { ["rev"] = rev });
        else from.Send(CreateClubMessage(MessageId.SaveClub, newer));
        if (newer != null || (player.Account.Name, player.Account.Crest) == (name, crest)) return;
        lock (players)
        {
            player.Account = player.Account with { Name = name, Crest = crest };
            friends.UpdateFriendsOf(player);
        }
    }
}
