using System.Text.Json;

namespace Server;

/// <summary>An invitation that the player who got it has not answered yet.</summary>
sealed record Invitation(Player Host, string LineUp, bool HelpsIdle, long Expires);

/// <summary>Lets friends invite each other to a match, which begins when the invited player accepts.</summary>
sealed class Invitations(ServerOptions options, Store store, MatchRelay relay, OperatorLog log, Dictionary<int, Player> players)
{
    const int maxLineUpLength = 8000;
    /// <summary>Maximum size of a line-up in bytes: two of them have to fit into one message.</summary>
    const int maxLineUpBytes = FrameReader.MaxBytes / 2 - 1000;

    static long Now => Environment.TickCount64;
    long Expiry => Now + (long)(options.InvitationTimeout * 1000);

    public void Invite(Player host, JsonElement json)
    {
        int user = json.Int("user", 1, int.MaxValue);
        bool auto = json.Bool("auto");
        string lineUp = ReadLineUp(json);
        lock (players)
        {
            Player? guest = players.TryGetValue(user, out Player? known) && store.AreFriends(host.Id, user) ? known : null;
            Invitation? open = guest?.Invitation is { } last && last.Expires >= Now ? last : null;
            bool possible = guest is { IsFree: true } && host.IsFree && !relay.RefusesMatches
                && (open == null || open.Host == host) && guest.DeclinedUntil.GetValueOrDefault(host.Id) <= Now;
            if (!possible) SendAnswer(host, user, false, isBusy: guest is { IsOnline: true, IsFree: false });
            // The guest has not answered yet. Update the invitation: a second one would appear after the answer, over the match.
            else if (open != null) guest!.Invitation = open with { LineUp = lineUp, HelpsIdle = auto };
            else
            {
                guest!.Invitation = new(host, lineUp, auto, Expiry);
                guest.Connection!.Send(MessageId.Invite, host.Account.Describe());
            }
        }
    }

    /// <summary>Tells a player what has become of an invitation to or from `user`. `isBusy`: `user` is playing a match.
    /// `isExpired`: the player has accepted too late.</summary>
    static void SendAnswer(Player player, int user, bool accepts, bool isBusy = false, bool isExpired = false) =>
        player.Connection?.Send(MessageId.Answer,
            new() { ["user"] = user, ["yes"] = accepts, ["busy"] = isBusy, ["expired"] = isExpired });

    static string ReadLineUp(JsonElement json)
    {
        string lineUp = json.Text("lineup", maxLineUpLength);
        return ServerMessage.SizeOf(lineUp) <= maxLineUpBytes ? lineUp
            : throw new InvalidDataException("The line-up is too large.");
    }

    /// <summary>Declines the invitation that a player has not answered, after the player has disconnected or reconnected.
    /// Otherwise the host would go on waiting.</summary>
    public static void Decline(Player guest)
    {
        if (guest.Invitation is { } invitation && invitation.Expires >= Now) SendAnswer(invitation.Host, guest.Id, false);
        guest.Invitation = null;
    }

    public void Answer(Player guest, JsonElement json)
    {
        int user = json.Int("user", 1, int.MaxValue);
        bool accepts = json.Bool("yes"), isBusy = json.Bool("busy");
        string lineUp = accepts ? ReadLineUp(json) : "";
        // The host of an invitation can also cancel it like this, after starting something else. `guest` is then the host.
        if (!accepts) guest.Match?.CallOff(guest, user);
        RunningMatch match;
        RunningMatch?[] previousMatches;
        lock (players)
        {
            Invitation? invitation = guest.Invitation?.Host.Id == user ? guest.Invitation : null;
            if (invitation != null) guest.Invitation = null;
            if (!accepts)
            {
                if (invitation == null) return;
                // A player who is only busy now may be invited again at any time.
                if (!isBusy) guest.DeclinedUntil[user] = Expiry;
                SendAnswer(invitation.Host, guest.Id, false, isBusy);
                return;
            }
            // Both have invited each other and accepted: their match has already begun.
            if (guest.Match is { } current && !current.IsOverFor(guest)
                && Array.Exists(current.Clients, client => client.Player.Id == user)) return;
            if (invitation == null || invitation.Expires < Now)
            {
                SendAnswer(guest, user, false, isExpired: true);
                return;
            }
            Player host = invitation.Host;
            bool begins = host.IsFree && guest.IsFree && !relay.RefusesMatches;
            SendAnswer(host, guest.Id, begins);
            if (!begins)
            {
                // For example because the host has disconnected.
                SendAnswer(guest, user, false);
                return;
            }
            previousMatches = [host.Match, guest.Match];
            match = relay.Begin([host, guest], [invitation.LineUp, lineUp], [invitation.HelpsIdle, json.Bool("auto")]);
        }
        foreach (MatchClient client in match.Clients) previousMatches[client.Side]?.OnPlayerLeft(client.Player);
        log.Info(guest.Network, $"{match.Clients[0].Player} plays {match.Clients[1].Player}.");
        match.Start();
    }
}
