namespace Engine;

/// <summary>A texture or render target on the GPU. Its finaliser releases the memory.</summary>
sealed unsafe class GpuTexture
{
    internal uint Id, Framebuffer, Depth, Color;
    internal int Width, Height, Samples;
    /// <summary>Whether a camera renders into the texture.</summary>
    internal bool IsRenderTarget;
    internal readonly int ContextId = Gl.ContextId;

    internal GpuTexture() => Id = Gl.New(Gl.GenTextures);

    /// <summary>Creates a render target with a depth buffer. With `samples` it is multisampled: `Resolve` must run before the
    /// texture is read.</summary>
    internal static GpuTexture CreateTarget(int width, int height, int samples = 0)
    {
        GpuTexture target = new() { Width = width, Height = height, Samples = samples, IsRenderTarget = true };
        Gl.BindTexture(Gl.Texture2D, target.Id);
        Gl.TexImage2D(Gl.Texture2D, 0, Gl.Rgba8, width, height, 0, Gl.Rgba, Gl.UnsignedByte, null);
        Gl.TexParameteri(Gl.Texture2D, Gl.MinFilter, Gl.Linear);
        Gl.TexParameteri(Gl.Texture2D, Gl.MagFilter, Gl.Linear);
        Gl.TexParameteri(Gl.Texture2D, Gl.WrapS, Gl.ClampToEdge);
        Gl.TexParameteri(Gl.Texture2D, Gl.WrapT, Gl.ClampToEdge);
        target.Framebuffer = Gl.New(Gl.GenFramebuffers);
        Gl.BindFramebuffer(Gl.Framebuffer, target.Framebuffer);
        (target.Color, target.Depth, target.bufferWidth, target.bufferHeight) = NGraphicsPool.Dequeue(width, height, samples);
        if (samples > 0)
        {
            if (target.Color == 0) target.Color = CreateRenderbuffer(Gl.Rgba8, width, height, samples);
            Gl.FramebufferRenderbuffer(Gl.Framebuffer, Gl.ColorAttachment, Gl.Renderbuffer, target.Color);
        }
        else Gl.FramebufferTexture2D(Gl.Framebuffer, Gl.ColorAttachment, Gl.Texture2D, target.Id, 0);
        if (target.Depth == 0) target.Depth = CreateRenderbuffer(Gl.Depth24Stencil8, width, height, samples);
        Gl.FramebufferRenderbuffer(Gl.Framebuffer, Gl.DepthStencilAttachment, Gl.Renderbuffer, target.Depth);
        if (Gl.CheckFramebufferStatus(Gl.Framebuffer) != Gl.FramebufferComplete)
            Log.WarnOnce("The GPU does not support this type of render target.");
        return target;
    }

    static uint CreateRenderbuffer(int format, int width, int height, int samples)
    {
        uint renderbuffer = Gl.New(Gl.GenRenderbuffers);
        Gl.BindRenderbuffer(Gl.Renderbuffer, renderbuffer);
        Gl.RenderbufferStorageMultisample(Gl.Renderbuffer, samples, format, width, height);
        return renderbuffer;
    }

    /// <summary>Releases the buffers that are only needed for rendering; the image stays.</summary>
    internal void RecycleBuffers()
    {
        if (Color != 0 && Depth != 0)
        {
            NGraphicsPool.Enqueue(Color, Depth, Math.Max(Width, bufferWidth), Math.Max(Height, bufferHeight), Samples, ContextId);
            Color = Depth = 0;
        }
        ReleaseBuffers();
    }

    internal static void ReleaseRenderbuffers(uint color, uint depth, int contextId)
    {
        Gl.Release(GlObjectKind.Renderbuffer, color, contextId);
        Gl.Release(GlObjectKind.Renderbuffer, depth, contextId);
    }

    void ReleaseBuffers()
    {
        Gl.Release(GlObjectKind.Framebuffer, Framebuffer, ContextId);
        Gl.Release(GlObjectKind.Framebuffer, resolveFramebuffer, ContextId);
        ReleaseRenderbuffers(Color, Depth, ContextId);
        Framebuffer = resolveFramebuffer = Depth = Color = 0;
    }

    uint resolveFramebuffer;
    /// <summary>Size of the renderbuffers: pooled ones may be larger than the image.</summary>
    int bufferWidth, bufferHeight;
    /// <summary>The framebuffer for drawing over the finished image.</summary>
    internal uint FinishedFramebuffer => Samples == 0 ? Framebuffer : resolveFramebuffer;

    /// <summary>Copies a multisampled image to the texture.</summary>
    internal void Resolve()
    {
        if (Samples == 0) return;
        if (resolveFramebuffer == 0)
        {
            resolveFramebuffer = Gl.New(Gl.GenFramebuffers);
            Gl.BindFramebuffer(Gl.Framebuffer, resolveFramebuffer);
            Gl.FramebufferTexture2D(Gl.Framebuffer, Gl.ColorAttachment, Gl.Texture2D, Id, 0);
        }
        Gl.BindFramebuffer(Gl.ReadFramebuffer, Framebuffer);
        Gl.BindFramebuffer(Gl.DrawFramebuffer, resolveFramebuffer);
        Gl.BlitFramebuffer(0, 0, Width, Height, 0, 0, Width, Height, Gl.ColorBit, Gl.Nearest);
    }

    ~GpuTexture() => ReleaseAll();

    /// <summary>Frees the memory now instead of on finalisation.</summary>
    internal void Release()
    {
        GC.SuppressFinalize(this);
        ReleaseAll();
    }

    void ReleaseAll()
    {
        Gl.Release(GlObjectKind.Texture, Id, ContextId);
        ReleaseBuffers();
    }
}
