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
        ComeHome();
        // Somebody may have played before him: as much as he has told waits for nobody.
        bool told = HasSecondEvening();
        PlayLeagueMatch(1);
        ComeHome();
        Train();
        for (int match = 2; !told; match++)
        {
            if (match > untilTheSecondEvening + 1) throw new TimeoutException("The second evening did not come.");
            Visit("Home");
            PlayLeagueMatch(match);
            ComeHome();
            told = HasSecondEvening();
        }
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

    bool HasSecondEvening()
    {
        Visit("Story");
        guest.Until(() => guest.Find("Story", "list") is ListView { Count: > 1 }, "Story");
        string told = (guest.Find("Story", "list") as ListView)!.RowAt(1)!.Node.Need<Text>("when").Value;
        Visit("Home");
        return told == LTLocalization.GetText("StorySeen");
    }

    /// <summary>What somebody is worst at: there a session always brings something, whoever has trained him before.</summary>
    void Train()
    {
        Visit("Academy");
        guest.Until(() => Ability(0) != null, "Academy");
        Guest.Wait(30);
        int worst = Enumerable.Range(0, ((ListView)guest.Find("Academy", "list")!).Count).MinBy(row => int.Parse(Ability(row)!));
        string what = Row(worst)!.Node.Need<Text>("title").Value;
        (int before, string left) = (int.Parse(Ability(worst)!), guest.Read("Academy", "answer/left"));
        // With the mouse the first click only looks.
        for (int clicks = guest.UsesMouse ? 2 : 1; clicks > 0; clicks--) guest.Choose(() => Row(worst), what);
        guest.Until(() => Launch.Instance is { IsPlaying: true }, "Drill", guest.GoOn);
        guest.Until(() => Ability(worst) != null, "After the drill", guest.Obey);
        guest.LetGo();
        guest.Say($"{what} {before} > {Ability(worst)}. {left} > {guest.Read("Academy", "answer/left")}");
        if (int.Parse(Ability(worst)!) < before + 2) throw new TimeoutException("The session has brought nothing.");

        Widget? Row(int row) => (guest.Find("Academy", "list") as ListView)?.RowAt(row);
        string? Ability(int row) => Row(row)?.Node.Find<Text>("value")?.Value;
    }

    /// <summary>The match that an evening leads into, and what is said after it.</summary>
    void PlayEvening()
    {
        PlayMatch("The evening's match");
        guest.Until(() => IsInMenus, "After the evening", guest.GoOn);
    }
}
