using SkiaSharp;

namespace Engine;

/// A picture: loaded, painted point by point, or what a camera draws into.
public sealed class Texture
{
    static int count;
    static Texture? white;

    readonly Func<byte[]>? source;
    byte[]? pixels;
    bool dirty = true;
    GpuTexture? gpu;
    float bias, biased;
    internal readonly int Id = ++count;

    public Texture(int width, int height) : this(width, height, null) { }

    internal Texture(int width, int height, Func<byte[]>? source) => (Width, Height, this.source) = (width, height, source);

    public int Width { get; }
    public int Height { get; }
    /// Above 0: blurrier from afar, below: sharper.
    public float MipBias { get => bias; set => bias = value; }
    /// Repeats beyond its edges.
    public bool Repeats { get; set; } = true;
    /// Squares stay squares when it is drawn large.
    public bool Sharp { get; set; }
    /// Keeps smaller copies for when it is drawn small.
    public bool Mips { get; set; } = true;

    /// Red, green, blue, alpha from the top left corner, row by row; colours multiplied by their alpha.
    /// Call Changed after writing.
    public byte[] Pixels => pixels ??= source?.Invoke() ?? new byte[Width * Height * 4];

    public void Changed() => dirty = true;

    internal static Texture White
    {
        get
        {
            if (white != null) return white;
            white = new(1, 1);
            white.Pixels.AsSpan().Fill(255);
            return white;
        }
    }

    /// A picture file. Without a window only its size is read.
    internal static Texture? Read(byte[] file)
    {
        using SKCodec? codec = SKCodec.Create(new SKMemoryStream(file));
        if (codec == null) return null;
        int width = codec.Info.Width, height = codec.Info.Height;
        return new(width, height, () =>
        {
            using SKBitmap? bitmap = SKBitmap.Decode(file, new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul));
            return bitmap?.GetPixelSpan().ToArray() ?? new byte[width * height * 4];
        });
    }

    /// As a PNG file.
    public void Save(string file)
    {
        using SKBitmap bitmap = new(new SKImageInfo(Width, Height, SKColorType.Rgba8888, SKAlphaType.Premul));
        System.Runtime.InteropServices.Marshal.Copy(Pixels, 0, bitmap.GetPixels(), Pixels.Length);
        if (Path.GetDirectoryName(Path.GetFullPath(file)) is { } folder) Directory.CreateDirectory(folder);
        using FileStream stream = File.Create(file);
        bitmap.Encode(stream, SKEncodedImageFormat.Png, 100);
    }

    /// On the card, as it is now.
    internal unsafe GpuTexture Ready()
    {
        if (gpu != null && gpu.Window != Gl.Window) (gpu, dirty) = (null, true);
        if (gpu is { Frame: not 0 }) return gpu;
        if (gpu != null && !dirty && biased == bias) return gpu;
        bool fresh = gpu == null;
        gpu ??= new() { Width = Width, Height = Height };
        Gl.BindTexture(Gl.Texture2D, gpu.Id);
        if (dirty)
        {
            dirty = false;
            Gl.PixelStore(0x0CF5, 1);
            fixed (byte* start = Pixels)
                if (fresh) Gl.TexImage(Gl.Texture2D, 0, Gl.Rgba8, Width, Height, 0, Gl.Rgba, Gl.UnsignedByte, start);
                else Gl.TexSubImage(Gl.Texture2D, 0, 0, 0, Width, Height, Gl.Rgba, Gl.UnsignedByte, start);
            if (source != null) pixels = null;
            if (Mips) Gl.GenerateMipmap(Gl.Texture2D);
        }
        int edge = Repeats ? 0x2901 : 0x812F;
        Gl.TexParameter(Gl.Texture2D, 0x2802, edge);
        Gl.TexParameter(Gl.Texture2D, 0x2803, edge);
        Gl.TexParameter(Gl.Texture2D, 0x2800, Sharp ? 0x2600 : 0x2601);
        Gl.TexParameter(Gl.Texture2D, 0x2801, Mips ? 0x2703 : Sharp ? 0x2600 : 0x2601);
        Gl.TexParameterF(Gl.Texture2D, 0x8501, biased = bias);
        return gpu;
    }

    /// Only these rows and columns have changed: glyphs that came into an atlas.
    internal unsafe void Patch(int x, int y, int width, int height)
    {
        if (gpu == null || dirty || gpu.Window != Gl.Window) { dirty = true; return; }
        Gl.BindTexture(Gl.Texture2D, gpu.Id);
        Gl.PixelStore(0x0CF2, Width);
        fixed (byte* start = Pixels)
            Gl.TexSubImage(Gl.Texture2D, 0, x, y, width, height, Gl.Rgba, Gl.UnsignedByte, start + (y * Width + x) * 4);
        Gl.PixelStore(0x0CF2, 0);
    }

    /// What a camera draws into.
    internal GpuTexture Canvas()
    {
        if (gpu is not { Frame: not 0 } || gpu.Window != Gl.Window) gpu = GpuTexture.Target(Width, Height);
        return gpu;
    }
}
