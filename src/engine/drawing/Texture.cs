using System.Runtime.InteropServices;
using SkiaSharp;

namespace Engine;

/// <summary>An image: loaded, drawn pixel by pixel, or rendered by a camera.</summary>
public sealed class Texture
{
    static int count;
    static Texture? white;
    static readonly Texture transparent = new(1, 1) { IsPixelated = true, HasMipmaps = false, Repeats = false };

    readonly Func<byte[]>? source;
    /// <summary>Decodes the image file and builds its mipmaps in the background, while other files are read.</summary>
    Task<byte[][]>? decoding;
    byte[]? pixels;
    bool dirty = true;
    System.Drawing.Rectangle changedArea;
    GpuTexture? gpu;
    float bias, uploadedBias, minMipmap, uploadedMinMipmap;
    bool isHidden;
    internal readonly int Id = ++count;

    public Texture(int width, int height) : this(width, height, null) { }

    internal Texture(int width, int height, Func<byte[]>? source) => (Width, Height, this.source) = (width, height, source);

    public int Width { get; private set; }
    public int Height { get; private set; }
    /// <summary>Above 0: blurrier mipmaps; below 0: sharper ones.</summary>
    public float MipBias { get => bias; set => bias = value; }
    /// <summary>The first mipmap level that is used, however near the texture is, which makes it look out of focus.</summary>
    public float MinMipmap { get => minMipmap; set => minMipmap = value; }
    /// <summary>Whether the image repeats beyond its edges. Otherwise the colour of the edges continues.</summary>
    public bool Repeats { get; set; } = true;
    /// <summary>Disables filtering: when it is enlarged, its pixels stay visible as squares.</summary>
    public bool IsPixelated { get; set; }
    /// <summary>Samples per pixel for a render target; 0: no multisampling.</summary>
    public int Samples { get; set; }
    /// <summary>Whether it has mipmaps, for drawing it at smaller sizes.</summary>
    public bool HasMipmaps { get; set; } = true;

    /// <summary>RGBA, row by row from the top left corner, premultiplied by alpha. Call `MarkChanged` after writing.</summary>
    public byte[] Pixels => pixels ??= source?.Invoke() ?? new byte[Width * Height * 4];

    public void MarkChanged() => (dirty, decoding) = (true, null);

    internal static Texture White
    {
        get
        {
            if (white != null) return white;
            white = new(1, 1) { IsPixelated = true, HasMipmaps = false, Repeats = false };
            white.Pixels.AsSpan().Fill(255);
            return white;
        }
    }

    /// <summary>Decodes an image file. Without a window only its size is read.</summary>
    internal static Texture Read(byte[] file)
    {
        using SKCodec codec = SKCodec.Create(new SKMemoryStream(file))
            ?? throw new InvalidDataException("it is not an image file.");
        int width = codec.Info.Width, height = codec.Info.Height;
        Texture texture = new(width, height, Decode);
        if (App.HasWindow) texture.decoding = Task.Run(() => BuildMipmaps(Decode(), width, height));
        return texture;

        byte[] Decode()
        {
            using SKBitmap? bitmap = SKBitmap.Decode(file,
                new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul));
            return bitmap?.GetPixelSpan().ToArray() ?? new byte[width * height * 4];
        }
    }

    /// <summary>Returns the image and its mipmaps, down to a single pixel.</summary>
    static byte[][] BuildMipmaps(byte[] largest, int width, int height)
    {
        List<byte[]> all = [largest];
        while (width > 1 || height > 1)
        {
            int halfWidth = Math.Max(1, width / 2), halfHeight = Math.Max(1, height / 2);
            byte[] smaller = new byte[halfWidth * halfHeight * 4];
            Span<uint> from = MemoryMarshal.Cast<byte, uint>(all[^1].AsSpan()),
                to = MemoryMarshal.Cast<byte, uint>(smaller.AsSpan());
            int right = width > 1 ? 1 : 0, below = height > 1 ? width : 0;
            for (int y = 0; y < halfHeight; y++)
                for (int x = 0; x < halfWidth; x++)
                {
                    int at = (y * width + x) * 2;
                    uint a = from[at], b = from[at + right], c = from[at + below], d = from[at + below + right];
                    // Averages two of the four channels at a time, with room for their sums.
                    const uint evenBytes = 0x00ff00ff, rounding = 0x00020002;
                    uint even = (a & evenBytes) + (b & evenBytes) + (c & evenBytes) + (d & evenBytes) + rounding;
                    uint odd = (a >> 8 & evenBytes) + (b >> 8 & evenBytes) + (c >> 8 & evenBytes) + (d >> 8 & evenBytes)
                        + rounding;
                    to[y * halfWidth + x] = even >> 2 & evenBytes | (odd >> 2 & evenBytes) << 8;
                }
            all.Add(smaller);
            (width, height) = (halfWidth, halfHeight);
        }
        return [.. all];
    }

    /// <summary>Saves the image as a PNG file.</summary>
    public void Save(string file)
    {
        using SKBitmap bitmap = new(new SKImageInfo(Width, Height, SKColorType.Rgba8888, SKAlphaType.Premul));
        Marshal.Copy(Pixels, 0, bitmap.GetPixels(), Pixels.Length);
        if (Path.GetDirectoryName(Path.GetFullPath(file)) is { } folder) Directory.CreateDirectory(folder);
        using FileStream stream = File.Create(file);
        bitmap.Encode(stream, SKEncodedImageFormat.Png, 100);
    }

    /// <summary>Returns the texture on the GPU, after uploading any changes.</summary>
    internal unsafe GpuTexture GetGpuTexture()
    {
        if (isHidden) return transparent.GetGpuTexture();
        if (gpu != null && gpu.ContextId != Gl.ContextId) (gpu, dirty) = (null, true);
        if (gpu is { IsRenderTarget: true }) return gpu;
        if (!changedArea.IsEmpty) UploadChangedArea();
        if (gpu != null && !dirty && uploadedBias == bias && uploadedMinMipmap == minMipmap) return gpu;
        bool isNew = gpu == null;
        gpu ??= new() { Width = Width, Height = Height };
        Gl.BindTexture(Gl.Texture2D, gpu.Id);
        if (dirty)
        {
            dirty = false;
            Gl.PixelStorei(Gl.UnpackAlignment, 1);
            byte[][] mipmaps = decoding?.Result ?? (HasMipmaps ? BuildMipmaps(Pixels, Width, Height) : [Pixels]);
            for (int level = 0; level < (HasMipmaps ? mipmaps.Length : 1); level++)
            {
                int width = Math.Max(1, Width >> level), height = Math.Max(1, Height >> level);
                fixed (byte* start = mipmaps[level])
                    if (isNew) Gl.TexImage2D(Gl.Texture2D, level, Gl.Rgba8, width, height, 0, Gl.Rgba, Gl.UnsignedByte, start);
                    else Gl.TexSubImage2D(Gl.Texture2D, level, 0, 0, width, height, Gl.Rgba, Gl.UnsignedByte, start);
            }
            decoding = null;
            if (source != null) pixels = null;
        }
        int wrapMode = Repeats ? Gl.Repeat : Gl.ClampToEdge;
        Gl.TexParameteri(Gl.Texture2D, Gl.WrapS, wrapMode);
        Gl.TexParameteri(Gl.Texture2D, Gl.WrapT, wrapMode);
        Gl.TexParameteri(Gl.Texture2D, Gl.MagFilter, IsPixelated ? Gl.Nearest : Gl.Linear);
        Gl.TexParameteri(Gl.Texture2D, Gl.MinFilter, HasMipmaps ? Gl.LinearMipmapLinear : IsPixelated ? Gl.Nearest : Gl.Linear);
        Gl.TexParameterf(Gl.Texture2D, Gl.LodBias, uploadedBias = bias);
        Gl.TexParameterf(Gl.Texture2D, Gl.MinLod, uploadedMinMipmap = minMipmap);
        return gpu;
    }

    /// <summary>Marks an area as changed, as when glyphs are added to an atlas. The areas are uploaded together, because each
    /// upload may force the GPU to draw everything pending first.</summary>
    internal void MarkAreaChanged(int x, int y, int width, int height)
    {
        System.Drawing.Rectangle area = new(x, y, width, height);
        changedArea = changedArea.IsEmpty ? area : System.Drawing.Rectangle.Union(changedArea, area);
    }

    unsafe void UploadChangedArea()
    {
        var (x, y, width, height) = (changedArea.X, changedArea.Y, changedArea.Width, changedArea.Height);
        changedArea = default;
        if (gpu == null || dirty) { dirty = true; return; }
        Gl.BindTexture(Gl.Texture2D, gpu.Id);
        Gl.PixelStorei(Gl.UnpackRowLength, Width);
        fixed (byte* start = Pixels)
            Gl.TexSubImage2D(Gl.Texture2D, 0, x, y, width, height, Gl.Rgba, Gl.UnsignedByte, start + (y * Width + x) * 4);
        Gl.PixelStorei(Gl.UnpackRowLength, 0);
    }

    /// <summary>Frees the GPU's memory at once. If the texture is drawn again, it is uploaded again.</summary>
    public void Release()
    {
        gpu?.Release();
        gpu = null;
        dirty = true;
    }

    /// <summary>Resizes a render target. Widgets that show it keep showing it.</summary>
    public void Resize(int width, int height)
    {
        if ((Width, Height) == (width, height)) return;
        Release();
        Width = width;
        Height = height;
        pixels = null;
    }

    /// <summary>Frees everything on the GPU except for the image. For render targets that no camera will use for a
    /// while.</summary>
    public void RecycleBuffers() => gpu?.RecycleBuffers();

    /// <summary>Hides a render target until a camera has rendered it again.</summary>
    public void HideUntilRendered() => isHidden = true;

    /// <summary>Returns the render target for a camera.</summary>
    internal GpuTexture GetRenderTarget()
    {
        isHidden = false;
        if (gpu is not { Framebuffer: not 0 } || gpu.ContextId != Gl.ContextId)
        {
            gpu?.Release();
            gpu = GpuTexture.CreateTarget(Width, Height, samples: Math.Min(Samples, Gl.SupportedSamples));
        }
        return gpu;
    }
}
