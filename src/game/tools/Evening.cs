namespace Game;

/// <summary>What somebody does who plays the game for the first time, and the evening after.</summary>
sealed partial class Evening(Guest guest, string? meet)
{
    /// <summary>The scout's man comes after a good one. Who has a friend to meet does not keep him waiting.</summary>
    const int mostMatches = 21, mostBeforeFriend = 3;
    /// <summary>Seconds that a friend may be behind: his last matches may have brought him nobody, on a busy machine.</summary>
    const double friendIsBehind = 900;

    public void Play()
    {
        SignIn();
        Found();
        int matches = 0;
        do PlayLeagueMatch(++matches);
        while (!TakeScoutsMan() && matches < (meet == null ? mostMatches : mostBeforeFriend));
        ChangeLineUp();
        if (meet != null) PlayFriend(meet);
        guest.Say(Summary());
    }

    /// <summary>The second start: everything is as he left it.</summary>
    public void ComeBack()
    {
        SignIn();
        guest.Until(() => guest.Find("Home", "answer/play") != null, "Home");
        guest.Say(Summary());
    }

    public void SignIn()
    {
        guest.Until(() => MainManager.Instance is { LoadEnd: true } && guest.Find("Login", "n12/n13") != null, "Login", () =>
        {
            // The first start opens with a film.
            if (App.Root.All<Node>().Any(node => node.Name == "film" && node.ActiveInTree)) guest.GoOn();
        });
        Guest.Wait(60);
        // At the first start the news open by themselves.
        if (guest.Find("Notice", "n1/n8") != null) guest.Choose("Notice", "n1/n8", "News");
        guest.Until(() => guest.Find("Notice", "n1/n8") == null, "Login");
        guest.Choose("Login", "n12/n13", "Play");
        Guest.Wait(30);
        if (guest.Find("Login", "n56/n59") == null) return;
        guest.Choose("Login", "n56/n59", "I agree");
    }

    public void Found()
    {
        TakeOver();
        // An evening at the ground, then a match that is led.
        guest.Until(() => Launch.Instance is { IsPlaying: true }, "First match", guest.GoOn);
        // A lesson waits for keys. Who has none leaves it out.
        if (guest.UsesMouse) guest.Until(() => Launch.Instance?.Lesson?.Enable != true, "The end of the lesson", guest.Obey);
        guest.Until(() => guest.Find("Result", "go") != null || guest.Find("Home", "answer/play") != null, "Result", guest.Obey);
        guest.LetGo();
        Guest.Wait(60);
        if (guest.Find("Result", "go") != null) guest.Choose("Result", "go", "On");
        guest.Until(() => guest.Find("Home", "answer/play") != null, "Home");
    }

    /// <summary>A town, its shirts and who leads it.</summary>
    void TakeOver()
    {
        foreach (string step in (string[])["Town", "Name", "Shirts", "Captain"])
        {
            guest.Until(() => step == "Name" ? guest.Find("Found", "go") != null
                : guest.Find("Found", "list") is ListView { Count: > 2 }, step);
            // Nobody answers before he has read.
            Guest.Wait(30);
            if (step == "Name") guest.Choose("Found", "go", step);
            else guest.Choose(() => (guest.Find("Found", "list") as ListView)?.RowAt(1), step);
        }
    }

    public void PlayLeagueMatch(int number)
    {
        if (IsEvening) ComeHome();
        // Somebody may have played before him: only the white plate knows how many matches are left.
        if (guest.Read("Home", "answer/play/title") == LTLocalization.GetText("NextSeason"))
        {
            guest.Choose("Home", "answer/play", "Next season");
            // He has not played the cup, and boys of the academy may be ready.
            for (Guest.Wait(60); guest.Find("CmWait", "n7/btn_2") != null; Guest.Wait(60))
                guest.Choose("CmWait", "n7/btn_2", "Yes");
            return;
        }
        guest.Choose("Home", "answer/play", $"Match {number}");
        PlayMatch("Kick-off");
        guest.Until(() => guest.Find("Home", "answer/play") != null || guest.Find("Card", "take") != null || IsEvening, "Menus");
    }

    /// <summary>Until he has read the result.</summary>
    void PlayMatch(string which)
    {
        guest.Until(() => Launch.Instance is { IsPlaying: true }, which, guest.GoOn);
        guest.Until(() => guest.Find("Result", "go") != null, "Result", guest.PlayOn);
        guest.LetGo();
        Guest.Wait(60);
        guest.Say($"{guest.Read("Result", "score/score1")}:{guest.Read("Result", "score/score2")}");
        guest.Choose("Result", "go", "On");
    }

    public bool TakeScoutsMan()
    {
        if (guest.Find("Card", "take") == null) return false;
        guest.Choose("Card", "take", "The scout's man");
        // With a full squad somebody has to go for him.
        guest.Until(() => guest.Find("Home", "answer/play") != null || guest.Find("CmWait", "n7/btn_2") != null, "Home");
        if (guest.Find("Card", "take") != null)
        {
            // What cannot be taken back is not answered before it has been read.
            Guest.Wait(60);
            guest.Choose("CmWait", "n7/btn_2", "Who goes for him");
        }
        guest.Until(() => guest.Find("Home", "answer/play") != null, "Home");
        return true;
    }

    void ChangeLineUp()
    {
        guest.Choose("Home", "answer/lineup", "Line-up");
        guest.Until(() => Shirt(12) != null, "Shirts");
        Guest.Wait(30);
        // The first man of the bench comes in for the centre forward.
        guest.Choose(() => Shirt(10), "Out");
        guest.Choose(() => Shirt(12), "In");
        guest.Choose(() => (guest.Find("Squad", "lineup/forms") as ListView)?.RowAt(1), "Another shape");
        Guest.Wait(30);
    }

    Widget? Shirt(int place) => guest.Find("Squad", "lineup/shirts") is { } shirts && shirts.Node.Children.Count > place
        ? shirts.Node.Children[place].Find<Widget>() : null;

    /// <summary>Two guests on one computer: one invites, the other says yes.</summary>
    void PlayFriend(string folder)
    {
        guest.OpenTab("Online");
        guest.Until(() => guest.Read("Online", "answer/code") is { Length: 8 }, "Own code");
        string own = Path.Combine(folder, guest.UsesMouse ? "mouse" : "keys"),
            other = Path.Combine(folder, guest.UsesMouse ? "keys" : "mouse");
        File.WriteAllText(own + ".part", guest.Read("Online", "answer/code"));
        File.Move(own + ".part", own, true);
        double usual = guest.Patience;
        guest.Patience = friendIsBehind;
        guest.Until(() => File.Exists(other), "The friend");
        guest.Patience = usual;
        if (!guest.UsesMouse)
        {
            guest.Press("N");
            guest.Until(() => guest.Find("Online", "add/code") != null, "Code");
            Input.Type(File.ReadAllText(other));
            Guest.Wait(3);
            guest.Press("Enter");
            guest.Until(() => guest.Find("Online", "list") is ListView { Count: > 0 }, "A friend in the list");
            guest.Choose(() => (guest.Find("Online", "list") as ListView)?.RowAt(0), "Invitation");
        }
        else
        {
            guest.Until(() => guest.Find("Online", "list") is ListView { Count: > 0 }, "Somebody who wants to be a friend");
            guest.Choose(() => (guest.Find("Online", "list") as ListView)?.RowAt(0), "His question");
            guest.Until(() => guest.Find("CmWait", "n7/btn_2") != null, "The question");
            Guest.Wait(60);
            guest.Choose("CmWait", "n7/btn_2", "Yes");
            guest.Until(() => guest.Find("CmWait", "n7/btn_2") == null, "No question any more");
            guest.Until(() => guest.Find("CmWait", "n7/btn_2") != null, "The invitation");
            // Nobody answers before he has read.
            Guest.Wait(60);
            guest.Choose("CmWait", "n7/btn_2", "Yes");
        }
        PlayMatch("The match against the friend");
        // There he could ask for another one.
        guest.Until(() => guest.Find("Online", "list") != null, "Online");
        // Both are on the server of whoever came first: he stays until the other is through.
        File.Delete(other);
        guest.Until(() => !File.Exists(own), "The friend's result");
    }

    /// <summary>The club as it stands on this computer.</summary>
    static string Summary() => "Club " + Convert.ToHexStringLower(System.Security.Cryptography.MD5.HashData(
        File.ReadAllBytes(Path.Combine(Path.GetDirectoryName(GameSettings.File)!, "teamdata", "club.txt"))));
}
