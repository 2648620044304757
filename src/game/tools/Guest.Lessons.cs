using Simulation;

namespace Game;

// Follows the instructions of lessons.
sealed partial class Guest
{
    /// <summary>Distance from the goal in metres at which to shoot.</summary>
    const float shootsFrom = 19;

    string read = "", before = "";

    /// <summary>Takes a screenshot of each new sentence, and of each new key above the player.</summary>
    void Read()
    {
        if (App.Ticked % 10 != 0) return;
        string? tip = Launch.Instance is { IsPlaying: true } ? MatchPanelView.Instance?.GetTip()?.Word : null;
        string said = string.Join(' ', new[] { "speaker", "line", "big", "Rank" }.Select(name => (Named(name) as Text)?.Value)
            .Append(tip).Where(words => words is { Length: > 0 }));
        // Wait until the text is complete.
        bool stands = said == before;
        before = said;
        if (!stands || said == read || said == "") return;
        read = said;
        Picture(new string([.. said.Where(letter => char.IsLetterOrDigit(letter) || letter == ' ')]));
    }

    /// <summary>Steers towards the ring with the arrow keys, and presses the key displayed above the player.</summary>
    public void Obey()
    {
        if (pictures != null) Read();
        if (Named("GuideChoice") != null || Named("GuideFinish") != null
            || Launch.Instance?.Lesson?.RecorderState == MatchRecorderState.Guide)
        {
            foreach (string key in (string[])[.. arrows, "D", "S", "W", "A", "E"]) Input.Set("key:" + key, 0);
            GoOn();
            return;
        }
        // Without keys, skip the lesson as soon as the button appears.
        if (usesMouse && App.Ticked % 60 == 0 && Named("GuideSkip") is { } way)
        {
            Click(Middle(way));
            return;
        }
        if (usesMouse || Launch.Instance is not { Match: { } match, Lesson.Enable: true }
            || MatchPanelView.Instance is not { } panel)
        {
            PlayOn();
            return;
        }
        string shown = panel.GetTip()?.Key ?? "";
        MatchPlayer me = PlayerHubMgr.Steered(match);
        Vector3 at = me.GetPosition().ToSceneVector(), ball = match.GetBall().CurrentPos().ToSceneVector(),
            goal = new(match.GetLocalTeam().GetAttackDirection() * match.Options.PitchWidth / 20000f, 0, 0);
        bool ours = match.GetPossessionPlayer() == me;
        Vector3 to = panel.GuideTarget ?? (!ours ? ball : shown is "S" or "W" or "A" ? Mate(match, me) : goal);
        Steer(at, to);
        bool shoots = shown == "D" || shown == "" && ours && Vector3.Distance(at, goal) < shootsFrom;
        foreach (string key in (string[])["S", "W", "A", "D", "E"])
        {
            // Sprint and press are held, all other keys are tapped.
            bool held = key == "E" || key == "S" && !ours;
            Input.Set("key:" + key, (key == "D" ? shoots : key == shown) && (held || App.Ticked % 48 < 6) ? 1 : 0);
        }
    }

    static Vector3 Mate(MatchSimulation match, MatchPlayer me) => match.GetLocalTeam().GetPlayers()
        .Where(man => man != me && man.IsOnPitch() && !man.IsGoalkeeper()).Select(man => man.GetPosition().ToSceneVector())
        .MinBy(place => Vector3.Distance(place, me.GetPosition().ToSceneVector()));

    static readonly string[] all = ["Enter", "Escape", "Space", "Tab", "Left", "Right", "Up", "Down", "S", "D", "W", "A", "E",
        "Q", "C", "R", "N", "G", "Backspace"];
    readonly Random whim = new(5);

    public void PressAnything()
    {
        if (App.Ticked % 7 == 0) Input.Set("key:" + all[whim.Next(all.Length)], whim.Next(2));
    }

    /// <summary>In screen directions.</summary>
    static void Steer(Vector3 from, Vector3 to)
    {
        if (Camera.Main is not { } camera) return;
        Vector3 way = camera.ToScreen(to) - camera.ToScreen(from);
        float most = Math.Max(Math.Abs(way.X), Math.Abs(way.Y)) * 0.4f;
        Input.Set("key:Right", way.X > most ? 1 : 0);
        Input.Set("key:Left", way.X < -most ? 1 : 0);
        Input.Set("key:Down", way.Y > most ? 1 : 0);
        Input.Set("key:Up", way.Y < -most ? 1 : 0);
    }
}
