namespace Engine;

/// <summary>A letter at its place. `Upper` and `Lower`: its own colours, if it is between colour tags.</summary>
struct Letter
{
    internal Glyph Glyph;
    internal Glyph? Outline;
    internal Vector2 At;
    internal Color Upper, Lower;
    internal bool Colored;
}

/// <summary>Breaks a text into lines, and aligns them within its widget. All positions are in pixels of the rendered
/// letters.</summary>
sealed class TextLayout(Text widget)
{
    const string closingPunctuation = "。，、！？：；）》」』”…";
    /// <summary>First of the Chinese characters, between which a line may break.</summary>
    const int firstIdeograph = 0x2e80;

    // State of the text that is being laid out. There is only one at a time.
    static readonly List<(int First, float Width)> lines = [];
    /// <summary>Position of the next letter, and the width of the line if it breaks before `lastWord`.</summary>
    static float nextX, breakX;
    /// <summary>Index of the letter after the last space or Chinese character in the line; -1: none.</summary>
    static int lastWord;

    internal readonly List<Letter> Letters = [];
    Vector2 widgetSize;
    Font? font;
    int outline, atlasGeneration;

    /// <summary>Size of the rendered letters; -1: the text has changed since.</summary>
    internal int LetterSize { get; private set; } = -1;
    /// <summary>Design pixels per pixel of the rendered letters.</summary>
    internal float Unit { get; private set; }
    internal Vector2 Extent { get; private set; }
    /// <summary>Scale of the drawn letters: below 1 if the text would otherwise be too long.</summary>
    internal float Shrink { get; private set; } = 1;

    /// <summary>Returns where the next letter begins.</summary>
    internal float GetEnd(int letter) => Letters[letter].At.X + Letters[letter].Glyph.Advance * Shrink;

    /// <summary>Makes the text be laid out again, because it or its format has changed.</summary>
    internal void Invalidate() => LetterSize = -1;

    /// <summary>Lays the text out, unless that was done for the same values.</summary>
    internal void Update(int letterSize, bool bold, float unit)
    {
        Font newFont = widget.Font ?? (bold ? Font.Bold : Font.Regular);
        int newOutline =
            widget.Outline.W > 0 ? Math.Max(1, (int)MathF.Round(widget.OutlineWidth * letterSize / widget.FontSize)) : 0;
        if (LetterSize == letterSize && widgetSize == widget.Size && atlasGeneration == GlyphAtlas.Generation
            && outline == newOutline && font == newFont && Unit == unit) return;
        LetterSize = letterSize;
        widgetSize = widget.Size;
        outline = newOutline;
        font = newFont;
        Unit = unit;
        Vector2 area = widgetSize * (letterSize / widget.FontSize);
        var (above, below) = GlyphAtlas.Height(letterSize, font);
        float lineHeight = above + below;
        bool wraps = area.X > 0 && area.Y >= lineHeight * 1.9f;
        // The text's own letters may fill the atlas, which is then cleared: in that case, lays the text out again, but only once.
        // An extremely long text in large letters fills even an empty atlas.
        for (int attempt = 0; attempt < 2; attempt++)
        {
            atlasGeneration = GlyphAtlas.Generation;
            FillLines(wraps ? area.X : float.MaxValue);
            AlignLetters(area, widgetSize.X / unit, above, lineHeight);
            if (atlasGeneration == GlyphAtlas.Generation) return;
        }
        atlasGeneration = GlyphAtlas.Generation;
    }

    void FillLines(float maxWidth)
    {
        Letters.Clear();
        lines.Clear();
        lines.Add((0, 0));
        nextX = breakX = 0;
        lastWord = -1;
        Color upper = default, lower = default;
        bool colored = false;
        string text = widget.Editable ? widget.Value : RightToLeft.Order(widget.Value);
        for (int i = 0; i < text.Length; i++)
        {
            // Text that the user types is shown as it is, without interpreting tags.
            if (!widget.Editable)
            {
                if (text[i] is '<' or '[' && ReadTag(text, ref i, ref upper, ref lower, ref colored)) continue;
                if (text[i] is '\n' or '^') { StartLine(Letters.Count, nextX); continue; }
                if (text[i] == '\r') continue;
            }
            int letter = text[i];
            if (char.IsSurrogatePair(text, i)) letter = char.ConvertToUtf32(text[i], text[++i]);
            if (widget.Secret) letter = '•';
            Glyph glyph = GlyphAtlas.Find(letter, LetterSize, font!, 0);
            if (nextX + glyph.Advance > maxWidth && Letters.Count > lines[^1].First && Wrap(letter)) continue;
            Letters.Add(new()
            {
                Glyph = glyph,
                Outline = outline > 0 ? GlyphAtlas.Find(letter, LetterSize, font!, outline) : null,
                At = new(nextX, lines.Count - 1), Upper = upper, Lower = lower, Colored = colored && !widget.OneColor,
            });
            if (letter == ' ') (lastWord, breakX) = (Letters.Count, nextX);
            nextX += glyph.Advance;
            if (letter >= firstIdeograph) (lastWord, breakX) = (Letters.Count, nextX);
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
            StartLine(Letters.Count, nextX);
            return true;
        }
        // Breaks before the last word. Chinese can break anywhere, but no line begins with closing punctuation.
        bool isClosing = letter < char.MaxValue && closingPunctuation.Contains((char)letter),
            breaksBeforeWord = lastWord > lines[^1].First && (isClosing ? lastWord < Letters.Count : letter < firstIdeograph);
        int first = Letters.Count;
        if (breaksBeforeWord) first = lastWord;
        else if (isClosing && first - 1 > lines[^1].First) first--;
        float shift = first < Letters.Count ? Letters[first].At.X : nextX;
        StartLine(first, breaksBeforeWord ? breakX : shift);
        for (int i = first; i < Letters.Count; i++)
            Letters[i] = Letters[i] with { At = new(Letters[i].At.X - shift, lines.Count - 1) };
        if (Letters.Count > first) nextX = Letters[^1].At.X + Letters[^1].Glyph.Advance;
        return false;
    }

    /// <summary>Ends the line. Letters from `first` on belong to the new one.</summary>
    static void StartLine(int first, float end)
    {
        lines[^1] = (lines[^1].First, end);
        lines.Add((first, 0));
        nextX = 0;
        lastWord = -1;
    }

    /// <summary>Converts positions within the lines to positions in the widget. Aligns the text, and shrinks it if a line is too
    /// long. `area`: size of the widget in pixels of the rendered letters. `width`: its width at the scale at which they are
    /// drawn, which differs slightly for letters that are drawn unscaled.</summary>
    void AlignLetters(Vector2 area, float width, float above, float lineHeight)
    {
        float widest = lines.Max(static row => row.Width);
        Extent = new(widest, lines.Count * lineHeight);
        Shrink = area.X > 0 && widest > area.X ? area.X / widest : 1;
        Align align = widget.Align;
        float freeHeight = area.Y > 0 ? area.Y - Extent.Y * Shrink : 0;
        float top = align.HasFlag(Align.Top) ? 0 : align.HasFlag(Align.Bottom) ? freeHeight : freeHeight / 2;
        for (int i = 0; i < Letters.Count; i++)
        {
            int row = (int)Letters[i].At.Y;
            float freeWidth = MathF.Max(0, width) - lines[row].Width * Shrink;
            float left = align.HasFlag(Align.Right) ? freeWidth : align.HasFlag(Align.Center) ? freeWidth / 2 : 0;
            Letters[i] = Letters[i] with
            {
                At = new(MathF.Round(left + Letters[i].At.X * Shrink), MathF.Round(top + (row * lineHeight + above) * Shrink)),
            };
        }
    }

    /// <summary>Applies a colour tag and skips it. Returns false if there is none.</summary>
    static bool ReadTag(string text, ref int i, ref Color upper, ref Color lower, ref bool colored)
    {
        int end = text.IndexOf(text[i] == '<' ? '>' : ']', i);
        if (end < 0) return false;
        ReadOnlySpan<char> tag = text.AsSpan(i + 1, end - i - 1);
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
