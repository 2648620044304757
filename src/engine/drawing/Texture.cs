namespace Engine;

/// A picture: loaded, painted point by point, or what a camera draws into.
public sealed class Texture
{
    byte[]? pixels;
    internal bool Dirty = true, Drawn;
    internal GpuTexture? Gpu;

    public Texture(int width, int height)
    {
        Width = width;
        Height = height;
    }

    public int Width { get; }
    public int Height { get; }
    /// Above 0: blurrier from afar, below: sharper.
    public float MipBias { get; set; }
    /// Repeats beyond its edges.
    public bool Repeats { get; set; } = true;
    /// Squares stay squares when it is drawn large.
    public bool Sharp { get; set; }

    /// Red, green, blue, alpha from the top left corner, row by row; colours multiplied by their alpha.
    /// Call Changed after writing.
    public byte[] Pixels => pixels ??= new byte[Width * Height * 4];
    internal bool HasPixels => pixels != null;
    internal void Take(byte[] loaded) => pixels = loaded;
    internal void Forget() => pixels = null;

    public void Changed() => Dirty = true;
}
