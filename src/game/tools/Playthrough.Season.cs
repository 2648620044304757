namespace Game;

// Plays until a season is over and the next one has begun.
sealed partial class Playthrough
{
    /// <summary>Maximum number of league matches. Cup matches and story evenings are played in between.</summary>
    const int maxMatchesPerSeason = 40;

    static readonly string[] tabs = ["Squad", "League", "Cup", "Academy", "Online", "Story", "Settings", "Home"];

    /// <summary>Plays league, cup, a moment, training sessions and story evenings, and signs the scouts' players, up to the first
    /// match of the next season.</summary>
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
        guest.Print(GetClubSummary());
    }

    bool IsInMenus => guest.Find("Menu", "tabs") != null || guest.Find("Card", "take") != null;

    bool IsOver() => guest.Read("Home", "answer/play/title") == LTLocalization.GetText("NextSeason");

    /// <summary>Returns to the home screen from wherever the game is: taking over a club, a story evening, or a scout's
    /// player.</summary>
    void ReturnHome()
    {
        while (true)
        {
            guest.WaitUntil(() => guest.Find("Found", "list") != null || IsInMenus || IsEvening, "The club");
            if (guest.Find("Found", "list") != null) FoundClub();
            else if (IsEvening) PlayEvening();
            else if (!SignScoutedPlayer()) break;
        }
        // After a series of wins or defeats, the game offers another difficulty.
        SimulatedUser.Wait(60);
        if (guest.Find("CmWait", "n7/btn_1") != null) guest.Choose("CmWait", "n7/btn_1", "Keep the difficulty");
        if (guest.Find("Home", "answer/play") == null) OpenTab("Home");
    }

    void OpenTab(string tab)
    {
        guest.OpenTab(tab);
        guest.WaitUntil(() => guest.Find(tab, "") != null, tab);
    }

    void PlayCup()
    {
        OpenTab("Cup");
        while (guest.Find("Cup", "cup/play") != null)
        {
            guest.Choose("Cup", "cup/play", "Cup");
            PlayMatch("Cup match");
            guest.WaitUntil(() => IsInMenus || IsEvening, "After the cup");
            if (guest.Find("Cup", "") == null) ReturnHome();
            OpenTab("Cup");
        }
    }

    void PlayMoment()
    {
        OpenTab("Cup");
        if (guest.UsesMouse) guest.Choose(() => (guest.Find("Menu", "pages") as ListView)?.RowAt(1), "Moments");
        else guest.Press("Tab");
        Widget? Row() => (guest.Find("Cup", "moments/list") as ListView)?.RowAt(0);
        guest.WaitUntil(() => Row() != null, "Moments");
        // With the mouse, the first click only selects the row.
        for (int clicks = guest.UsesMouse ? 2 : 1; clicks > 0; clicks--) guest.Choose(Row, "The first moment");
        PlayMatch("A moment");
        ReturnHome();
    }
}
