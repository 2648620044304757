using System.Data.Common;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Server;

/// <summary>Friend requests, and the friend lists that players see. Two players are friends if both have agreed.</summary>
sealed class FriendLists(Store store, Dictionary<int, Player> players)
{
    const int maxFriends = 100, maxRequests = 20;
    /// <summary>Minimum time between two updates of a player's friend list, in ms.</summary>
    const int updateInterval = 1000;

    static long Now => Environment.TickCount64;

    /// <summary>Sends a friend request to the player with a code, or accepts one, by the ID of the player who sent it.</summary>
    public void Add(Player player, JsonElement json)
    {
        Account? friend = json.TryGetProperty("user", out _)
            ? store.GetFriendRequests(player.Id).Find(account => account.Id == json.Int("user", 1, int.MaxValue))
            : store.FindByCode(json.Text("code", 12));
        bool isRequested = friend != null && store.HasRequested(friend.Id, player.Id);
        bool refused = friend != null && !isRequested && store.HasDeclined(friend.Id, player.Id);
        bool possible = friend != null && !refused && friend.Id != player.Id && CanAddFriend(player.Id)
            && CanAddFriend(friend.Id);
        bool found = possible && (isRequested || TryMakeRoom(friend!.Id));
        if (found) store.AddFriend(player.Id, friend!.Id);
        player.Connection?.Send(MessageId.AddFriend, new()
        {
            ["ok"] = found, ["asks"] = found && !isRequested, ["refused"] = refused, ["full"] = possible && !found,
        });
        if (found) UpdateBoth(player, friend!.Id);

        // All friends of a player have to fit into one message.
        bool CanAddFriend(int account) => store.GetFriends(account).Count < maxFriends;

        // Whether the friend can get another request. If the list is full, the request of the newest account makes room for those
        // of older accounts, so that new accounts cannot fill the list.
        bool TryMakeRoom(int friend)
        {
            List<Account> requests = store.GetFriendRequests(friend);
            if (requests.Count < maxRequests || requests.Exists(account => account.Id == player.Id)) return true;
            int newest = requests.Max(account => account.Id);
            if (newest < player.Id) return false;
            store.RemoveFriend(newest, friend);
            return true;
        }
    }

    public void Remove(Player player, int user)
    {
        store.RemoveFriend(player.Id, user);
        UpdateBoth(player, user);
    }

    void UpdateBoth(Player player, int user)
    {
        lock (players)
        {
            Send(player);
            if (players.TryGetValue(user, out Player? other)) Update(other);
        }
    }

    /// <summary>Updates the friend lists of a player's friends, after the player has changed. Needs the lock of
    /// `players`.</summary>
    public void UpdateFriendsOf(Player player)
    {
        foreach (Account friend in store.GetFriends(player.Id))
            if (players.TryGetValue(friend.Id, out Player? other)) Update(other);
    }

    /// <summary>Sends the friend list: at once if the last update was long enough ago, otherwise after the minimum interval, with
    /// all changes until then.</summary>
    void Update(Player player)
    {
        long delay = player.FriendListTime + updateInterval - Now;
        if (delay <= 0) Send(player);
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
                lock (players)
                {
                    player.FriendListTime = Now;
                    Send(player);
                }
            }
            // The server has ended meanwhile.
            catch (Exception fault) when (fault is DbException or InvalidOperationException) { }
        }
    }

    /// <summary>Sends the friend list now. Needs the lock of `players`.</summary>
    public void Send(Player player)
    {
        // Keeps the time of a scheduled update. Otherwise each request for the list would schedule another one.
        player.FriendListTime = Math.Max(player.FriendListTime, Now);
        List<Account> friends = store.GetFriends(player.Id);
        player.Connection?.Send(MessageId.Friends, new()
        {
            ["code"] = player.Account.Code,
            ["friends"] = new JsonArray([.. friends.Select(friend => ToJson(friend,
                players.TryGetValue(friend.Id, out Player? online) && online.IsOnline))]),
            // Leaves out requests that would make the message too long.
            ["asks"] = new JsonArray([.. store.GetFriendRequests(player.Id).Take(maxFriends - friends.Count)
                .Select(account => ToJson(account, false))]),
        });

        static JsonNode ToJson(Account account, bool isOnline) =>
            new JsonObject
            {
                ["user"] = account.Id, ["name"] = account.Name, ["code"] = account.Code, ["crest"] = account.Crest,
                ["here"] = isOnline,
            };
    }
}
