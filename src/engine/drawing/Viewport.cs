using System.Drawing;

namespace Engine;

/// <summary>Where the image of a camera is rendered: into a texture, or into its part of the window.</summary>
readonly unsafe struct Viewport
{
    /// <summary>Render target for cameras that show their image in the window, if the scene has another resolution or is
    /// anti-aliased.</summary>
    static GpuTexture? sceneTarget;

    readonly Camera camera;

    internal Viewport(Camera camera)
    {
        this.camera = camera;
        float scale = camera.Target == null ? Math.Clamp(Quality.Scale, 0.5f, 2) : 1;
        Vector2 pixels = camera.Resolution * scale;
        Width = Math.Max(1, (int)pixels.X);
        Height = Math.Max(1, (int)pixels.Y);
        if (camera.Target is { } texture)
        {
            Target = texture.GetRenderTarget();
            return;
        }
        int samples = Math.Clamp(Quality.Multisampling, 0, Gl.SupportedSamples);
        if (scale == 1 && samples == 0) return;
        if (sceneTarget == null || sceneTarget.Width != Width || sceneTarget.Height != Height || sceneTarget.Samples != samples)
        {
            // While the user resizes the window, each frame needs another target. The garbage collector would free them too late.
            sceneTarget?.Release();
            sceneTarget = GpuTexture.CreateTarget(Width, Height, samples: samples);
        }
        Target = sceneTarget;
    }

    /// <summary>Drops the render target of the scene, which is lost with the window.</summary>
    internal static void DropTarget() => sceneTarget = null;

    /// <summary>The render target; `null`: the window itself.</summary>
    internal GpuTexture? Target { get; }
    internal int Width { get; }
    internal int Height { get; }

    /// <summary>Lower left corner of the viewport in its render target or the window, in pixels.</summary>
    (int Left, int Bottom) Corner => Target != null ? default : (Window.Left + (int)(camera.View.X * App.Width),
        Window.Bottom + App.Height - (int)(camera.View.Y * App.Height) - Height);

    /// <summary>Prepares for opaque models: binds the render target, and fills it with the background colour.</summary>
    internal void Clear()
    {
        Gl.ActiveTexture(Gl.Texture0);
        Gl.FrontFace(camera.Target == null ? Gl.Clockwise : Gl.CounterClockwise);
        Gl.BindFramebuffer(Gl.Framebuffer, Target?.Framebuffer ?? 0);
        var (left, bottom) = Corner;
        Gl.Viewport(left, bottom, Width, Height);
        Gl.Enable(Gl.ScissorTest);
        SetScissor();
        Gl.Enable(Gl.DepthTest);
        Gl.DepthFunc(Gl.LessOrEqual);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
        Color background = camera.Background;
        Gl.ClearColor(background.X * background.W, background.Y * background.W, background.Z * background.W, background.W);
        Gl.Clear(Gl.ColorBit | Gl.DepthBit);
    }

    /// <summary>Limits drawing to the camera's `RenderedArea`, and there to what is above this height, from 0 to 1.</summary>
    internal void SetScissor(float above = 0)
    {
        var (left, bottom) = Corner;
        RectangleF area = camera.RenderedArea;
        int from = (int)(area.Left * Width), to = (int)MathF.Ceiling(area.Right * Width);
        int top = (int)(area.Top * Height), end = (int)MathF.Ceiling(MathF.Min(area.Bottom, 1 - above) * Height);
        // Render targets are stored upside down in OpenGL.
        Gl.Scissor(left + from, bottom + (camera.Target == null ? Height - end : top), to - from, Math.Max(0, end - top));
    }
}
