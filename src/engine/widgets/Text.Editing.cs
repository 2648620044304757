using System.Text;

namespace Engine;

// Text input, while the widget has the focus.
public partial class Text
{
    int caret;
    bool isMarked, keepsSelection;

    public bool Editable { get; set; }
    /// <summary>Whether all of the text is selected, so that typing replaces it. The first click into the text keeps the
    /// selection.</summary>
    public bool Marked { get => isMarked; set => isMarked = keepsSelection = value; }
    /// <summary>Whether dots are shown instead of the text.</summary>
    public bool Secret { get; set; }
    /// <summary>Maximum number of characters.</summary>
    public int Longest { get; set; } = 60;

    internal override bool BlocksPointer => Editable;

    bool IsEditing => Editable && Focus.Now == this;

    /// <summary>Handles the text typed since the last tick, and the arrow key that is pressed.</summary>
    internal void HandleTyping(Vector2 direction)
    {
        caret = Math.Clamp(caret, 0, text.Length);
        string old = text;
        if (direction.X < 0) caret = Marked ? 0 : PreviousIndex(caret);
        else if (direction.X > 0) caret = Marked ? text.Length : NextIndex(caret);
        if (Input.Pressed("key:Home")) caret = 0;
        if (Input.Pressed("key:End")) caret = text.Length;
        if (direction.X != 0 || Input.Pressed("key:Home") || Input.Pressed("key:End")) Marked = false;
        foreach (Rune letter in InputDevices.TypedText.EnumerateRunes())
            if (letter.Value == '\x1') isMarked = text != "";
            else if (Marked)
            {
                // The space bar may still be held, if it was used to choose this widget.
                if (letter.Value == ' ') continue;
                Marked = false;
                Value = Rune.IsControl(letter) ? "" : letter.ToString();
                caret = text.Length;
            }
            else if (letter.Value == '\b') Cut(PreviousIndex(caret), caret);
            else if (letter.Value == '\x7f') Cut(caret, NextIndex(caret));
            else if (!Rune.IsControl(letter) && text.Length + letter.Utf16SequenceLength <= Longest)
            {
                int after = caret + letter.Utf16SequenceLength;
                Value = text.Insert(caret, letter.ToString());
                caret = after;
            }
        if (old != text) PointerEvents.Invoke(this, Changed, "changed");

        void Cut(int first, int end)
        {
            Value = text.Remove(first, end - first);
            caret = first;
        }
    }

    /// <summary>Moves the caret to where the user clicks, between two letters.</summary>
    internal void MoveCaret(Vector2 screen)
    {
        Focused = true;
        if (keepsSelection)
        {
            keepsSelection = false;
            return;
        }
        caret = 0;
        isMarked = false;
        // Reading `Extent` lays the text out, in case it has just changed.
        if (Extent.X == 0) return;
        float at = ToLocal(screen).X / layout.Unit;
        for (int i = 0; i < layout.Letters.Count; i++)
            if ((layout.Letters[i].At.X + layout.GetEnd(i)) / 2 < at) caret = NextIndex(caret);
    }

    // Index of the previous or next character. Characters above U+FFFF consist of two `char` values.
    int PreviousIndex(int at) => at > 1 && char.IsLowSurrogate(text[at - 1]) ? at - 2 : Math.Max(0, at - 1);
    int NextIndex(int at) => at < text.Length - 1 && char.IsHighSurrogate(text[at]) ? at + 2 : Math.Min(text.Length, at + 1);

    void DrawSelection(in DrawState state, float unit)
    {
        if (!Marked || layout.Letters.Count == 0) return;
        float middle = Size.Y > 0 ? Size.Y / 2 : fontSize * 0.6f;
        DrawRectangle(null, layout.Letters[0].At.X * unit, middle - fontSize * 0.6f,
            layout.GetEnd(layout.Letters.Count - 1) * unit, middle + fontSize * 0.6f, default, Vector2.One,
            GetColor(state, new(1, 1, 1, 0.3f)));
    }

    void DrawCaret(in DrawState state, float unit)
    {
        if ((int)(App.Now * 2) % 2 == 1) return;
        int before = 0;
        for (int i = 0; i < Math.Min(caret, text.Length); i = NextIndex(i)) before++;
        float x;
        if (before > 0 && before <= layout.Letters.Count) x = layout.GetEnd(before - 1);
        else if (layout.Letters.Count > 0) x = layout.Letters[0].At.X;
        else x = align.HasFlag(Align.Right) ? Size.X / unit : align.HasFlag(Align.Center) ? Size.X / unit / 2 : 0;
        float middle = Size.Y > 0 ? Size.Y / 2 : fontSize * 0.6f;
        DrawRectangle(null, x * unit, middle - fontSize * 0.6f, x * unit + 1.5f, middle + fontSize * 0.6f, default,
            Vector2.One, GetColor(state, Color.One));
    }
}
