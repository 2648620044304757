using SkiaSharp;

namespace Content;

/// People as flat pictures: the crowd.
static class FlatPeople
{
    /// Each stands in a field of its own.
    const int wide = 64, high = 128;

    /// How much light comes from skin, from cloth and from hair: red, green and blue.
    static SKColor Part(int light, int cloth, int hair) => new((byte)(light * (255 - cloth) * (255 - hair) / 65025),
        (byte)(light * cloth * (255 - hair) / 65025), (byte)(light * hair / 255));

    static SKPaint Fill(byte light, byte cloth, byte hair) => new() { Color = Part(light, cloth, hair), IsAntialias = true };

    static SKPaint Line(byte light, byte cloth, byte hair, float width) => new()
    {
        Color = Part(light, cloth, hair), IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = width,
        StrokeCap = SKStrokeCap.Round,
    };

    /// Sixteen people.
    public static void Crowd(string file) => Picture.Write(file, 8 * wide, 2 * high, canvas =>
    {
        Random random = new(12);
        for (int i = 0; i < 16; i++)
        {
            canvas.Save();
            canvas.Translate(i % 8 * wide, i / 8 * high);
            canvas.ClipRect(new SKRect(1, 1, wide - 1, high));
            Spectator(canvas, i, 30 + random.Next(-3, 4), 19 + random.Next(0, 5));
            canvas.Restore();
        }
    });

    /// What he wears on his head, and whether he has a beard, a scarf or an open jacket.
    enum Wears { Nothing, Cap, Hat, Beard, Scarf, Jacket }

    static readonly Wears[] wears =
    [
        Wears.Jacket, Wears.Nothing, Wears.Scarf, Wears.Nothing, Wears.Beard, Wears.Cap, Wears.Jacket, Wears.Nothing,
        Wears.Hat, Wears.Nothing, Wears.Beard, Wears.Nothing, Wears.Scarf, Wears.Cap, Wears.Jacket, Wears.Beard,
    ];

    static void Spectator(SKCanvas canvas, int i, float head, float top)
    {
        using SKPaint cloth = Fill(250, 255, 0), legs = Fill(105, 255, 0), skin = Fill(250, 0, 0), neck = Fill(185, 0, 0),
            hair = Fill(255, 0, 255), arm = Line(235, 255, 0, 9);
        for (int leg = 0; leg < 2; leg++) canvas.DrawRoundRect(15 + leg * 17, 80, 15.5f, 60, 6, 6, legs);
        using SKPath trunk = new();
        trunk.MoveTo(head - 6, top + 14);
        trunk.QuadTo(head - 18, top + 16, head - 20, top + 27);
        trunk.LineTo(head - 17, top + 80);
        trunk.LineTo(head + 18, top + 80);
        trunk.LineTo(head + 21, top + 27);
        trunk.QuadTo(head + 19, top + 16, head + 7, top + 14);
        trunk.Close();
        canvas.DrawPath(trunk, cloth);
        Arms(canvas, i, top, skin, cloth, arm);
        canvas.DrawRect(head - 4, top + 8, 9, 10, neck);
        canvas.DrawOval(head, top, 9.5f, 12, skin);
        canvas.DrawOval(head, top - 5.5f, 10, 8, hair);
        if (i % 3 == 0)
        {
            canvas.DrawRoundRect(head - 11, top - 8, 22, 18, 8, 8, hair);
            canvas.DrawOval(head, top + 2, 7.5f, 9, skin);
        }
        Clothes(canvas, i % 3 == 0 && wears[i] == Wears.Beard ? Wears.Nothing : wears[i], head, top);
        Face(canvas, head, top + 2);
        Shade(canvas, head, top);
    }

    /// In the air, clapping, or at rest.
    static void Arms(SKCanvas canvas, int i, float top, SKPaint skin, SKPaint cloth, SKPaint arm)
    {
        int pose = i % 4;
        if (pose == 3)
        {
            canvas.DrawLine(17, top + 26, 9, top + 4, arm);
            canvas.DrawLine(46, top + 26, 54, top + 3, arm);
            canvas.DrawCircle(8, top - 3, 4.5f, skin);
            canvas.DrawCircle(55, top - 4, 4.5f, skin);
            // A scarf between both hands.
            if (i is 7 or 11) canvas.DrawRect(8, top - 9, 47, 9, cloth);
        }
        else if (pose == 1)
        {
            canvas.DrawLine(16, top + 28, 24, top + 46, arm);
            canvas.DrawLine(47, top + 28, 38, top + 46, arm);
            canvas.DrawCircle(31, top + 45, 5.5f, skin);
        }
        else
        {
            canvas.DrawLine(15, top + 28, 13, top + 56, arm);
            canvas.DrawLine(48, top + 28, 50, top + 56, arm);
            canvas.DrawCircle(14, top + 62, 4.5f, skin);
            canvas.DrawCircle(49, top + 62, 4.5f, skin);
        }
    }

    static void Clothes(SKCanvas canvas, Wears what, float head, float top)
    {
        using SKPaint cloth = Fill(255, 255, 0), dark = Fill(120, 255, 0), hair = Line(255, 0, 215, 4.5f);
        switch (what)
        {
            case Wears.Cap:
                canvas.DrawOval(head, top - 7, 10.5f, 7, cloth);
                canvas.DrawRoundRect(head - 9, top - 5, 18, 3.5f, 2, 2, dark);
                break;
            case Wears.Hat:
                canvas.DrawOval(head, top - 8, 10.5f, 9, cloth);
                canvas.DrawRect(head - 10.5f, top - 7, 21, 4, dark);
                canvas.DrawCircle(head, top - 17, 3, dark);
                break;
            case Wears.Beard:
                using (SKPath jaw = new())
                {
                    jaw.MoveTo(head - 7.5f, top + 3);
                    jaw.QuadTo(head, top + 17, head + 7.5f, top + 3);
                    canvas.DrawPath(jaw, hair);
                }
                break;
            case Wears.Scarf:
                canvas.DrawRoundRect(head - 12, top + 12, 24, 8, 4, 4, cloth);
                for (int i = -1; i < 2; i++) canvas.DrawRect(head + i * 8 - 2, top + 12, 4, 8, dark);
                canvas.DrawRect(head + 4, top + 18, 7, 26, cloth);
                for (int i = 0; i < 3; i++) canvas.DrawRect(head + 4, top + 22 + i * 8, 7, 4, dark);
                break;
            case Wears.Jacket:
                using (SKPath shirt = new())
                {
                    shirt.AddPoly([new(head - 6, top + 14), new(head + 6, top + 14), new(head + 1, top + 52)]);
                    canvas.DrawPath(shirt, dark);
                }
                break;
        }
    }

    /// Light falls from the left above: what makes a body round also where it is small or out of focus.
    static void Shade(SKCanvas canvas, float head, float top)
    {
        Band(new(head - 24, 0), new(head - 8, 0), 90, 0, top + 14);
        Band(new(head + 1, 0), new(head + 25, 0), 0, 140, top + 14);
        Band(new(head - 1, 0), new(head + 11, 0), 0, 80, 0);
        Band(new(0, top + 36), new(0, top + 84), 0, 150, top + 14);
        using SKPaint chin = new()
        {
            Color = new(0, 0, 0, 120), BlendMode = SKBlendMode.SrcATop, IsAntialias = true,
            MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, 2),
        };
        canvas.DrawOval(head + 1, top + 15.5f, 8, 3, chin);

        // From the head down to the shoulders, or all below them.
        void Band(SKPoint from, SKPoint to, byte first, byte last, float high)
        {
            using SKShader ramp =
                SKShader.CreateLinearGradient(from, to, [new(0, 0, 0, first), new(0, 0, 0, last)], SKShaderTileMode.Clamp);
            using SKPaint paint = new() { Shader = ramp, BlendMode = SKBlendMode.SrcATop };
            canvas.DrawRect(new SKRect(0, high, wide, high == 0 ? top + 14 : FlatPeople.high), paint);
        }
    }

    /// As much of it as one sees from the pitch: where the eyes lie, the nose and the mouth.
    static void Face(SKCanvas canvas, float x, float y)
    {
        using SKPaint eye = Fill(95, 0, 0), hollow = Fill(200, 0, 0), nose = Line(205, 0, 0, 1.8f), mouth = Line(140, 0, 0, 1.5f);
        foreach (int side in (int[])[-1, 1])
        {
            canvas.DrawOval(x + side * 3.7f, y - 0.8f, 2.6f, 1.7f, hollow);
            canvas.DrawOval(x + side * 3.7f, y - 0.6f, 1.4f, 1, eye);
        }
        canvas.DrawLine(x, y, x, y + 2.4f, nose);
        canvas.DrawLine(x - 2.2f, y + 5.6f, x + 2.2f, y + 5.6f, mouth);
    }
}
