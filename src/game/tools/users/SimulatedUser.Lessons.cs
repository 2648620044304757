using Simulation;

namespace Game;

// Follows the instructions of lessons.
sealed partial class SimulatedUser
{
    /// <summary>Distance from the goal in metres at which to shoot.</summary>
    const float shotDistance = 19;

    string lastText = "", previousText = "";

    /// <summary>Takes a screenshot of each new sentence, and of each new key above the player.</summary>
    void CaptureText()
    {
        if (App.TickCount % 10 != 0) return;
        string? tip = Launch.Instance is { IsPlaying: true } ? MatchPanelView.Instance?.Tutorial.GetTip()?.Label : null;
        string text = string.Join(' ', new[] { "speaker", "line", "big", "Rank" }
            .Select(name => (FindByName(name) as Text)?.Value)
            .Append(tip).Where(words => words is { Length: > 0 }));
        // Wait until the text is complete.
        bool isComplete = text == previousText;
        previousText = text;
        if (!isComplete || text == lastText || text == "") return;
        lastText = text;
        SaveScreenshot(new string([.. text.Where(letter => char.IsLetterOrDigit(letter) || letter == ' ')]));
    }

    /// <summary>Steers towards the ring with the arrow keys, and presses the key displayed above the player.</summary>
    public void FollowLesson()
    {
        if (pictures != null) CaptureText();
        if (FindByName("GuideChoice") != null || FindByName("GuideFinish") != null
            || Launch.Instance?.Lesson?.RecorderState == MatchRecorderState.Guide)
        {
            foreach (string key in (string[])[.. arrowKeys, "D", "S", "W", "A", "E"]) Input.Set("key:" + key, 0);
            Continue();
            return;
        }
        // Without keys, skip the lesson as soon as the button appears.
        if (usesMouse && App.TickCount % 60 == 0 && FindByName("GuideSkip") is { } skipButton)
        {
            Click(Middle(skipButton));
            return;
        }
        if (usesMouse || Launch.Instance is not { Match: { } match, Lesson.Enable: true }
            || MatchPanelView.Instance is not { } panel)
        {
            PlayMatch();
            return;
        }
        string label = panel.Tutorial.GetTip()?.Key ?? "";
        string shown = Array.Find(kickKeys, key => KeyChoice.GetLabel("key:" + key) == label) ?? label;
        MatchPlayer me = match.GetUserPlayer();
        Vector3 at = me.GetPosition().ToSceneVector(), ball = match.GetBall().CurrentPos().ToSceneVector(),
            goal = new(match.GetLocalTeam().GetAttackDirection() * match.Options.PitchWidth / 20000f, 0, 0);
        bool ours = match.GetPossessionPlayer() == me;
        Vector3 to = panel.Lesson.GuideTarget
            ?? (!ours ? ball : shown is "S" or "W" or "A" ? GetNearestTeammate(match, me) : goal);
        Steer(at, to);
        bool shoots = shown == "D" || shown == "" && ours && Vector3.Distance(at, goal) < shotDistance;
        foreach (string key in kickKeys)
        {
            // Sprint and press are held, all other keys are tapped.
            bool held = key == "E" || key == "S" && !ours;
            Input.Set("key:" + key, (key == "D" ? shoots : key == shown) && (held || App.TickCount % 48 < 6) ? 1 : 0);
        }
    }

    static Vector3 GetNearestTeammate(MatchSimulation match, MatchPlayer me) => match.GetLocalTeam().GetPlayers()
        .Where(man => man != me && man.IsOnPitch() && !man.IsGoalkeeper()).Select(man => man.GetPosition().ToSceneVector())
        .MinBy(place => Vector3.Distance(place, me.GetPosition().ToSceneVector()));

    static readonly string[] kickKeys = ["S", "W", "A", "D", "E"];
    static readonly string[] allKeys = ["Enter", "Escape", "Space", "Tab", "Left", "Right", "Up", "Down", "S", "D", "W", "A", "E",
        "Q", "C", "R", "N", "G", "Backspace"];
    readonly Random random = new(5);

    public void PressAnything()
    {
        if (App.TickCount % 7 == 0) Input.Set("key:" + allKeys[random.Next(allKeys.Length)], random.Next(2));
    }

    /// <summary>Holds the arrow keys that lead from one position to the other, as seen on the screen.</summary>
    static void Steer(Vector3 from, Vector3 to)
    {
        if (Camera.Main is not { } camera) return;
        Vector3 direction = camera.ToScreen(to) - camera.ToScreen(from);
        float threshold = Math.Max(Math.Abs(direction.X), Math.Abs(direction.Y)) * 0.4f;
        Input.Set("key:Right", direction.X > threshold ? 1 : 0);
        Input.Set("key:Left", direction.X < -threshold ? 1 : 0);
        Input.Set("key:Down", direction.Y > threshold ? 1 : 0);
        Input.Set("key:Up", direction.Y < -threshold ? 1 : 0);
    }
}
