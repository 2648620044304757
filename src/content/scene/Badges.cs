using SkiaSharp;

namespace Content;

/// What is printed on kits beside their own look: numbers and crests; and the faces under the hair.
static class Badges
{
    /// White: the material gives the colour.
    public static void Number(Letters letters, int number, string folder, int size) =>
        Picture.Write(Path.Combine(folder, "number_" + number), size, size, canvas =>
        {
            string text = number.ToString();
            canvas.Translate(size / 2f, size / 2f);
            canvas.Scale(size * (text.Length == 1 ? 0.85f : 0.69f), size);
            letters.Draw(canvas, text, 0, 0, 0.92f, SKColors.White, 1.5f);
        });

    /// All letters of names in one row each of 8. They are set at equal distances: a thin I would leave a gap.
    public static void Alphabet(Letters letters, string file) =>
        Picture.Write(file, 512, 320, canvas =>
        {
            const string all = " ABCDEFGHIJKLMNOPQRSTUVWXYZ-0123456789";
            for (int i = 0; i < all.Length; i++)
                letters.Draw(canvas, all[i] == 'I' ? "Ī" : all[i].ToString(),
                    (i % 8 + 0.5f) * 64, (i / 8 + 0.5f) * 64, 50, SKColors.White, 1.3f);
        });

    /// A shield whose form and division come from its number, in the colour of the club's shirts, with the
    /// first letter of the town.
    public static void Crest(Letters letters, string name, int kind, string sign, SKColor shirt, string folder, int size) =>
        Picture.Write(Path.Combine(folder, name), size, size, canvas =>
        {
            canvas.Scale(size);
            SKColor navy = SKColor.Parse("1d2350"), gold = SKColor.Parse("c8921c");
            // The letter is light: who plays in white has a dark shield, and gold is lost on orange.
            SKColor a = shirt.Red + shirt.Green + shirt.Blue > 600 ? navy : shirt;
            SKColor line = SKColor.Parse(kind % 3 == 0 && a.Red < 200 ? "e8c860" : "f4f4f0");
            SKColor b = kind % 3 == 1 && a != navy ? navy : kind % 3 == 2 ? gold : Picture.Mix(a, SKColors.Black, 0.45f);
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
            if (sign == "I") sign = "Ī";
            letters.Draw(canvas, sign, 0.51f, 0.49f, 0.44f, new SKColor(0, 0, 0, 120), 1.5f);
            letters.Draw(canvas, sign, 0.5f, 0.48f, 0.44f, line, 1.5f);
        });

    /// Not colours but what there is: red how much of the skin's light is left, green how much hair covers it,
    /// blue up to a half lips, above it the white of an eye.
    public static void Face(string name, string look, int kind, string folder, int size) =>
        Picture.Write(Path.Combine(folder, name), size, size, canvas =>
        {
            canvas.Scale(size / 256f);
            Patch patch = Head.FacePatch;
            float sx = (patch.Right - patch.Left) * 256 / (patch.X1 - patch.X0), sy = 256 / (patch.Y1 - patch.Y0);
            canvas.Concat(new SKMatrix(sx, 0, patch.Left * 256 - patch.X0 * sx, 0, sy, -patch.Y0 * sy, 0, 0, 1));
            SKPaint Soft(byte r, byte g, byte b, byte a, float blur) => new()
            {
                Color = new(r, g, b, a), IsAntialias = true,
                MaskFilter = blur > 0 ? SKMaskFilter.CreateBlur(SKBlurStyle.Normal, blur) : null,
            };
            void Egg(float x, float y, float w, float h, SKPaint paint, bool pair = true)
            {
                canvas.DrawOval(x, y, w, h, paint);
                if (pair) canvas.DrawOval(-x, y, w, h, paint);
                paint.Dispose();
            }
            bool woman = look == "woman";
            // Stubble or a beard, from the ears around the mouth.
            byte thick = look == "beard" ? (byte)225 : (byte)(10 + kind * 9 % 22);
            if (!woman)
            {
                using SKPath jaw = new();
                jaw.MoveTo(-0.11f, 1.655f); jaw.LineTo(-0.0715f, 1.65f); jaw.QuadTo(-0.062f, 1.608f, -0.034f, 1.611f);
                jaw.QuadTo(0, 1.622f, 0.034f, 1.611f);
                jaw.QuadTo(0.062f, 1.608f, 0.0715f, 1.65f); jaw.LineTo(0.11f, 1.655f); jaw.LineTo(0.11f, 1.55f);
                jaw.LineTo(-0.11f, 1.55f); jaw.Close();
                using SKPaint hair = Soft(255, thick, 0, thick, 0.004f);
                canvas.DrawPath(jaw, hair);
            }
            Egg(0, 1.599f, 0.02f, 0.006f, Soft(255, 0, 0, 255, 0.002f), false);
            // The lips: hers are fuller, her brows thinner and higher, her lashes longer.
            float full = woman ? 1.25f : 1;
            Egg(0, 1.6015f, 0.0215f, 0.0042f * full, Soft((byte)(woman ? 190 : 220), 0, 118, 255, 0.0008f), false);
            Egg(0, 1.5955f, 0.0185f, 0.0048f * full, Soft((byte)(woman ? 205 : 240), 0, 118, 255, 0.0008f), false);
            using (SKPaint mouth = Soft(90, 0, 60, 255, 0.0005f))
            {
                mouth.StrokeWidth = 0.0022f;
                canvas.DrawLine(-0.022f, 1.5995f, 0.022f, 1.5995f, mouth);
            }
            Egg(0.031f, 1.661f, 0.021f, 0.0125f, Soft(185, 0, 0, 200, 0.004f));
            Egg(0.031f, 1.66f, 0.0125f, 0.0062f, Soft(235, 0, 255, 255, 0));
            Egg(0.031f, 1.6605f, 0.0056f, 0.0058f, Soft((byte)(28 + kind * 17 % 30), 0, 255, 255, 0));
            foreach (int side in (int[])[-1, 1])
            {
                using SKPath lid = new();
                lid.MoveTo(side * 0.0175f, 1.6605f);
                lid.QuadTo(side * 0.03f, 1.6705f, side * (woman ? 0.047f : 0.0445f), woman ? 1.6625f : 1.6605f);
                using SKPaint lash = Soft(60, 120, 0, 255, 0.0003f);
                (lash.Style, lash.StrokeWidth) = (SKPaintStyle.Stroke, woman ? 0.0036f : 0.0028f);
                canvas.DrawPath(lid, lash);
                using SKPath brow = new();
                float higher = woman ? 0.003f : 0;
                brow.MoveTo(side * 0.014f, 1.6765f + higher);
                brow.QuadTo(side * 0.034f, 1.686f + higher, side * 0.051f, 1.675f + higher);
                using SKPaint hair = Soft(255, 235, 0, 235, 0.0008f);
                (hair.Style, hair.StrokeWidth, hair.StrokeCap) =
                    (SKPaintStyle.Stroke, woman ? 0.0036f : 0.0062f, SKStrokeCap.Round);
                canvas.DrawPath(brow, hair);
                canvas.DrawOval(side * 0.0085f, 1.6255f, 0.0042f, 0.0028f, Soft(110, 0, 0, 220, 0.0008f));
            }
        }, new SKColor(255, 0, 0));
}
