namespace Game;

// The same person trains one of his men, and plays the match of an evening.
sealed partial class Evening
{
    /// <summary>It comes right after the fifth match; a scout's man waits until it is over.</summary>
    const int untilTheSecondEvening = 5;

    bool IsEvening => guest.Find("Evening", "talk/line") != null;

    /// <summary>The led match, a drill session, and the league until the second evening has been told and played. Whoever had to
    /// break off goes on there.</summary>
    public void Learn()
    {
        SignIn();
        guest.Until(() => guest.Find("Found", "list") != null || guest.Find("Home", "answer/play") != null || IsEvening,
            "The club");
        if (!IsEvening) LearnUntilTheSecondEvening();
        PlayEvening();
        guest.Say(Summary());
    }

    /// <summary>Somebody who reads nothing and presses whatever there is. He leaves in the middle of the first match; when he
    /// comes back it begins again, and sooner or later he is through.</summary>
    public void Stumble()
    {
        const int halfMinute = 1800;
        List<string> complaints = [];
        Log.Written += entry => { if (entry.IsFault) complaints.Add(entry.Text); };
        SignIn();
        bool IsHome() => guest.Find("Home", "answer/play") != null;
        guest.Until(() => guest.Find("Found", "list") != null || IsEvening || IsHome(), "The club");
        // He may have pressed himself out of the match already.
        if (IsHome()) return;
        bool comesBack = IsEvening;
        if (!comesBack) TakeOver();
        guest.Until(() => Launch.Instance is { IsPlaying: true }, "First match", guest.PressAnything);
        if (comesBack) guest.Until(IsHome, "Home", guest.PressAnything);
        else
            for (int i = 0; i < halfMinute && Launch.Instance is { IsPlaying: true }; i++)
            {
                guest.PressAnything();
                Guest.Tick();
            }
        guest.LetGo();
        if (complaints.Count > 0) throw new TimeoutException(string.Join('\n', complaints));
    }

    void LearnUntilTheSecondEvening()
    {
        // The same computer may know him already.
        if (guest.Find("Found", "list") != null) Found();
        PlayLeagueMatch(1);
        TakeScoutsMan();
        // News may have come meanwhile.
        Guest.Wait(60);
        if (guest.Find("Notice", "n1/n8") != null) guest.Choose("Notice", "n1/n8", "News");
        Train();
        guest.OpenTab("Home");
        for (int match = 2; !IsEvening; match++)
        {
            if (match > untilTheSecondEvening) throw new TimeoutException("The second evening did not come.");
            PlayLeagueMatch(match);
            TakeScoutsMan();
        }
    }

    void Train()
    {
        guest.OpenTab("Academy");
        guest.Until(() => Ability() != null, "Academy");
        (int before, string left) = (int.Parse(Ability()!), guest.Read("Academy", "answer/left"));
        // With the mouse the first click only looks.
        for (int clicks = guest.UsesMouse ? 2 : 1; clicks > 0; clicks--)
            guest.Choose(() => (guest.Find("Academy", "list") as ListView)?.RowAt(0), "Passing");
        guest.Until(() => Launch.Instance is { IsPlaying: true }, "Drill", guest.GoOn);
        guest.Until(() => Ability() != null, "After the drill", guest.Obey);
        guest.LetGo();
        guest.Say($"Passing {before} > {Ability()}. {left} > {guest.Read("Academy", "answer/left")}");
        if (int.Parse(Ability()!) < before + 2) throw new TimeoutException("The session has brought nothing.");

        string? Ability() => (guest.Find("Academy", "list") as ListView)?.RowAt(0)?.Node.Find<Text>("value")?.Value;
    }

    void PlayEvening()
    {
        PlayMatch("The evening's match");
        guest.Until(() => guest.Find("Home", "answer/play") != null || guest.Find("Card", "take") != null, "After the evening",
            guest.GoOn);
        TakeScoutsMan();
        // Who wins again and again is asked whether he wants others.
        Guest.Wait(60);
        if (guest.Find("CmWait", "n7/btn_1") != null) guest.Choose("CmWait", "n7/btn_1", "The same opponents");
        guest.OpenTab("Story");
        guest.Until(() => guest.Find("Story", "list") is ListView { Count: > 1 }, "Story");
        string told = (guest.Find("Story", "list") as ListView)!.RowAt(1)!.Node.Need<Text>("when").Value;
        if (told != LTLocalization.GetText("StorySeen")) throw new TimeoutException($"The second evening counts as \"{told}\".");
    }
}
