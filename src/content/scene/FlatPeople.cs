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

    static void Spectator(SKCanvas canvas, int i, float head, float top)
    {
        using SKPaint cloth = Fill(225, 255, 0), shade = Fill(165, 255, 0), legs = Fill(70, 255, 0), skin = Fill(240, 0, 0),
            dark = Fill(185, 0, 0), hair = Fill(255, 0, 255), arm = Line(200, 255, 0, 9);
        canvas.DrawRoundRect(15, 82, 33, 60, 8, 8, legs);
        canvas.DrawRoundRect(13, top + 17, 37, 62, 13, 13, cloth);
        canvas.DrawRoundRect(13, top + 52, 37, 27, 9, 9, shade);
        // Arms in the air, clapping, or at rest.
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
            canvas.DrawCircle(14, top + 62, 4.5f, dark);
            canvas.DrawCircle(49, top + 62, 4.5f, dark);
        }
        canvas.DrawRect(head - 4, top + 8, 9, 12, dark);
        canvas.DrawOval(head, top, 9.5f, 12, skin);
        canvas.DrawOval(head, top - 5.5f, 10, 8, hair);
        if (i % 3 == 0)
        {
            canvas.DrawRoundRect(head - 11, top - 8, 22, 18, 8, 8, hair);
            canvas.DrawOval(head, top + 2, 7.5f, 9, skin);
        }
        if (i % 5 == 2) canvas.DrawRect(10, top + 16, 43, 7, shade);
        Face(canvas, head, top + 2);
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
