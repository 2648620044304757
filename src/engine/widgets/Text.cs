namespace Engine;

[Flags]
public enum Align { Left = 0, Middle = 0, Center = 1, Right = 2, Top = 4, Bottom = 8 }

/// Takes <color=red>..</color> and [color=#ccc]..[/color]; two colours, #ccc,#888, shade downwards.
/// With a size it wraps where there is room for lines, else it shrinks to fit; "\n" or "^" begins a line.
public partial class Text : Widget
{
    struct Letter
    {
        internal Glyph Glyph;
        internal Glyph? Rim;
        internal Vector2 At;
        internal Color Upper, Lower;
        internal bool Colored;
    }

    /// Finds the words for "@Key" in layouts.
    public static Func<string, string?>? Words { get; set; }

    string text = "";
    float fontSize = 24;
    bool bold;
    Align align;
    readonly List<Letter> letters = [];
    Vector2 extent, laidFor;
    int laidSize = -1, laidAge, laidRim;
    bool laidBold;
    float shrink = 1;

    public string Value
    {
        get => text;
        set
        {
            value ??= "";
            if (text == value) return;
            text = value;
            caret = value.Length;
            laidSize = -1;
        }
    }

    // Set again in each picture: only a change lays the words out anew.
    public float FontSize { get => fontSize; set { if (fontSize != value) (fontSize, laidSize) = (value, -1); } }
    public bool Bold { get => bold; set { if (bold != value) (bold, laidSize) = (value, -1); } }
    public Align Align { get => align; set { if (align != value) (align, laidSize) = (value, -1); } }
    /// Colour of a rim around the letters.
    public Color Outline { get; set; }
    public float OutlineWidth { get; set; } = 1.5f;
    /// The colour at the bottom of each line, when it shades downwards.
    public Color? Lower { get; set; }

    /// What its words take, in design pixels.
    public Vector2 Extent
    {
        get
        {
            Lay(laidSize < 0 ? PixelSize(1) : laidSize, bold);
            return extent * (fontSize / laidSize);
        }
    }

    /// Makes it as high as its words are at this width.
    public void FitHeight()
    {
        const float enough = 10000;
        Size = Size with { Y = enough };
        Size = Size with { Y = MathF.Ceiling(Extent.Y) };
    }

    int PixelSize(float scale)
    {
        float size = fontSize * scale;
        // In the world and while a widget grows it changes all the time: steps keep the atlas small.
        return Math.Clamp(size < 20
            ? (int)MathF.Round(size) : size < 64 ? (int)MathF.Round(size / 2) * 2 : (int)MathF.Round(size / 8) * 8, 5, 240);
    }

    const string closing = "。，、！？：；）》」』”…";

    void Lay(int size, bool bold)
    {
        int rim = Outline.W > 0 ? Math.Max(1, (int)MathF.Round(OutlineWidth * size / fontSize)) : 0;
        if (laidSize == size && laidFor == Size && laidAge == Glyphs.Age && laidRim == rim && laidBold == bold) return;
        (laidSize, laidFor, laidRim, laidBold) = (size, Size, rim, bold);
        letters.Clear();
        float unit = size / fontSize, width = Size.X * unit, height = Size.Y * unit;
        var (above, below) = Glyphs.Height(size, bold);
        float line = above + below;
        bool wraps = width > 0 && height >= line * 1.9f;
        List<(int First, float Width)> lines = [(0, 0)];
        int space = -1;
        float x = 0, spaceAt = 0;
        Color upper = default, lower = default;
        bool colored = false;
        for (int i = 0; i < text.Length; i++)
        {
            // What a player types stands as he typed it.
            if (!Editable)
            {
                if (text[i] is '<' or '[' && Tag(ref i, ref upper, ref lower, ref colored)) continue;
                if (text[i] is '\n' or '^') { Break(letters.Count, x); continue; }
                if (text[i] == '\r') continue;
            }
            int letter = text[i];
            if (char.IsHighSurrogate(text[i]) && i + 1 < text.Length) letter = char.ConvertToUtf32(text[i], text[++i]);
            if (Secret) letter = '•';
            Glyph glyph = Glyphs.Find(letter, size, bold, 0);
            if (wraps && x + glyph.Advance > width && letters.Count > lines[^1].First)
            {
                if (letter == ' ') { Break(letters.Count, x); continue; }
                // At the last space; Chinese breaks anywhere, but no line begins with the end of a sentence.
                bool atSpace = space > lines[^1].First && letter < 0x2e80,
                    closes = letter < char.MaxValue && closing.Contains((char)letter);
                int first = atSpace ? space : closes && letters.Count - 1 > lines[^1].First ? letters.Count - 1 : letters.Count;
                float shift = first < letters.Count ? letters[first].At.X : 0;
                Break(first, atSpace ? spaceAt : first < letters.Count ? shift : x);
                for (int k = first; k < letters.Count; k++)
                    letters[k] = letters[k] with { At = new(letters[k].At.X - shift, lines.Count - 1) };
                if (letters.Count > first) x = letters[^1].At.X + letters[^1].Glyph.Advance;
            }
            letters.Add(new()
            {
                Glyph = glyph, Rim = rim > 0 ? Glyphs.Find(letter, size, bold, rim) : null, At = new(x, lines.Count - 1),
                Upper = upper, Lower = lower, Colored = colored,
            });
            if (letter == ' ') (space, spaceAt) = (letters.Count, x);
            x += glyph.Advance;
        }
        lines[^1] = (lines[^1].First, x);
        Place(lines, new(width, height), above, line);
        // Its own letters may have filled the atlas: then they are laid out once more in the new one.
        if (laidAge == Glyphs.Age) return;
        laidAge = Glyphs.Age;
        laidSize = -1;
        Lay(size, bold);

        void Break(int first, float end)
        {
            lines[^1] = (lines[^1].First, end);
            lines.Add((first, 0));
            x = 0;
            space = -1;
        }
    }

    /// From places in their lines to places in the room, where they are to stand, and smaller when a line is too long.
    void Place(List<(int First, float Width)> lines, Vector2 room, float above, float line)
    {
        float widest = lines.Max(static one => one.Width);
        extent = new(widest, lines.Count * line);
        shrink = room.X > 0 && widest > room.X ? room.X / widest : 1;
        float top = room.Y <= 0 || (align & Align.Top) != 0 ? 0
            : (align & Align.Bottom) != 0 ? room.Y - extent.Y * shrink : (room.Y - extent.Y * shrink) / 2;
        for (int i = 0; i < letters.Count; i++)
        {
            int row = (int)letters[i].At.Y;
            float free = MathF.Max(0, room.X) - lines[row].Width * shrink;
            float left = (align & Align.Right) != 0 ? free : (align & Align.Center) != 0 ? free / 2 : 0;
            letters[i] = letters[i] with
            {
                At = new(MathF.Round(left + letters[i].At.X * shrink), MathF.Round(top + (row * line + above) * shrink)),
            };
        }
    }

    /// Skips a tag that it knows, and takes its colours.
    bool Tag(ref int i, ref Color upper, ref Color lower, ref bool colored)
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
            if (comma >= 0 && Colors.TryParse(tag[(comma + 1)..], out Color second)) lower = second;
            colored = true;
        }
        else return false;
        i = end;
        return true;
    }

    internal override void Draw(in Brush brush)
    {
        if (text.Length == 0 && !IsTyped) return;
        int size = PixelSize(brush.Scale);
        Lay(size, bold || brush.Strong && Node.Name == "title");
        bool inked = brush.Ink.W > 0;
        float unit = fontSize / size;
        Matrix4x4 at = Node.Inside;
        Vector2 nudge = default;
        if (brush.Flat && at.M11 == 1 && at.M12 == 0)
        {
            // Letters are sharp on whole pixels only.
            Vector3 corner = Spot(at, 0, 0);
            Vector2 pixels = new Vector2(corner.X + brush.Corner.X, brush.Corner.Y - corner.Y) * brush.Scale;
            nudge = (new Vector2(MathF.Round(pixels.X), MathF.Round(pixels.Y)) - pixels) / brush.Scale;
            unit = 1 / brush.Scale * (fontSize * brush.Scale / size is > 0.97f and < 1.03f ? 1 : fontSize * brush.Scale / size);
        }
        uint upper = Tint(brush, Color.One),
            lower = Lower is { } other ? Colors.Pack(other with { W = other.W * brush.Alpha }) : upper;
        if (inked) upper = lower = Colors.Pack(brush.Ink with { W = Color.W * brush.Alpha });
        if (Outline.W > 0 && !inked)
        {
            uint rim = Colors.Pack(Outline with { W = Outline.W * brush.Alpha * Color.W });
            foreach (Letter one in letters)
                if (one.Rim is { Size.X: > 0 } glyph) Put(at, glyph, one.At, unit, nudge, rim, rim, 0);
        }
        foreach (Letter one in letters)
            if (one.Glyph.Size.X > 0)
                Put(at, one.Glyph, one.At, unit, nudge,
                    one.Colored && !inked ? Colors.Pack(one.Upper with { W = one.Upper.W * brush.Alpha }) : upper,
                    one.Colored && !inked ? Colors.Pack(one.Lower with { W = one.Lower.W * brush.Alpha }) : lower,
                    brush.Gray ? 1 : 0);
        if (IsTyped) DrawCaret(at, brush, unit);
    }

    void Put(in Matrix4x4 at, Glyph glyph, Vector2 place, float unit, Vector2 nudge, uint upper, uint lower, float gray)
    {
        Vector2 from = (place + glyph.Offset * shrink) * unit + nudge, to = from + glyph.Size * (unit * shrink);
        Rectangle(at, Glyphs.Atlas, from.X, from.Y, to.X, to.Y, glyph.From, glyph.To, upper, lower, gray);
    }
}
