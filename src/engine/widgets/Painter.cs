using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Draws quads and triangles in batches: widgets, particles, and finished images.</summary>
static unsafe class Painter
{
    [StructLayout(LayoutKind.Sequential)]
    struct Point
    {
        internal Vector3 At;
        internal Vector2 Uv;
        internal uint Color;
        internal float Gray;
    }

    const int most = 4096;

    static readonly Point[] points = new Point[most * 4];
    static int count;
    /// <summary>Shaders for plain colours, for textures, and for textures that can be greyed out. On a software renderer the
    /// simpler ones are faster, and most of a panel is plain.</summary>
    static readonly uint[] programs = new uint[3];
    static readonly int[] sightAt = new int[3];
    static uint array, buffer, picture;
    static int chosen;
    static Blend blend, wanted;
    static bool grays;
    static Matrix4x4 sight;

    /// <summary>Position of the camera that is being rendered: lines in the air face it.</summary>
    internal static Vector3 Eye { get; private set; }

    const string vertex = """
        #version 330 core
        layout(location = 0) in vec3 point;
        layout(location = 1) in vec2 in_uv;
        layout(location = 2) in vec4 in_color;
        layout(location = 3) in float in_gray;
        uniform mat4 sight;
        out vec2 uv;
        out vec4 color;
        out float gray;
        void main()
        {
            uv = in_uv;
            color = vec4(in_color.rgb * in_color.a, in_color.a);
            gray = in_gray;
            gl_Position = sight * vec4(point, 1);
        }
        """;

    const string plain = """
        #version 330 core
        in vec4 color;
        out vec4 result;
        void main()
        {
            result = color;
        }
        """;

    const string pictured = """
        #version 330 core
        in vec2 uv;
        in vec4 color;
        uniform sampler2D picture;
        out vec4 result;
        void main()
        {
            result = texture(picture, uv) * color;
        }
        """;

    const string grayed = """
        #version 330 core
        in vec2 uv;
        in vec4 color;
        in float gray;
        uniform sampler2D picture;
        out vec4 result;
        void main()
        {
            result = texture(picture, uv) * color;
            result.rgb = mix(result.rgb, vec3(dot(result.rgb, vec3(0.3, 0.59, 0.11))), gray);
        }
        """;

    internal static void Begin()
    {
        programs[0] = Gl.Compile("plain widgets", vertex, plain);
        programs[1] = Gl.Compile("widgets", vertex, pictured);
        programs[2] = Gl.Compile("gray widgets", vertex, grayed);
        for (int i = 0; i < programs.Length; i++) sightAt[i] = Gl.Uniform(programs[i], "sight");
        array = Gl.New(Gl.GenVertexArrays);
        buffer = Gl.New(Gl.GenBuffers);
        uint corners = Gl.New(Gl.GenBuffers);
        Gl.BindVertexArray(array);
        Gl.BindBuffer(Gl.ArrayBuffer, buffer);
        int size = sizeof(Point);
        Gl.BufferData(Gl.ArrayBuffer, points.Length * size, null, Gl.StreamDraw);
        for (uint slot = 0; slot < 4; slot++) Gl.EnableAttribute(slot);
        Gl.AttributePointer(0, 3, Gl.Float, 0, size, 0);
        Gl.AttributePointer(1, 2, Gl.Float, 0, size, 12);
        Gl.AttributePointer(2, 4, Gl.UnsignedByte, 1, size, 20);
        Gl.AttributePointer(3, 1, Gl.Float, 0, size, 24);
        int[] triangles = new int[most * 6];
        for (int i = 0, t = 0; i < most; i++)
            foreach (int corner in (ReadOnlySpan<int>)[0, 1, 2, 0, 2, 3]) triangles[t++] = i * 4 + corner;
        Gl.BindBuffer(Gl.ElementBuffer, corners);
        fixed (int* start = triangles) Gl.BufferData(Gl.ElementBuffer, triangles.Length * 4, start, Gl.StaticDraw);
        Gl.BindVertexArray(0);
    }

    static void Open(in Matrix4x4 with)
    {
        sight = with;
        count = 0;
        wanted = blend = Blend.Alpha;
        chosen = -1;
        Gl.Disable(Gl.CullFace);
        Gl.Enable(Gl.Blend);
        Gl.BlendFunc(Gl.One, Gl.OneMinusSourceAlpha);
    }

    internal static void Flush()
    {
        if (count == 0) return;
        int program = picture == Texture.White.Ready().Id ? 0 : grays ? 2 : 1;
        if (program != chosen)
        {
            chosen = program;
            Gl.UseProgram(programs[program]);
            fixed (float* start = &sight.M11) Gl.UniformMatrix(sightAt[program], 1, 0, start);
        }
        Gl.BindTexture(Gl.Texture2D, picture);
        // Additive blending keeps the image's alpha, as it may be shown in front of another one. Opaque quads need no blending.
        if (blend != wanted) Gl.Set(Gl.Blend, wanted != Blend.None);
        if (blend != wanted && wanted == Blend.Add) Gl.BlendFuncSeparate(Gl.One, Gl.One, Gl.Zero, Gl.One);
        else if (blend != wanted) Gl.BlendFunc(Gl.One, Gl.OneMinusSourceAlpha);
        blend = wanted;
        Gl.BindVertexArray(array);
        Gl.BindBuffer(Gl.ArrayBuffer, buffer);
        fixed (Point* start = points)
        {
            Gl.BufferData(Gl.ArrayBuffer, count * 4 * sizeof(Point), start, Gl.StreamDraw);
        }
        Gl.DrawElements(Gl.Triangles, count * 6, Gl.UnsignedInt, 0);
        Gl.BindVertexArray(0);
        count = 0;
        grays = false;
    }

    static void Use(uint texture, Blend how)
    {
        if (texture == picture && how == wanted && count < most) return;
        Flush();
        (picture, wanted) = (texture, how);
    }

    /// <summary>Draws a quad with its corners in order around it.</summary>
    internal static void Quad(Texture? texture, Vector3 a, Vector3 b, Vector3 c, Vector3 d, Vector2 from, Vector2 to, uint top,
        uint bottom, float gray = 0, Blend how = Blend.Alpha)
    {
        Use((texture ?? Texture.White).Ready().Id, how);
        grays |= gray > 0;
        ref Point first = ref points[count++ * 4];
        Span<Point> four = MemoryMarshal.CreateSpan(ref first, 4);
        four[0] = new() { At = a, Uv = from, Color = top, Gray = gray };
        four[1] = new() { At = b, Uv = new(to.X, from.Y), Color = top, Gray = gray };
        four[2] = new() { At = c, Uv = to, Color = bottom, Gray = gray };
        four[3] = new() { At = d, Uv = new(from.X, to.Y), Color = bottom, Gray = gray };
    }

    internal static void Triangle(Texture? texture, Vector3 a, Vector3 b, Vector3 c, Vector2 ua, Vector2 ub, Vector2 uc, uint ca,
        uint cb, uint cc, float gray = 0)
    {
        Use((texture ?? Texture.White).Ready().Id, Blend.Alpha);
        grays |= gray > 0;
        ref Point first = ref points[count++ * 4];
        Span<Point> four = MemoryMarshal.CreateSpan(ref first, 4);
        four[0] = new() { At = a, Uv = ua, Color = ca, Gray = gray };
        four[1] = new() { At = b, Uv = ub, Color = cb, Gray = gray };
        four[2] = four[3] = new() { At = c, Uv = uc, Color = cc, Gray = gray };
    }

    /// <summary>Draws a render target over its part of the window.</summary>
    internal static void Show(GpuTexture from, System.Drawing.RectangleF part)
    {
        Open(Matrix4x4.Identity);
        Gl.Disable(Gl.Blend);
        float left = part.Left * 2 - 1, right = part.Right * 2 - 1, top = 1 - part.Top * 2, bottom = 1 - part.Bottom * 2;
        Use(from.Id, Blend.Alpha);
        Span<Point> four = points.AsSpan(0, 4);
        four[0] = new() { At = new(left, bottom, 0), Uv = new(0, 0), Color = uint.MaxValue };
        four[1] = new() { At = new(right, bottom, 0), Uv = new(1, 0), Color = uint.MaxValue };
        four[2] = new() { At = new(right, top, 0), Uv = new(1, 1), Color = uint.MaxValue };
        four[3] = new() { At = new(left, top, 0), Uv = new(0, 1), Color = uint.MaxValue };
        count = 1;
        Flush();
    }

    /// <summary>Draws particles, and widgets in the world.</summary>
    internal static void World(Camera camera, in Matrix4x4 with)
    {
        bool open = false;
        Eye = camera.Node.WorldPosition;
        foreach (Particles one in Particles.All)
            if (camera.Films(one.Node)) { Start(with); one.Draw(camera); }
        foreach (Widget one in Widget.All)
            if (!one.Below && one is not Canvas && camera.Films(one.Node))
            {
                Start(with);
                // Text is rendered at the size at which it is seen.
                float distance = MathF.Max(0.1f, Vector3.Distance(one.Node.WorldPosition, camera.Node.WorldPosition));
                Brush brush = new() { Scale = camera.Focal / (camera.Height > 0 ? 1 : distance) / 100, Alpha = 1 };
                one.DrawTree(brush);
            }
        if (open) Flush();

        void Start(in Matrix4x4 with)
        {
            if (open) return;
            open = true;
            Open(with);
        }
    }

    internal static void Canvases()
    {
        Gl.Disable(Gl.DepthTest);
        foreach (Canvas canvas in Canvas.InOrder)
        {
            Vector2 size = canvas.Size, pivot = canvas.Pivot * size;
            // From design pixels, with y up from the pivot, to the whole window.
            Matrix4x4 to = new(2 / size.X, 0, 0, 0, 0, 2 / size.Y, 0, 0, 0, 0, 0, 0, pivot.X * 2 / size.X - 1,
                1 - pivot.Y * 2 / size.Y, 0, 1);
            Open(to);
            canvas.DrawTree(new() { Scale = Canvas.PixelScale, Alpha = 1, Flat = true, Corner = new(pivot.X, pivot.Y) });
            Flush();
            Gl.Disable(Gl.ScissorTest);
        }
    }

    /// <summary>Limits drawing to this part of the window, in pixels from the top left corner.</summary>
    internal static void Clip(in System.Drawing.RectangleF? part)
    {
        Flush();
        Gl.Set(Gl.ScissorTest, part != null);
        if (part is not { } p) return;
        int left = (int)MathF.Round(p.Left), top = (int)MathF.Round(p.Top), right = (int)MathF.Round(p.Right),
            bottom = (int)MathF.Round(p.Bottom);
        Gl.Scissor(Window.Left + left, Window.Bottom + App.Height - bottom, Math.Max(0, right - left), Math.Max(0, bottom - top));
    }
}

/// <summary>Drawing state that widgets pass on to their children.</summary>
struct Brush
{
    /// <summary>Pixels of the window per design pixel.</summary>
    internal float Scale;
    internal float Alpha;
    internal bool Gray;
    /// <summary>Whether it is drawn on the screen rather than in the world: then it can be aligned to whole pixels.</summary>
    internal bool Flat;
    /// <summary>Offset from the canvas's top left corner to its pivot.</summary>
    internal Vector2 Corner;
    internal System.Drawing.RectangleF? Clip;
    /// <summary>Colour of all text on a highlight, and whether the title there is bold.</summary>
    internal Color Ink;
    internal bool Strong;
}
