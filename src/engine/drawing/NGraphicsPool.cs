namespace Engine;

/// <summary>Pool of buffers for multisampled render targets. Without a GPU, allocating such memory takes a tenth of a second,
/// which froze the menus whenever they first showed a player or another view of the stadium.</summary>
public static class NGraphicsPool
{
    const int capacity = 4;

    static readonly List<(uint Color, uint Depth, int Width, int Height, int Samples, int ContextId)> idle = [];

    /// <summary>Returns the smallest buffers that are large enough, or zeros if there are none.</summary>
    internal static (uint Color, uint Depth, int Width, int Height) Dequeue(int width, int height, int samples)
    {
        int found = -1;
        for (int i = 0; i < idle.Count; i++)
        {
            var buffers = idle[i];
            if (buffers.ContextId == Gl.ContextId && buffers.Samples == samples && buffers.Width >= width
                && buffers.Height >= height
                && (found < 0 || buffers.Width * buffers.Height < idle[found].Width * idle[found].Height)) found = i;
        }
        if (found < 0) return default;
        var (color, depth, bufferWidth, bufferHeight, _, _) = idle[found];
        idle.RemoveAt(found);
        return (color, depth, bufferWidth, bufferHeight);
    }

    internal static void Enqueue(uint color, uint depth, int width, int height, int samples, int contextId)
    {
        idle.Add((color, depth, width, height, samples, contextId));
        if (idle.Count > capacity) Free(0);
    }

    /// <summary>Frees all pooled buffers. Call this when no multisampled images are rendered for a while.</summary>
    public static void Clear()
    {
        while (idle.Count > 0) Free(idle.Count - 1);
    }

    static void Free(int index)
    {
        GpuTexture.ReleaseRenderbuffers(idle[index].Color, idle[index].Depth, idle[index].ContextId);
        idle.RemoveAt(index);
    }
}
