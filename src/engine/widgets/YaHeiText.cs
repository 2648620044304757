namespace Engine;

/// <summary>A text in the font for Chinese. Bold text is drawn with that font's bold face.</summary>
public sealed class YaHeiText : Text
{
    /// <summary>The layout's setting for `Bold`.</summary>
    bool startStyle;

    protected override void OnStart()
    {
        base.OnStart();
        startStyle = Bold;
        ApplyYaHeiFont();
    }

    void ApplyYaHeiFont()
    {
        Font = Bold ? YaHeiFontLoader.GetBoldFont() : YaHeiFontLoader.GetRegularFont();
        Bold = false;
    }

    protected override void OnDestroy()
    {
        // A text that never started has nothing to restore.
        if (Font != null) (Font, Bold) = (YaHeiFontLoader.GetArialFont(), startStyle);
        base.OnDestroy();
    }

    /// <summary>Copies a text and its look, but with another font. The copy ignores the pointer.</summary>
    public void Copy(Text source, Font font)
    {
        Value = source.Value;
        Font = font;
        Bold = source.Bold;
        FontSize = source.FontSize;
        Align = source.Align;
        Color = source.Color;
        Outline = source.Outline;
        OutlineWidth = source.OutlineWidth;
        Lower = source.Lower;
        Touchable = false;
    }
}

/// <summary>Loads the fonts of `YaHeiText` from a layout that has a text for each.</summary>
public static class YaHeiFontLoader
{
    static Font? regularFont, boldFont, arialFont;

    public static Font? GetRegularFont() => regularFont ?? Load(ref regularFont);
    public static Font? GetBoldFont() => boldFont ?? Load(ref boldFont);
    public static Font? GetArialFont() => arialFont ?? Load(ref arialFont);

    static Font? Load(ref Font? wanted)
    {
        LoadFonts();
        return wanted;
    }

    public static void LoadFonts()
    {
        if (Assets.Make("ui/Fonts/YaHeiFont") is not { } fontTemplate)
        {
            Log.Error("YaHei 字体预置不存在"); // the layout is missing
            return;
        }
        regularFont = fontTemplate.Require<Text>("YaHei").Font;
        boldFont = fontTemplate.Require<Text>("YaHeiBold").Font;
        arialFont = fontTemplate.Require<Text>("Arial").Font;
        fontTemplate.Destroy();
    }
}
