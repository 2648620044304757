namespace Game;

/// <summary>Topics of captions, the most important first.</summary>
public enum CaptionRank { TimeOut, Goal, Lesson, Routine, Other }

/// <summary>Large text at the lower left, one caption at a time. A new one waits until the current one has been read.</summary>
public sealed class Captions
{
    /// <summary>Minimum seconds on screen, maximum seconds in the queue, and the shade's fade speed per second.</summary>
    const float minSeconds = 1.2f, maxWait = 6, fadeSpeed = 6;

    sealed record Entry(CaptionRank Rank, Widget Widget, float Seconds, Action? Fill)
    {
        public float Age;
    }

    const float leftMargin = 64;

    /// <summary>`container` holds all captions. `shade` darkens the corner behind them, `plate` the background of the text
    /// elsewhere.</summary>
    readonly Widget container, shade, plate;
    readonly List<Entry> waiting = [];
    Entry? current;

    public Captions(Widget container, Image shade)
    {
        (this.container, this.shade, plate) = (container, shade, container.Node.Require<Widget>("plate"));
        // Otherwise texture filtering shows its dark edge on the opposite side.
        if (shade.Texture != null) shade.Texture.Repeats = false;
    }

    public bool IsShown => current != null;
    public CaptionRank? ShownRank => current?.Rank;
    public bool Shows(Widget widget) => current?.Widget == widget;

    /// <summary>`fill` writes the text when its turn has come. A caption without a time limit stays until `Hide`.</summary>
    public void Show(CaptionRank rank, Widget widget, float seconds, Action? fill = null)
    {
        waiting.RemoveAll(entry => entry.Widget == widget && entry.Rank == rank);
        int index = waiting.FindIndex(entry => entry.Rank > rank);
        waiting.Insert(index < 0 ? waiting.Count : index, new(rank, widget, seconds, fill));
        if (current == null) Next();
    }

    /// <summary>Ends the captions of this rank. Others on the same widget still have to be read.</summary>
    public void Hide(CaptionRank rank)
    {
        waiting.RemoveAll(entry => entry.Rank == rank);
        if (current?.Rank == rank) End();
    }

    /// <summary>Puts captions in the lower left corner, or to the right of the radar when play is on the left. Only the left
    /// corner has a shade.</summary>
    public void Place(bool right)
    {
        const float textWidth = 480, radarMargin = 92;
        (isOnRight, isLifted) = (right, false);
        Place(right ? Math.Max(container.Size.X - textWidth, container.Size.X / 2 + radarMargin) : leftMargin);
    }

    void Place(float left)
    {
        container.At = container.At with { X = left - leftMargin };
        shade.Color = left > leftMargin ? default : Color.One;
    }

    bool isOnRight, isLifted;
    /// <summary>A single small line gets no shade, which might cover players.</summary>
    bool isSingleLine;

    /// <summary>Hides the captions while something larger is in their place.</summary>
    public void Cover(bool covered)
    {
        container.Visible = !covered;
        if (covered) shade.Visible = false;
    }

    /// <summary>Moves the captions back to the bottom.</summary>
    public void Lower()
    {
        if (isLifted) Place(isOnRight);
        Raise(0);
    }

    /// <summary>Moves the captions to the top centre, while thumbs cover the lower corners.</summary>
    public void Lift()
    {
        isLifted = true;
        const float fromTop = 154, halfTextWidth = 200, fromBottom = 36;
        Place(container.Size.X / 2 - halfTextWidth);
        Raise(container.Size.Y - fromBottom - fromTop);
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
            if (current.Age >= current.Seconds) End();
            else if (current.Age >= minSeconds && waiting.Count > 0 && waiting[0].Rank <= current.Rank) End();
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

    void End()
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
