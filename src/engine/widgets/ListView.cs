namespace Engine;

/// <summary>Rows below each other, in one column or several. What its layout shows below it is one row, made as often as Count
/// says.</summary>
public class ListView : Widget
{
    readonly List<Widget> rows = [];
    /// <summary>Rows that are not needed now, the last one first: to show one again costs nothing.</summary>
    readonly Stack<Widget> spare = [];
    int selected = -1;

    internal Layout? RowLayout;

    public ListView() => Clips = true;

    /// <summary>A layout for the rows, when none stands below the list.</summary>
    public string Row { get; set; } = "";
    public int Columns { get; set; } = 1;
    public Vector2 Gap { get; set; }
    /// <summary>Fills a row; rows count from 0.</summary>
    public Action<int, Widget>? Render { get; set; }
    /// <summary>A row was clicked, or Enter pressed on it.</summary>
    public Action<Widget>? Chosen { get; set; }

    /// <summary>Renders all rows at once, also when it stays the same.</summary>
    public int Count
    {
        get => rows.Count;
        set
        {
            while (rows.Count > Math.Max(0, value))
            {
                PutAway(rows[^1]);
                rows.RemoveAt(rows.Count - 1);
            }
            while (rows.Count < value && (Spare() ?? Make()) is { } made) rows.Add(made);
            for (int i = 0; i < rows.Count; i++) Render?.Invoke(i, rows[i]);
            Arrange();
            Selected = selected;
        }
    }

    /// <summary>The row that the focus was on last; -1 before the first.</summary>
    public new int Selected
    {
        get => selected;
        set
        {
            selected = Math.Clamp(value, -1, rows.Count - 1);
            for (int i = 0; i < rows.Count; i++) rows[i].Selected = i == selected;
        }
    }

    public Widget? RowAt(int row) => (uint)row < (uint)rows.Count ? rows[row] : null;

    void PutAway(Widget row)
    {
        if (FGUIPool.Root is not { } pool)
        {
            row.Node.Destroy();
            return;
        }
        row.Node.Move(pool);
        spare.Push(row);
    }

    Widget? Spare()
    {
        while (spare.TryPop(out Widget? row))
            if (row.IsAlive)
            {
                row.Node.Move(Node);
                return row;
            }
        return null;
    }

    Widget? Make()
    {
        Node? node = RowLayout != null ? RowLayout.Make(Node) : Row != "" ? Assets.Make(Row, Node) : null;
        if (node?.Find<Widget>() is not { } made)
        {
            Log.Missing($"{Node.Path} does not know how its rows look.");
            node?.Destroy();
            return null;
        }
        made.Clicked ??= () => Choose(made);
        return made;
    }

    void Choose(Widget row)
    {
        Selected = rows.IndexOf(row);
        Chosen?.Invoke(row);
    }

    /// <summary>The focus has come to it or to something in it.</summary>
    internal void Reach(Widget? row)
    {
        int place = row == null ? -1 : rows.IndexOf(row);
        if (place < 0 || place == selected) return;
        Selected = place;
        Touch.Call(this, Changed, "changed");
    }

    void Arrange()
    {
        Vector2 at = default;
        float high = 0;
        for (int i = 0; i < rows.Count; i++)
        {
            if (i % Math.Max(1, Columns) == 0 && i > 0) (at, high) = (new(0, at.Y + high + Gap.Y), 0);
            rows[i].At = at - Scroll + rows[i].Pivot * rows[i].Size;
            at.X += rows[i].Size.X + Gap.X;
            high = MathF.Max(high, rows[i].Size.Y);
        }
        // Fewer rows may end above the place where it was scrolled to.
        Scroll = Scroll;
    }

    internal override void Forget()
    {
        base.Forget();
        while (spare.TryPop(out Widget? row)) row.Node.Destroy();
        Render = null;
        Chosen = null;
    }
}
