namespace Engine;

/// <summary>Switches a widget between alternative looks, such as colours or images, by their index.</summary>
public class UGUISelector : Component
{
    public virtual int index { get => 0; set { } }
    /// <summary>Number of looks.</summary>
    public virtual int Count => 0;

    public void Toggle(int value) => index = value;

    public void NextValue()
    {
        if (Count > 0) index = (index + 1) % Count;
    }
}

/// <summary>Switches colours and, with them, font sizes.</summary>
public sealed class UGUIColorSelector : UGUISelector
{
    int _index;

    public Color[] color { get; set; } = [];
    public int[] fontSize { get; set; } = [];
    /// <summary>Further widgets to change.</summary>
    public Widget?[] graphics { get; set; } = [];

    public override int Count => color.Length;

    /// <summary>Index of the current look. Setting an index that has no look does nothing.</summary>
    public override int index
    {
        get => _index;
        set
        {
            if ((uint)value >= color.Length) return;
            _index = value;
            ApplySelection();
        }
    }

    void ApplySelection()
    {
        if (Find<Widget>() is { } own) own.Color = color[_index];
        if (Find<Text>() is { } text && _index < fontSize.Length) text.FontSize = fontSize[_index];
        foreach (Widget? widget in graphics)
            if (widget != null) widget.Color = color[_index];
    }
}

/// <summary>Switches images.</summary>
public sealed class UGUISpriteSelector : UGUISelector
{
    int _index;

    public Texture?[] sprites { get; set; } = [];
    public Image?[] images { get; set; } = [];
    /// <summary>Whether the widget gets the size of each image.</summary>
    public bool setNativeSize { get; set; }

    public override int Count => sprites.Length;

    public override int index
    {
        get => _index;
        set
        {
            if ((uint)value >= sprites.Length) return;
            _index = value;
            ApplySelection();
        }
    }

    void ApplySelection()
    {
        foreach (Image? image in (Image?[])[Find<Image>(), .. images])
        {
            if (image == null) continue;
            image.Texture = sprites[_index];
            if (setNativeSize && sprites[_index] is { } sprite) image.Size = new(sprite.Width, sprite.Height);
        }
    }
}

/// <summary>Sets several selectors at once. Each ignores an index that it does not have.</summary>
public sealed class UGUISelectorGroup : UGUISelector
{
    int _index;

    public UGUISelector?[] selectors { get; set; } = [];

    public override int Count => selectors is [{ } first, ..] ? first.Count : 0;

    public override int index
    {
        get => _index;
        set
        {
            _index = value;
            foreach (UGUISelector? selector in selectors)
                if (selector != null) selector.index = value;
        }
    }
}
