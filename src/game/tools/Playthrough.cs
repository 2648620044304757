namespace Game;

/// <summary>Plays the game through its screens, as a new user would on the first evening and the one after.</summary>
sealed partial class Playthrough(SimulatedUser guest, string? meet)
{
    /// <summary>The scout finds a player after a good match. Play only a few matches if a friend is waiting.</summary>
    const int maxMatches = 21, maxMatchesBeforeFriend = 3;
    /// <summary>Seconds to wait for the friend, who may need more matches on a busy machine.</summary>
    const double friendPatience = 900;

    public void Play()
    {
        SignIn();
        FoundClub();
        int matches = 0;
        do PlayLeagueMatch(++matches);
        while (!SignScoutedPlayer() && matches < (meet == null ? maxMatches : maxMatchesBeforeFriend));
        ChangeLineUp();
        if (meet != null) PlayFriend(meet);
        guest.Print(GetClubSummary());
    }

    /// <summary>Second start: everything must be as it was left.</summary>
    public void ComeBack()
    {
        SignIn();
        guest.WaitUntil(() => guest.Find("Home", "answer/play") != null, "Home");
        guest.Print(GetClubSummary());
    }

    public void SignIn()
    {
        guest.WaitUntil(() => MainManager.Instance is { LoadEnd: true } && guest.Find("Login", "n12/n13") != null, "Login", () =>
        {
            // The first start begins with a film.
            if (App.Root.All<Node>().Any(node => node.Name == "film" && node.ActiveInTree)) guest.Continue();
        });
        SimulatedUser.Wait(60);
        // At the first start, the news open automatically.
        if (guest.Find("Notice", "n1/n8") != null) guest.Choose("Notice", "n1/n8", "News");
        guest.WaitUntil(() => guest.Find("Notice", "n1/n8") == null, "Login");
        guest.Choose("Login", "n12/n13", "Play");
        SimulatedUser.Wait(30);
        if (guest.Find("Login", "n56/n59") == null) return;
        guest.Choose("Login", "n56/n59", "I agree");
    }

    public void FoundClub()
    {
        TakeOver();
        // A story evening at the ground is followed by a guided match.
        guest.WaitUntil(() => Launch.Instance is { IsPlaying: true }, "First match", guest.Continue);
        // The lesson waits for keys, so skip it with the mouse.
        if (guest.UsesMouse) guest.WaitUntil(() => Launch.Instance?.Lesson?.Enable != true, "End of the lesson", guest.FollowLesson);
        guest.WaitUntil(() => guest.Find("Result", "go") != null || guest.Find("Home", "answer/play") != null, "Result", guest.FollowLesson);
        guest.ReleaseKeys();
        SimulatedUser.Wait(60);
        if (guest.Find("Result", "go") != null) guest.Choose("Result", "go", "Continue");
        guest.WaitUntil(() => guest.Find("Home", "answer/play") != null, "Home");
    }

    /// <summary>Chooses a town, its name, its shirts and a captain.</summary>
    void TakeOver()
    {
        foreach (string step in (string[])["Town", "Name", "Shirts", "Captain"])
        {
            guest.WaitUntil(() => step == "Name" ? guest.Find("Found", "go") != null
                : guest.Find("Found", "list") is ListView { Count: > 2 }, step);
            // The panel ignores answers at first, so that users read it.
            SimulatedUser.Wait(30);
            if (step == "Name") guest.Choose("Found", "go", step);
            else guest.Choose(() => (guest.Find("Found", "list") as ListView)?.RowAt(1), step);
        }
    }

    public void PlayLeagueMatch(int number)
    {
        if (IsEvening) ReturnHome();
        // An earlier run may have played some matches, so the button tells whether the season is over.
        if (guest.Read("Home", "answer/play/title") == LTLocalization.GetText("NextSeason"))
        {
            guest.Choose("Home", "answer/play", "Next season");
            // There may be questions about cup matches that were not played and about players from the academy.
            for (SimulatedUser.Wait(60); guest.Find("CmWait", "n7/btn_2") != null; SimulatedUser.Wait(60))
                guest.Choose("CmWait", "n7/btn_2", "Yes");
            return;
        }
        guest.Choose("Home", "answer/play", $"Match {number}");
        PlayMatch("Kick-off");
        guest.WaitUntil(() => guest.Find("Home", "answer/play") != null || guest.Find("Card", "take") != null || IsEvening, "Menus");
    }

    /// <summary>Plays until the result was displayed and closed.</summary>
    void PlayMatch(string which)
    {
        guest.WaitUntil(() => Launch.Instance is { IsPlaying: true }, which, guest.Continue);
        guest.WaitUntil(() => guest.Find("Result", "go") != null, "Result", guest.PlayMatch);
        guest.ReleaseKeys();
        SimulatedUser.Wait(60);
        guest.Print($"{guest.Read("Result", "score/score1")}:{guest.Read("Result", "score/score2")}");
        guest.Choose("Result", "go", "Continue");
    }

    public bool SignScoutedPlayer()
    {
        if (guest.Find("Card", "take") == null) return false;
        guest.Choose("Card", "take", "Scouted player");
        // With a full squad, another player has to leave.
        guest.WaitUntil(() => guest.Find("Home", "answer/play") != null || guest.Find("CmWait", "n7/btn_2") != null, "Home");
        if (guest.Find("Card", "take") != null)
        {
            // Questions about irreversible decisions ignore answers at first.
            SimulatedUser.Wait(60);
            guest.Choose("CmWait", "n7/btn_2", "Player to release");
        }
        guest.WaitUntil(() => guest.Find("Home", "answer/play") != null, "Home");
        return true;
    }

    void ChangeLineUp()
    {
        guest.Choose("Home", "answer/lineup", "Line-up");
        guest.WaitUntil(() => Shirt(12) != null, "Shirts");
        SimulatedUser.Wait(30);
        // Replace the centre forward by the first substitute.
        guest.Choose(() => Shirt(10), "Out");
        guest.Choose(() => Shirt(12), "In");
        guest.Choose(() => (guest.Find("Squad", "lineup/forms") as ListView)?.RowAt(1), "Another formation");
        SimulatedUser.Wait(30);
    }

    Widget? Shirt(int index) => guest.Find("Squad", "lineup/shirts") is { } shirts && shirts.Node.Children.Count > index
        ? shirts.Node.Children[index].Find<Widget>() : null;

    /// <summary>Plays another simulated user on the same computer: one invites, the other accepts.</summary>
    void PlayFriend(string folder)
    {
        guest.OpenTab("Online");
        guest.WaitUntil(() => guest.Read("Online", "answer/code") is { Length: 8 }, "Friend code");
        string own = Path.Combine(folder, guest.UsesMouse ? "mouse" : "keys"),
            other = Path.Combine(folder, guest.UsesMouse ? "keys" : "mouse");
        File.WriteAllText(own + ".part", guest.Read("Online", "answer/code"));
        File.Move(own + ".part", own, true);
        double oldPatience = guest.Patience;
        guest.Patience = friendPatience;
        guest.WaitUntil(() => File.Exists(other), "Friend");
        guest.Patience = oldPatience;
        if (!guest.UsesMouse)
        {
            guest.Press("N");
            guest.WaitUntil(() => guest.Find("Online", "add/code") != null, "Code");
            Input.Type(File.ReadAllText(other));
            SimulatedUser.Wait(3);
            guest.Press("Enter");
            guest.WaitUntil(() => guest.Find("Online", "list") is ListView { Count: > 0 }, "A friend in the list");
            guest.Choose(() => (guest.Find("Online", "list") as ListView)?.RowAt(0), "Invitation");
        }
        else
        {
            guest.WaitUntil(() => guest.Find("Online", "list") is ListView { Count: > 0 }, "Friend request");
            guest.Choose(() => (guest.Find("Online", "list") as ListView)?.RowAt(0), "Open the request");
            guest.WaitUntil(() => guest.Find("CmWait", "n7/btn_2") != null, "Question");
            SimulatedUser.Wait(60);
            guest.Choose("CmWait", "n7/btn_2", "Yes");
            guest.WaitUntil(() => guest.Find("CmWait", "n7/btn_2") == null, "End of the question");
            guest.WaitUntil(() => guest.Find("CmWait", "n7/btn_2") != null, "Invitation from the friend");
            // The question ignores answers at first, so that users read it.
            SimulatedUser.Wait(60);
            guest.Choose("CmWait", "n7/btn_2", "Yes");
        }
        PlayMatch("Match against the friend");
        // A new invitation could be sent from there.
        guest.WaitUntil(() => guest.Find("Online", "list") != null, "Online");
        // Both use the server of the one who started first, who therefore waits for the other.
        File.Delete(other);
        guest.WaitUntil(() => !File.Exists(own), "Result of the friend");
    }

    /// <summary>Hash of the club as saved on this computer.</summary>
    static string GetClubSummary() => "Club " + Convert.ToHexStringLower(System.Security.Cryptography.MD5.HashData(
        File.ReadAllBytes(Path.Combine(Path.GetDirectoryName(GameSettings.File)!, "teamdata", "club.txt"))));
}
