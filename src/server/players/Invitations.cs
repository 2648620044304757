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
            players.TryGetValue(user, out Player? guest);
            Invitation? open = guest?.Invitation is { } last && last.Expires >= Now ? last : null;
            bool possible = guest is { IsFree: true } && host.IsFree && !relay.RefusesMatches
                && store.AreFriends(host.Id, guest.Id) && (open == null || open.Host == host)
                && guest.DeclinedUntil.GetValueOrDefault(host.Id) <= Now;
            if (!possible) SendAnswer(host, user, false);
            // The guest has not answered yet. Update the invitation: a second one would appear after the answer, over the match.
            else if (open != null) guest!.Invitation = open with { LineUp = lineUp, HelpsIdle = auto };
            else
            {
                guest!.Invitation = new(host, lineUp, auto, Expiry);
                guest.Connection!.Send(MessageId.Invite, host.Account.Describe());
            }
        }
    }

    static void SendAnswer(Player player, int user, bool accepts) =>
        player.Connection?.Send(MessageId.Answer, new() { ["user"] = user, ["yes"] = accepts });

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
        bool accepts = json.Bool("yes");
        string lineUp = accepts ? ReadLineUp(json) : "";
        // The host of an invitation can also cancel it like this, after starting something else. `guest` is then the host.
        if (!accepts) guest.Match?.CallOff(guest, user);
        RunningMatch match;
        RunningMatch?[] previousMatches;
        lock (players)
        {
            if (guest.Invitation is not { } invitation || invitation.Host.Id != user) return;
            guest.Invitation = null;
            Player host = invitation.Host;
            if (!accepts) guest.DeclinedUntil[host.Id] = Expiry;
            bool begins = accepts && invitation.Expires >= Now && host.IsFree && guest.IsFree && !relay.RefusesMatches;
            SendAnswer(host, guest.Id, begins);
            // The match cannot begin, for example because the invitation has expired or the host has disconnected.
            if (accepts && !begins) SendAnswer(guest, user, false);
            if (!begins) return;
            previousMatches = [host.Match, guest.Match];
            match = relay.Begin([host, guest], [invitation.LineUp, lineUp], [invitation.HelpsIdle, json.Bool("auto")]);
        }
        foreach (MatchClient client in match.Clients) previousMatches[client.Side]?.OnPlayerLeft(client.Player);
        log.Info(guest.Network, $"{match.Clients[0].Player} plays {match.Clients[1].Player}.");
        match.Start();
    }
}
