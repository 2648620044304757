using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>Checks the layout of the HUD throughout a whole match.</summary>
public sealed class HudPlaces : GameWithoutWindow
{
    static readonly string[] groups =
    [
        "MatchItem/ScoreBoard_Small", "MatchItem/Advantage", "match/n13", "MatchItem/n21", "match/Radar", "match/n75",
        "MatchItem/keys", "MatchItem/n74", "captions/place/caption", "captions/place/ScoreBoard_Big", "MatchItem/BtnPause",
    ];
    static readonly string[] keys = ["Left", "Right", "Up", "Down", "S", "A", "E", "D", "W", "Space"];

    [Theory, Trait("Speed", "slow")]
    [InlineData("english", true), InlineData("chinese", false)]
    public void NothingLiesOverAnythingElseAndEverythingHasItsWords(string language, bool large)
    {
        string before = LTLocalization.languageName;
        try
        {
            LTLocalization.languageName = language;
            LTLocalization.Init();
            GameSettings.Instance.SetLargeWriting(large);
            PlayWhole();
        }
        finally
        {
            LTLocalization.languageName = before;
            GameSettings.Instance.SetLargeWriting(false);
        }
    }

    void PlayWhole()
    {
        // One part may still fade out while the next one appears, so only overlaps in this many checks in a row are errors.
        // Checks are six ticks apart.
        const int looks = 5;
        OpenMatch(new() { UserSide = 0, Seed = 2, IsTutorial = true });
        Node main = MatchPanelView.Instance!.Node.Need<Node>("Main");
        MatchSimulation match = Launch.Instance!.Match!;
        Random hands = new(2);
        Dictionary<string, int> over = [];
        HashSet<string> nameless = [];
        for (int i = 0; i < 25000 && !match.IsGameOver(); i++)
        {
            // From time to time, the AI takes over.
            bool plays = i / 1000 % 3 < 2;
            if (i % 35 == 0)
                foreach (string key in keys) Input.Set("key:" + key, plays && hands.Next(5) == 0 ? 1 : 0);
            App.Tick();
            if (i % 6 != 0 || !main.Need<Widget>().Visible || match.IsPlayback()) continue;
            (string Name, (Vector2 From, Vector2 To)? Box)[] boxes =
                [.. groups.Select(name => (name, Box(main.Need<Node>(name), nameless)))];
            for (int a = 0; a < boxes.Length; a++)
                for (int b = a + 1; b < boxes.Length; b++)
                {
                    string pair = $"{boxes[a].Name} and {boxes[b].Name}";
                    bool touch = boxes[a].Box is { } one && boxes[b].Box is { } other && one.From.X < other.To.X
                        && other.From.X < one.To.X
                        && one.From.Y < other.To.Y && other.From.Y < one.To.Y;
                    over[pair] = touch ? over.GetValueOrDefault(pair) + 1 : 0;
                    Assert.True(over[pair] < looks, $"{pair} at {match.GetMatchTimeMs()} ms");
                }
        }
        foreach (string key in keys) Input.Set("key:" + key, 0);
        Assert.True(match.GetPeriodStartTime() > 150000, $"The match stopped at {match.GetPeriodStartTime()} ms.");
        Assert.Empty(nameless);
        Assert.Empty(complaints);
    }

    /// <summary>Bounding box of everything visible below the node, in pixels. `null`: nothing is visible.</summary>
    static (Vector2 From, Vector2 To)? Box(Node node, HashSet<string> nameless)
    {
        Vector2 from = new(float.MaxValue), to = new(float.MinValue);
        Add(node, 1);
        return from.X > to.X ? null : (from, to);

        void Add(Node at, float alpha)
        {
            Widget? widget = at.Find<Widget>();
            alpha *= widget?.Alpha ?? 1;
            if (!at.ActiveInTree || widget?.Visible == false || alpha < 0.15f || at.Name is "shade" or "shadow") return;
            if (widget is Text { Value: not "" } words)
            {
                if (words.Value.Contains("[NoDefine]")) nameless.Add(words.Value);
                Vector2 size = words.Extent, free = Vector2.Max(words.Size - size, default);
                float left = (words.Align & Align.Right) != 0 ? free.X : (words.Align & Align.Center) != 0 ? free.X / 2 : 0;
                Reach(words, new(left, free.Y / 2), size);
            }
            else if (widget is Image) Reach(widget, default, widget.Size);
            foreach (Node child in at.Children) Add(child, alpha);
        }

        void Reach(Widget widget, Vector2 corner, Vector2 size) =>
            (from, to) = (Vector2.Min(from, widget.ToScreen(corner)), Vector2.Max(to, widget.ToScreen(corner + size)));
    }
}
