using Simulation;

namespace Game;

/// <summary>Topics of captions, the most important first.</summary>
public enum CaptionRank { TimeOut, Goal, Lesson, Routine, Other }

/// <summary>Large text at the lower left, one caption at a time. A new one waits until the current one has been read.</summary>
public sealed class Captions : MatchPart
{
    /// <summary>Minimum seconds on screen, maximum seconds in the queue, and the shade's fade speed per second.</summary>
    const float minSeconds = 1.2f, maxWait = 6, fadeSpeed = 6;

    sealed record Entry(CaptionRank Rank, Widget Widget, float Seconds, Action? Fill)
    {
        public float Age;
    }

    /// <summary>Area that a caption takes in the lower left corner, in design pixels.</summary>
    const float leftMargin = 64, textWidth = 480, textHeight = 200;

    /// <summary>`container` holds all captions. `shade` darkens the lower left corner behind them. `plate` is the background of
    /// captions in other places.</summary>
    Widget container = null!, plate = null!;
    Image shade = null!;
    CaptionText text = null!;
    readonly List<Entry> waiting = [];
    Entry? current;
    bool isOnRight, isLifted;
    /// <summary>Whether the caption is a single small line. It gets no shade, which might cover players.</summary>
    bool isSingleLine;

    protected override void OnCreate()
    {
        container = main.Node.Require<Widget>("captions/place");
        plate = container.Node.Require<Widget>("plate");
        shade = main.Node.Require<Image>("captions/shade");
        // Don't repeat the texture, or filtering would show its dark edge on the opposite side.
        if (shade.Texture != null) shade.Texture.Repeats = false;
        text = new(container.Node.Require<Widget>("caption"), keyGuide);
    }

    internal override void Listen() => On(MatchSignalKind.SituationBegins, _ => Clear());

    /// <summary>Shows the captions. While a tutorial page is open, they are hidden and wait.</summary>
    internal override void UpdateWidgets(bool live)
    {
        container.Visible = !hud.TutorialPages.IsOpen;
        if (container.Visible) Tick();
        else shade.Visible = false;
    }

    public bool IsShown => current != null;
    public CaptionRank? ShownRank => current?.Rank;
    public bool Shows(Widget widget) => current?.Widget == widget;
    /// <summary>Whether a caption of this rank is shown or waits for its turn.</summary>
    internal bool Has(CaptionRank rank) => ShownRank == rank || waiting.Exists(entry => entry.Rank == rank);

    /// <summary>Queues a caption: a small headline with a bar in the team's colour, a large text, and a small line below. Empty
    /// texts take no space. `key`: the key that continues.</summary>
    public void ShowText(CaptionRank rank, float seconds, string head, string big, string line, Color colour, float size = 40,
        TeamLook? crest = null, IReadOnlyList<(PlayerData Player, int Energy, string Skill)>? players = null, string speaker = "",
        int perk = 0, string key = "") =>
        Show(rank, text.Widget, seconds, () =>
        {
            text.ShowSpeaker(speaker, perk);
            text.Fill(head, big, line, colour, size, crest, players ?? [], key);
            PlaceBesidePlay();
        });

    /// <summary>Replaces the text of the current caption.</summary>
    internal void FillCaption(string head, string big, string line, Color colour, float size, TeamLook? crest)
    {
        text.Fill(head, big, line, colour, size, crest, [], "");
        PlaceBesidePlay();
    }

    /// <summary>Places the captions where they don't cover the user's player or the ball.</summary>
    void PlaceBesidePlay() => Place(!hud.Replay.HasBegun && LowerLeftIsBusy());

    /// <summary>Whether the user's player or the ball is where captions appear.</summary>
    bool LowerLeftIsBusy()
    {
        if (Camera.Main is not { } camera || launch.Scene is not { } scene || hud.IsCloseUp) return false;
        MatchPlayer? own = match.GetUserSide() >= 0 ? match.GetUserPlayer() : null;
        return IsThere(scene.Ball.WorldPosition) || own != null && scene.Find(own) is { } view && IsThere(view.GroundPosition);

        bool IsThere(Vector3 position)
        {
            Vector3 screen = camera.ToScreen(position) / Canvas.PixelScale;
            return screen.Z > 0 && screen.X < textWidth && screen.Y > main.Size.Y - textHeight;
        }
    }

    /// <summary>Queues a caption. `fill` writes its text when its turn has come. `seconds`: `float.MaxValue` shows it until
    /// `Hide`.</summary>
    public void Show(CaptionRank rank, Widget widget, float seconds, Action? fill = null)
    {
        waiting.RemoveAll(entry => entry.Widget == widget && entry.Rank == rank);
        int index = waiting.FindIndex(entry => entry.Rank > rank);
        waiting.Insert(index < 0 ? waiting.Count : index, new(rank, widget, seconds, fill));
        if (current == null) Next();
    }

    /// <summary>Removes the captions of this rank. Others on the same widget stay.</summary>
    public void Hide(CaptionRank rank)
    {
        waiting.RemoveAll(entry => entry.Rank == rank);
        if (current?.Rank == rank) EndCurrent();
    }

    /// <summary>Puts captions in the lower left corner, or to the right of the radar when play is on the left. Only the left
    /// corner has a shade.</summary>
    public void Place(bool right)
    {
        const float radarMargin = 92;
        (isOnRight, isLifted) = (right, false);
        Place(right ? Math.Max(container.Size.X - textWidth, container.Size.X / 2 + radarMargin) : leftMargin);
    }

    void Place(float left)
    {
        container.At = container.At with { X = left - leftMargin };
        shade.Color = left > leftMargin ? default : Color.One;
    }

    /// <summary>Moves the captions to the top centre while thumbs cover the lower corners.</summary>
    internal void MakeRoom(bool forThumbs)
    {
        if (forThumbs)
        {
            const float fromTop = 154, halfTextWidth = 200, fromBottom = 36;
            isLifted = true;
            Place(container.Size.X / 2 - halfTextWidth);
            Raise(container.Size.Y - fromBottom - fromTop);
            return;
        }
        if (isLifted) Place(isOnRight);
        Raise(0);
    }

    /// <summary>Moves the captions up, to make room for a bar at the lower edge.</summary>
    public void Raise(float pixels) => container.At = container.At with { Y = -pixels };

    public void Clear()
    {
        waiting.Clear();
        if (current != null) current.Widget.Visible = false;
        current?.Widget.Node.Stop();
        current = null;
        shade.Visible = false;
        shade.Alpha = 0;
    }

    public void Tick()
    {
        foreach (Entry entry in waiting) entry.Age += App.Delta;
        // Drops captions that are out of date.
        waiting.RemoveAll(entry => entry.Age > maxWait && entry.Seconds < maxWait);
        if (current != null)
        {
            current.Age += App.Delta;
            if (current.Age >= current.Seconds) EndCurrent();
            else if (current.Age >= minSeconds && waiting.Count > 0 && waiting[0].Rank <= current.Rank) EndCurrent();
        }
        if (current == null && waiting.Count > 0) Next();
        shade.Alpha = Math.Clamp(shade.Alpha + (current != null ? fadeSpeed : -fadeSpeed / 2) * App.Delta, 0, 1);
        UpdatePlate();
        shade.Visible = shade.Alpha > 0 && !isSingleLine;
    }

    /// <summary>Fits the plate to the text.</summary>
    void UpdatePlate()
    {
        plate.Visible = shade.Alpha > 0;
        plate.Alpha = shade.Alpha;
        if (current == null) return;
        // The plate reaches far beyond the text, because its edges are very soft.
        const float marginRatio = 0.42f, minMargin = 30, singleLineHeight = 30;
        Vector2 from = new(float.MaxValue), to = new(float.MinValue);
        foreach (Text text in current.Widget.Node.All<Text>())
        {
            if (!text.Visible || text.Value == "") continue;
            (from, to) = (Vector2.Min(from, text.At), Vector2.Max(to, text.At + new Vector2(text.Extent.X, text.Size.Y)));
        }
        if (from.X > to.X) return;
        isSingleLine = to.Y - from.Y < singleLineHeight;
        Vector2 around = (to - from) * marginRatio + new Vector2(minMargin);
        (plate.At, plate.Size) = (current.Widget.At + from - around, to - from + 2 * around);
    }

    void EndCurrent()
    {
        Widget widget = current!.Widget;
        current = null;
        widget.Node.Stop("in");
        widget.Node.Play("out").Ended = () => widget.Visible = Shows(widget);
    }

    void Next()
    {
        current = waiting[0];
        waiting.RemoveAt(0);
        current.Age = 0;
        current.Fill?.Invoke();
        current.Widget.Node.Stop("out");
        current.Widget.Visible = true;
        current.Widget.Node.Play("in");
    }
}
