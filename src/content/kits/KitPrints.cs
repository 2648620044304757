using SkiaSharp;

namespace Content;

/// <summary>Prints for kits: numbers, letters and crests.</summary>
static class KitPrints
{
    /// <summary>Draws the texture of one number, for player models and shirts in the menus. It is white, because the material
    /// provides the colour.</summary>
    public static void WriteNumber(StrokeFont letters, int number, string folder, int size) =>
        Images.Write(Path.Combine(folder, "number_" + number), size, size, canvas =>
            DrawNumber(letters, canvas, number, size / 2f, size / 2f, size));

    /// <summary>Draws an atlas of the numbers 1 to 99, ten per row, so that those of a whole team can be drawn at once. The game
    /// relies on this layout.</summary>
    public static void WriteNumbers(StrokeFont letters, string file) =>
        Images.Write(file, 1280, 1280, canvas =>
        {
            const float cell = 128, size = 116;
            for (int i = 1; i < 100; i++)
                DrawNumber(letters, canvas, i, (i % 10 + 0.5f) * cell, (i / 10 + 0.5f) * cell, size);
        });

    static void DrawNumber(StrokeFont letters, SKCanvas canvas, int number, float x, float y, float size)
    {
        string text = number.ToString();
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(size * (text.Length == 1 ? 0.85f : 0.69f), size);
        letters.Draw(canvas, text, 0, 0, 0.92f, SKColors.White, 1.5f);
        canvas.Restore();
    }

    /// <summary>Draws an atlas of all letters in names, eight per row. On shirts they are evenly spaced, so the I has serifs: a
    /// thin one would leave gaps.</summary>
    public static void WriteAlphabet(StrokeFont letters, string file) =>
        Images.Write(file, 512, 320, canvas =>
        {
            const string all = Simulation.PlayerData.ShirtLetters;
            for (int i = 0; i < all.Length; i++)
                letters.Draw(canvas, all[i] == 'I' ? "Ī" : all[i].ToString(),
                    (i % 8 + 0.5f) * 64, (i / 8 + 0.5f) * 64, 50, SKColors.White, 1.3f);
        });

    /// <summary>Draws a crest whose shape and pattern depend on its number, in the colour of the club's shirts, with the first
    /// letter of the town.</summary>
    public static void WriteCrest(StrokeFont letters, string name, int kind, string letter, SKColor shirt, string folder,
        int size) =>
        Images.Write(Path.Combine(folder, name), size, size, canvas =>
        {
            canvas.Scale(size);
            SKColor navy = SKColor.Parse("1d2350"), gold = SKColor.Parse("c8921c");
            // The letter is light, so teams in white get a dark crest. Gold would be hard to see on orange.
            SKColor a = shirt.Red + shirt.Green + shirt.Blue > 600 ? navy : shirt;
            SKColor line = SKColor.Parse(kind % 3 == 0 && a.Red < 200 ? "e8c860" : "f4f4f0");
            SKColor b = kind % 3 == 1 && a != navy ? navy : kind % 3 == 2 ? gold : Images.Lerp(a, SKColors.Black, 0.45f);
            using SKPath shield = new();
            if (kind % 4 == 1) shield.AddCircle(0.5f, 0.5f, 0.42f);
            else
            {
                float round = kind % 4 == 2 ? 0.04f : 0;
                shield.MoveTo(0.12f, 0.08f + round);
                shield.QuadTo(0.5f, kind % 4 == 3 ? 0.18f : 0.02f, 0.88f, 0.08f + round);
                shield.LineTo(0.88f, 0.5f);
                shield.QuadTo(0.86f, 0.82f, 0.5f, 0.95f);
                shield.QuadTo(0.14f, 0.82f, 0.12f, 0.5f);
                shield.Close();
            }
            canvas.Save();
            canvas.ClipPath(shield, antialias: true);
            canvas.Clear(a);
            using SKPaint second = new() { Color = b, IsAntialias = true };
            switch (kind % 5)
            {
                case 0: canvas.DrawRect(0.5f, 0, 0.5f, 1, second); break;
                case 1: for (int i = 0; i < 3; i++) canvas.DrawRect(0.2f + i * 0.25f, 0, 0.12f, 1, second); break;
                case 2: canvas.DrawRect(0, 0.62f, 1, 0.5f, second); break;
                case 3: second.StrokeWidth = 0.22f; canvas.DrawLine(0, 1, 1, 0, second); break;
                default: canvas.DrawCircle(0.5f, 0.5f, 0.27f, second); break;
            }
            canvas.Restore();
            using SKPaint edge = new() { Color = line, IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = 0.055f };
            canvas.DrawPath(shield, edge);
            if (letter == "I") letter = "Ī";
            letters.Draw(canvas, letter, 0.51f, 0.49f, 0.44f, new SKColor(0, 0, 0, 120), 1.5f);
            letters.Draw(canvas, letter, 0.5f, 0.48f, 0.44f, line, 1.5f);
        });
}
