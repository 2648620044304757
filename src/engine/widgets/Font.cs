using System.Globalization;
using SkiaSharp;

namespace Engine;

/// <summary>A font: the first of these files that is installed, and the next ones for letters that it lacks. If none of them is
/// installed, a similar font. Written in layouts as "Inter-Bold.otf,NotoSansCJK-Bold.ttc:2", with the index of a face in a font
/// collection after the colon.</summary>
public sealed class Font(string files)
{
    static readonly string[] folders =
    [
        "/usr/share/fonts", "/usr/local/share/fonts", "/Library/Fonts", "/System/Library/Fonts", "C:/Windows/Fonts",
        Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.UserProfile), ".fonts"),
        Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.UserProfile), ".local/share/fonts"),
    ];
    static readonly Dictionary<string, string> installed = Installed();
    static readonly Dictionary<string, Font> fonts = [];

    /// <summary>Used by all texts without a font of their own.</summary>
    public static Font Regular { get; } = Of("Inter-Medium.otf,Inter-Regular.otf,Inter-Regular.ttf,NotoSansCJK-Regular.ttc:2,"
        + "NotoSansSC-Regular.otf,DejaVuSans.ttf,arial.ttf,msyh.ttc");
    public static Font Bold { get; } = Of("Inter-Bold.otf,Inter-Bold.ttf,NotoSansCJK-Bold.ttc:2,NotoSansSC-Bold.otf,"
        + "DejaVuSans-Bold.ttf,arialbd.ttf,msyhbd.ttc");

    SKTypeface[]? faces;

    internal SKTypeface[] Faces => faces ??= Open();

    /// <summary>Returns the same font for the same files, so that each letter is rendered only once.</summary>
    public static Font Of(string files) => fonts.TryGetValue(files, out Font? font) ? font : fonts[files] = new(files);

    static Dictionary<string, string> Installed()
    {
        Dictionary<string, string> found = new(StringComparer.OrdinalIgnoreCase);
        foreach (string folder in folders)
            if (Directory.Exists(folder))
                foreach (string file in Directory.EnumerateFiles(folder, "*",
                    new EnumerationOptions { RecurseSubdirectories = true, IgnoreInaccessible = true }))
                    found.TryAdd(Path.GetFileName(file), file);
        return found;
    }

    SKTypeface[] Open()
    {
        List<SKTypeface> list = [];
        foreach (string entry in files.Split(','))
        {
            string[] parts = entry.Split(':');
            int face = parts.Length > 1 ? int.Parse(parts[1], CultureInfo.InvariantCulture) : 0;
            if (installed.TryGetValue(parts[0], out string? file) && SKTypeface.FromFile(file, face) is { } typeface)
                list.Add(typeface);
        }
        if (list.Count > 0) return [.. list];
        if (FindSubstitute() is { } substitute) return [substitute];
        if (this == Regular) Log.ShowError("No text can be shown without a font: install fonts-inter and fonts-noto-cjk.");
        return [SKTypeface.Default];
    }

    /// <summary>Returns any installed font with Latin letters, preferably a plain sans-serif one.</summary>
    SKTypeface? FindSubstitute()
    {
        string[] styles = ["Italic", "Oblique", "Mono", "Condensed", "Narrow", "Light", "Thin", "Black"];
        bool isBold = files.Contains("Bold");
        return installed.Keys.Where(name => Path.GetExtension(name).ToLowerInvariant() is ".ttf" or ".otf" or ".ttc")
            .OrderBy(name => (!name.Contains("Sans"), name.Contains("Bold") != isBold, styles.Count(name.Contains), name.Length))
            .Select(name => SKTypeface.FromFile(installed[name])).FirstOrDefault(face => face?.ContainsGlyph('a') == true);
    }
}
