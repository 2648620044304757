namespace Engine;

// How the words are laid out: letter by letter in lines, then in the room that they have.
public partial class Text
{
    const string closing = "。，、！？：；）》」』”…";

    // Of the text that is being laid out; there is only one at a time.
    static readonly List<(int First, float Width)> lines = [];
    /// <summary>Where the next letter goes, and where the last space of its line began.</summary>
    static float next, spaceAt;
    /// <summary>The letter behind that space; -1: there is none.</summary>
    static int behindSpace;

    /// <summary>`unit`: design pixels that a pixel of its letters takes.</summary>
    void Lay(int size, bool bold, float unit)
    {
        Font font = Font ?? (bold ? Font.Bold : Font.Regular);
        int rim = Outline.W > 0 ? Math.Max(1, (int)MathF.Round(OutlineWidth * size / fontSize)) : 0;
        if (laidSize == size && laidFor == Size && laidAge == Glyphs.Age && laidRim == rim && laidFont == font
            && laidUnit == unit) return;
        (laidSize, laidFor, laidRim, laidFont, laidUnit) = (size, Size, rim, font, unit);
        Vector2 room = Size * (size / fontSize);
        var (above, below) = Glyphs.Height(size, font);
        float line = above + below;
        bool wraps = room.X > 0 && room.Y >= line * 1.9f;
        FillLines(wraps ? room.X : float.MaxValue);
        Place(room, Size.X / unit, above, line);
        // Its own letters may have filled the atlas: then they are laid out once more in the new one.
        if (laidAge == Glyphs.Age) return;
        laidAge = Glyphs.Age;
        laidSize = -1;
        Lay(size, bold, unit);
    }

    void FillLines(float widest)
    {
        letters.Clear();
        lines.Clear();
        lines.Add((0, 0));
        (next, spaceAt, behindSpace) = (0, 0, -1);
        Color upper = default, lower = default;
        bool colored = false;
        string text = shown = Editable ? this.text : RightToLeft.Order(this.text);
        for (int i = 0; i < text.Length; i++)
        {
            // What a player types stands as he typed it.
            if (!Editable)
            {
                if (text[i] is '<' or '[' && Tag(ref i, ref upper, ref lower, ref colored)) continue;
                if (text[i] is '\n' or '^') { Break(letters.Count, next); continue; }
                if (text[i] == '\r') continue;
            }
            int letter = text[i];
            if (char.IsSurrogatePair(text, i)) letter = char.ConvertToUtf32(text[i], text[++i]);
            if (Secret) letter = '•';
            Glyph glyph = Glyphs.Find(letter, laidSize, laidFont!, 0);
            if (next + glyph.Advance > widest && letters.Count > lines[^1].First && Wrap(letter)) continue;
            letters.Add(new()
            {
                Glyph = glyph, Rim = laidRim > 0 ? Glyphs.Find(letter, laidSize, laidFont!, laidRim) : null,
                At = new(next, lines.Count - 1), Upper = upper, Lower = lower, Colored = colored && !oneColor,
            });
            if (letter == ' ') (behindSpace, spaceAt) = (letters.Count, next);
            next += glyph.Advance;
            // "1st" is one word.
            if (glyph.Slack > 0 && i + 1 < text.Length && char.IsAsciiLetter(text[i + 1])) next -= glyph.Slack;
        }
        lines[^1] = (lines[^1].First, next);
    }

    /// <summary>The line is full, and goes on below. True when this letter, a space, is not needed any more.</summary>
    bool Wrap(int letter)
    {
        if (letter == ' ')
        {
            Break(letters.Count, next);
            return true;
        }
        // At the last space; Chinese breaks anywhere, but no line begins with the end of a sentence.
        bool atSpace = behindSpace > lines[^1].First && letter < 0x2e80,
            closes = letter < char.MaxValue && closing.Contains((char)letter);
        int first = atSpace
            ? behindSpace : closes && letters.Count - 1 > lines[^1].First ? letters.Count - 1 : letters.Count;
        float shift = first < letters.Count ? letters[first].At.X : 0;
        Break(first, atSpace ? spaceAt : first < letters.Count ? shift : next);
        for (int i = first; i < letters.Count; i++)
            letters[i] = letters[i] with { At = new(letters[i].At.X - shift, lines.Count - 1) };
        if (letters.Count > first) next = letters[^1].At.X + letters[^1].Glyph.Advance;
        return false;
    }

    /// <summary>The line ends there; its last letters may belong to the new one.</summary>
    static void Break(int first, float end)
    {
        lines[^1] = (lines[^1].First, end);
        lines.Add((first, 0));
        (next, behindSpace) = (0, -1);
    }

    /// <summary>From places in their lines to places in the room, where they are to stand, and smaller when a line is too long.
    /// `wide`: where the room ends for letters that are drawn as they are.</summary>
    void Place(Vector2 room, float wide, float above, float line)
    {
        float widest = lines.Max(static one => one.Width);
        extent = new(widest, lines.Count * line);
        shrink = room.X > 0 && widest > room.X ? room.X / widest : 1;
        float top = room.Y <= 0 || (align & Align.Top) != 0 ? 0
            : (align & Align.Bottom) != 0 ? room.Y - extent.Y * shrink : (room.Y - extent.Y * shrink) / 2;
        for (int i = 0; i < letters.Count; i++)
        {
            int row = (int)letters[i].At.Y;
            float free = MathF.Max(0, wide) - lines[row].Width * shrink;
            float left = (align & Align.Right) != 0 ? free : (align & Align.Center) != 0 ? free / 2 : 0;
            letters[i] = letters[i] with
            {
                At = new(MathF.Round(left + letters[i].At.X * shrink), MathF.Round(top + (row * line + above) * shrink)),
            };
        }
    }

    /// <summary>Skips a tag that it knows, and takes its colours.</summary>
    bool Tag(ref int i, ref Color upper, ref Color lower, ref bool colored)
    {
        int end = shown.IndexOf(shown[i] == '<' ? '>' : ']', i);
        if (end < 0) return false;
        ReadOnlySpan<char> tag = shown.AsSpan(i + 1, end - i - 1);
        if (tag is "/color") colored = false;
        else if (tag.StartsWith("color="))
        {
            tag = tag[6..];
            int comma = tag.IndexOf(',');
            if (!Colors.TryParse(comma < 0 ? tag : tag[..comma], out upper)) return false;
            lower = upper;
            if (comma >= 0 && Colors.TryParse(tag[(comma + 1)..], out Color second)) lower = second;
            colored = true;
        }
        else return false;
        i = end;
        return true;
    }
}
