namespace Game;

// Plays until a season is over and the next one has begun.
sealed partial class Playthrough
{
    /// <summary>Maximum number of league matches. Cup matches and story episodes are played in between.</summary>
    const int maxMatchesPerSeason = 40;

    static readonly string[] tabs = ["Squad", "League", "Cup", "Academy", "Online", "Story", "Settings", "Home"];

    /// <summary>Plays league and cup matches, one of the moments on the cup screen, training sessions and story episodes, and
    /// signs the scouts' players, up to the first match of the next season.</summary>
    public void PlaySeason()
    {
        SignIn();
        ReturnHome();
        foreach (string tab in tabs) OpenTab(tab);
        int matches = 0;
        for (bool next = false; !next;)
        {
            if (++matches > maxMatchesPerSeason) throw new TimeoutException("The season did not end.");
            next = IsOver();
            PlayLeagueMatch(matches);
            ReturnHome();
            if (next) break;
            PlayCup();
            Train();
            if (matches == 1) PlayMoment();
            OpenTab("Home");
        }
        PlayLeagueMatch(matches + 1);
        ReturnHome();
        user.Print(GetClubSummary());
    }

    bool IsInMenus => user.Find("Menu", "tabs") != null || user.Find("Card", "take") != null;

    bool IsOver() => user.Read("Home", "answer/play/title") == LTLocalization.GetText("NextSeason");

    /// <summary>Returns to the home screen from wherever the game is: taking over a club, a story episode, or a scout's
    /// player.</summary>
    void ReturnHome()
    {
        while (true)
        {
            user.WaitUntil(() => user.Find("NewClub", "list") != null || IsInMenus || IsEpisode, "The club");
            if (user.Find("NewClub", "list") != null) FoundClub();
            else if (IsEpisode) PlayEpisode();
            else if (!SignScoutedPlayer()) break;
        }
        // After a series of wins or defeats, the game offers another difficulty.
        SimulatedUser.Wait(60);
        if (user.Find("CmWait", "n7/btn_1") != null) user.Choose("CmWait", "n7/btn_1", "Keep the difficulty");
        if (user.Find("Home", "answer/play") == null) OpenTab("Home");
    }

    void OpenTab(string tab)
    {
        user.OpenTab(tab);
        user.WaitUntil(() => user.Find(tab, "") != null, tab);
    }

    void PlayCup()
    {
        OpenTab("Cup");
        while (user.Find("Cup", "cup/play") != null)
        {
            user.Choose("Cup", "cup/play", "Cup");
            PlayMatch("Cup match");
            user.WaitUntil(() => IsInMenus || IsEpisode, "After the cup");
            if (user.Find("Cup", "") == null) ReturnHome();
            OpenTab("Cup");
        }
    }

    void PlayMoment()
    {
        OpenTab("Cup");
        if (user.UsesMouse) user.Choose(() => (user.Find("Menu", "pages") as ListView)?.RowAt(1), "Moments");
        else user.Press("Tab");
        Widget? Row() => (user.Find("Cup", "moments/list") as ListView)?.RowAt(0);
        user.WaitUntil(() => Row() != null, "Moments");
        // With the mouse, the first click only selects the row.
        for (int clicks = user.UsesMouse ? 2 : 1; clicks > 0; clicks--) user.Choose(Row, "The first moment");
        PlayMatch("A moment");
        ReturnHome();
    }
}
