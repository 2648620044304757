namespace Game;

/// <summary>Plays the game through its screens, as a new user does at the first start and at the next one.</summary>
sealed partial class Playthrough(SimulatedUser user, string? meetFolder)
{
    /// <summary>Maximum number of matches until the scout has found a player, and before a match against a waiting
    /// friend.</summary>
    const int maxMatches = 21, maxMatchesBeforeFriend = 3;
    /// <summary>Seconds to wait for the friend, who may need more matches on a busy machine.</summary>
    const double friendPatience = 900;

    public void Play()
    {
        SignIn();
        FoundClub();
        int matches = 0;
        do PlayLeagueMatch(++matches);
        while (!SignScoutedPlayer() && matches < (meetFolder == null ? maxMatches : maxMatchesBeforeFriend));
        ChangeLineUp();
        if (meetFolder != null) PlayFriend(meetFolder);
        user.Print(GetClubSummary());
    }

    /// <summary>Starts the game a second time: everything must be as it was left.</summary>
    public void ComeBack()
    {
        SignIn();
        user.WaitUntil(() => user.Find("Home", "answer/play") != null, "Home");
        user.Print(GetClubSummary());
    }

    public void SignIn()
    {
        user.WaitUntil(() => MainManager.Instance is { LoadEnd: true } && user.Find("Login", "n12/n13") != null, "Login", () =>
        {
            // The first start begins with a film.
            if (App.Root.All<Node>().Any(node => node.Name == "film" && node.ActiveInTree)) user.Continue();
        });
        SimulatedUser.Wait(60);
        // At the first start, the news open automatically.
        if (user.Find("Notice", "n1/n8") != null) user.Choose("Notice", "n1/n8", "News");
        user.WaitUntil(() => user.Find("Notice", "n1/n8") == null, "Login");
        user.Choose("Login", "n12/n13", "Play");
        SimulatedUser.Wait(30);
        if (user.Find("Login", "n56/n59") == null) return;
        user.Choose("Login", "n56/n59", "I agree");
    }

    public void FoundClub()
    {
        TakeOver();
        // A story episode at the ground is followed by a guided match.
        user.WaitUntil(() => Launch.Instance is { IsPlaying: true }, "First match", user.Continue);
        // The lesson waits for keys, so skip it with the mouse.
        if (user.UsesMouse) user.WaitUntil(() => Launch.Instance?.Lesson?.Enable != true, "End of the lesson", user.FollowLesson);
        user.WaitUntil(() => user.Find("Result", "go") != null || user.Find("Home", "answer/play") != null,
            "Result", user.FollowLesson);
        user.ReleaseKeys();
        SimulatedUser.Wait(60);
        if (user.Find("Result", "go") != null) user.Choose("Result", "go", "Continue");
        user.WaitUntil(() => user.Find("Home", "answer/play") != null, "Home");
    }

    /// <summary>Chooses a town, its name, its shirts and a captain.</summary>
    void TakeOver()
    {
        foreach (string step in (string[])["Town", "Name", "Shirts", "Captain"])
        {
            user.WaitUntil(() => step == "Name" ? user.Find("NewClub", "go") != null
                : user.Find("NewClub", "list") is ListView { Count: > 2 }, step);
            // The panel ignores answers at first, so that users read it.
            SimulatedUser.Wait(30);
            if (step == "Name") user.Choose("NewClub", "go", step);
            else user.Choose(() => (user.Find("NewClub", "list") as ListView)?.RowAt(1), step);
        }
    }

    public void PlayLeagueMatch(int number)
    {
        if (IsEpisode) ReturnHome();
        // An earlier run may have played some matches, so the button tells whether the season is over.
        if (user.Read("Home", "answer/play/title") == LTLocalization.GetText("NextSeason"))
        {
            user.Choose("Home", "answer/play", "Next season");
            // There may be questions about cup matches that were not played and about players from the academy.
            for (SimulatedUser.Wait(60); user.Find("CmWait", "n7/btn_2") != null; SimulatedUser.Wait(60))
                user.Choose("CmWait", "n7/btn_2", "Yes");
            return;
        }
        user.Choose("Home", "answer/play", $"Match {number}");
        PlayMatch("Kick-off");
        user.WaitUntil(() => user.Find("Home", "answer/play") != null || user.Find("Card", "take") != null || IsEpisode, "Menus");
    }

    /// <summary>Plays until the result was displayed and closed.</summary>
    void PlayMatch(string which)
    {
        user.WaitUntil(() => Launch.Instance is { IsPlaying: true }, which, user.Continue);
        user.WaitUntil(() => user.Find("Result", "go") != null, "Result", user.PlayMatch);
        user.ReleaseKeys();
        SimulatedUser.Wait(60);
        user.Print($"{user.Read("Result", "score/score1")}:{user.Read("Result", "score/score2")}");
        user.Choose("Result", "go", "Continue");
    }

    public bool SignScoutedPlayer()
    {
        if (user.Find("Card", "take") == null) return false;
        user.Choose("Card", "take", "Scouted player");
        // With a full squad, another player has to leave.
        user.WaitUntil(() => user.Find("Home", "answer/play") != null || user.Find("CmWait", "n7/btn_2") != null, "Home");
        if (user.Find("Card", "take") != null)
        {
            // Questions about irreversible decisions ignore answers at first.
            SimulatedUser.Wait(60);
            user.Choose("CmWait", "n7/btn_2", "Player to release");
        }
        user.WaitUntil(() => user.Find("Home", "answer/play") != null, "Home");
        return true;
    }

    void ChangeLineUp()
    {
        user.Choose("Home", "answer/lineup", "Line-up");
        user.WaitUntil(() => Shirt(12) != null, "Shirts");
        SimulatedUser.Wait(30);
        // Replace the centre forward by the first substitute.
        user.Choose(() => Shirt(10), "Out");
        user.Choose(() => Shirt(12), "In");
        user.Choose(() => (user.Find("Squad", "lineup/forms") as ListView)?.RowAt(1), "Another formation");
        SimulatedUser.Wait(30);
    }

    Widget? Shirt(int index) => user.Find("Squad", "lineup/shirts") is { } shirts && shirts.Node.Children.Count > index
        ? shirts.Node.Children[index].Find<Widget>() : null;

    /// <summary>Plays another simulated user on the same computer: one invites, the other accepts.</summary>
    void PlayFriend(string folder)
    {
        user.OpenTab("Online");
        user.WaitUntil(() => user.Read("Online", "answer/code") is { Length: 8 }, "Friend code");
        string own = Path.Combine(folder, user.UsesMouse ? "mouse" : "keys"),
            other = Path.Combine(folder, user.UsesMouse ? "keys" : "mouse");
        File.WriteAllText(own + ".part", user.Read("Online", "answer/code"));
        File.Move(own + ".part", own, true);
        double oldPatience = user.Patience;
        user.Patience = friendPatience;
        user.WaitUntil(() => File.Exists(other), "Friend");
        user.Patience = oldPatience;
        if (!user.UsesMouse)
        {
            user.Press("N");
            user.WaitUntil(() => user.Find("Online", "add/code") != null, "Code");
            Input.Type(File.ReadAllText(other));
            SimulatedUser.Wait(3);
            user.Press("Enter");
            user.WaitUntil(() => user.Find("Online", "list") is ListView { Count: > 0 }, "A friend in the list");
            user.Choose(() => (user.Find("Online", "list") as ListView)?.RowAt(0), "Invitation");
        }
        else
        {
            user.WaitUntil(() => user.Find("Online", "list") is ListView { Count: > 0 }, "Friend request");
            user.Choose(() => (user.Find("Online", "list") as ListView)?.RowAt(0), "Open the request");
            user.WaitUntil(() => user.Find("CmWait", "n7/btn_2") != null, "Question");
            SimulatedUser.Wait(60);
            user.Choose("CmWait", "n7/btn_2", "Yes");
            user.WaitUntil(() => user.Find("CmWait", "n7/btn_2") == null, "End of the question");
            user.WaitUntil(() => user.Find("CmWait", "n7/btn_2") != null, "Invitation from the friend");
            // The question ignores answers at first, so that users read it.
            SimulatedUser.Wait(60);
            user.Choose("CmWait", "n7/btn_2", "Yes");
        }
        PlayMatch("Match against the friend");
        // After the match, the user is back on the list of friends.
        user.WaitUntil(() => user.Find("Online", "list") != null, "Online");
        // Both use the server of the one who started first, who therefore waits for the other.
        File.Delete(other);
        user.WaitUntil(() => !File.Exists(own), "Result of the friend");
    }

    /// <summary>Returns a hash of the club as saved on this computer.</summary>
    static string GetClubSummary() => "Club " + Convert.ToHexStringLower(System.Security.Cryptography.MD5.HashData(
        File.ReadAllBytes(Path.Combine(Path.GetDirectoryName(GameSettings.File)!, "teamdata", "club.txt"))));
}
