/*
 * Plays a match with random key presses and checks every few ticks that no two groups of the HUD
 * cover each other for long. It runs once in English with large writing and once in Chinese with
 * normal writing. PlayWholeMatch drives the match and counts overlaps per pair, while GetBounds
 * measures each group and collects texts without a translation on the way. Language and text size
 * are global settings, so the test puts them back at the end.
 */
using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>Checks the layout of the HUD throughout a whole match.</summary>
public sealed class HudLayoutTests : HeadlessGameTest
{
    /// <summary>
    /// Paths below the Main node. Each group is measured as one box, so overlaps inside a group are
    /// not noticed.
    /// </summary>
    static readonly string[] groups =
    [
        "MatchItem/ScoreBoard_Small", "MatchItem/Advantage", "match/n13", "MatchItem/n21", "match/Radar", "match/n75",
        "MatchItem/keys", "MatchItem/n74", "captions/place/caption", "captions/place/ScoreBoard_Big", "MatchItem/BtnPause",
    ];
    static readonly string[] keys = ["Left", "Right", "Up", "Down", "S", "A", "E", "D", "W", "Space"];

    [Theory, Trait("Speed", "slow")]
    [InlineData("english", true), InlineData("chinese", false)]
    public void PartsOfTheHudDoNotOverlapAndNoTextIsMissing(string language, bool hasLargeText)
    {
        string before = LTLocalization.languageName;
        try
        {
            LTLocalization.languageName = language;
            LTLocalization.Init();
            GameSettings.Instance.SetLargeWriting(hasLargeText);
            PlayWholeMatch();
        }
        finally
        {
            LTLocalization.languageName = before;
            GameSettings.Instance.SetLargeWriting(false);
        }
    }

    void PlayWholeMatch()
    {
        // One part may still fade out while the next one appears, so only overlaps in this many checks in a row are errors.
        // Checks are six ticks apart.
        const int maxChecks = 5;
        OpenMatch(new() { UserSide = 0, Seed = 2, IsTutorial = true });
        Node main = MatchPanelView.Instance!.Node.Require<Node>("Main");
        MatchSimulation match = Launch.Instance!.Match!;
        // With fixed seeds for the match and the keys, a failure can be repeated.
        Random random = new(2);
        Dictionary<string, int> overlaps = [];
        HashSet<string> missingTexts = [];
        for (int i = 0; i < 25000 && !match.IsGameOver(); i++)
        {
            // From time to time, the AI takes over.
            bool plays = i / 1000 % 3 < 2;
            // In ticks 0 to 1999 of every 3000, each key is pressed with a chance of 1 in 5,
            // chosen anew every 35 ticks. In the last 1000, all are released.
            if (i % 35 == 0)
                foreach (string key in keys) Input.Set("key:" + key, plays && random.Next(5) == 0 ? 1 : 0);
            App.Tick();
            // Skipped checks leave the counts as they are, so an overlap before a replay still
            // counts after it.
            if (i % 6 != 0 || !main.Require<Widget>().Visible || match.IsPlayback()) continue;
            (string Name, (Vector2 From, Vector2 To)? Box)[] boxes =
                [.. groups.Select(name => (name, GetBounds(main.Require<Node>(name), missingTexts)))];
            for (int a = 0; a < boxes.Length; a++)
                for (int b = a + 1; b < boxes.Length; b++)
                {
                    string pair = $"{boxes[a].Name} and {boxes[b].Name}";
                    // A group with nothing visible has no box and can't overlap. Boxes that only
                    // share an edge don't count either.
                    bool isOverlapping = boxes[a].Box is { } one && boxes[b].Box is { } other && one.From.X < other.To.X
                        && other.From.X < one.To.X
                        && one.From.Y < other.To.Y && other.From.Y < one.To.Y;
                    // One check without overlap resets the count, so short crossfades never add up
                    // to an error.
                    overlaps[pair] = isOverlapping ? overlaps.GetValueOrDefault(pair) + 1 : 0;
                    Assert.True(overlaps[pair] < maxChecks, $"{pair} at {match.GetMatchTimeMs()} ms");
                }
        }
        foreach (string key in keys) Input.Set("key:" + key, 0);
        // Otherwise a match that got stuck early would pass after showing only a little of the
        // HUD.
        Assert.True(match.GetPeriodStartTime() > 150000, $"The match stopped at {match.GetPeriodStartTime()} ms.");
        Assert.Empty(missingTexts);
        Assert.Empty(warnings);
    }

    /// <summary>Bounding box of everything visible below the node, in pixels. `null`: nothing is visible.</summary>
    static (Vector2 From, Vector2 To)? GetBounds(Node node, HashSet<string> missingTexts)
    {
        // Starts with an inverted box. If nothing extends it, From stays greater than To, which
        // gives `null`.
        Vector2 from = new(float.MaxValue), to = new(float.MinValue);
        Add(node, 1);
        return from.X > to.X ? null : (from, to);

        void Add(Node at, float alpha)
        {
            Widget? widget = at.Find<Widget>();
            // Alpha is multiplied down the tree: 0.5 in a parent and 0.2 in a child give 0.1,
            // which is below 0.15 and counts as invisible.
            alpha *= widget?.Alpha ?? 1;
            if (!at.ActiveInTree || widget?.Visible == false || alpha < 0.15f || at.Name is "shade" or "shadow") return;
            if (widget is Text { Value: not "" } text)
            {
                if (text.Value.Contains("[NoDefine]")) missingTexts.Add(text.Value);
                Vector2 size = text.Extent, free = Vector2.Max(text.Size - size, default);
                // Places the written text inside its widget. With a width of 100 and a text of 60,
                // it starts at 40 if aligned right, at 20 if centred and at 0 otherwise.
                float left = (text.Align & Align.Right) != 0 ? free.X : (text.Align & Align.Center) != 0 ? free.X / 2 : 0;
                Extend(text, new(left, free.Y / 2), size);
            }
            else if (widget is Image) Extend(widget, default, widget.Size);
            foreach (Node child in at.Children) Add(child, alpha);
        }

        void Extend(Widget widget, Vector2 corner, Vector2 size) =>
            (from, to) = (Vector2.Min(from, widget.ToScreen(corner)), Vector2.Max(to, widget.ToScreen(corner + size)));
    }
}
