using System.Globalization;
using System.Text.RegularExpressions;
using SkiaSharp;

namespace Content;

/// Panels, their small pictures and their words.
static class UiBuild
{
    public static IEnumerable<string> Sources(string content) =>
        new[] { "ui", "texts" }
            .SelectMany(folder => Directory.EnumerateFiles(Path.Combine(content, folder), "*", SearchOption.AllDirectories))
            .Append(Path.Combine(content, "controls.txt"));

    public static void Run(string content, string build)
    {
        Faults faults = new();
        string from = Path.Combine(content, "ui"), to = Path.Combine(build, "ui");
        DrawIcons(Path.Combine(from, "icons.txt"), to, faults);
        HashSet<string> words = CopyTexts(Path.Combine(content, "texts"), Path.Combine(build, "texts"), faults);
        List<string> layouts = [];
        foreach (string file in Directory.EnumerateFiles(from, "*.txt", SearchOption.AllDirectories)
            .Order(StringComparer.Ordinal))
        {
            string name = Path.GetRelativePath(from, file).Replace('\\', '/');
            if (name == "icons.txt") continue;
            string copy = Path.Combine(to, name), text = File.ReadAllText(file);
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.WriteAllText(copy, text);
            layouts.Add("ui/" + name[..^4]);
            foreach (Match word in Regex.Matches(text, @"=""?@(\w+)"))
                faults.Expect(words.Contains(word.Groups[1].Value), $"{name}: there is no text \"{word.Groups[1].Value}\".");
        }
        File.Copy(Path.Combine(content, "controls.txt"), Path.Combine(build, "controls.txt"), true);
        TryLayouts(build, layouts, faults);
        faults.Check();
    }

    /// Makes each one once: whatever it lacks is told by name.
    static void TryLayouts(string build, List<string> layouts, Faults faults)
    {
        void Note(Engine.LogEntry entry) => faults.Add(entry.Text);
        Engine.Log.Written += Note;
        Engine.Assets.AddFolder(build);
        Engine.App.Start(false);
        foreach (string layout in layouts) Engine.Assets.Make(layout, new Engine.Node("screen").Add<Engine.Canvas>().Node);
        Engine.App.Tick();
        Engine.App.Stop();
        Engine.Log.Written -= Note;
    }

    /// The game reads "key,text"; "^" begins a line.
    static HashSet<string> CopyTexts(string from, string to, Faults faults)
    {
        Directory.CreateDirectory(to);
        HashSet<string> words = [];
        foreach (string file in Directory.EnumerateFiles(from, "*.csv"))
        {
            HashSet<string> own = [];
            int number = 0;
            foreach (string line in File.ReadLines(file))
                if (number++ > 0 && line.Trim() != "")
                {
                    string[] parts = line.Split(',');
                    faults.Expect(parts.Length == 2 && !line.Contains('@'),
                        $"{Path.GetFileName(file)}, line {number}: key and text with one comma between them, and no \"@\".");
                    faults.Expect(own.Add(parts[0]),
                        $"{Path.GetFileName(file)}, line {number}: \"{parts[0]}\" stands there twice.");
                }
            words.UnionWith(own);
            File.Copy(file, Path.Combine(to, Path.GetFileName(file)), true);
        }
        return words;
    }

    static void DrawIcons(string file, string to, Faults faults)
    {
        SKBitmap? bitmap = null;
        SKCanvas? canvas = null;
        string name = "";
        int number = 0;
        foreach (string line in File.ReadLines(file))
        {
            number++;
            string[] words = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            if (words.Length == 0 || words[0][0] == '#') continue;
            try
            {
                if (!char.IsWhiteSpace(line[0]))
                {
                    Save();
                    name = words[0];
                    float[] size = Size(words[1]), drawing = Size(words[2]);
                    bitmap = new((int)size[0], (int)size[1], SKColorType.Rgba8888, SKAlphaType.Premul);
                    canvas = new(bitmap);
                    canvas.Clear(SKColors.Transparent);
                    canvas.Scale(size[0] / drawing[0], size[1] / drawing[1]);
                    continue;
                }
                if (words[0] == "shade")
                {
                    string[][] stops = [.. words.Skip(1).Chunk(2)];
                    using SKPaint shades = new()
                    {
                        Shader = SKShader.CreateLinearGradient(default, new(bitmap!.Width, 0),
                            [.. stops.Select(stop => Colour(stop[1]))],
                            [.. stops.Select(stop => float.Parse(stop[0], CultureInfo.InvariantCulture))],
                            SKShaderTileMode.Clamp),
                    };
                    canvas!.DrawPaint(shades);
                    continue;
                }
                int before = words[0] == "fill" ? 2 : 3;
                using SKPaint paint = new() { IsAntialias = true, Color = Colour(words[1]) };
                float width = before == 3 ? float.Parse(words[2], CultureInfo.InvariantCulture) : 0;
                if (words[0] == "line")
                    (paint.Style, paint.StrokeWidth, paint.StrokeJoin) = (SKPaintStyle.Stroke, width, SKStrokeJoin.Round);
                if (words[0] == "blur") paint.MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, width);
                using SKPath path = SKPath.ParseSvgPathData(string.Join(' ', words[before..])) ?? throw new FormatException();
                canvas!.DrawPath(path, paint);
            }
            catch (Exception fault) when (fault is FormatException or IndexOutOfRangeException or ArgumentException)
            {
                faults.Add($"icons.txt, line {number}: \"{line.Trim()}\" cannot be drawn.");
            }
        }
        Save();

        void Save()
        {
            if (bitmap == null) return;
            canvas!.Dispose();
            string target = Path.Combine(to, name + ".png");
            Directory.CreateDirectory(Path.GetDirectoryName(target)!);
            using FileStream stream = File.Create(target);
            bitmap.Encode(stream, SKEncodedImageFormat.Png, 100);
            bitmap.Dispose();
        }

        static float[] Size(string text) => [.. text.Split('x').Select(part => float.Parse(part, CultureInfo.InvariantCulture))];

        // Alpha last, as layouts write it.
        static SKColor Colour(string text) => SKColor.Parse(text.Length == 9 ? "#" + text[7..] + text[1..7] : text);
    }
}
