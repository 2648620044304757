namespace Engine;

// Text layout: breaks the text into lines, then aligns them within the widget.
public partial class Text
{
    const string closingPunctuation = "。，、！？：；）》」』”…";

    // State of the text that is being laid out. There is only one at a time.
    static readonly List<(int First, float Width)> lines = [];
    /// <summary>Position of the next letter, and of the last space in the line.</summary>
    static float nextX, spaceX;
    /// <summary>Index of the letter after that space; -1: none.</summary>
    static int afterSpace;

    /// <summary>`unit`: design pixels per pixel of the rendered letters.</summary>
    void LayOut(int size, bool bold, float unit)
    {
        Font font = Font ?? (bold ? Font.Bold : Font.Regular);
        int outline = Outline.W > 0 ? Math.Max(1, (int)MathF.Round(OutlineWidth * size / fontSize)) : 0;
        if (layoutSize == size && layoutWidgetSize == Size && layoutGeneration == GlyphAtlas.Generation
            && layoutOutline == outline && layoutFont == font && layoutUnit == unit) return;
        (layoutSize, layoutWidgetSize, layoutOutline, layoutFont, layoutUnit) = (size, Size, outline, font, unit);
        Vector2 area = Size * (size / fontSize);
        var (above, below) = GlyphAtlas.Height(size, font);
        float line = above + below;
        bool wraps = area.X > 0 && area.Y >= line * 1.9f;
        FillLines(wraps ? area.X : float.MaxValue);
        AlignLetters(area, Size.X / unit, above, line);
        // Its own letters may have filled the atlas and cleared it: then the text is laid out again.
        if (layoutGeneration == GlyphAtlas.Generation) return;
        layoutGeneration = GlyphAtlas.Generation;
        layoutSize = -1;
        LayOut(size, bold, unit);
    }

    void FillLines(float maxWidth)
    {
        letters.Clear();
        lines.Clear();
        lines.Add((0, 0));
        (nextX, spaceX, afterSpace) = (0, 0, -1);
        Color upper = default, lower = default;
        bool colored = false;
        string text = displayed = Editable ? this.text : RightToLeft.Order(this.text);
        for (int i = 0; i < text.Length; i++)
        {
            // Typed text is shown as it is.
            if (!Editable)
            {
                if (text[i] is '<' or '[' && ReadTag(ref i, ref upper, ref lower, ref colored)) continue;
                if (text[i] is '\n' or '^') { StartLine(letters.Count, nextX); continue; }
                if (text[i] == '\r') continue;
            }
            int letter = text[i];
            if (char.IsSurrogatePair(text, i)) letter = char.ConvertToUtf32(text[i], text[++i]);
            if (Secret) letter = '•';
            Glyph glyph = GlyphAtlas.Find(letter, layoutSize, layoutFont!, 0);
            if (nextX + glyph.Advance > maxWidth && letters.Count > lines[^1].First && Wrap(letter)) continue;
            letters.Add(new()
            {
                Glyph = glyph,
                Outline = layoutOutline > 0 ? GlyphAtlas.Find(letter, layoutSize, layoutFont!, layoutOutline) : null,
                At = new(nextX, lines.Count - 1), Upper = upper, Lower = lower, Colored = colored && !oneColor,
            });
            if (letter == ' ') (afterSpace, spaceX) = (letters.Count, nextX);
            nextX += glyph.Advance;
            // In "1st" no space remains between the digit and the letters.
            if (glyph.Slack > 0 && i + 1 < text.Length && char.IsAsciiLetter(text[i + 1])) nextX -= glyph.Slack;
        }
        lines[^1] = (lines[^1].First, nextX);
    }

    /// <summary>Continues on a new line, as this one is full. Returns true if the letter is a space, which is then
    /// dropped.</summary>
    bool Wrap(int letter)
    {
        if (letter == ' ')
        {
            StartLine(letters.Count, nextX);
            return true;
        }
        // Breaks at the last space. Chinese can break anywhere, but no line begins with closing punctuation.
        bool breaksAtSpace = afterSpace > lines[^1].First && letter < 0x2e80,
            isClosing = letter < char.MaxValue && closingPunctuation.Contains((char)letter);
        int first = breaksAtSpace
            ? afterSpace : isClosing && letters.Count - 1 > lines[^1].First ? letters.Count - 1 : letters.Count;
        float shift = first < letters.Count ? letters[first].At.X : 0;
        StartLine(first, breaksAtSpace ? spaceX : first < letters.Count ? shift : nextX);
        for (int i = first; i < letters.Count; i++)
            letters[i] = letters[i] with { At = new(letters[i].At.X - shift, lines.Count - 1) };
        if (letters.Count > first) nextX = letters[^1].At.X + letters[^1].Glyph.Advance;
        return false;
    }

    /// <summary>Ends the line. Letters from `first` on belong to the new one.</summary>
    static void StartLine(int first, float end)
    {
        lines[^1] = (lines[^1].First, end);
        lines.Add((first, 0));
        (nextX, afterSpace) = (0, -1);
    }

    /// <summary>Converts positions within the lines to positions in the widget. Aligns the text, and shrinks it if a line is too
    /// long. `width`: the width of the widget for letters that are drawn unscaled.</summary>
    void AlignLetters(Vector2 area, float width, float above, float line)
    {
        float widest = lines.Max(static row => row.Width);
        extent = new(widest, lines.Count * line);
        shrink = area.X > 0 && widest > area.X ? area.X / widest : 1;
        float top = area.Y <= 0 || (align & Align.Top) != 0 ? 0
            : (align & Align.Bottom) != 0 ? area.Y - extent.Y * shrink : (area.Y - extent.Y * shrink) / 2;
        for (int i = 0; i < letters.Count; i++)
        {
            int row = (int)letters[i].At.Y;
            float freeWidth = MathF.Max(0, width) - lines[row].Width * shrink;
            float left = (align & Align.Right) != 0 ? freeWidth : (align & Align.Center) != 0 ? freeWidth / 2 : 0;
            letters[i] = letters[i] with
            {
                At = new(MathF.Round(left + letters[i].At.X * shrink), MathF.Round(top + (row * line + above) * shrink)),
            };
        }
    }

    /// <summary>Applies a colour tag and skips it. Returns false if there is none.</summary>
    bool ReadTag(ref int i, ref Color upper, ref Color lower, ref bool colored)
    {
        int end = displayed.IndexOf(displayed[i] == '<' ? '>' : ']', i);
        if (end < 0) return false;
        ReadOnlySpan<char> tag = displayed.AsSpan(i + 1, end - i - 1);
        if (tag is "/color") colored = false;
        else if (tag.StartsWith("color="))
        {
            tag = tag[6..];
            int comma = tag.IndexOf(',');
            if (!Colors.TryParse(comma < 0 ? tag : tag[..comma], out upper)) return false;
            lower = upper;
            if (comma >= 0 && Colors.TryParse(tag[(comma + 1)..], out Color secondColor)) lower = secondColor;
            colored = true;
        }
        else return false;
        i = end;
        return true;
    }
}
