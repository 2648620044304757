using System.Drawing;
using Variant = Engine.ShaderFile.Variant;

namespace Engine;

/// <summary>Renders the image of each camera: what it sees, then the widgets in front of that.</summary>
static unsafe class Renderer
{
    static readonly Mesh skyBox = CreateSkyBox(), fullScreenQuad = new()
    {
        Vertices = [new(-1, -1, 0), new(1, -1, 0), new(1, 1, 0), new(-1, 1, 0)],
        Uvs = [new(0, 0), new(1, 0), new(1, 1), new(0, 1)],
        Triangles = [0, 1, 2, 0, 2, 3],
    };
    static readonly Material backdrop = new() { Shader = "Plain", TwoSided = true };
    static readonly List<Camera> cameras = [];

    internal static void Begin()
    {
        Batches.Begin();
        QuadBatch.Begin();
    }

    internal static void End()
    {
        Viewport.DropTarget();
        ShaderFile.DropPrograms();
    }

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
        Viewport viewport = new(camera);
        Matrix4x4 viewProjection = camera.ViewMatrix * camera.Projection;
        Lighting.Choose(camera);
        RenderQueue.Fill(camera, viewProjection * ZoomTo(camera.RenderedArea));
        // Textures start with their top row, OpenGL's render targets with the bottom one.
        if (camera.Target != null) viewProjection *= Matrix4x4.CreateScale(1, -1, 1);
        CameraView view = new(viewProjection, camera.Node.WorldPosition);

        bool hasShadows = Lighting.Sun is { Shadows: true } && Quality.Shadows != Shadows.None
            && RenderQueue.ShadowCasters.Count > 0;
        Batches.Clear();
        Range shadows = hasShadows ? Batches.Add(RenderQueue.ShadowCasters, Variant.Shadow) : default;
        Range opaque = Batches.Add(RenderQueue.Opaque), transparent = Batches.Add(RenderQueue.Transparent);
        Batches.Upload();

        viewport.Clear();
        Batches.SetView(view);
        Batches.DrawOpaque(opaque);
        if (hasShadows) PlanarShadows.Draw(shadows, view, viewport.Width, viewport.Height);
        DrawBackground(camera, viewport, view);
        Gl.Enable(Gl.Blend);
        Gl.BlendFunc(Gl.One, Gl.OneMinusSourceAlpha);
        Gl.DepthMask(0);
        Batches.SetView(view);
        Batches.Draw(transparent);
        Gl.BindVertexArray(0);
        QuadBatch.DrawWorld(camera, viewProjection);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
        Gl.Disable(Gl.ScissorTest);

        if (viewport.Target is not { } target) return;
        // An image that is rendered over several ticks is only shown once it is complete.
        if (camera.RenderedArea.Bottom == 1) target.Resolve();
        if (camera.Target != null) ApplyEffects(camera, target);
        else ShowInWindow(target, camera.View);
    }

    /// <summary>Returns a matrix that enlarges a part of the image to the whole view frustum, so that everything beside it is
    /// culled.</summary>
    static Matrix4x4 ZoomTo(RectangleF part) =>
        Matrix4x4.CreateTranslation(1 - part.Left - part.Right, part.Top + part.Bottom - 1, 0)
        * Matrix4x4.CreateScale(1 / part.Width, 1 / part.Height, 1);

    static void ShowInWindow(GpuTexture image, RectangleF part)
    {
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
        Gl.Viewport(Window.Left, Window.Bottom, App.Width, App.Height);
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFace);
        QuadBatch.DrawTarget(image, part);
    }

    /// <summary>Draws the backdrop or the sky where nothing else is.</summary>
    static void DrawBackground(Camera camera, in Viewport viewport, in CameraView view)
    {
        // Draws behind everything, however close the sides of the sky box are.
        Gl.DepthRange(1, 1);
        if (camera.Backdrop != null)
        {
            backdrop.Texture = camera.Backdrop;
            DrawFullScreen(backdrop, Matrix4x4.CreateScale(1, camera.Target == null ? -1 : 1, 1));
        }
        else if (camera.Sky is { } sky && GetHorizon(camera) is < 1 and var horizon)
        {
            viewport.SetScissor(horizon);
            Batches.SetView(view);
            Batches.Draw(skyBox, sky, Matrix4x4.CreateScale(camera.Far * 0.5f) * Matrix4x4.CreateTranslation(view.Eye));
            viewport.SetScissor();
        }
        Gl.DepthRange(0, 1);
    }

    static void DrawFullScreen(Material material, in Matrix4x4 transform)
    {
        Batches.SetView(new(Matrix4x4.Identity, default));
        Batches.Draw(fullScreenQuad, material, transform);
    }

    /// <summary>Applies the camera's post-processing effects. They alternate between two textures, and each reads the one that
    /// the effect before it has written.</summary>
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
        if (!isInBuffer) return;
        Gl.BindFramebuffer(Gl.ReadFramebuffer, buffer.Framebuffer);
        Gl.BindFramebuffer(Gl.DrawFramebuffer, image.FinishedFramebuffer);
        Gl.BlitFramebuffer(0, 0, image.Width, image.Height, 0, 0, image.Width, image.Height, Gl.ColorBit, Gl.Nearest);
    }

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
    internal static void SaveFrame(string file)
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
