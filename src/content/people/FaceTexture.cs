using SkiaSharp;

namespace Content;

/// <summary>Paints the texture of a head. Its channels do not hold colours. Red: brightness. Green: how much hair covers the
/// skin. Blue: the lips, up to 0.5; the white of the eyes and the teeth, above 0.5. The face is on the left. On the right are,
/// from top to bottom, the mouth of a cheering player, the fading edge of short hair, and the strands of long hair.</summary>
sealed class FaceTexture(string[] line, int seed)
{
    readonly string look = line[6];
    readonly FaceTraits traits = FaceTraits.Of(line);
    readonly float nostrils = 1.6255f - FaceTraits.ExtraNoseLength(Number.ParseFloat(line[3]));
    /// <summary>Offset in the texture from the closed mouth to the cheering one. The shader `Head` relies on it.</summary>
    const float cheerX = 0.5f, cheerY = -0.67f;
    /// <summary>Parts of the texture, in fractions of its width and height.</summary>
    static readonly SKRect cheeringMouth = new(0.7625f, 0, 0.9875f, 0.158f), fade = new(0.76f, 0.2f, 1, 0.46f),
        strands = new(0.76f, 0.52f, 1, 1);

    readonly bool isWoman = line[6] == "woman", isYoung = line[6] is "woman" or "boy";
    SKCanvas canvas = null!;

    /// <summary>Texture coordinates of short hair that thins out: `below` is 0 at the edge of the longer hair and 1 where only
    /// skin is left. `round` is 0 on the forehead and 1 at the back of the head.</summary>
    public static System.Numerics.Vector2 Fade(float round, float below) => In(fade, round, below);

    /// <summary>Texture coordinates of long hair, from the crown down.</summary>
    public static System.Numerics.Vector2 Strand(float round, float down) => In(strands, round, Math.Clamp(down, 0, 1));

    static System.Numerics.Vector2 In(SKRect part, float x, float y) =>
        new(part.Left + 0.02f + (part.Width - 0.04f) * Math.Clamp(x, 0, 1), part.Top + 0.02f + (part.Height - 0.04f) * y);

    public void Write(string file, int size)
    {
        using SKBitmap bitmap = Draw(size);
        Images.Save(file, bitmap);
    }

    public SKBitmap Draw(int size) =>
        Images.Draw(size, size, canvas =>
        {
            this.canvas = canvas;
            canvas.Scale(size);
            PaintWithin(new(0, 0, Head.FaceRegion.Right, 1), 0, 0, () => Paint(false));
            PaintWithin(cheeringMouth, cheerX, cheerY, () => Paint(true));
            PaintHairFade();
            PaintStrands();
        }, new SKColor(255, 0, 0));

    /// <summary>Paints a part of the texture. `paint` draws in metres of the face.</summary>
    void PaintWithin(SKRect part, float x, float y, Action paint)
    {
        TextureRegion area = Head.FaceRegion;
        float sx = (area.Right - area.Left) / (area.X1 - area.X0), sy = 1 / (area.Y1 - area.Y0);
        canvas.Save();
        canvas.ClipRect(part);
        canvas.Concat(new SKMatrix(sx, 0, x - area.X0 * sx, 0, sy, y - area.Y0 * sy, 0, 0, 1));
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

    void DrawOval(float x, float y, float w, float h, SKPaint paint, bool pair = true)
    {
        canvas.DrawOval(x, y, w, h, paint);
        if (pair) canvas.DrawOval(-x, y, w, h, paint);
        paint.Dispose();
    }

    void Paint(bool isCheering)
    {
        PaintHollows();
        if (!isWoman) PaintBeard();
        if (isCheering) PaintCheeringMouth();
        else PaintAt(PaintMouth, new(traits.Mouth, 0, 0, 0, traits.Lips, lips * (1 - traits.Lips), 0, 0, 1));
        foreach (int side in (int[])[-1, 1])
        {
            float aside = side * eye * (traits.Apart - 1), slant = side * traits.Slant;
            PaintAt(() => PaintEye(side), new(1, 0, aside, slant, 1, -traits.Slant * eye, 0, 0, 1));
            DrawOval(side * 0.0085f, nostrils, 0.0042f, 0.0026f, Soft(110, 0, 0, 210, 0.0009f), false);
        }
    }

    /// <summary>Distance of an eye from the middle of the face, and height at which the lips meet, in metres.</summary>
    const float eye = 0.0312f, lips = 1.5998f;

    /// <summary>Calls `paint` while a transform is active that moves or stretches a feature of the face.</summary>
    void PaintAt(Action paint, SKMatrix transform)
    {
        canvas.Save();
        canvas.Concat(transform);
        paint();
        canvas.Restore();
    }

    /// <summary>A paint that darkens the skin without affecting hair and lips.</summary>
    static SKPaint Shade(byte brightness, float blur)
    {
        SKPaint paint = Soft(brightness, 255, 255, 255, blur);
        paint.BlendMode = SKBlendMode.Multiply;
        return paint;
    }

    void DrawCurve(SKPaint pen, params SKPoint[] points)
    {
        using SKPath path = new();
        path.MoveTo(points[0]);
        path.QuadTo(points[1], points[2]);
        canvas.DrawPath(path, pen);
        pen.Dispose();
    }

    /// <summary>Shades everything that lies deeper: the eyes beside the nose, the cheeks, the folds beside the nose, the hollow
    /// above the chin.</summary>
    void PaintHollows()
    {
        float age = isYoung ? 0 : seed * 7 % 5 / 4f;
        DrawOval(0.0305f, 1.6635f, 0.021f, 0.0115f, Shade(200, 0.0045f));
        DrawOval(0.0165f, 1.664f, 0.0055f, 0.008f, Shade(190, 0.003f));
        DrawOval(0.056f, 1.6195f, 0.013f, 0.02f, Shade(222, 0.008f));
        DrawOval(0, 1.5865f, 0.016f, 0.0035f, Shade(205, 0.0025f), false);
        DrawOval(0, 1.611f, 0.003f, 0.006f, Shade(226, 0.002f), false);
        foreach (int side in (int[])[-1, 1])
        {
            DrawCurve(Pen(0.004f, Shade((byte)(236 - 46 * age), 0.0022f)), new(side * 0.0155f, 1.6325f),
                new(side * 0.0245f, 1.624f), new(side * 0.0285f, 1.6045f));
            // Bags below the eyes.
            DrawCurve(Pen(0.003f, Shade((byte)(238 - 34 * age), 0.0015f)), new(side * 0.0195f, 1.6535f),
                new(side * 0.03f, 1.6485f), new(side * 0.041f, 1.653f));
        }
    }

    /// <summary>Paints stubble or a beard, from the ears around the mouth.</summary>
    void PaintBeard()
    {
        byte thick = (byte)(look switch { "beard" or "chin" => 225, "stubble" => 95, "boy" => 0, _ => 10 + seed * 9 % 22 });
        using SKPath jaw = look == "chin" ? GoateeOutline() : Jaw();
        using SKPaint hair = Soft(255, thick, 0, thick, 0.004f);
        canvas.DrawPath(jaw, hair);
        if (look == "beard") PaintBeardEdge(jaw, thick);
        if (look is "beard" or "chin") PaintBeardHairs(jaw);
        if (line[5] == "bald") return;
        PaintAt(PaintHairline, SKMatrix.CreateTranslation(0, traits.Forehead));
        PaintSideburns();
    }

    void PaintHairline()
    {
        using SKPath forehead = new();
        forehead.AddPoly([new(-0.11f, 1.7f), new(-0.045f, 1.7265f), new(0.045f, 1.7265f), new(0.11f, 1.7f), new(0.11f, 1.8f),
            new(-0.11f, 1.8f)]);
        using SKPaint roots = Soft(255, 200, 0, 200, 0.0025f);
        canvas.DrawPath(forehead, roots);
        // Single hairs make the edge irregular.
        Random random = new(seed * 13 + 1);
        for (int i = 0; i < 150; i++)
        {
            float x = -0.062f + 0.124f * random.NextSingle(), chance = random.NextSingle(),
                down = 0.001f + 0.006f * chance * chance,
                y = 1.728f - 0.4f * MathF.Max(0, MathF.Abs(x) - 0.045f);
            using SKPaint strand = Pen(0.0016f, Soft(252, 215, 0, 105, 0.0007f));
            canvas.DrawLine(x * 0.97f, y, x, y - down, strand);
        }
    }

    /// <summary>Paints sideburns: from the hair down to the middle of the ear, or a little shorter if there is no beard
    /// below.</summary>
    void PaintSideburns()
    {
        foreach (int side in (int[])[-1, 1])
        {
            using SKPath before = new();
            before.AddPoly([new(side * 0.064f, 1.72f), new(side * 0.076f, 1.692f), new(side * 0.08f, 1.675f),
                new(side * 0.0815f, 1.648f), new(side * 0.11f, 1.648f), new(side * 0.11f, 1.72f)]);
            using SKPaint ends = Soft(255, 190, 0, 190, 0.0045f);
            if (look != "beard")
                ends.Shader = SKShader.CreateLinearGradient(new(0, 1.69f), new(0, 1.65f),
                    [new(255, 255, 0, 175), new(255, 255, 0, 145), new(255, 255, 0, 0)], [0, 0.6f, 1], SKShaderTileMode.Clamp);
            canvas.DrawPath(before, ends);
        }
    }

    /// <summary>The outline of a full beard: from the ears down over the cheeks, and back along the jaw.</summary>
    static SKPath Jaw()
    {
        SKPath jaw = new();
        jaw.MoveTo(-0.11f, 1.652f); jaw.LineTo(-0.0815f, 1.652f);
        jaw.CubicTo(-0.079f, 1.628f, -0.062f, 1.61f, -0.034f, 1.611f);
        jaw.QuadTo(0, 1.622f, 0.034f, 1.611f);
        jaw.CubicTo(0.062f, 1.61f, 0.079f, 1.628f, 0.0815f, 1.652f); jaw.LineTo(0.11f, 1.652f);
        jaw.CubicTo(0.083f, 1.645f, 0.076f, 1.6f, 0.054f, 1.562f); jaw.LineTo(-0.054f, 1.562f);
        jaw.CubicTo(-0.076f, 1.6f, -0.083f, 1.645f, -0.11f, 1.652f); jaw.Close();
        return jaw;
    }

    static SKPath GoateeOutline()
    {
        SKPath all = new();
        all.MoveTo(-0.031f, 1.602f); all.QuadTo(0, 1.627f, 0.031f, 1.602f); all.QuadTo(0.032f, 1.585f, 0.022f, 1.572f);
        all.QuadTo(0, 1.545f, -0.022f, 1.572f); all.QuadTo(-0.032f, 1.585f, -0.031f, 1.602f); all.Close();
        return all;
    }

    /// <summary>Paints single hairs along the edge of the beard, some of them beyond it.</summary>
    void PaintBeardEdge(SKPath jaw, byte thick)
    {
        Random random = new(seed * 7 + 5);
        using SKPathMeasure edge = new(jaw);
        for (int i = 0; i < 260; i++)
        {
            SKPoint at = edge.GetPosition(edge.Length * random.NextSingle());
            float up = 0.002f + 0.005f * random.NextSingle();
            using SKPaint strand = Pen(0.0009f, Soft(255, thick, 0, 120, 0.0003f));
            canvas.DrawLine(at.X, at.Y - up, at.X * 0.99f, at.Y + up, strand);
        }
    }

    /// <summary>Paints light and dark hairs of the beard.</summary>
    void PaintBeardHairs(SKPath jaw)
    {
        Random random = new(seed * 7 + 6);
        canvas.Save();
        canvas.ClipPath(jaw, antialias: true);
        for (int i = 0; i < 1100; i++)
        {
            float x = -0.085f + 0.17f * random.NextSingle(), y = 1.555f + 0.095f * random.NextSingle(),
                length = 0.004f + 0.005f * random.NextSingle();
            using SKPaint strand = Pen(0.0009f, Shade((byte)random.Next(look == "chin" ? 150 : 95, 215), 0.0002f));
            canvas.DrawLine(x, y, x * 0.97f + 0.002f * (random.NextSingle() - 0.5f), y - length, strand);
        }
        canvas.Restore();
    }

    /// <summary>Paints the closed mouth. Women have fuller lips.</summary>
    void PaintMouth()
    {
        float full = isWoman ? 1.5f : 1;
        using (SKPath upper = new())
        {
            upper.MoveTo(-0.0235f, 1.5995f); upper.QuadTo(-0.011f, 1.6045f * full + 1.6f * (1 - full), -0.005f, 1.6058f);
            upper.QuadTo(0, 1.604f, 0.005f, 1.6058f); upper.QuadTo(0.011f, 1.6045f * full + 1.6f * (1 - full), 0.0235f, 1.5995f);
            upper.Close();
            using SKPaint paint = Soft((byte)(isWoman ? 190 : 205), 0, (byte)(isWoman ? 118 : 84), 255, 0.0008f);
            canvas.DrawPath(upper, paint);
        }
        DrawOval(0, 1.5958f, 0.0175f, 0.0046f * full,
            Soft((byte)(isWoman ? 215 : 246), 0, (byte)(isWoman ? 118 : 78), 255, 0.0012f), false);
        DrawCurve(Pen(0.0019f, Soft(92, 0, 50, 255, 0.0005f)), new(-0.0246f, 1.6012f), new(0, 1.5972f), new(0.0246f, 1.6012f));
        DrawOval(0.0245f, 1.5995f, 0.002f, 0.002f, Shade(170, 0.0012f));
    }

    void PaintCheeringMouth()
    {
        DrawOval(0, 1.595f, 0.028f, 0.0155f, Soft(225, 0, 118, 255, 0.0008f), false);
        using SKPath inside = new();
        inside.MoveTo(-0.0255f, 1.604f); inside.QuadTo(0, 1.6065f, 0.0255f, 1.604f);
        inside.QuadTo(0.018f, 1.5815f, 0, 1.5815f); inside.QuadTo(-0.018f, 1.5815f, -0.0255f, 1.604f);
        using SKPaint dark = Soft(62, 0, 107, 255, 0), teeth = Pen(0.0082f, Soft(236, 0, 255, 255, 0.0004f));
        canvas.DrawPath(inside, dark);
        canvas.Save();
        canvas.ClipPath(inside, antialias: true);
        DrawOval(0, 1.584f, 0.0135f, 0.0062f, Soft(150, 0, 110, 255, 0.0012f), false);
        canvas.DrawLine(-0.02f, 1.6035f, 0.02f, 1.6035f, teeth);
        canvas.Restore();
    }

    /// <summary>Paints one eye with its brow. Women have longer lashes.</summary>
    void PaintEye(int side)
    {
        const float y = 1.6598f;
        float open = traits.Open;
        using SKPath lids = new();
        lids.MoveTo(side * 0.0183f, y - 0.0012f * open);
        lids.CubicTo(side * 0.0235f, y + 0.0062f * open, side * 0.037f, y + 0.0068f * open, side * 0.0445f, y + 0.0012f * open);
        lids.CubicTo(side * 0.038f, y - 0.0052f * open, side * 0.025f, y - 0.0058f * open, side * 0.0183f, y - 0.0012f * open);
        // The fold above the lid.
        DrawCurve(Pen(0.0015f, Shade(120, 0.0006f)), new(side * 0.0195f, y + 0.0052f * open),
            new(side * 0.031f, y + 0.0125f * open), new(side * 0.0455f, y + 0.0045f * open));
        using (SKPaint white = Soft(212, 0, 255, 255, 0)) canvas.DrawPath(lids, white);
        canvas.Save();
        canvas.ClipPath(lids, antialias: true);
        float iris = side * eye;
        byte colour = (byte)(46 + seed * 17 % 34);
        DrawOval(iris, y + 0.0004f, 0.0061f, 0.0061f, Soft(24, 0, 255, 255, 0.0003f), false);
        DrawOval(iris, y, 0.0048f, 0.0048f, Soft(colour, 0, 255, 255, 0.0006f), false);
        DrawOval(iris, y + 0.0004f, 0.0024f, 0.0024f, Soft(8, 0, 255, 255, 0.0003f), false);
        // The lid shades the eye.
        DrawCurve(Pen(0.0052f, Shade(96, 0.0013f)), new(side * 0.0175f, y + 0.0035f * open),
            new(side * 0.031f, y + 0.0095f * open), new(side * 0.0455f, y + 0.003f * open));
        // Both eyes reflect a lamp at the same place.
        DrawOval(iris - 0.0019f, y + 0.0019f, 0.0013f, 0.0013f, Soft(255, 0, 255, 255, 0.0002f), false);
        canvas.Restore();
        DrawCurve(Pen(isWoman ? 0.003f : 0.0021f, Soft(48, 90, 0, 255, 0.0003f)), new(side * 0.0178f, y - 0.0005f * open),
            new(side * 0.03f, y + 0.0098f * open),
            new(side * (isWoman ? 0.0475f : 0.0455f), y + (isWoman ? 0.0028f : 0.0012f) * open));
        DrawCurve(Pen(0.0011f, Shade(150, 0.0004f)), new(side * 0.02f, y - 0.0025f * open),
            new(side * 0.032f, y - 0.0075f * open), new(side * 0.0445f, y + 0.0005f * open));
        PaintBrow(side);
    }

    /// <summary>Paints a brow of single hairs, thick at the nose and thin at its end. Those of women are thinner and
    /// higher.</summary>
    void PaintBrow(int side)
    {
        float higher = isWoman ? 0.003f : 0.0008f * (seed % 3 - 1), thick = (isWoman ? 0.0021f : 0.0036f) * traits.Brows;
        using SKPath brow = new();
        brow.MoveTo(side * 0.0135f, 1.6755f + higher);
        brow.QuadTo(side * 0.034f, 1.6815f + higher + thick, side * 0.0525f, 1.6745f + higher);
        brow.QuadTo(side * 0.034f, 1.6815f + higher - thick, side * 0.0138f, 1.6755f + higher - thick * 1.3f);
        brow.Close();
        using SKPaint hair = Soft(255, 205, 0, 205, 0.001f);
        canvas.DrawPath(brow, hair);
        Random random = new(seed * 31 + 7);
        for (int i = 0; i < 26; i++)
        {
            float at = i / 25f, x = 0.014f + 0.037f * at,
                lift = 1.6745f + higher + 0.0052f * MathF.Sin(MathF.PI * (at * 0.8f + 0.12f));
            using SKPaint strand = Pen(0.0008f, Soft(235, 255, 0, 200, 0));
            canvas.DrawLine(side * x, lift - thick * (1 - at) * random.NextSingle(), side * (x + 0.0035f),
                lift + thick * (1.1f - at) * random.NextSingle(), strand);
        }
    }

    /// <summary>Paints the edge of short hair, irregular because each hair ends somewhere else.</summary>
    void PaintHairFade()
    {
        using SKPaint paint = new()
        {
            Shader = SKShader.CreateLinearGradient(new(0, fade.Top), new(0, fade.Bottom),
                [new(255, 180, 0), new(255, 105, 0), new(255, 0, 0)], [0.1f, 0.45f, 0.9f], SKShaderTileMode.Clamp),
        };
        canvas.DrawRect(fade, paint);
        canvas.Save();
        canvas.ClipRect(fade);
        Random random = new(seed + 11);
        for (int i = 0; i < 150; i++)
        {
            float x = fade.Left + fade.Width * random.NextSingle(), down = fade.Top + fade.Height * 0.75f * random.NextSingle();
            using SKPaint strand = Pen(0.0016f, Soft(250, 190, 0, 110, 0.0006f));
            canvas.DrawLine(x, down - 0.05f, x, down, strand);
        }
        canvas.Restore();
    }

    /// <summary>Paints the strands of long hair: fine dark and light lines that run down from the crown.</summary>
    void PaintStrands()
    {
        const int count = 330;
        Random random = new(seed + 3);
        using SKPaint ground = new() { Color = new(150, 0, 0) };
        canvas.DrawRect(strands, ground);
        canvas.Save();
        canvas.ClipRect(strands);
        for (int i = 0; i < count; i++)
        {
            float x = strands.Left + strands.Width * random.NextSingle(), aside = 0.03f * (random.NextSingle() - 0.5f),
                y = strands.Top + strands.Height * (random.NextSingle() - 0.3f),
                length = strands.Height * (0.18f + 0.4f * random.NextSingle());
            byte light = (byte)(random.NextSingle() < 0.55f ? 62 : 255);
            using SKPaint streak = Pen(0.0015f + 0.003f * random.NextSingle(), Soft(light, 0, 0, 165, 0.0004f));
            canvas.DrawLine(x, y, x + aside, y + length, streak);
        }
        canvas.Restore();
    }
}
