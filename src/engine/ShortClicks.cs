using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Sees the clicks that begin and end while one picture is drawn. The window only tells how the mouse is between two
/// pictures, and on a slow machine a click is shorter than that.</summary>
static class ShortClicks
{
    /// <summary>Milliseconds between two looks: nobody clicks faster.</summary>
    const int pause = 10;
    const uint leftButton = 1 << 8;

    static volatile bool seen;
    static Thread? watch;

    [DllImport("libX11.so.6")] static extern nint XDefaultRootWindow(nint screen);

    [DllImport("libX11.so.6")]
    static extern int XQueryPointer(nint screen, nint window, out nint root, out nint child, out int rootX, out int rootY,
        out int x, out int y, out uint buttons);

    /// <summary>Over a connection to the screen that nobody else uses.</summary>
    internal static void Watch(nint screen)
    {
        if (watch != null) return;
        watch = new(() =>
        {
            nint root = XDefaultRootWindow(screen);
            for (; ; Thread.Sleep(pause))
                if (XQueryPointer(screen, root, out _, out _, out _, out _, out _, out _, out uint buttons) != 0
                    && (buttons & leftButton) != 0) seen = true;
        })
        { IsBackground = true, Name = "clicks" };
        watch.Start();
    }

    /// <summary>Since somebody asked last.</summary>
    internal static bool Any()
    {
        bool any = seen;
        seen = false;
        return any;
    }
}
