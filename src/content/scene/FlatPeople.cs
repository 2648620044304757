using SkiaSharp;

namespace Content;

/// People as flat pictures: the crowd, and those who work beside the pitch.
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
    }

    /// From before, from behind, from behind with the hands on the hips, and seated with a camera.
    public static void Staff(string file) => Picture.Write(file, 8 * wide, 2 * high, canvas =>
    {
        canvas.Scale(2);
        for (int i = 0; i < 4; i++)
        {
            bool sits = i == 3;
            canvas.Save();
            canvas.Translate(i * wide, sits ? 44 : 0);
            if (sits) Seat(canvas);
            else Legs(canvas, i == 2 ? 6 : 3);
            Trunk(canvas, i is 1 or 2, sits);
            if (sits) Camera(canvas);
            else Arms(canvas, i == 2);
            canvas.Restore();
        }
    });

    /// On a low stool, his knees apart.
    static void Seat(SKCanvas canvas)
    {
        using SKPaint stool = Fill(45, 0, 255), trousers = Line(150, 0, 255, 8), shoe = Fill(40, 0, 0);
        canvas.DrawRect(25, 58, 14, 20, stool);
        canvas.DrawLine(28, 56, 18, 60, trousers);
        canvas.DrawLine(36, 56, 46, 60, trousers);
        canvas.DrawLine(18, 60, 19, 76, trousers);
        canvas.DrawLine(46, 60, 45, 76, trousers);
        canvas.DrawOval(18, 80, 5, 2.5f, shoe);
        canvas.DrawOval(46, 80, 5, 2.5f, shoe);
    }

    static void Legs(SKCanvas canvas, float apart)
    {
        using SKPaint leg = Line(70, 255, 0, 9), shoe = Fill(40, 0, 0);
        canvas.DrawLine(28, 64, 29 - apart, 118, leg);
        canvas.DrawLine(36, 64, 35 + apart, 118, leg);
        canvas.DrawOval(28 - apart, 123, 6, 3.5f, shoe);
        canvas.DrawOval(36 + apart, 123, 6, 3.5f, shoe);
    }

    static void Trunk(SKCanvas canvas, bool behind, bool sits)
    {
        using SKPaint cloth = Fill(225, 255, 0), seam = Line(150, 255, 0, 1.2f), neck = Fill(185, 0, 0), skin = Fill(240, 0, 0),
            hair = Fill(255, 0, 255);
        canvas.DrawRect(29, 17, 6, 8, neck);
        canvas.DrawRoundRect(20.5f, 22, 23, sits ? 36 : 43, 8, 7, cloth);
        if (!sits) canvas.DrawLine(32, 26, 32, 62, seam);
        canvas.DrawOval(32, 12, 6.6f, 8.6f, behind ? hair : skin);
        if (!behind) canvas.DrawOval(32, 6.5f, 7.2f, 4.6f, hair);
    }

    /// Both hands hold it, ready under his chin.
    static void Camera(SKCanvas canvas)
    {
        using SKPaint arm = Line(185, 255, 0, 7), forearm = Line(215, 0, 0, 5), camera = Fill(45, 0, 255),
            lens = Fill(20, 0, 255), glass = Fill(60, 0, 255);
        canvas.DrawLine(23, 28, 18, 38, arm);
        canvas.DrawLine(41, 28, 46, 38, arm);
        canvas.DrawLine(18, 41, 27, 33, forearm);
        canvas.DrawLine(46, 41, 37, 33, forearm);
        canvas.DrawRoundRect(25, 25, 14, 9, 2, 2, camera);
        canvas.DrawCircle(32, 30, 4.6f, lens);
        canvas.DrawCircle(32, 30, 2.4f, glass);
    }

    static void Arms(SKCanvas canvas, bool onHips)
    {
        using SKPaint arm = Line(185, 255, 0, 7), skin = Fill(240, 0, 0);
        if (onHips)
        {
            canvas.DrawLine(22, 28, 12, 44, arm);
            canvas.DrawLine(12, 44, 21, 57, arm);
            canvas.DrawLine(42, 28, 52, 44, arm);
            canvas.DrawLine(52, 44, 43, 57, arm);
            return;
        }
        canvas.DrawLine(22, 28, 18, 60, arm);
        canvas.DrawLine(42, 28, 46, 60, arm);
        canvas.DrawCircle(18, 65, 3.2f, skin);
        canvas.DrawCircle(46, 65, 3.2f, skin);
    }
}
