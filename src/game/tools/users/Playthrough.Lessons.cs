namespace Game;

// Trains a player, and plays the match of a story episode.
sealed partial class Playthrough
{
    /// <summary>Number of league matches before the second story episode. A player found by the scout waits until it is
    /// over.</summary>
    const int matchesBeforeSecondEpisode = 5;

    bool IsEpisode => user.Find("Episode", "talk/line") != null;

    /// <summary>Plays the guided match, a training session, and league matches up to the second story episode. Continues where an
    /// earlier run was interrupted.</summary>
    public void PlayLessons()
    {
        SignIn();
        ReturnHome();
        // An earlier run may have seen the second episode already.
        bool isOver = HasSecondEpisode();
        PlayLeagueMatch(1);
        ReturnHome();
        Train();
        for (int match = 2; !isOver; match++)
        {
            if (match > matchesBeforeSecondEpisode + 1) throw new TimeoutException("The second story episode did not begin.");
            OpenTab("Home");
            PlayLeagueMatch(match);
            ReturnHome();
            isOver = HasSecondEpisode();
        }
        user.Print(GetClubSummary());
    }

    /// <summary>Simulates a user who reads nothing and presses random keys. The first run stops during the first match; the next
    /// one starts it again, and must get through it sooner or later.</summary>
    public void PressRandomKeys()
    {
        const int halfMinute = 1800;
        List<string> complaints = [];
        Log.Written += entry => { if (entry.IsError) complaints.Add(entry.Text); };
        SignIn();
        bool IsHome() => user.Find("Home", "answer/play") != null;
        user.WaitUntil(() => user.Find("NewClub", "list") != null || IsEpisode || IsHome(), "The club");
        // Random keys may have ended the match already.
        if (IsHome()) return;
        bool comesBack = IsEpisode;
        if (!comesBack) TakeOver();
        user.WaitUntil(() => Launch.Instance is { IsPlaying: true }, "First match", user.PressAnything);
        if (comesBack) user.WaitUntil(IsHome, "Home", user.PressAnything);
        else
            for (int i = 0; i < halfMinute && Launch.Instance is { IsPlaying: true }; i++)
            {
                user.PressAnything();
                SimulatedUser.Tick();
            }
        user.ReleaseKeys();
        if (complaints.Count > 0) throw new TimeoutException(string.Join('\n', complaints));
    }

    bool HasSecondEpisode()
    {
        OpenTab("Story");
        user.WaitUntil(() => user.Find("Story", "list") is ListView { Count: > 1 }, "Story");
        string state = (user.Find("Story", "list") as ListView)!.RowAt(1)!.Node.Require<Text>("when").Value;
        OpenTab("Home");
        return state == LTLocalization.GetText("StorySeen");
    }

    /// <summary>Trains a player's weakest ability, where a session always has an effect, whatever was trained before.</summary>
    void Train()
    {
        OpenTab("Academy");
        user.WaitUntil(() => Ability(0) != null, "Academy");
        SimulatedUser.Wait(30);
        int worst = Enumerable.Range(0, ((ListView)user.Find("Academy", "list")!).Count).MinBy(row => int.Parse(Ability(row)!));
        string what = Row(worst)!.Node.Require<Text>("title").Value;
        (int before, string left) = (int.Parse(Ability(worst)!), user.Read("Academy", "answer/left"));
        // With the mouse, the first click only selects the row.
        for (int clicks = user.UsesMouse ? 2 : 1; clicks > 0; clicks--) user.Choose(() => Row(worst), what);
        user.WaitUntil(() => Launch.Instance is { IsPlaying: true }, "Drill", user.Continue);
        user.WaitUntil(() => Ability(worst) != null, "After the drill", user.FollowLesson);
        user.ReleaseKeys();
        user.Print($"{what} {before} > {Ability(worst)}. {left} > {user.Read("Academy", "answer/left")}");
        if (int.Parse(Ability(worst)!) < before + 2) throw new TimeoutException("The training session had no effect.");

        Widget? Row(int row) => (user.Find("Academy", "list") as ListView)?.RowAt(row);
        string? Ability(int row) => Row(row)?.Node.Find<Text>("value")?.Value;
    }

    /// <summary>Plays the match of a story episode, and continues through the conversation after it.</summary>
    void PlayEpisode()
    {
        PlayMatch("The episode's match");
        user.WaitUntil(() => IsInMenus, "After the episode", user.Continue);
    }
}
