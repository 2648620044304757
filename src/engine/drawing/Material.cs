namespace Engine;

public enum Blend
{
    /// <summary>Opaque.</summary>
    None,
    /// <summary>Opaque where the texture's alpha is above 0.5, otherwise invisible.</summary>
    Cutout,
    /// <summary>Premultiplied alpha, as in loaded textures.</summary>
    Alpha,
    /// <summary>Like `Alpha`, but on a solid surface, such as print on cloth or a dark spot on grass. Equal ones are drawn in one
    /// call.</summary>
    Decal,
    Add,
    /// <summary>Multiplies what is behind it by one plus its colour: lit grass keeps its pattern.</summary>
    Light,
}

/// <summary>The look of a surface: a shader and the values of its uniforms.</summary>
public sealed class Material
{
    /// <summary>Values for uniforms that a material does not set itself.</summary>
    public static Material Global { get; } = new();

    /// <summary>A file of the folder "shaders". The engine contains "Lit", the default, and "Plain", which ignores
    /// light.</summary>
    public string Shader { get => shader; set { shader = value; MarkChanged(); } }
    public Texture? Texture { get => texture; set { texture = value; MarkChanged(); } }
    public Color Color { get; set; } = Color.One;
    public Vector2 Tiling { get; set; } = Vector2.One;
    public Vector2 Offset { get; set; }
    public Blend Blend { get => blend; set { blend = value; MarkChanged(); } }
    /// <summary>Whether surfaces are visible from behind, too, as with nets and leaves.</summary>
    public bool TwoSided { get => twoSided; set { twoSided = value; MarkChanged(); } }
    /// <summary>Materials with higher values are drawn later. Those that hide much of a large surface should be drawn before
    /// it.</summary>
    public int Queue { get => queue; set { queue = value; MarkChanged(); } }

    string shader = "Lit";
    Texture? texture;
    Blend blend;
    bool twoSided;
    int queue;

    internal readonly Dictionary<string, Vector4> Values = [];
    internal readonly Dictionary<string, Texture?> Textures = [];
    int version = 1, keyVersion, keyShader;
    long batchKey;
    internal void MarkChanged() => version++;

    /// <summary>Returns the same key for materials that can be drawn in one call: they only differ in colour, tiling and uniforms
    /// declared with `each` (see `ShaderFile`).</summary>
    internal long GetBatchKey(ShaderFile file)
    {
        if (keyVersion == version && keyShader == file.Id) return batchKey;
        keyVersion = version;
        keyShader = file.Id;
        HashCode hash = new();
        hash.Add(Blend);
        hash.Add(TwoSided);
        foreach (ref readonly ShaderFile.Parameter value in file.Parameters.AsSpan())
        {
            if (value.IsPerInstance) continue;
            if (Values.TryGetValue(value.Name, out Vector4 own)) hash.Add(own);
            else if (Textures.TryGetValue(value.Name, out Texture? ownTexture)) hash.Add(ownTexture?.Id ?? 0);
            else hash.Add(value.Name);
        }
        return batchKey = (long)file.Id << 52 | (long)(texture?.Id ?? 0) << 32 | (uint)hash.ToHashCode();
    }

    /// <summary>Sets a uniform. If the shader has none of this name, the value is ignored.</summary>
    public void Set(string name, float value) => Set(name, new Vector4(value, 0, 0, 0));
    public void Set(string name, Vector2 value) => Set(name, new Vector4(value, 0, 0));
    public void Set(string name, Vector3 value) => Set(name, new Vector4(value, 0));

    public void Set(string name, Vector4 value)
    {
        if (Values.TryGetValue(name, out Vector4 old) && old == value) return;
        Values[name] = value;
        MarkChanged();
    }

    public void Set(string name, Texture? value)
    {
        Textures[name] = value;
        MarkChanged();
    }

    public Vector4 Get(string name) => Values.GetValueOrDefault(name);
}
