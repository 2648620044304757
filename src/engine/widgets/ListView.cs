namespace Engine;

/// <summary>A list of rows, in one or several columns. The node below it in a layout is the template for its rows, which are
/// created when `Count` is set.</summary>
public class ListView : Widget
{
    readonly List<Widget> rows = [];
    /// <summary>Unused rows, kept because they can be shown again at no cost.</summary>
    readonly Stack<Widget> unusedRows = [];
    int selected = -1;

    internal Layout? RowLayout;

    public ListView() => Clips = true;

    /// <summary>The layout for the rows, if there is no template below the list.</summary>
    public string Row { get; set; } = "";
    public int Columns { get; set; } = 1;
    public Vector2 Gap { get; set; }
    /// <summary>Fills a row, given its index from 0.</summary>
    public Action<int, Widget>? Render { get; set; }
    /// <summary>Called when a row is clicked, or when Enter is pressed on it.</summary>
    public Action<Widget>? Chosen { get; set; }

    /// <summary>Number of rows. Setting it renders all rows at once, even if the number stays the same.</summary>
    public int Count
    {
        get => rows.Count;
        set
        {
            while (rows.Count > Math.Max(0, value))
            {
                Recycle(rows[^1]);
                rows.RemoveAt(rows.Count - 1);
            }
            while (rows.Count < value && (TakeUnused() ?? CreateRow()) is { } row) rows.Add(row);
            for (int i = 0; i < rows.Count; i++) Render?.Invoke(i, rows[i]);
            Arrange();
            Selected = selected;
        }
    }

    /// <summary>The row that had the focus last; -1: none.</summary>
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

    void Recycle(Widget row)
    {
        if (FGUIPool.Root is not { } pool)
        {
            row.Node.Destroy();
            return;
        }
        row.Node.Move(pool);
        unusedRows.Push(row);
    }

    Widget? TakeUnused()
    {
        while (unusedRows.TryPop(out Widget? row))
            if (row.IsAlive)
            {
                row.Node.Move(Node);
                return row;
            }
        return null;
    }

    Widget? CreateRow()
    {
        Node? node = RowLayout != null ? RowLayout.Make(Node) : Row != "" ? Assets.Make(Row, Node) : null;
        if (node?.Find<Widget>() is not { } row)
        {
            Log.WarnOnce($"{Node.Path} has no template for its rows.");
            node?.Destroy();
            return null;
        }
        row.Clicked ??= () => Choose(row);
        return row;
    }

    void Choose(Widget row)
    {
        Selected = rows.IndexOf(row);
        Chosen?.Invoke(row);
    }

    /// <summary>Selects a row when it, or something in it, gets the focus.</summary>
    internal void OnRowFocused(Widget? row)
    {
        int index = row == null ? -1 : rows.IndexOf(row);
        if (index < 0 || index == selected) return;
        Selected = index;
        PointerEvents.Invoke(this, Changed, "changed");
    }

    void Arrange()
    {
        Vector2 at = default;
        float rowHeight = 0;
        for (int i = 0; i < rows.Count; i++)
        {
            if (i % Math.Max(1, Columns) == 0 && i > 0) (at, rowHeight) = (new(0, at.Y + rowHeight + Gap.Y), 0);
            rows[i].At = at - Scroll + rows[i].Pivot * rows[i].Size;
            at.X += rows[i].Size.X + Gap.X;
            rowHeight = MathF.Max(rowHeight, rows[i].Size.Y);
        }
        // With fewer rows, the list may now be scrolled too far: the setter corrects that.
        Scroll = Scroll;
    }

    internal override void ReleaseDelegates()
    {
        base.ReleaseDelegates();
        while (unusedRows.TryPop(out Widget? row)) row.Node.Destroy();
        Render = null;
        Chosen = null;
    }
}
