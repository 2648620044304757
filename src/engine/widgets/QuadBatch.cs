namespace Engine;

/// <summary>A corner of a quad, as the shaders read it. `Gray`: 1 removes all colour.</summary>
readonly record struct QuadCorner(Vector3 At, Vector2 Uv, uint Color, float Gray = 0);

/// <summary>Draws quads and triangles in batches: widgets, particles, and finished images.</summary>
static unsafe class QuadBatch
{
    const int maxQuads = 4096;

    static readonly QuadCorner[] corners = new QuadCorner[maxQuads * 4];
    static int quadCount;
    /// <summary>Shaders for plain colours, for textures, and for textures that can be greyed out. On a software renderer the
    /// simpler ones are faster, and most of a panel is plain.</summary>
    static readonly uint[] programs = new uint[3];
    static readonly int[] projectionLocations = new int[3];
    static uint vertexArray, buffer, currentTexture;
    static int currentProgram;
    static Blend blend, nextBlend;
    static bool hasGray;
    static Matrix4x4 projection;

    /// <summary>Position of the camera whose image is being rendered. Lines in the air face it.</summary>
    internal static Vector3 Eye { get; private set; }

    const string vertex = """
        #version 330 core
        layout(location = 0) in vec3 point;
        layout(location = 1) in vec2 in_uv;
        layout(location = 2) in vec4 in_color;
        layout(location = 3) in float in_gray;
        uniform mat4 projection;
        out vec2 uv;
        out vec4 color;
        out float gray;
        void main()
        {
            uv = in_uv;
            color = vec4(in_color.rgb * in_color.a, in_color.a);
            gray = in_gray;
            gl_Position = projection * vec4(point, 1);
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

    const string textured = """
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
        programs[1] = Gl.Compile("widgets", vertex, textured);
        programs[2] = Gl.Compile("gray widgets", vertex, grayed);
        for (int i = 0; i < programs.Length; i++) projectionLocations[i] = Gl.Uniform(programs[i], "projection");
        vertexArray = Gl.New(Gl.GenVertexArrays);
        buffer = Gl.New(Gl.GenBuffers);
        uint triangleBuffer = Gl.New(Gl.GenBuffers);
        Gl.BindVertexArray(vertexArray);
        Gl.BindBuffer(Gl.ArrayBuffer, buffer);
        int size = sizeof(QuadCorner);
        Gl.BufferData(Gl.ArrayBuffer, corners.Length * size, null, Gl.StreamDraw);
        for (uint slot = 0; slot < 4; slot++) Gl.EnableVertexAttribArray(slot);
        Gl.VertexAttribPointer(0, 3, Gl.Float, 0, size, 0);
        Gl.VertexAttribPointer(1, 2, Gl.Float, 0, size, 12);
        Gl.VertexAttribPointer(2, 4, Gl.UnsignedByte, 1, size, 20);
        Gl.VertexAttribPointer(3, 1, Gl.Float, 0, size, 24);
        int[] triangles = new int[maxQuads * 6];
        for (int i = 0, t = 0; i < maxQuads; i++)
            foreach (int corner in (ReadOnlySpan<int>)[0, 1, 2, 0, 2, 3]) triangles[t++] = i * 4 + corner;
        Gl.BindBuffer(Gl.ElementBuffer, triangleBuffer);
        fixed (int* start = triangles) Gl.BufferData(Gl.ElementBuffer, triangles.Length * 4, start, Gl.StaticDraw);
        Gl.BindVertexArray(0);
    }

    static void BeginBatch(in Matrix4x4 newProjection)
    {
        projection = newProjection;
        quadCount = 0;
        nextBlend = blend = Blend.Alpha;
        currentProgram = -1;
        Gl.Disable(Gl.CullFace);
        Gl.Enable(Gl.Blend);
        Gl.BlendFunc(Gl.One, Gl.OneMinusSourceAlpha);
    }

    internal static void Flush()
    {
        if (quadCount == 0) return;
        int program = currentTexture == Texture.White.GetGpuTexture().Id ? 0 : hasGray ? 2 : 1;
        if (program != currentProgram)
        {
            currentProgram = program;
            Gl.UseProgram(programs[program]);
            fixed (float* start = &projection.M11) Gl.UniformMatrix4fv(projectionLocations[program], 1, 0, start);
        }
        Gl.BindTexture(Gl.Texture2D, currentTexture);
        // Additive blending keeps the image's alpha, as it may be shown in front of another one. Opaque quads need no blending.
        if (blend != nextBlend) Gl.Set(Gl.Blend, nextBlend != Blend.None);
        if (blend != nextBlend && nextBlend == Blend.Add) Gl.BlendFuncSeparate(Gl.One, Gl.One, Gl.Zero, Gl.One);
        else if (blend != nextBlend) Gl.BlendFunc(Gl.One, Gl.OneMinusSourceAlpha);
        blend = nextBlend;
        Gl.BindVertexArray(vertexArray);
        Gl.BindBuffer(Gl.ArrayBuffer, buffer);
        fixed (QuadCorner* start = corners)
            Gl.BufferData(Gl.ArrayBuffer, quadCount * 4 * sizeof(QuadCorner), start, Gl.StreamDraw);
        Gl.DrawElements(Gl.Triangles, quadCount * 6, Gl.UnsignedInt, 0);
        Gl.BindVertexArray(0);
        quadCount = 0;
        hasGray = false;
    }

    static void SetState(uint texture, Blend blendMode)
    {
        if (texture == currentTexture && blendMode == nextBlend && quadCount < maxQuads) return;
        Flush();
        currentTexture = texture;
        nextBlend = blendMode;
    }

    /// <summary>Draws a quad, with its corners in order around it.</summary>
    internal static void Draw(Texture? texture, in QuadCorner a, in QuadCorner b, in QuadCorner c, in QuadCorner d,
        Blend blendMode = Blend.Alpha)
    {
        SetState((texture ?? Texture.White).GetGpuTexture().Id, blendMode);
        hasGray |= a.Gray > 0;
        Span<QuadCorner> quad = corners.AsSpan(quadCount++ * 4, 4);
        quad[0] = a;
        quad[1] = b;
        quad[2] = c;
        quad[3] = d;
    }

    internal static void DrawTriangle(Texture? texture, in QuadCorner a, in QuadCorner b, in QuadCorner c) =>
        Draw(texture, a, b, c, c);

    /// <summary>Draws a part of a texture, with a vertical gradient. The first two corners are the upper ones.</summary>
    internal static void DrawQuad(Texture? texture, Vector3 a, Vector3 b, Vector3 c, Vector3 d, Vector2 uvMin, Vector2 uvMax,
        uint upper, uint lower, float gray = 0, Blend blendMode = Blend.Alpha) =>
        Draw(texture, new(a, uvMin, upper, gray), new(b, new(uvMax.X, uvMin.Y), upper, gray), new(c, uvMax, lower, gray),
            new(d, new(uvMin.X, uvMax.Y), lower, gray), blendMode);

    /// <summary>Draws a render target over its part of the window.</summary>
    internal static void DrawTarget(GpuTexture target, System.Drawing.RectangleF part)
    {
        BeginBatch(Matrix4x4.Identity);
        Gl.Disable(Gl.Blend);
        float left = part.Left * 2 - 1, right = part.Right * 2 - 1, top = 1 - part.Top * 2, bottom = 1 - part.Bottom * 2;
        SetState(target.Id, Blend.Alpha);
        corners[0] = new(new(left, bottom, 0), new(0, 0), uint.MaxValue);
        corners[1] = new(new(right, bottom, 0), new(1, 0), uint.MaxValue);
        corners[2] = new(new(right, top, 0), new(1, 1), uint.MaxValue);
        corners[3] = new(new(left, top, 0), new(0, 1), uint.MaxValue);
        quadCount = 1;
        Flush();
    }

    /// <summary>Draws particles, and widgets in the world.</summary>
    internal static void DrawWorld(Camera camera, in Matrix4x4 viewProjection)
    {
        bool hasBegun = false;
        Eye = camera.Node.WorldPosition;
        foreach (Particles emitter in Particles.All)
            if (camera.CanSee(emitter.Node)) { Start(viewProjection); emitter.Draw(camera); }
        foreach (Widget widget in Widget.All)
            if (!widget.IsInsideWidget && widget is not Canvas && camera.CanSee(widget.Node))
            {
                Start(viewProjection);
                // Text is rendered at the size at which it is seen.
                float distance = MathF.Max(0.1f, Vector3.Distance(widget.Node.WorldPosition, camera.Node.WorldPosition));
                DrawState state = new() { Scale = camera.FocalLength / (camera.Height > 0 ? 1 : distance) / 100, Alpha = 1 };
                widget.DrawWithChildren(state);
            }
        if (hasBegun) Flush();

        void Start(in Matrix4x4 viewProjection)
        {
            if (hasBegun) return;
            hasBegun = true;
            BeginBatch(viewProjection);
        }
    }

    internal static void DrawCanvases()
    {
        Gl.Disable(Gl.DepthTest);
        foreach (Canvas canvas in Canvas.InOrder)
        {
            Vector2 size = canvas.Size, pivot = canvas.Pivot * size;
            // Converts design pixels, with y up from the pivot, to the whole window.
            Matrix4x4 projection = new(2 / size.X, 0, 0, 0, 0, 2 / size.Y, 0, 0, 0, 0, 0, 0, pivot.X * 2 / size.X - 1,
                1 - pivot.Y * 2 / size.Y, 0, 1);
            BeginBatch(projection);
            canvas.DrawWithChildren(new() { Scale = Canvas.PixelScale, Alpha = 1, IsOnScreen = true, Corner = pivot });
            Flush();
            Gl.Disable(Gl.ScissorTest);
        }
    }

    /// <summary>Limits drawing to this part of the window, in pixels from the top left corner.</summary>
    internal static void SetClip(in System.Drawing.RectangleF? part)
    {
        Flush();
        Gl.Set(Gl.ScissorTest, part != null);
        if (part is not { } area) return;
        int left = (int)MathF.Round(area.Left), top = (int)MathF.Round(area.Top), right = (int)MathF.Round(area.Right),
            bottom = (int)MathF.Round(area.Bottom);
        Gl.Scissor(Window.Left + left, Window.Bottom + App.Height - bottom, Math.Max(0, right - left), Math.Max(0, bottom - top));
    }
}

/// <summary>Drawing state that widgets pass on to their children.</summary>
struct DrawState
{
    /// <summary>Pixels of the window per design pixel.</summary>
    internal float Scale;
    internal float Alpha;
    internal bool Gray;
    /// <summary>Whether the widget is drawn on the screen rather than in the world, and can be aligned to whole pixels.</summary>
    internal bool IsOnScreen;
    /// <summary>Offset from the canvas's top left corner to its pivot.</summary>
    internal Vector2 Corner;
    internal System.Drawing.RectangleF? Clip;
    /// <summary>Colour of all text on a highlight, and whether the title there is bold.</summary>
    internal Color TextColor;
    internal bool HasBoldTitle;
}
