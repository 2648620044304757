/*
 * Turns WAV files into one PNG sheet on which sounds can be compared by eye. The public Draw
 * chooses and reads the files and assigns each a cell before it creates the bitmap, whose height
 * depends on the number of rows. The private Draw then fills one cell: a title with levels
 * measured by SoundAnalysis, and one Fourier transform per pixel column. Bin links pixel rows to
 * frequencies and ColorOf links levels to colours. Files, sounds and positions are matched by
 * index, so their order must stay the same.
 */
using Engine;
using SkiaSharp;

namespace Content;

/// <summary>Draws spectrograms: time runs to the right, frequency from 60 Hz at the bottom to 16 kHz at the top, and louder is
/// brighter. Below each is a curve of its level.</summary>
static class Spectrograms
{
    /// <summary>
    /// Four cells and three gaps make a full row: 4 * 316 + 3 * 8 = 1288. The window must be a
    /// power of two for FourierTransform.
    /// </summary>
    const int window = 2048, width = 316, fullWidth = 1288, height = 120, curveHeight = 34, titleHeight = 20, gap = 8;
    const float lowest = 60, highest = 16000, quietest = -95, loudest = -30;
    static readonly SKColor[] colorScale =
        [new(8, 10, 28), new(40, 32, 110), new(150, 40, 110), new(235, 95, 50), new(255, 200, 80), new(255, 255, 235)];

    /// <summary>Draws the given WAV files, or all sounds of the game whose paths contain one of the names. Without names, draws
    /// all sounds.</summary>
    public static void Draw(string sounds, string page, string[] names)
    {
        // As soon as one name is an existing file, names that are not files are ignored.
        string[] files = [.. names.Where(File.Exists)];
        files = files.Length > 0 ? files : [.. Directory.EnumerateFiles(sounds, "*.wav", SearchOption.AllDirectories)
            .Where(file => names.Length == 0 || names.Any(file.Contains)).Order()];
        if (files.Length == 0) throw new ContentException($"No sound is called {string.Join(" or ", names)}.");
        Sound[] all = [.. files.Select(file => Sound.Read(File.ReadAllBytes(file)))];
        // Long recordings, such as a whole match, get the full width.
        bool[] isLong = [.. all.Select(sound => sound.Length > 40 && names.Length > 0)];
        int column = 0, top = gap;
        List<(int X, int Y)> positions = [];
        foreach (bool fillsRow in isLong)
        {
            // A long sound needs a row of its own: it leaves a row already begun, and sets the
            // column to 4 so that the next sound starts another.
            if (column == 4 || fillsRow && column > 0) (column, top) = (0, top + titleHeight + height + curveHeight + gap);
            positions.Add((gap + column * (width + gap), top));
            column = fillsRow ? 4 : column + 1;
        }
        using SKBitmap image = new(fullWidth + 2 * gap, top + titleHeight + height + curveHeight + gap);
        using SKCanvas canvas = new(image);
        canvas.Clear(new(24, 26, 34));
        for (int i = 0; i < all.Length; i++)
            Draw(image, canvas, Path.GetFileNameWithoutExtension(files[i]), all[i], positions[i].X, positions[i].Y,
                isLong[i] ? fullWidth : width);
        using SKData data = image.Encode(SKEncodedImageFormat.Png, 90);
        File.WriteAllBytes(page, data.ToArray());
        Console.WriteLine(page);
    }

    static void Draw(SKBitmap image, SKCanvas canvas, string name, Sound sound, int left, int top, int width)
    {
        float[] samples = [.. sound.Samples.Select(sample => sample / 32768f)];
        SoundAnalysis analysis = new(samples, sound.Channels, sound.Rate);
        using SKFont font = new(SKTypeface.Default, 13);
        using SKPaint text = new() { Color = new(225, 228, 235), IsAntialias = true };
        using SKPaint line = new() { Color = new(120, 200, 160) };
        canvas.DrawText(FormattableString.Invariant(
            $"{name}  {sound.Length:0.00} s  {analysis.TruePeak:0.0} dB  {analysis.Loudness():0.0} LUFS"), left, top + 14, font,
            text);
        top += titleHeight;
        var part = new System.Numerics.Complex[window];
        for (int x = 0; x < width; x++)
        {
            int middle = (int)((x + 0.5) / width * sound.FrameCount);
            float peak = 0;
            for (int i = 0; i < window; i++)
            {
                int frame = middle - window / 2 + i;
                // Samples are interleaved, so this reads the first channel only. Frames beyond
                // either end count as silence.
                float sample = frame < 0 || frame >= sound.FrameCount ? 0 : samples[frame * sound.Channels];
                // The curve uses only frames near this column, at least 64 to each side, while the
                // transform needs the whole window.
                bool isInColumn = Math.Abs(i - window / 2) < Math.Max(64, sound.FrameCount / width / 2);
                peak = MathF.Max(peak, isInColumn ? MathF.Abs(sample) : 0);
                part[i] = sample * (0.5 - 0.5 * Math.Cos(2 * Math.PI * i / window));
            }
            SoundAnalysis.FourierTransform(part);
            for (int y = 0; y < height; y++)
            {
                // Low rows are narrower than a bin, so each spans at least one. At 44100 Hz the
                // bottom row reads bins 2 and 3, the top row 709 to 743.
                double from = Bin(y, sound.Rate), to = Math.Max(from + 1, Bin(y + 1, sound.Rate)), power = 0;
                // A Hann window and the split into positive and negative frequencies leave a
                // quarter of a sine's amplitude, hence the factor 4.
                for (int bin = (int)from; bin < to && bin < window / 2; bin++)
                    power = Math.Max(power, part[bin].Magnitude * 4 / window);
                image.SetPixel(left + x, top + height - 1 - y, ColorOf((float)(20 * Math.Log10(power + 1e-9))));
            }
            // The curve starts at -60 dB.
            float level = Math.Clamp(1 + 20 * MathF.Log10(peak + 1e-9f) / 60, 0, 1) * (curveHeight - 4);
            // A peak of 0.1 is -20 dB, which gives 2/3 of 30 pixels, so 20.
            canvas.DrawLine(left + x, top + height + curveHeight, left + x, top + height + curveHeight - level, line);
        }
        foreach (int mark in (int[])[250, 1000, 4000])
        {
            // Must use the same logarithmic scale as Bin.
            float y = top + height - height * MathF.Log(mark / lowest) / MathF.Log(highest / lowest);
            canvas.DrawLine(left, y, left + 5, y, text);
        }
    }

    static double Bin(int y, int rate) => lowest * Math.Pow(highest / lowest, (double)y / height) * window / rate;

    static SKColor ColorOf(float level)
    {
        // Staying below 1 keeps the index of the second colour in range: 0.999 * 5 = 4.995 blends
        // colours 4 and 5.
        float at = Math.Clamp((level - quietest) / (loudest - quietest), 0, 0.999f) * (colorScale.Length - 1);
        SKColor a = colorScale[(int)at], b = colorScale[(int)at + 1];
        float t = at - (int)at;
        return new((byte)(a.Red + (b.Red - a.Red) * t), (byte)(a.Green + (b.Green - a.Green) * t),
            (byte)(a.Blue + (b.Blue - a.Blue) * t));
    }
}
