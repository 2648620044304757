using System.Drawing;
using Variant = Engine.ShaderFile.Variant;

namespace Engine;

/// <summary>Draws what the cameras see. Equal models are drawn in one call, with their transforms, colours and bones in one
/// table. This file renders the image of a camera, step by step; the others contain culling and sorting, instanced drawing
/// (batches), and planar shadows.</summary>
static unsafe partial class Renderer
{
    static readonly List<(Mesh Mesh, Matrix4x4 Transform, Material Material, int Layer)> singleDraws = [];
    static readonly Mesh skyBox = CreateSkyBox(), fullScreenQuad = new()
    {
        Vertices = [new(-1, -1, 0), new(1, -1, 0), new(1, 1, 0), new(-1, 1, 0)],
        Uvs = [new(0, 0), new(1, 0), new(1, 1), new(0, 1)],
        Triangles = [0, 1, 2, 0, 2, 3],
    };
    static readonly Material backdrop = new() { Shader = "Plain", TwoSided = true };
    static long viewId;
    static GpuTexture? sceneTarget;
    static Light? sun;
    /// <summary>Default light, for scenes without one.</summary>
    static readonly Light defaultLight = new();
    static Vector3 toSun = Vector3.UnitY, extraLight;

    internal static void Begin()
    {
        tableBuffer = Gl.New(Gl.GenBuffers);
        tableTexture = Gl.New(Gl.GenTextures);
        Gl.BindBuffer(Gl.TextureBuffer, tableBuffer);
        Gl.BufferData(Gl.TextureBuffer, 16, null, Gl.StreamDraw);
        Gl.ActiveTexture(Gl.Texture0 + 1);
        Gl.BindTexture(Gl.TextureBuffer, tableTexture);
        Gl.TexBuffer(Gl.TextureBuffer, Gl.Rgba32F, tableBuffer);
        Gl.ActiveTexture(Gl.Texture0);
        QuadBatch.Begin();
    }

    internal static void End()
    {
        sceneTarget = null;
        currentProgram = null;
        ShaderFile.DropPrograms();
    }

    internal static void DrawOnce(Mesh mesh, Matrix4x4 transform, Material material, int layer) =>
        singleDraws.Add((mesh, transform, material, layer));

    /// <summary>Drops what was drawn for one tick only.</summary>
    internal static void ClearSingleDraws() => singleDraws.Clear();

    static readonly List<Camera> cameras = [];

    internal static void Draw()
    {
        Gl.DeleteReleased();
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
        Gl.Viewport(Window.Left, Window.Bottom, App.Width, App.Height);
        Gl.Disable(Gl.ScissorTest);
        Gl.ClearColor(0, 0, 0, 1);
        // A camera that fills the window clears it itself.
        if (Window.Left > 0 || Camera.Main is not { } main || main.View != new RectangleF(0, 0, 1, 1))
            Gl.Clear(Gl.ColorBit | Gl.DepthBit);
        cameras.Clear();
        cameras.AddRange(Camera.All);
        cameras.Sort(Camera.CompareOrder);
        foreach (Camera camera in cameras) Draw(camera);
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
        Gl.Viewport(Window.Left, Window.Bottom, App.Width, App.Height);
        QuadBatch.DrawCanvases();
    }

    static void Draw(Camera camera)
    {
        if (camera.RenderedArea.IsEmpty) return;
        Vector2 pixels = camera.Resolution;
        int width = Math.Max(1, (int)pixels.X), height = Math.Max(1, (int)pixels.Y);
        Matrix4x4 viewProjection = camera.ViewMatrix * camera.Projection;
        GpuTexture? target = GetTarget(camera, ref width, ref height);
        ChooseLights(camera);
        CollectVisible(camera, viewProjection * ZoomTo(camera.RenderedArea));
        // Textures start with their top row, OpenGL's render targets with the bottom one.
        if (camera.Target != null) viewProjection *= Matrix4x4.CreateScale(1, -1, 1);
        batches.Clear();
        usedRows = 0;
        bool shadows = sun is { Shadows: true } && Quality.Shadows != Shadows.None && shadowCasters.Count > 0;
        if (shadows) BuildBatches(shadowCasters, Variant.Shadow);
        int shadowBatches = batches.Count;
        BuildBatches(opaque, Variant.None);
        int solidBatches = batches.Count;
        BuildBatches(transparent, Variant.None);
        UploadTable();

        Gl.ActiveTexture(Gl.Texture0);
        Gl.FrontFace(camera.Target == null ? Gl.Clockwise : Gl.CounterClockwise);
        View cameraView = new(viewProjection, camera.Node.WorldPosition);
        BindTarget(camera, target, width, height);
        Clear(camera);
        viewId++;
        DrawSolid(shadowBatches, solidBatches, cameraView);
        if (shadows) DrawShadows(cameraView, width, height, shadowBatches);
        if (camera.Backdrop != null) DrawBackdrop(camera);
        else if (camera.Sky is { } sky && GetHorizon(camera) is < 1 and var horizon)
        {
            SetScissor(camera, target, width, height, horizon);
            DrawSky(sky, camera, cameraView);
            SetScissor(camera, target, width, height);
        }
        Gl.Enable(Gl.Blend);
        Gl.BlendFunc(Gl.One, Gl.OneMinusSourceAlpha);
        Gl.DepthMask(0);
        for (int i = solidBatches; i < batches.Count; i++) Draw(batches[i], cameraView);
        Gl.BindVertexArray(0);
        QuadBatch.DrawWorld(camera, viewProjection);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
        Gl.Disable(Gl.ScissorTest);
        currentProgram = null;

        // An image that is rendered over several ticks is only shown once it is complete.
        if (camera.RenderedArea.Bottom == 1) target?.Resolve();
        if (camera.Target != null && target != null) ApplyEffects(camera, target);
        if (target != sceneTarget || target == null) return;
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
        Gl.Viewport(Window.Left, Window.Bottom, App.Width, App.Height);
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFace);
        QuadBatch.Show(target, camera.View);
    }

    /// <summary>Enlarges this part of the image to the whole view frustum, so that everything beside it is culled.</summary>
    static Matrix4x4 ZoomTo(RectangleF part) =>
        Matrix4x4.CreateTranslation(1 - part.Left - part.Right, part.Top + part.Bottom - 1, 0)
        * Matrix4x4.CreateScale(1 / part.Width, 1 / part.Height, 1);

    /// <summary>Returns a camera's render target, and sets its size; `null`: the window itself.</summary>
    static GpuTexture? GetTarget(Camera camera, ref int width, ref int height)
    {
        if (camera.Target is { } texture) return texture.GetRenderTarget();
        float scale = Math.Clamp(Quality.Scale, 0.5f, 2);
        int samples = Math.Clamp(Quality.Multisampling, 0, Gl.SupportedSamples);
        if (scale == 1 && samples == 0) return null;
        (width, height) = ((int)(width * scale), (int)(height * scale));
        if (sceneTarget == null || sceneTarget.Width != width || sceneTarget.Height != height || sceneTarget.Samples != samples)
            sceneTarget = GpuTexture.CreateTarget(width, height, samples: samples);
        return sceneTarget;
    }

    static void ChooseLights(Camera camera)
    {
        // The portrait of a player has its own light, which must not light the rest of the world.
        Node root = camera.Only ?? App.Scene;
        sun = Light.All.Find(light => (light.Layers & camera.Layers) != 0 && light.Node.IsSameOrBelow(root));
        sun ??= Light.All.Find(light => (light.Layers & camera.Layers) != 0);
        // Each further light makes everything slightly brighter.
        extraLight = default;
        if (camera.Only == null)
            foreach (Light light in Light.All)
                if (light != sun && (light.Layers & camera.Layers) != 0 && light.Node.IsSameOrBelow(root))
                    extraLight += Rgb(light.Color) * 0.4f;
        toSun = sun == null ? Vector3.Normalize(new(0.3f, 0.8f, -0.4f)) : -sun.Node.Forward;
    }

    /// <summary>Binds the camera's render target.</summary>
    static void BindTarget(Camera camera, GpuTexture? target, int width, int height)
    {
        Gl.BindFramebuffer(Gl.Framebuffer, target?.Framebuffer ?? 0);
        var (left, bottom) = GetCorner(camera, target, height);
        Gl.Viewport(left, bottom, width, height);
        Gl.Enable(Gl.ScissorTest);
        SetScissor(camera, target, width, height);
        Gl.Enable(Gl.DepthTest);
        Gl.DepthFunc(Gl.LessOrEqual);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
    }

    static (int Left, int Bottom) GetCorner(Camera camera, GpuTexture? target, int height) => target != null ? default :
        (Window.Left + (int)(camera.View.X * App.Width), Window.Bottom + App.Height - (int)(camera.View.Y * App.Height) - height);

    /// <summary>Limits drawing to the camera's `Drawn` area, and there to what is above this height, from 0 to 1.</summary>
    static void SetScissor(Camera camera, GpuTexture? target, int width, int height, float above = 0)
    {
        var (left, bottom) = GetCorner(camera, target, height);
        RectangleF part = camera.RenderedArea;
        int from = (int)(part.Left * width), to = (int)MathF.Ceiling(part.Right * width), top = (int)(part.Top * height),
            end = (int)MathF.Ceiling(MathF.Min(part.Bottom, 1 - above) * height);
        // Render targets are stored upside down in OpenGL.
        Gl.Scissor(left + from, bottom + (camera.Target == null ? height - end : top), to - from, Math.Max(0, end - top));
    }

    static void Clear(Camera camera)
    {
        Color background = camera.Background;
        Gl.ClearColor(background.X * background.W, background.Y * background.W, background.Z * background.W, background.W);
        Gl.Clear(Gl.ColorBit | Gl.DepthBit);
    }

    /// <summary>Draws opaque models, with a flush from time to time: a software renderer sets up triangles on one thread and
    /// fills them on others. The first flush gives them the pitch, which covers a large area with few triangles. Later ones give
    /// them so many at a time that they are busy while the next are set up.</summary>
    static void DrawSolid(int from, int to, in View cameraView)
    {
        const int trianglesPerFlush = 12000;
        int unflushed = trianglesPerFlush;
        for (int i = from; i < to; i++)
        {
            Draw(batches[i], cameraView);
            unflushed += batches[i].First.Mesh.Triangles.Length / 3 * batches[i].Count;
            if (unflushed < trianglesPerFlush) continue;
            Gl.Flush();
            unflushed = 0;
        }
    }

    /// <summary>Draws the sky box behind everything, however close its sides are.</summary>
    static void DrawSky(Material sky, Camera camera, in View cameraView)
    {
        Gl.DepthRange(1, 1);
        Draw(new Batch
        {
            First = new()
            {
                Mesh = skyBox, Material = sky, File = ShaderFile.Find(sky.Shader), MeshId = -1, Part = -1,
                Transform = Matrix4x4.CreateScale(camera.Far * 0.5f) * Matrix4x4.CreateTranslation(camera.Node.WorldPosition),
            },
            Count = 1, Row = -1,
        }, cameraView);
        Gl.DepthRange(0, 1);
    }

    static void DrawBackdrop(Camera camera)
    {
        backdrop.Texture = camera.Backdrop;
        Gl.DepthRange(1, 1);
        DrawFullScreen(backdrop, Matrix4x4.CreateScale(1, camera.Target == null ? -1 : 1, 1));
        Gl.DepthRange(0, 1);
    }

    /// <summary>Draws a full-screen quad.</summary>
    static void DrawFullScreen(Material material, in Matrix4x4 transform)
    {
        viewId++;
        Draw(new Batch
        {
            First = new()
            {
                Mesh = fullScreenQuad, Material = material, File = ShaderFile.Find(material.Shader), Part = -1,
                Transform = transform,
            }, Count = 1, Row = -1,
        }, new(Matrix4x4.Identity, default));
        viewId++;
    }

    /// <summary>Post-processing: the effects read from one texture and write to the other, in turn.</summary>
    static void ApplyEffects(Camera camera, GpuTexture image)
    {
        if (camera.Effects.Length == 0) return;
        camera.EffectBuffer ??= new(image.Width, image.Height) { Repeats = false, HasMipmaps = false };
        camera.EffectBuffer.Resize(image.Width, image.Height);
        GpuTexture buffer = camera.EffectBuffer.GetRenderTarget();
        Gl.Disable(Gl.DepthTest);
        bool isInBuffer = false;
        foreach (Material effect in camera.Effects)
        {
            Gl.BindFramebuffer(Gl.Framebuffer, isInBuffer ? image.FinishedFramebuffer : buffer.Framebuffer);
            effect.Texture = isInBuffer ? camera.EffectBuffer : camera.Target;
            DrawFullScreen(effect, Matrix4x4.Identity);
            isInBuffer = !isInBuffer;
        }
        Gl.BindVertexArray(0);
        currentProgram = null;
        if (!isInBuffer) return;
        Gl.BindFramebuffer(Gl.ReadFramebuffer, buffer.Framebuffer);
        Gl.BindFramebuffer(Gl.DrawFramebuffer, image.FinishedFramebuffer);
        Gl.BlitFramebuffer(0, 0, image.Width, image.Height, 0, 0, image.Width, image.Height, Gl.ColorBit, Gl.Nearest);
    }

    readonly record struct View(Matrix4x4 ViewProjection, Vector3 Eye);

    /// <summary>Returns how far up in the image the sky begins, from 0 to 1. Drawing the sky costs as much as all players
    /// together, even where something hides it, and cameras that look down on the ground do not need it.</summary>
    static float GetHorizon(Camera camera)
    {
        if (camera.Height > 0) return 0;
        Quaternion rotation = camera.Node.WorldRotation;
        float up = GetRise(Vector3.UnitY) / camera.Projection.M22,
            sideways = MathF.Abs(GetRise(Vector3.UnitX)) / camera.Projection.M11;
        if (up <= 0) return 0;
        // Nothing is drawn beyond the far plane, so the sky shows there, too.
        float highest = -camera.Node.WorldPosition.Y / camera.Far - GetRise(Vector3.UnitZ) - sideways;
        return Math.Clamp((highest / up + 1) / 2, 0, 1);

        float GetRise(Vector3 direction) => Vector3.Transform(direction, rotation).Y;
    }

    static Mesh CreateSkyBox()
    {
        Vector3[] points =
            [.. Enumerable.Range(0, 8).Select(i => new Vector3((i & 1) * 2 - 1, (i >> 1 & 1) * 2 - 1, (i >> 2) * 2 - 1))];
        int[] triangles = [0, 1, 3, 0, 3, 2, 4, 6, 7, 4, 7, 5, 0, 2, 6, 0, 6, 4, 1, 5, 7, 1, 7, 3, 0, 4, 5, 0, 5, 1, 2, 3, 7,
            2, 7, 6];
        // The faces point inwards.
        for (int i = 0; i < triangles.Length; i += 3)
        {
            Vector3 a = points[triangles[i]], b = points[triangles[i + 1]], c = points[triangles[i + 2]];
            if (Vector3.Dot(Vector3.Cross(b - a, c - a), a + b + c) > 0)
                (triangles[i + 1], triangles[i + 2]) = (triangles[i + 2], triangles[i + 1]);
        }
        return new() { Vertices = points, Triangles = triangles };
    }

    /// <summary>Saves the window's last frame, before it is presented.</summary>
    internal static void Save(string file)
    {
        int width = Window.Width, height = Window.Height;
        Texture image = new(width, height);
        byte[] rows = new byte[width * height * 4];
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
        Gl.PixelStorei(Gl.PackAlignment, 1);
        fixed (byte* start = rows) Gl.ReadPixels(0, 0, width, height, Gl.Rgba, Gl.UnsignedByte, start);
        for (int y = 0; y < height; y++)
            rows.AsSpan((height - 1 - y) * width * 4, width * 4).CopyTo(image.Pixels.AsSpan(y * width * 4));
        for (int i = 3; i < rows.Length; i += 4) image.Pixels[i] = 255;
        image.Save(file);
    }
}
