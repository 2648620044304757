namespace Game;

// Trains a player, and plays the match of a story evening.
sealed partial class Evening
{
    /// <summary>Number of league matches before the second story evening. A player found by the scout waits until it is
    /// over.</summary>
    const int untilTheSecondEvening = 5;

    bool IsEvening => guest.Find("Evening", "talk/line") != null;

    /// <summary>Plays the guided match, a training session, and league matches up to the second story evening. Continues where an
    /// earlier run was interrupted.</summary>
    public void Learn()
    {
        SignIn();
        ComeHome();
        // An earlier run may have seen the second evening already.
        bool told = HasSecondEvening();
        PlayLeagueMatch(1);
        ComeHome();
        Train();
        for (int match = 2; !told; match++)
        {
            if (match > untilTheSecondEvening + 1) throw new TimeoutException("The second story evening did not begin.");
            Visit("Home");
            PlayLeagueMatch(match);
            ComeHome();
            told = HasSecondEvening();
        }
        guest.Say(Summary());
    }

    /// <summary>Simulates a user who reads nothing and presses random keys. The first run stops during the first match; the next
    /// one starts it again, and must get through it sooner or later.</summary>
    public void Stumble()
    {
        const int halfMinute = 1800;
        List<string> complaints = [];
        Log.Written += entry => { if (entry.IsFault) complaints.Add(entry.Text); };
        SignIn();
        bool IsHome() => guest.Find("Home", "answer/play") != null;
        guest.Until(() => guest.Find("Found", "list") != null || IsEvening || IsHome(), "The club");
        // Random keys may have ended the match already.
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

    /// <summary>Trains a player's weakest ability, where a session always has an effect, whatever was trained before.</summary>
    void Train()
    {
        Visit("Academy");
        guest.Until(() => Ability(0) != null, "Academy");
        Guest.Wait(30);
        int worst = Enumerable.Range(0, ((ListView)guest.Find("Academy", "list")!).Count).MinBy(row => int.Parse(Ability(row)!));
        string what = Row(worst)!.Node.Need<Text>("title").Value;
        (int before, string left) = (int.Parse(Ability(worst)!), guest.Read("Academy", "answer/left"));
        // With the mouse, the first click only selects the row.
        for (int clicks = guest.UsesMouse ? 2 : 1; clicks > 0; clicks--) guest.Choose(() => Row(worst), what);
        guest.Until(() => Launch.Instance is { IsPlaying: true }, "Drill", guest.GoOn);
        guest.Until(() => Ability(worst) != null, "After the drill", guest.Obey);
        guest.LetGo();
        guest.Say($"{what} {before} > {Ability(worst)}. {left} > {guest.Read("Academy", "answer/left")}");
        if (int.Parse(Ability(worst)!) < before + 2) throw new TimeoutException("The training session had no effect.");

        Widget? Row(int row) => (guest.Find("Academy", "list") as ListView)?.RowAt(row);
        string? Ability(int row) => Row(row)?.Node.Find<Text>("value")?.Value;
    }

    /// <summary>Plays the match of a story evening, and continues through the conversation after it.</summary>
    void PlayEvening()
    {
        PlayMatch("The evening's match");
        guest.Until(() => IsInMenus, "After the evening", guest.GoOn);
    }
}
