namespace Game;

// Plays until a season is over and the next one has begun.
sealed partial class Evening
{
    /// <summary>Maximum number of league matches. Cup matches and story evenings are played in between.</summary>
    const int longestSeason = 40;

    static readonly string[] toLookAt = ["Squad", "League", "Cup", "Academy", "Online", "Story", "Settings", "Home"];

    /// <summary>Plays league, cup, a moment, training sessions and story evenings, and signs the scouts' players, up to the first
    /// match of the next season.</summary>
    public void PlaySeason()
    {
        SignIn();
        ComeHome();
        foreach (string tab in toLookAt) Visit(tab);
        int matches = 0;
        for (bool next = false; !next;)
        {
            if (++matches > longestSeason) throw new TimeoutException("The season did not end.");
            next = IsOver();
            PlayLeagueMatch(matches);
            ComeHome();
            if (next) break;
            PlayCup();
            Train();
            if (matches == 1) PlayMoment();
            Visit("Home");
        }
        PlayLeagueMatch(matches + 1);
        ComeHome();
        guest.Say(Summary());
    }

    bool IsInMenus => guest.Find("Menu", "tabs") != null || guest.Find("Card", "take") != null;

    bool IsOver() => guest.Read("Home", "answer/play/title") == LTLocalization.GetText("NextSeason");

    /// <summary>Returns to the home screen from wherever the game is: taking over a club, a story evening, or a scout's
    /// player.</summary>
    void ComeHome()
    {
        while (true)
        {
            guest.Until(() => guest.Find("Found", "list") != null || IsInMenus || IsEvening, "The club");
            if (guest.Find("Found", "list") != null) Found();
            else if (IsEvening) PlayEvening();
            else if (!TakeScoutsMan()) break;
        }
        // After a series of wins or defeats, the game offers another difficulty.
        Guest.Wait(60);
        if (guest.Find("CmWait", "n7/btn_1") != null) guest.Choose("CmWait", "n7/btn_1", "Keep the difficulty");
        if (guest.Find("Home", "answer/play") == null) Visit("Home");
    }

    void Visit(string tab)
    {
        guest.OpenTab(tab);
        guest.Until(() => guest.Find(tab, "") != null, tab);
    }

    void PlayCup()
    {
        Visit("Cup");
        while (guest.Find("Cup", "cup/play") != null)
        {
            guest.Choose("Cup", "cup/play", "Cup");
            PlayMatch("Cup match");
            guest.Until(() => IsInMenus || IsEvening, "After the cup");
            if (guest.Find("Cup", "") == null) ComeHome();
            Visit("Cup");
        }
    }

    void PlayMoment()
    {
        Visit("Cup");
        if (guest.UsesMouse) guest.Choose(() => (guest.Find("Menu", "pages") as ListView)?.RowAt(1), "Moments");
        else guest.Press("Tab");
        Widget? Row() => (guest.Find("Cup", "moments/list") as ListView)?.RowAt(0);
        guest.Until(() => Row() != null, "Moments");
        // With the mouse, the first click only selects the row.
        for (int clicks = guest.UsesMouse ? 2 : 1; clicks > 0; clicks--) guest.Choose(Row, "The first moment");
        PlayMatch("A moment");
        ComeHome();
    }
}
