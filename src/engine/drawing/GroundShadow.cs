namespace Engine;

/// <summary>Takes the sun from the ground where figures stand in its way. Their shadows lie in a picture of the same view; only
/// squares of the screen that may hold some are darkened, each once, so overlaps are never darker.</summary>
static unsafe class GroundShadow
{
    const int side = 8;

    static GpuTexture? mask;
    static bool coloured;
    static bool[] marked = [];
    static Vector2[] corners = new Vector2[256];
    static int across, up, width, height;
    static uint program, array, buffer;
    static int window, planeAt, stepAt, leftAt, partsAt, lamps;
    /// <summary>What one of several lamps gives to a place, at most.</summary>
    const float lampPart = 0.3f;

    const string vertex = """
        #version 330 core
        layout(location = 0) in vec2 point;
        uniform vec4 plane;
        out vec2 at;
        void main()
        {
            at = point * 0.5 + 0.5;
            gl_Position = vec4(point, -(dot(plane.xy, point) + plane.w) / plane.z, 1);
        }
        """;

    const string fragment = """
        #version 330 core
        in vec2 at;
        uniform sampler2D mask;
        uniform vec2 blur;
        uniform vec3 left;
        uniform vec4 parts;
        out vec4 result;
        void main()
        {
            vec4 shadow = texture(mask, at);
            if (blur.x > 0.0)
                shadow = (shadow * 2.0 + texture(mask, at + blur * vec2(1, 0.4)) + texture(mask, at + blur * vec2(-0.4, 1))
                    + texture(mask, at - blur * vec2(1, 0.4)) + texture(mask, at - blur * vec2(-0.4, 1))) / 6.0;
            result = vec4(mix(vec3(1), left, dot(shadow, parts)), 1);
        }
        """;

    internal static void End() => mask = null;

    internal static void Begin(int width, int height)
    {
        (GroundShadow.width, GroundShadow.height, across, up) = (width, height, (width + side - 1) / side,
            (height + side - 1) / side);
        if (marked.Length < across * up) marked = new bool[across * up];
        else Array.Clear(marked);
    }

    internal static int Lamps(Light? sun) => Math.Min(4, sun?.Lamps.Length ?? 0);

    /// <summary>Marks where the shadow of a model may be seen. False if nowhere.</summary>
    internal static bool Mark(in Matrix4x4 sight, Node[] bones, Vector3 middle, float radius, Light? sun, Vector3 toSun)
    {
        if (bones.Length == 0) return Mark(sight, middle, radius, sun, toSun);
        bool seen = false;
        // Half an upper arm or shin around each joint.
        foreach (Node bone in bones) seen |= Mark(sight, bone.WorldPosition, 0.27f, sun, toSun);
        return seen;
    }

    static bool Mark(in Matrix4x4 sight, Vector3 at, float radius, Light? sun, Vector3 toSun)
    {
        int lamps = Lamps(sun);
        if (lamps == 0) return MarkOne(sight, at, radius, sun, toSun);
        bool seen = false;
        for (int i = 0; i < lamps; i++) seen |= MarkOne(sight, at, radius, sun, Vector3.Normalize(sun!.Lamps[i] - at));
        return seen;
    }

    static bool MarkOne(in Matrix4x4 sight, Vector3 at, float radius, Light? sun, Vector3 toSun)
    {
        float ground = sun?.GroundHeight ?? 0, slant = MathF.Max(toSun.Y, 0.05f);
        at -= toSun * ((MathF.Max(at.Y, ground) - ground) / slant);
        Vector4 clip = Vector4.Transform(at with { Y = ground }, sight);
        const float blur = 4;
        Vector2 from = default, to = new(across, up);
        if (clip.W > 2 * radius)
        {
            Vector2 spot = new Vector2(clip.X, clip.Y) / clip.W, half = new Vector2(width, height) / 2,
                seen = (spot + Vector2.One) * half;
            // A ball throws an oval, longest away from the light. From the stands that looks flat:
            // far fewer squares than a circle has.
            Vector2 away = new(toSun.X, toSun.Z),
                beside = away.LengthSquared() < 1e-6f ? Vector2.UnitX : Vector2.Normalize(new(-away.Y, away.X));
            away = new Vector2(beside.Y, -beside.X) * (radius / slant);
            beside *= radius;
            Vector2 x = new(sight.M11 - spot.X * sight.M14, sight.M31 - spot.X * sight.M34),
                y = new(sight.M12 - spot.Y * sight.M14, sight.M32 - spot.Y * sight.M34);
            Vector2 reach = new Vector2(new Vector2(Vector2.Dot(x, away), Vector2.Dot(x, beside)).Length(),
                new Vector2(Vector2.Dot(y, away), Vector2.Dot(y, beside)).Length())
                * half / clip.W + new Vector2(blur);
            from = Vector2.Clamp((seen - reach) / side, default, to);
            to = Vector2.Clamp((seen + reach) / side, default, to);
        }
        // Beside the eye it would cover all squares.
        else if (clip.W < -2 * radius / slant || !Renderer.Inside(sight, at with { Y = ground }, radius / slant)) return false;
        int left = (int)from.X, right = (int)MathF.Ceiling(to.X), bottom = (int)from.Y, top = (int)MathF.Ceiling(to.Y);
        if (right <= left || top <= bottom) return false;
        for (int row = bottom; row < top; row++) marked.AsSpan(row * across + left, right - left).Fill(true);
        return true;
    }

    static bool IsFine => Quality.Level == 2 || Quality.FineShadows;

    /// <summary>What is drawn next is the mask.</summary>
    internal static void Open(int width, int height, int lamps)
    {
        GroundShadow.lamps = lamps;
        bool changed = mask != null && lamps > 0 != coloured;
        coloured = lamps > 0;
        // Faint ones are soft enough when they are drawn small: that saves most of their cost.
        int part = IsFine ? 1 : lamps > 0 ? 3 : Quality.Shadows == Shadows.Soft ? 2 : 1;
        int w = Math.Max(1, width / part), h = Math.Max(1, height / part);
        if (mask == null || changed || mask.Width != w || mask.Height != h)
            mask = GpuTexture.Target(w, h, coloured ? Gl.Rgba8 : Gl.R8, depth: false);
        Gl.BindFramebuffer(Gl.Framebuffer, mask.Frame);
        Gl.Viewport(0, 0, w, h);
        Gl.ClearColor(0, 0, 0, 0);
        Gl.Clear(Gl.ColorBit);
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.Blend);
    }

    /// <summary>Whatever stands before the ground is in the depth already and stays as it is.</summary>
    internal static void Darken(in Matrix4x4 sight, Light sun, Vector3 toSun)
    {
        int count = Squares();
        if (count == 0 || !Matrix4x4.Invert(sight, out Matrix4x4 back)) return;
        // The ground as the screen has it, a centimetre higher: a plane stays one there.
        Vector4 ground = new(0, 1, 0, -sun.GroundHeight - 0.01f);
        Vector4 plane = new(Vector4.Dot(Row(back, 0), ground), Vector4.Dot(Row(back, 1), ground),
            Vector4.Dot(Row(back, 2), ground),
            Vector4.Dot(Row(back, 3), ground));
        if (plane.Z == 0) return;
        if (window != Gl.Window) Prepare();
        Gl.UseProgram(program);
        Gl.Uniform4(planeAt, 1, &plane.X);
        Vector2 blur = Quality.Shadows == Shadows.Soft && (lamps == 0 || IsFine)
            ? new Vector2(1f / width, 1f / height) * MathF.Max(1, height / 560f) : default;
        Gl.Uniform2(stepAt, 1, &blur.X);
        // Grass catches a little more sun than a flat floor does.
        Vector4 sky = sun.Sky, all = sky + sun.Color * (toSun.Y * 1.36f), left = sky / Vector4.Max(all, new(0.001f));
        if (lamps > 0) left = default;
        Gl.Uniform3(leftAt, 1, &left.X);
        Vector4 parts = lamps > 0 ? new(lampPart) : Vector4.UnitX;
        Gl.Uniform4(partsAt, 1, &parts.X);
        Gl.BindTexture(Gl.Texture2D, mask!.Id);
        Gl.BindVertexArray(array);
        Gl.BindBuffer(Gl.ArrayBuffer, buffer);
        fixed (Vector2* start = corners) Gl.BufferData(Gl.ArrayBuffer, count * sizeof(Vector2), start, Gl.StreamDraw);
        Gl.Disable(Gl.CullFace);
        Gl.Enable(Gl.Blend);
        Gl.BlendFunc(Gl.Zero, Gl.SourceColor);
        Gl.DepthMask(0);
        Gl.DrawArrays(Gl.Triangles, 0, count);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
        Gl.BindVertexArray(0);

        static Vector4 Row(in Matrix4x4 m, int i) => new(m[i, 0], m[i, 1], m[i, 2], m[i, 3]);
    }

    /// <summary>Neighbours in a row are one piece.</summary>
    static int Squares()
    {
        int count = 0;
        Vector2 unit = new(2f * side / width, 2f * side / height);
        for (int y = 0; y < up; y++)
            for (int x = 0; x < across; x++)
            {
                if (!marked[y * across + x]) continue;
                int from = x;
                while (x < across && marked[y * across + x]) x++;
                if (count + 6 > corners.Length) Array.Resize(ref corners, corners.Length * 2);
                Vector2 a = new Vector2(from, y) * unit - Vector2.One, b = new Vector2(x, y + 1) * unit - Vector2.One;
                corners[count++] = a;
                corners[count++] = new(b.X, a.Y);
                corners[count++] = b;
                corners[count++] = a;
                corners[count++] = b;
                corners[count++] = new(a.X, b.Y);
            }
        return count;
    }

    static void Prepare()
    {
        window = Gl.Window;
        program = Gl.Compile("shadows", vertex, fragment);
        (planeAt, stepAt, leftAt) = (Gl.Uniform(program, "plane"), Gl.Uniform(program, "blur"), Gl.Uniform(program, "left"));
        partsAt = Gl.Uniform(program, "parts");
        array = Gl.New(Gl.GenVertexArrays);
        buffer = Gl.New(Gl.GenBuffers);
        Gl.BindVertexArray(array);
        Gl.BindBuffer(Gl.ArrayBuffer, buffer);
        Gl.EnableAttribute(0);
        Gl.AttributePointer(0, 2, Gl.Float, 0, sizeof(Vector2), 0);
    }
}
