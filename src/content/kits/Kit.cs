using SkiaSharp;

namespace Content;

/// <summary>Paints the texture of a kit, from a line of kits/kits.txt: cloth, patterns, collar, seams, and the soft folds of a
/// worn shirt.</summary>
sealed class Kit
{
    const int size = 1024;

    readonly Dictionary<string, string> row;
    readonly StrokeFont letters;
    public string Name => row["name"];

    public Kit(string[] columns, string[] words, StrokeFont letters)
    {
        if (words.Length != columns.Length)
            throw new ContentException($"kits/kits.txt: {words[0]} has {words.Length} values for {columns.Length} columns");
        row = columns.Zip(words).ToDictionary(pair => pair.First, pair => pair.Second);
        this.letters = letters;
    }

    public SKColor Color(string column) =>
        SKColor.TryParse(row[column], out SKColor colour)
            ? colour : throw new ContentException($"kits/kits.txt: \"{row[column]}\" of {Name} is not a colour");

    /// <summary>Paints and saves the texture. Shirts of outfield players get several versions with different creases; for
    /// goalkeepers and referees, one is enough.</summary>
    public void Write(string folder)
    {
        for (int variant = 0; variant < (Name.StartsWith("shirt") ? Creases.Variants : 1); variant++)
            Write(folder, variant > 0 ? $"{Name}_{variant}" : Name, variant);
    }

    void Write(string folder, string name, int variant)
    {
        using SKBitmap bitmap = new(new SKImageInfo(size, size, SKColorType.Rgba8888, SKAlphaType.Premul));
        using (SKCanvas canvas = new(bitmap)) Paint(canvas, variant);
        Creases.Shade(bitmap, variant);
        Images.Save(Path.Combine(folder, "High_n", name), bitmap);
        using SKBitmap half =
            bitmap.Resize(new SKImageInfo(size / 2, size / 2, SKColorType.Rgba8888, SKAlphaType.Premul),
                new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
        Images.Save(Path.Combine(folder, "Low_n", name), half);
    }

    void Paint(SKCanvas canvas, int variant)
    {
        const float inside = 0.3f;
        canvas.Clear(Color("shirt"));
        PaintRegion(canvas, KitMap.Front, () =>
        {
            PaintCloth(canvas);
            PaintFolds(canvas, 11 + variant * 100);
            PaintCollar(canvas, true);
            PaintLogos(canvas);
        });
        PaintRegion(canvas, KitMap.Back, () =>
        {
            PaintCloth(canvas);
            PaintPlainBackground(canvas);
            PaintFolds(canvas, 23 + variant * 100);
            PaintCollar(canvas, false);
        });
        PaintRegion(canvas, KitMap.Sleeve, () => PaintSleeve(canvas));
        PaintRegion(canvas, KitMap.Shorts, () => PaintShorts(canvas));
        PaintRegion(canvas, KitMap.Sock, () => PaintSock(canvas));
        PaintRegion(canvas, KitMap.Boot, () => PaintBoot(canvas));
        PaintRegion(canvas, KitMap.Glove, () => PaintGlove(canvas));
        PaintRegion(canvas, KitMap.Inside, () =>
        {
            DrawBar(canvas, 0, 0, 0.5f, 1, Images.Lerp(Color("shirt"), SKColors.Black, inside));
            DrawBar(canvas, 0.5f, 0, 1, 1, Images.Lerp(Color("shorts"), SKColors.Black, inside));
        });
    }

    /// <summary>Paints one region of the texture. `paint` draws in metres of cloth.</summary>
    static void PaintRegion(SKCanvas canvas, int region, Action paint)
    {
        TextureRegion area = KitMap.Regions[region];
        canvas.Save();
        canvas.ClipRect(new SKRect(area.Left * size, area.Top * size, area.Right * size, area.Bottom * size));
        float sx = (area.Right - area.Left) * size / (area.X1 - area.X0),
            sy = (area.Bottom - area.Top) * size / (area.Y1 - area.Y0);
        canvas.Concat(new SKMatrix(sx, 0, area.Left * size - area.X0 * sx, 0, sy, area.Top * size - area.Y0 * sy, 0, 0, 1));
        paint();
        canvas.Restore();
    }

    static SKPaint Fill(SKColor colour) => new() { Color = colour, IsAntialias = true };
    static SKPaint Pen(SKColor colour, float width, float blur = 0) => new()
    {
        Color = colour, IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = width, StrokeCap = SKStrokeCap.Round,
        MaskFilter = blur > 0 ? SKMaskFilter.CreateBlur(SKBlurStyle.Normal, blur) : null,
    };

    static void DrawBar(SKCanvas canvas, float x0, float y0, float x1, float y1, SKColor colour)
    {
        using SKPaint paint = Fill(colour);
        canvas.DrawRect(new SKRect(MathF.Min(x0, x1), MathF.Min(y0, y1), MathF.Max(x0, x1), MathF.Max(y0, y1)), paint);
    }

    void PaintCloth(SKCanvas canvas)
    {
        SKColor shirt = Color("shirt"), second = Color("second");
        canvas.Clear(shirt);
        switch (row["pattern"])
        {
            case "plain": break;
            case "stripes":
                for (int i = -3; i <= 3; i++) DrawBar(canvas, i * 0.074f - 0.0185f, 0.8f, i * 0.074f + 0.0185f, 1.6f, second);
                break;
            case "pins":
                for (int i = -8; i <= 8; i++) DrawBar(canvas, i * 0.03f - 0.0035f, 0.8f, i * 0.03f + 0.0035f, 1.6f, second);
                break;
            case "hoops":
                for (float y = 0.86f; y < 1.5f; y += 0.11f) DrawBar(canvas, -0.3f, y, 0.3f, y + 0.055f, second);
                break;
            case "halves": DrawBar(canvas, 0, 0.8f, 0.3f, 1.6f, second); break;
            case "chest":
                for (int i = 0; i < 10; i++)
                    DrawBar(canvas, -0.3f, 1.4f - i * 0.034f, 0.3f, 1.4f - i * 0.034f - 0.004f - i * 0.003f, second);
                DrawBar(canvas, -0.3f, 1.06f, 0.3f, 0.8f, second);
                break;
            case "sides":
                foreach (int side in (int[])[-1, 1])
                {
                    using SKPath path = new();
                    path.AddPoly(
                        [new(side * 0.128f, 0.8f), new(side * 0.15f, 1.1f), new(side * 0.13f, 1.32f), new(side * 0.3f, 1.32f),
                            new(side * 0.3f, 0.8f)]);
                    using SKPaint paint = Fill(second);
                    canvas.DrawPath(path, paint);
                    using SKPaint edge = Pen(Color("trim"), 0.004f);
                    canvas.DrawPoints(SKPointMode.Polygon,
                        [new(side * 0.128f, 0.8f), new(side * 0.15f, 1.1f), new(side * 0.13f, 1.32f)], edge);
                }
                break;
            case "coat": PaintYoke(canvas, second); break;
            case "sash":
                using (SKPaint band = Pen(second, 0.1f)) canvas.DrawLine(-0.28f, 0.9f, 0.28f, 1.52f, band);
                break;
            default: throw new ContentException($"kits/kits.txt: {Name} has the unknown pattern {row["pattern"]}");
        }
        DrawBar(canvas, -0.3f, 0.852f, 0.3f, 0.8f, Images.Lerp(shirt, SKColors.Black, 0.12f));
    }

    static float Luminance(SKColor colour) => 0.3f * colour.Red + 0.59f * colour.Green + 0.11f * colour.Blue;

    /// <summary>Whether prints would cover both colours of the pattern.</summary>
    bool HasStrongPattern => row["pattern"] is "stripes" or "hoops" or "sash";

    /// <summary>Paints a plain background for name and number, if the pattern would make them hard to read. A sash would be cut
    /// off by it, so it is only on the front.</summary>
    void PaintPlainBackground(SKCanvas canvas)
    {
        if (row["pattern"] == "sash") DrawBar(canvas, -0.3f, 0.852f, 0.3f, 1.6f, Color("shirt"));
        else if (HasStrongPattern) DrawBar(canvas, -0.1295f, 1.03f, 0.1295f, 1.47f, Color("shirt"));
    }

    bool IsCoat => row["pattern"] == "coat";

    /// <summary>Paints the shoulders of a coat, which have another colour and end in a seam.</summary>
    void PaintYoke(SKCanvas canvas, SKColor yoke)
    {
        DrawBar(canvas, -0.3f, 1.385f, 0.3f, 1.6f, yoke);
        DrawBar(canvas, -0.3f, 1.382f, 0.3f, 1.388f, Color("trim"));
    }

    /// <summary>Paints the zip of a coat, closed up to the chin, and a pocket on either side.</summary>
    void PaintZip(SKCanvas canvas)
    {
        using SKPaint shade = Pen(new SKColor(0, 0, 0, 80), 0.016f, 0.005f),
            band = Pen(Images.Lerp(Color("shirt"), SKColors.Black, 0.4f), 0.009f),
            teeth = Pen(Color("print"), 0.0022f), pocket = Pen(new SKColor(0, 0, 0, 110), 0.005f, 0.001f),
            edge = Pen(Color("trim"), 0.0016f);
        foreach (SKPaint pen in (SKPaint[])[shade, band, teeth]) canvas.DrawLine(0, 0.8f, 0, 1.6f, pen);
        DrawBar(canvas, -0.004f, 1.478f, 0.004f, 1.452f, Color("print"));
        foreach (int side in (int[])[-1, 1])
        {
            canvas.DrawLine(side * 0.085f, 1.11f, side * 0.125f, 0.985f, pocket);
            canvas.DrawLine(side * 0.089f, 1.112f, side * 0.129f, 0.987f, edge);
        }
    }

    /// <summary>Paints long soft folds that hang from the chest, creases that fan out from the armpits, and cloth that bunches at
    /// the waist. None of them cross, and each is lit on one side.</summary>
    static void PaintFolds(SKCanvas canvas, int seed)
    {
        Random random = new(seed);
        float N(float low, float high) => low + (high - low) * random.NextSingle();
        void Fold(SKPoint a, SKPoint b, SKPoint c, float width, float dark)
        {
            foreach (var (shift, colour) in new[]
            {
                (0f, new SKColor(0, 0, 0, (byte)dark)), (width * 0.9f, new SKColor(255, 255, 255, (byte)(dark * 0.4f))),
            })
            {
                using SKPath path = new();
                path.MoveTo(a.X + shift, a.Y + shift * 0.4f);
                path.QuadTo(b.X + shift, b.Y + shift * 0.4f, c.X + shift, c.Y + shift * 0.4f);
                using SKPaint paint = Pen(colour, width, width * 0.5f);
                canvas.DrawPath(path, paint);
            }
        }
        for (int i = -3; i <= 3; i++)
        {
            float x = i * 0.045f + N(-0.01f, 0.01f), to = x * 1.1f + N(-0.012f, 0.012f);
            Fold(new(x, N(1.06f, 1.17f)), new((x + to) / 2 + N(-0.01f, 0.01f), 1), new(to, N(0.83f, 0.9f)),
                N(0.013f, 0.024f), N(26, 46));
        }
        foreach (int side in (int[])[-1, 1])
        {
            for (int i = 0; i < 3; i++)
                Fold(new(side * 0.168f, 1.335f - i * 0.022f), new(side * (0.115f + i * 0.014f), 1.29f - i * 0.05f),
                    new(side * N(0.05f, 0.075f), 1.27f - i * 0.065f), N(0.01f, 0.016f), N(24, 40));
            for (int i = 0; i < 3; i++)
                Fold(new(side * 0.19f, 1.09f - i * 0.05f), new(side * 0.165f, 1.075f - i * 0.05f),
                    new(side * N(0.125f, 0.145f), 1.08f - i * 0.05f), N(0.009f, 0.014f), N(24, 38));
            Fold(new(side * 0.17f, 1.42f), new(side * 0.12f, 1.36f), new(side * 0.05f, 1.37f), 0.012f, 30);
        }
    }

    void PaintCollar(SKCanvas canvas, bool front)
    {
        if (IsCoat)
        {
            if (front) PaintZip(canvas);
            // The seam below the collar.
            using SKPath seam = new();
            seam.MoveTo(-0.1f, 1.56f);
            seam.QuadTo(0, front ? 1.46f : 1.53f, 0.1f, 1.56f);
            using SKPaint dark = Pen(new SKColor(0, 0, 0, 110), 0.004f, 0.001f);
            canvas.DrawPath(seam, dark);
            return;
        }
        using SKPath collar = new();
        if (front)
        {
            collar.MoveTo(-0.085f, 1.6f); collar.LineTo(-0.082f, 1.52f); collar.QuadTo(-0.05f, 1.475f, 0, 1.447f);
            collar.QuadTo(0.05f, 1.475f, 0.082f, 1.52f); collar.LineTo(0.085f, 1.6f);
        }
        else
        {
            collar.MoveTo(-0.1f, 1.6f); collar.LineTo(-0.085f, 1.525f); collar.QuadTo(0, 1.5f, 0.085f, 1.525f);
            collar.LineTo(0.1f, 1.6f);
        }
        collar.Close();
        using SKPaint shade = Pen(new SKColor(0, 0, 0, 70), 0.008f, 0.003f), paint = Fill(Color("trim"));
        canvas.DrawPath(collar, shade);
        canvas.DrawPath(collar, paint);
        using SKPaint yoke = Pen(new SKColor(0, 0, 0, 36), 0.003f);
        canvas.DrawLine(-0.2f, 1.43f, -0.08f, 1.5f, yoke);
        canvas.DrawLine(0.2f, 1.43f, 0.08f, 1.5f, yoke);
    }

    void PaintLogos(SKCanvas canvas)
    {
        SKColor print = Color("print");
        if (IsCoat) return;
        // The manufacturer's logo on the right breast, and the sponsor across the chest.
        using (SKPaint mark = Pen(print, 0.006f))
        {
            mark.StrokeCap = SKStrokeCap.Butt;
            canvas.DrawPoints(SKPointMode.Polygon, [new(-0.095f, 1.35f), new(-0.075f, 1.332f), new(-0.055f, 1.35f)], mark);
            canvas.DrawPoints(SKPointMode.Polygon, [new(-0.095f, 1.338f), new(-0.075f, 1.32f), new(-0.055f, 1.338f)], mark);
        }
        if (row["by"] == "-") return;
        canvas.Save();
        canvas.Scale(1, -1);
        string text = row["by"];
        float height = MathF.Min(0.05f, 0.225f / letters.Width(text, 1));
        // On patterned shirts, the text is outlined in the colour of the pattern that contrasts more with it.
        if (HasStrongPattern)
        {
            SKColor edge =
                new[] { Color("shirt"), Color("second") }.MaxBy(cloth => Math.Abs(Luminance(cloth) - Luminance(print)));
            letters.Draw(canvas, text, 0, -1.235f, height, edge, 1.35f, true, 1.7f);
        }
        letters.Draw(canvas, text, 0, -1.235f, height, print, 1.35f, true);
        canvas.Restore();
    }

    void PaintSleeve(SKCanvas canvas)
    {
        SKColor cloth = Color("sleeves"), trim = Color("trim");
        canvas.Clear(cloth);
        if (IsCoat)
        {
            // The cuff, and a thin line down the arm.
            DrawBar(canvas, 0.044f, 0, 0.048f, 0.6f, trim);
            DrawBar(canvas, -0.2f, 0.5f, 0.2f, 0.6f, Color("second"));
        }
        else if (!Name.StartsWith("keeper"))
        {
            for (int i = 0; i < 2; i++) DrawBar(canvas, 0.048f - i * 0.013f, 0, 0.055f - i * 0.013f, 0.6f, trim);
            DrawBar(canvas, -0.2f, 0.178f, 0.2f, 0.205f, trim);
        }
        if (!IsCoat) DrawBar(canvas, -0.2f, 0.515f, 0.2f, 0.6f, trim);
        Random random = new(5);
        for (int i = 0; i < 9; i++)
        {
            float y = 0.04f + i * 0.05f + 0.02f * random.NextSingle();
            using SKPaint dark = Pen(new SKColor(0, 0, 0, 34), 0.009f, 0.004f),
                light = Pen(new SKColor(255, 255, 255, 22), 0.008f, 0.004f);
            canvas.DrawLine(-0.07f, y, 0.03f, y + 0.025f, dark);
            canvas.DrawLine(-0.07f, y + 0.012f, 0.03f, y + 0.037f, light);
        }
    }

    void PaintShorts(SKCanvas canvas)
    {
        SKColor cloth = Color("shorts"), trim = Color("shortsTrim");
        canvas.Clear(cloth);
        DrawBar(canvas, 0.178f, 0.5f, 0.205f, 1.1f, trim);
        DrawBar(canvas, 0, 0.605f, 0.3f, 0.617f, trim);
        Random random = new(17);
        for (int i = 0; i < 9; i++)
        {
            float x = 0.01f + 0.2f * random.NextSingle(), y = 0.9f - 0.12f * random.NextSingle();
            using SKPaint dark = Pen(new SKColor(0, 0, 0, 20), 0.01f, 0.004f),
                light = Pen(new SKColor(255, 255, 255, 20), 0.008f, 0.004f);
            canvas.DrawLine(x, y, x + 0.04f * (random.NextSingle() - 0.3f), y - 0.2f, dark);
            canvas.DrawLine(x + 0.012f, y, x + 0.012f, y - 0.18f, light);
        }
        using SKPaint crotch = Pen(new SKColor(0, 0, 0, 45), 0.008f, 0.004f);
        canvas.DrawLine(0, 1, 0, 0.74f, crotch);
    }

    void PaintSock(SKCanvas canvas)
    {
        SKColor cloth = Color("socks"), trim = Color("sockTrim");
        canvas.Clear(cloth);
        DrawBar(canvas, -0.1f, -0.06f, 0.1f, -0.074f, trim);
        DrawBar(canvas, -0.1f, -0.086f, 0.1f, -0.1f, trim);
        using SKPaint rib = Pen(new SKColor(0, 0, 0, 18), 0.0022f);
        for (float x = -0.08f; x < 0.08f; x += 0.0065f) canvas.DrawLine(x, 0, x, -0.42f, rib);
        using SKPaint ankle = Pen(new SKColor(0, 0, 0, 40), 0.012f, 0.006f);
        canvas.DrawLine(-0.1f, -0.36f, 0.1f, -0.35f, ankle);
        canvas.DrawLine(-0.1f, -0.335f, 0.1f, -0.33f, ankle);
    }

    /// <summary>Paints white boots, because the game tints those of each player.</summary>
    static void PaintBoot(SKCanvas canvas)
    {
        canvas.Clear(new SKColor(235, 235, 235));
        DrawBar(canvas, 0.1f, -0.066f, -0.25f, -0.1f, new(70, 70, 74));
        using SKPaint stripe = Pen(new SKColor(60, 60, 66), 0.008f), lace = Pen(new SKColor(90, 90, 96), 0.004f);
        for (int i = 0; i < 3; i++) canvas.DrawLine(-0.02f - i * 0.017f, -0.062f, 0 - i * 0.017f, -0.025f, stripe);
        for (int i = 0; i < 5; i++)
            canvas.DrawLine(-0.045f - i * 0.012f, -0.006f - i * 0.004f, -0.052f - i * 0.012f, -0.03f, lace);
        DrawBar(canvas, 0.1f, 0.03f, -0.05f, 0.004f, new(120, 120, 126));
    }

    void PaintGlove(SKCanvas canvas)
    {
        canvas.Clear(new SKColor(236, 238, 240));
        SKColor trim = Images.Lerp(Color("trim"), Color("shirt"), 0.5f);
        DrawBar(canvas, -0.1f, -0.2f, 0.1f, -0.272f, trim);
        for (int i = 0; i < 4; i++) DrawBar(canvas, -0.034f + i * 0.0185f, -0.35f, -0.022f + i * 0.0185f, -0.42f, trim);
        DrawBar(canvas, -0.03f, -0.3f, 0.03f, -0.33f, trim);
    }
}
