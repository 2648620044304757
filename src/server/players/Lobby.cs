using System.Buffers.Binary;
using System.Data.Common;
using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Server;

/// <summary>The signed-in players, and their messages to each other outside of matches.</summary>
sealed class Lobby(ServerOptions options, Store store, MatchRelay relay, OperatorLog log)
{
    sealed record Ticket(Account Account, ClientNetwork Network, string Key, string Content, long Expires);

    const int maxClubBytes = 30000, maxLineUpLength = 8000, maxFriends = 100, maxFriendRequests = 20, maxNameLength = 40;
    /// <summary>In bytes: one message contains the line-ups of both players.</summary>
    const int maxLineUpBytes = FrameReader.MaxBytes / 2 - 1000;
    const int ticketLifetime = 60000;
    /// <summary>Minimum time between two updates of a player's friend list, in ms.</summary>
    const int friendsInterval = 1000;

    readonly Lock gate = new();
    readonly Dictionary<int, Player> players = [];
    readonly Dictionary<string, Ticket> tickets = [];
    /// <summary>Limits for new accounts, per client network and in total. If an attack uses up the total, each provider still
    /// gets a few: the attackers can only come from some of them.</summary>
    readonly RateLimiter accountsPerNetwork = new(options.NewAccountsPerHour, 60),
        accountsInTotal = new(20 * options.NewAccountsPerHour, 60),
        accountsPerProvider = new(Math.Max(1, options.NewAccountsPerHour / 10), 60);

    /// <summary>Whether no new matches can begin. Running ones continue to their end.</summary>
    public bool RefusesMatches { get; set; }

    static long Now => Environment.TickCount64;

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
        else if (id == MessageId.SignIn) SignIn(from, ServerMessage.ParseJson(message));
        else if (id == MessageId.Enter) Enter(from, ServerMessage.ParseJson(message));
        else if (id == MessageId.Ping) from.Send(message.AsSpan(0, Math.Min(6, message.Length)));
        else throw new InvalidDataException($"Message {id} is not allowed before signing in.");
    }

    public void OnDisconnected(Connection connection)
    {
        if (connection.Player is not { } player) return;
        lock (gate)
        {
            if (player.Connection != connection) return;
            player.Connection = null;
            if (player.Match == null) players.Remove(player.Id);
            Decline(player);
            UpdateFriendsOf(player);
        }
        log.Info(player.Network, $"{player} has disconnected.");
        player.Match?.Leave(player);
    }

    // For the server's operator

    public IReadOnlyList<ConnectedPlayer> GetConnectedPlayers()
    {
        lock (gate)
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
        lock (gate)
        {
            // Codes come first, as players can use somebody else's code as their name.
            Player[] named = FindOnline(account => account.Code);
            if ((named.Length > 0 ? named : FindOnline(account => account.Name)) is not [var only]) return null;
            (player, description, connection) = (only, Describe(only), only.Connection);
        }
        store.Ban(player.Id);
        connection?.Close();
        return description;

        Player[] FindOnline(Func<Account, string> name) =>
            [.. players.Values.Where(player => player.IsOnline
                && name(player.Account).Equals(codeOrName, StringComparison.OrdinalIgnoreCase))];
    }

    /// <summary>Called when a match is over. Removes its players if they have disconnected.</summary>
    internal void OnMatchOver(RunningMatch match)
    {
        store.DeleteDisputed(match.Seed);
        List<Player> returned = [];
        lock (gate)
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

    /// <summary>Sends the results of matches that ended while the player was disconnected, or in the next match.</summary>
    void SendMissedResults(Player player)
    {
        if (player.Connection is not { } connection) return;
        foreach (var (id, result) in store.GetResults(player.Id))
        {
            if (connection.WasSent(id)) continue;
            connection.Send(result);
            connection.MarkSent(id);
        }
    }

    // Signing in

    void SignIn(Connection from, JsonElement json)
    {
        JsonObject answer;
        try
        {
            string content = options.GetContentHash();
            bool hasSameContent = content == "" || json.Text("content", 100) == content;
            answer = hasSameContent ? GiveTicket(json, from, content) : new() { ["error"] = "version" };
        }
        // A new account needs disk space.
        catch (DbException fault)
        {
            log.Warn(from.Network, $"A new account could not be created: {fault.Message}");
            answer = new() { ["error"] = "disk" };
        }
        if (answer.TryGetPropertyValue("error", out JsonNode? error)) log.Refuse(from.Network, reasons[$"{error}"]);
        from.Send(MessageId.Ticket, answer);
        from.CloseAfterSending();
    }

    /// <summary>Why a sign-in was refused, for the operator's log.</summary>
    static readonly Dictionary<string, string> reasons = new()
    {
        ["version"] = "another version of the game.", ["disk"] = "a new account could not be saved.",
        ["out"] = "banned.", ["busy"] = "too many sign-ins.",
    };

    JsonObject GiveTicket(JsonElement json, Connection from, string content)
    {
        byte[] secret = Convert.FromHexString(json.Text("secret", 64));
        if (secret.Length != 32) throw new InvalidDataException("The secret is invalid.");
        if (store.SignIn(SHA256.HashData(secret), CanCreateAccount) is not { } account) return new() { ["error"] = "busy" };
        if (store.IsBanned(account.Id)) return new() { ["error"] = "out" };
        lock (gate)
            if (!HasRoom(account.Id, from.Network, out _)) return new() { ["error"] = "busy" };
        string ticket = Convert.ToHexString(RandomNumberGenerator.GetBytes(16)), key = MessageCipher.NewKey();
        lock (gate)
        {
            foreach (string expired in tickets.Where(entry => entry.Value.Expires < Now).Select(entry => entry.Key).ToList())
                tickets.Remove(expired);
            // The network with the most open tickets loses one.
            if (tickets.Count >= options.Tickets)
            {
                ClientNetwork largest = tickets.Values.CountBy(entry => entry.Network).MaxBy(count => count.Value).Key;
                tickets.Remove(tickets.Where(entry => entry.Value.Network == largest).MinBy(entry => entry.Value.Expires).Key);
            }
            tickets[ticket] = new(account, from.Network, key, content, Now + ticketLifetime);
        }
        return new()
        {
            ["user"] = account.Id, ["code"] = account.Code, ["ticket"] = ticket, ["key"] = key, ["port"] = relay.Port,
        };

        bool CanCreateAccount() =>
            accountsPerNetwork.Take(from.Network)
            && (accountsInTotal.Take(default) || accountsPerProvider.Take(from.Network.Provider));
    }

    void Enter(Connection from, JsonElement json)
    {
        string name = json.Text("ticket", 32), host = json.Text("host", 255);
        Connection? previous;
        Player player;
        lock (gate)
        {
            if (!tickets.Remove(name, out Ticket? ticket) || ticket.Expires < Now)
                throw new InvalidDataException("The ticket is not valid.");
            if (!HasRoom(ticket.Account.Id, from.Network, out Player? evicted))
                throw new InvalidDataException("The server is full.");
            if (evicted?.Connection is { } connection)
            {
                // At once, or the next player to arrive could be given the same slot.
                OnDisconnected(connection);
                connection.Close();
            }
            if (!players.TryGetValue(ticket.Account.Id, out Player? known))
                players[ticket.Account.Id] = known = new Player(ticket.Account);
            player = known;
            previous = player.Connection;
            from.BeginEncrypt(ticket.Key);
            (player.Connection, player.Network, player.Host, player.ContentHash) = (from, from.Network, host, ticket.Content);
            from.Player = player;
            JsonObject answer = new() { ["user"] = player.Id };
            if (player.Match != null) answer["match"] = player.Match.Id;
            from.Send(MessageId.Entered, answer);
            Decline(player);
            UpdateFriendsOf(player);
        }
        if (previous == null) log.Info(from.Network, $"{player} has connected from {from.Network}.");
        // The same player signed in elsewhere, or reconnected before the server noticed that the last connection had failed.
        previous?.Send(MessageId.Ticket, new() { ["error"] = "elsewhere" });
        previous?.CloseAfterSending();
        player.Match?.Return(player);
        // Not earlier: the player's match may have ended just now.
        SendMissedResults(player);
    }

    // When the server is full

    /// <summary>Whether there is room for a player. If the server is full, players from networks with few others take precedence,
    /// then older accounts, so that nobody can keep others out by signing in en masse. `evicted`: the player who has to
    /// leave.</summary>
    bool HasRoom(int id, ClientNetwork network, out Player? evicted)
    {
        evicted = null;
        if (players.Count < options.Players) return true;
        Player[] online = [.. players.Values.Where(player => player.IsOnline && player.Id != id)];
        if (online.Length < options.Players) return true;
        Dictionary<ClientNetwork, int> playersPerNetwork = online.CountBy(player => player.Network).ToDictionary();
        evicted = online.MaxBy(player => (playersPerNetwork[player.Network], player.IsFree, player.Id))!;
        return (playersPerNetwork[evicted.Network], evicted.Id)
            .CompareTo((playersPerNetwork.GetValueOrDefault(network) + 1, id)) > 0;
    }

    // Other messages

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
                Invite(player, ServerMessage.ParseJson(message));
                break;
            case MessageId.Answer:
                Answer(player, ServerMessage.ParseJson(message));
                break;
            case MessageId.LoadClub:
                from.Send(CreateClubMessage(id, store.LoadClub(player.Id)));
                break;
            case MessageId.SaveClub:
                SaveClub(player, from, ServerMessage.ParseJson(message));
                break;
            case MessageId.Friends:
                lock (gate) SendFriends(player);
                break;
            case MessageId.AddFriend:
                AddFriend(player, from, ServerMessage.ParseJson(message));
                break;
            case MessageId.RemoveFriend:
                RemoveFriend(player, ServerMessage.ParseJson(message).Int("user", 1, int.MaxValue));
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

    /// <summary>Returns the club exactly as it was saved.</summary>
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
        lock (gate)
        {
            player.Account = player.Account with { Name = name, Crest = crest };
            UpdateFriendsOf(player);
        }
    }

    // Friends: both players have to agree

    /// <summary>Sends a friend request to the player with a code, or accepts one, by the ID of the player who sent it.</summary>
    void AddFriend(Player player, Connection from, JsonElement json)
    {
        Account? friend = json.TryGetProperty("user", out _)
            ? store.FriendRequests(player.Id).Find(account => account.Id == json.Int("user", 1, int.MaxValue))
            : store.FindByCode(json.Text("code", 12));
        bool isRequested = friend != null && store.HasRequested(friend.Id, player.Id);
        bool refused = friend != null && !isRequested && store.HasDeclined(friend.Id, player.Id);
        bool possible = friend != null && !refused && friend.Id != player.Id && CanAddFriend(player.Id)
            && CanAddFriend(friend.Id);
        bool found = possible && (isRequested || CanRequest(friend!.Id));
        if (found) store.AddFriend(player.Id, friend!.Id);
        from.Send(MessageId.AddFriend, new()
        {
            ["ok"] = found, ["asks"] = found && !isRequested, ["refused"] = refused, ["full"] = possible && !found,
        });
        if (found) UpdateBoth(player, friend!.Id);

        // All friends of a player have to fit into one message.
        bool CanAddFriend(int account) => store.Friends(account).Count < maxFriends;

        // Only a few requests can wait for an answer. Older accounts can replace the newest one, so that new accounts cannot fill
        // the list.
        bool CanRequest(int friend)
        {
            List<Account> requests = store.FriendRequests(friend);
            if (requests.Count < maxFriendRequests || requests.Exists(account => account.Id == player.Id)) return true;
            int newest = requests.Max(account => account.Id);
            if (newest < player.Id) return false;
            store.RemoveFriend(newest, friend);
            return true;
        }
    }

    void RemoveFriend(Player player, int user)
    {
        store.RemoveFriend(player.Id, user);
        UpdateBoth(player, user);
    }

    void UpdateBoth(Player player, int user)
    {
        lock (gate)
        {
            SendFriends(player);
            if (players.TryGetValue(user, out Player? other)) UpdateFriendList(other);
        }
    }

    void UpdateFriendsOf(Player player)
    {
        foreach (Account friend in store.Friends(player.Id))
            if (players.TryGetValue(friend.Id, out Player? other)) UpdateFriendList(other);
    }

    /// <summary>Sends the friend list: at once, or after the minimum interval, with all changes until then.</summary>
    void UpdateFriendList(Player player)
    {
        long delay = player.FriendListTime + friendsInterval - Now;
        if (delay <= 0) SendFriends(player);
        else if (player.FriendListTime <= Now)
        {
            player.FriendListTime = Now + delay;
            _ = SendLater((int)delay);
        }

        async Task SendLater(int wait)
        {
            await Task.Delay(wait);
            try
            {
                lock (gate)
                {
                    player.FriendListTime = Now;
                    SendFriends(player);
                }
            }
            // The server has ended meanwhile.
            catch (Exception fault) when (fault is DbException or InvalidOperationException) { }
        }
    }

    void SendFriends(Player player)
    {
        // Keeps the time of a scheduled update. Otherwise each request for the list would schedule another one.
        player.FriendListTime = Math.Max(player.FriendListTime, Now);
        List<Account> friends = store.Friends(player.Id);
        player.Connection?.Send(MessageId.Friends, new()
        {
            ["code"] = player.Account.Code,
            ["friends"] = new JsonArray([.. friends.Select(friend => ToJson(friend,
                players.TryGetValue(friend.Id, out Player? online) && online.IsOnline))]),
            // Only as many requests as there is room for: with more the message would be too long.
            ["asks"] = new JsonArray([.. store.FriendRequests(player.Id).Take(maxFriends - friends.Count)
                .Select(account => ToJson(account, false))]),
        });

        static JsonNode ToJson(Account account, bool isOnline) =>
            new JsonObject
            {
                ["user"] = account.Id, ["name"] = account.Name, ["code"] = account.Code, ["crest"] = account.Crest,
                ["here"] = isOnline,
            };
    }

    // Invitations

    void Invite(Player host, JsonElement json)
    {
        int user = json.Int("user", 1, int.MaxValue);
        string lineUp = ReadLineUp(json);
        lock (gate)
        {
            players.TryGetValue(user, out Player? guest);
            bool possible = guest is { IsFree: true } && host.IsFree && !RefusesMatches && store.AreFriends(host.Id, guest.Id)
                && (guest.Invitation == null || guest.Invitation.Expires < Now || guest.Invitation.Host == host)
                && guest.DeclinedUntil.GetValueOrDefault(host.Id) <= Now;
            if (!possible)
            {
                host.Connection?.Send(MessageId.Answer, new() { ["user"] = user, ["yes"] = false });
                return;
            }
            if (guest!.Invitation is { } open && open.Expires >= Now)
            {
                // The guest has not answered yet: a second invitation would appear after the answer, over the match.
                guest.Invitation = open with { LineUp = lineUp, Auto = json.Bool("auto") };
                return;
            }
            guest.Invitation = new(host, guest, lineUp, json.Bool("auto"), Now + (long)(options.InvitationTimeout * 1000));
            guest.Connection!.Send(MessageId.Invite, host.Account.Describe());
        }
    }

    /// <summary>Declines an open invitation of a player who has disconnected, or reconnected and so lost it: the host need not
    /// wait.</summary>
    static void Decline(Player guest)
    {
        if (guest.Invitation is { } invitation && invitation.Expires >= Now)
            invitation.Host.Connection?.Send(MessageId.Answer, new() { ["user"] = guest.Id, ["yes"] = false });
        guest.Invitation = null;
    }

    static string ReadLineUp(JsonElement json)
    {
        string lineUp = json.Text("lineup", maxLineUpLength);
        return ServerMessage.SizeOf(lineUp) <= maxLineUpBytes ? lineUp
            : throw new InvalidDataException("The line-up is too large.");
    }

    void Answer(Player guest, JsonElement json)
    {
        int user = json.Int("user", 1, int.MaxValue);
        bool accepts = json.Bool("yes");
        string lineUp = accepts ? ReadLineUp(json) : "";
        // The host can also say no, having begun something else since the invitation.
        if (!accepts) guest.Match?.Decline(guest, user);
        RunningMatch? match = null;
        RunningMatch?[] previousMatches;
        lock (gate)
        {
            if (guest.Invitation is not { } invitation || invitation.Host.Id != user) return;
            guest.Invitation = null;
            Player host = invitation.Host;
            if (!accepts) guest.DeclinedUntil[host.Id] = Now + (long)(options.InvitationTimeout * 1000);
            bool begins = accepts && invitation.Expires >= Now && host.IsFree && guest.IsFree && !RefusesMatches;
            host.Connection?.Send(MessageId.Answer, new() { ["user"] = guest.Id, ["yes"] = begins });
            previousMatches = [host.Match, guest.Match];
            if (begins) match = relay.Begin([host, guest], [invitation.LineUp, lineUp], [invitation.Auto, json.Bool("auto")]);
            // The invitation has expired, or the host has disconnected.
            else if (accepts) guest.Connection?.Send(MessageId.Answer, new() { ["user"] = user, ["yes"] = false });
        }
        if (match == null) return;
        for (int i = 0; i < previousMatches.Length; i++) previousMatches[i]?.Leave(match.Clients[i].Player);
        log.Info(guest.Network, $"{match.Clients[0].Player} plays {match.Clients[1].Player}.");
        match.Start();
    }
}
