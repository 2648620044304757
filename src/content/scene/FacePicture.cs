using SkiaSharp;

namespace Content;

/// Paints what a head's mesh leaves open. Not colours but what there is: red how much of the light is left, green how much hair
/// covers the skin, blue up to a half lips, above it the white of an eye and teeth. The face is on the left; on the right lie,
/// from above, its mouth when he shouts for joy, how short hair ends, and the strands of the long one.
sealed class FacePicture(string look, int kind)
{
    /// Where the shouting mouth lies, from the closed one: the shader Head knows it.
    const float shoutX = 0.5f, shoutY = -0.67f;
    /// In parts of the picture's width and height.
    static readonly SKRect shout = new(0.7625f, 0, 0.9875f, 0.158f), fade = new(0.76f, 0.2f, 1, 0.46f),
        strands = new(0.76f, 0.52f, 1, 1);

    readonly bool woman = look == "woman";
    SKCanvas canvas = null!;

    /// Short hair thins out below its edge: 0 is at the edge, 1 where only skin is left.
    public static System.Numerics.Vector2 Fade(float below) =>
        new(0.88f, fade.Top + 0.02f + (fade.Height - 0.04f) * Math.Clamp(below, 0, 1));

    /// From the forehead to the back of the head, 0 to 1, and from the crown down.
    public static System.Numerics.Vector2 Strand(float round, float down) =>
        new(strands.Left + 0.02f + (strands.Width - 0.04f) * Math.Clamp(round, 0, 1),
            strands.Top + 0.02f + (strands.Height - 0.04f) * Math.Clamp(down, 0, 1));

    public void Write(string file, int size) =>
        Picture.Write(file, size, size, canvas =>
        {
            this.canvas = canvas;
            canvas.Scale(size);
            Within(new(0, 0, Head.FacePatch.Right, 1), 0, 0, () => Paint(false));
            Within(shout, shoutX, shoutY, () => Paint(true));
            FadeOut();
            Comb();
        }, new SKColor(255, 0, 0));

    /// The canvas then counts in metres of the face.
    void Within(SKRect part, float x, float y, Action paint)
    {
        Patch patch = Head.FacePatch;
        float sx = (patch.Right - patch.Left) / (patch.X1 - patch.X0), sy = 1 / (patch.Y1 - patch.Y0);
        canvas.Save();
        canvas.ClipRect(part);
        canvas.Concat(new SKMatrix(sx, 0, x - patch.X0 * sx, 0, sy, y - patch.Y0 * sy, 0, 0, 1));
        paint();
        canvas.Restore();
    }

    static SKPaint Soft(byte r, byte g, byte b, byte a, float blur) => new()
    {
        Color = new(r, g, b, a), IsAntialias = true,
        MaskFilter = blur > 0 ? SKMaskFilter.CreateBlur(SKBlurStyle.Normal, blur) : null,
    };

    static SKPaint Pen(float width, SKPaint paint)
    {
        (paint.Style, paint.StrokeWidth, paint.StrokeCap) = (SKPaintStyle.Stroke, width, SKStrokeCap.Round);
        return paint;
    }

    void Egg(float x, float y, float w, float h, SKPaint paint, bool pair = true)
    {
        canvas.DrawOval(x, y, w, h, paint);
        if (pair) canvas.DrawOval(-x, y, w, h, paint);
        paint.Dispose();
    }

    void Paint(bool shouts)
    {
        if (!woman) Beard();
        Egg(0, 1.599f, 0.02f, 0.006f, Soft(255, 0, 0, 255, 0.002f), false);
        if (shouts) OpenMouth();
        else Mouth();
        Egg(0.031f, 1.661f, 0.021f, 0.0125f, Soft(205, 0, 0, 200, 0.004f));
        Egg(0.031f, 1.66f, 0.0125f, 0.0062f, Soft(235, 0, 255, 255, 0));
        Egg(0.031f, 1.6605f, 0.0056f, 0.0058f, Soft((byte)(28 + kind * 17 % 30), 0, 255, 255, 0));
        foreach (int side in (int[])[-1, 1]) Half(side);
    }

    /// Stubble or a beard, from the ears around the mouth, and where his hair begins.
    void Beard()
    {
        byte thick = look == "beard" ? (byte)225 : (byte)(10 + kind * 9 % 22);
        using SKPath jaw = new();
        jaw.MoveTo(-0.11f, 1.655f); jaw.LineTo(-0.0715f, 1.65f); jaw.QuadTo(-0.062f, 1.608f, -0.034f, 1.611f);
        jaw.QuadTo(0, 1.622f, 0.034f, 1.611f);
        jaw.QuadTo(0.062f, 1.608f, 0.0715f, 1.65f); jaw.LineTo(0.11f, 1.655f); jaw.LineTo(0.11f, 1.55f);
        jaw.LineTo(-0.11f, 1.55f); jaw.Close();
        using SKPaint hair = Soft(255, thick, 0, thick, 0.004f);
        canvas.DrawPath(jaw, hair);
        using SKPath forehead = new();
        forehead.AddPoly([new(-0.11f, 1.7f), new(-0.045f, 1.7265f), new(0.045f, 1.7265f), new(0.11f, 1.7f), new(0.11f, 1.8f),
            new(-0.11f, 1.8f)]);
        using SKPaint roots = Soft(255, 200, 0, 200, 0.0025f);
        canvas.DrawPath(forehead, roots);
        foreach (int side in (int[])[-1, 1])
        {
            using SKPath before = new();
            before.AddPoly([new(side * 0.061f, 1.72f), new(side * 0.068f, 1.685f), new(side * 0.0705f, 1.652f),
                new(side * 0.11f, 1.652f), new(side * 0.11f, 1.72f)]);
            using SKPaint ends = Soft(255, 190, 0, 190, 0.0025f);
            canvas.DrawPath(before, ends);
        }
    }

    /// The lips: hers are fuller, her brows thinner and higher, her lashes longer.
    void Mouth()
    {
        float full = woman ? 1.25f : 1;
        Egg(0, 1.6015f, 0.0215f, 0.0042f * full, Soft((byte)(woman ? 190 : 220), 0, 118, 255, 0.0008f), false);
        Egg(0, 1.5955f, 0.0185f, 0.0048f * full, Soft((byte)(woman ? 205 : 240), 0, 118, 255, 0.0008f), false);
        using SKPaint between = Pen(0.0022f, Soft(90, 0, 60, 255, 0.0005f));
        canvas.DrawLine(-0.022f, 1.5995f, 0.022f, 1.5995f, between);
    }

    void OpenMouth()
    {
        Egg(0, 1.595f, 0.028f, 0.0155f, Soft(225, 0, 118, 255, 0.0008f), false);
        using SKPath inside = new();
        inside.MoveTo(-0.0255f, 1.604f); inside.QuadTo(0, 1.6065f, 0.0255f, 1.604f);
        inside.QuadTo(0.018f, 1.5815f, 0, 1.5815f); inside.QuadTo(-0.018f, 1.5815f, -0.0255f, 1.604f);
        using SKPaint dark = Soft(45, 0, 60, 255, 0), teeth = Pen(0.0095f, Soft(250, 0, 255, 255, 0));
        canvas.DrawPath(inside, dark);
        canvas.Save();
        canvas.ClipPath(inside, antialias: true);
        canvas.DrawLine(-0.02f, 1.6035f, 0.02f, 1.6035f, teeth);
        canvas.Restore();
    }

    /// Lid, brow and nostril.
    void Half(int side)
    {
        using SKPath lid = new();
        lid.MoveTo(side * 0.0175f, 1.6605f);
        lid.QuadTo(side * 0.03f, 1.6705f, side * (woman ? 0.047f : 0.0445f), woman ? 1.6625f : 1.6605f);
        using SKPaint lash = Pen(woman ? 0.0036f : 0.0028f, Soft(60, 120, 0, 255, 0.0003f));
        canvas.DrawPath(lid, lash);
        using SKPath brow = new();
        float higher = woman ? 0.003f : 0;
        brow.MoveTo(side * 0.014f, 1.6765f + higher);
        brow.QuadTo(side * 0.034f, 1.686f + higher, side * 0.051f, 1.675f + higher);
        using SKPaint hair = Pen(woman ? 0.0036f : 0.0056f, Soft(255, 220, 0, 220, 0.0008f));
        canvas.DrawPath(brow, hair);
        Egg(side * 0.0085f, 1.6255f, 0.0042f, 0.0028f, Soft(110, 0, 0, 220, 0.0008f), false);
    }

    void FadeOut()
    {
        using SKPaint paint = new()
        {
            Shader = SKShader.CreateLinearGradient(new(0, fade.Top), new(0, fade.Bottom),
                [new(255, 215, 0), new(255, 120, 0), new(255, 0, 0)], [0.05f, 0.4f, 0.9f], SKShaderTileMode.Clamp),
        };
        canvas.DrawRect(fade, paint);
    }

    /// Fine dark and light lines that run down from the crown.
    void Comb()
    {
        const int count = 150;
        Random random = new(kind + 3);
        using SKPaint ground = new() { Color = new(172, 0, 0) };
        canvas.DrawRect(strands, ground);
        canvas.Save();
        canvas.ClipRect(strands);
        for (int i = 0; i < count; i++)
        {
            float x = strands.Left + strands.Width * random.NextSingle(), aside = 0.02f * (random.NextSingle() - 0.5f),
                y = strands.Top + strands.Height * (random.NextSingle() - 0.3f),
                length = strands.Height * (0.25f + 0.4f * random.NextSingle());
            byte light = (byte)(random.NextSingle() < 0.5f ? 120 : 235);
            using SKPaint streak = Pen(0.003f + 0.004f * random.NextSingle(), Soft(light, 0, 0, 150, 0));
            canvas.DrawLine(x, y, x + aside, y + length, streak);
        }
        canvas.Restore();
    }
}
