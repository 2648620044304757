namespace Engine;

public enum Blend
{
    /// <summary>Covers what is behind it.</summary>
    None,
    /// <summary>Covers it where the picture is more than half opaque.</summary>
    Cutout,
    /// <summary>Colours are multiplied by their alpha already, as those of loaded pictures are.</summary>
    Alpha,
    /// <summary>Like Alpha, on something solid: print on cloth, a dark spot on grass. Equal ones are drawn at once.</summary>
    Decal,
    Add,
    /// <summary>Light on what is behind it: its colours grow by this share of themselves, so that grass stays grass.</summary>
    Light,
}

/// <summary>How a surface looks: a shader file and the values that it asks for.</summary>
public sealed class Material
{
    /// <summary>Values that all shaders may ask for.</summary>
    public static Material Global { get; } = new();

    /// <summary>A file of the folder "shaders". The engine brings "Lit" (the usual one) and "Plain" (no light).</summary>
    public string Shader { get => shader; set { shader = value; Touch(); } }
    public Texture? Texture { get => texture; set { texture = value; Touch(); } }
    public Color Color { get; set; } = Color.One;
    public Vector2 Tiling { get; set; } = Vector2.One;
    public Vector2 Offset { get; set; }
    public Blend Blend { get => blend; set { blend = value; Touch(); } }
    /// <summary>Seen from behind, too: nets, leaves.</summary>
    public bool TwoSided { get => twoSided; set { twoSided = value; Touch(); } }
    /// <summary>Higher is drawn later. What hides much of a large surface should come before it.</summary>
    public int Queue { get => queue; set { queue = value; Touch(); } }

    string shader = "Lit";
    Texture? texture;
    Blend blend;
    bool twoSided;
    int queue;

    internal readonly Dictionary<string, Vector4> Values = [];
    internal readonly Dictionary<string, Texture?> Textures = [];
    internal readonly Dictionary<string, Vector4[]> Lists = [];
    int version = 1, grouped, groupedFor;
    long group;
    internal void Touch() => version++;

    /// <summary>Equal for materials that can be drawn at once: they differ only in colour, tiling and "each" values.</summary>
    internal long Group(ShaderFile file)
    {
        if (grouped == version && groupedFor == file.Id) return group;
        (grouped, groupedFor) = (version, file.Id);
        HashCode hash = new();
        hash.Add(Blend);
        hash.Add(TwoSided);
        long sum = 0;
        foreach (ref readonly ShaderFile.Value value in file.Values.AsSpan())
        {
            if (value.Each) continue;
            if (Values.TryGetValue(value.Name, out Vector4 own)) hash.Add(own);
            else if (Textures.TryGetValue(value.Name, out Texture? picture)) hash.Add(picture?.Id ?? 0);
            else if (Lists.TryGetValue(value.Name, out Vector4[]? list))
                sum += System.Runtime.CompilerServices.RuntimeHelpers.GetHashCode(list);
            else hash.Add(value.Name);
        }
        hash.Add(sum);
        return group = (long)file.Id << 52 | (long)(texture?.Id ?? 0) << 32 | (uint)hash.ToHashCode();
    }

    /// <summary>Values that the shader does not have are ignored.</summary>
    public void Set(string name, float value) => Set(name, new Vector4(value, 0, 0, 0));
    public void Set(string name, Vector2 value) => Set(name, new Vector4(value, 0, 0));
    public void Set(string name, Vector3 value) => Set(name, new Vector4(value, 0));

    public void Set(string name, Vector4 value)
    {
        if (Values.TryGetValue(name, out Vector4 old) && old == value) return;
        Values[name] = value;
        Touch();
    }

    public void Set(string name, Texture? value)
    {
        Textures[name] = value;
        Touch();
    }

    /// <summary>For "uniform vec4 name[N]".</summary>
    public void Set(string name, Vector4[] values)
    {
        Lists[name] = values;
        Touch();
    }

    public Vector4 Get(string name) => Values.GetValueOrDefault(name);
}
