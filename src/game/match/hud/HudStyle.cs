namespace Game;

/// <summary>The HUD's colour, and textures for its lines on the grass. The textures are cross-sections of a line: white, or white
/// with the team's colour at the edges.</summary>
public sealed class HudStyle
{
    /// <summary>Cross-section of a line, in fractions of half its width: white up to `core`, coloured up to `edge`, then a dark
    /// outline that separates it from the grass. `outlineAlpha` is the outline's alpha.</summary>
    const float core = 0.2f, edge = 0.64f, outlineAlpha = 0.3f;
    /// <summary>Mipmap bias that keeps thin lines sharp in the distance.</summary>
    const float mipBias = -0.6f;
    /// <summary>Near-black, for outlines and for text on white.</summary>
    internal static readonly Color Ink = new(0.043f, 0.067f, 0.11f, 1);
    /// <summary>For warnings: a kick that is too strong, a pass that can be intercepted, an exhausted player.</summary>
    internal static readonly Color Red = new(1, 0.36f, 0.27f, 1);
    /// <summary>Replaces club colours that would not stand out from the grass or the white lines.</summary>
    static readonly Color gold = new(1, 0.784f, 0.227f, 1);

    /// <summary>The club's colour, or gold if that would be hard to see. For marks and texts in a single colour.</summary>
    public Color Colour { get; }
    public Texture WhiteLine { get; } = MakeLine(Color.One);
    public Texture ClubLine { get; }
    /// <summary>A soft glow, to be tinted.</summary>
    public Texture GlowLine { get; } = MakeTexture(distance => new(1, 1, 1, MathF.Pow(1 - distance, 2)));

    public HudStyle(Color club)
    {
        Color line = IsHardToSee(club) ? gold : club;
        ClubLine = MakeLine(line);
        Colour = IsDark(line) ? gold : line;
    }

    internal static bool IsDark(Color c) => MathF.Max(c.X, MathF.Max(c.Y, c.Z)) < 0.45f;

    internal static bool IsWhite(Color c) => MathF.Min(c.X, MathF.Min(c.Y, c.Z)) > 0.72f;

    static bool IsHardToSee(Color c) => IsWhite(c) || c.Y > 1.15f * c.X && c.Y > 1.15f * c.Z;

    static Texture MakeLine(Color colour) => MakeTexture(distance =>
    {
        if (distance < core) return Color.One;
        if (distance < edge) return colour;
        return Ink with { W = outlineAlpha * (1 - (distance - edge) / (1 - edge)) };
    });

    /// <summary>Creates the texture of a line. `paint` returns the colour at a distance from the centre line, from 0 to 1 at the
    /// edges.</summary>
    static Texture MakeTexture(Func<float, Color> paint)
    {
        const int width = 4, height = 64;
        Texture texture = new(width, height) { Repeats = false, MipBias = mipBias };
        for (int y = 0; y < height; y++)
        {
            Color colour = paint(MathF.Abs((y + 0.5f) / height * 2 - 1));
            for (int x = 0; x < width; x++)
                for (int channel = 0; channel < 4; channel++)
                    texture.Pixels[(y * width + x) * 4 + channel] =
                        (byte)(255 * (channel == 3 ? colour.W : colour[channel] * colour.W) + 0.5f);
        }
        texture.MarkChanged();
        return texture;
    }
}
