using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Detects mouse clicks that begin and end between two frames. Raylib only reports the button's current state, and on a
/// slow machine a click is shorter than a frame; some touchpads always send such short ones.</summary>
static unsafe class ShortClicks
{
    // Constants of X11 and of its extension XInput 2.
    const int everyMouse = 1, ofAnExtension = 35, buttonDown = 15, leftButton = 1;

    struct Wanted
    {
        public int Devices, Length;
        public uint* Events;
    }

    [StructLayout(LayoutKind.Explicit, Size = 192)]
    struct Happened
    {
        [FieldOffset(0)] public int Kind;
        [FieldOffset(36)] public int What;
        [FieldOffset(48)] public byte* More;
    }

    /// <summary>Offset of the button number in `More`.</summary>
    const int button = 56;

    [DllImport("libX11.so.6")] static extern nint XDefaultRootWindow(nint screen);
    [DllImport("libX11.so.6")] static extern int XPending(nint screen);
    [DllImport("libX11.so.6")] static extern int XNextEvent(nint screen, out Happened next);
    [DllImport("libX11.so.6")] static extern int XGetEventData(nint screen, ref Happened next);
    [DllImport("libX11.so.6")] static extern void XFreeEventData(nint screen, ref Happened next);
    [DllImport("libXi.so.6")] static extern int XIQueryVersion(nint screen, ref int major, ref int minor);
    [DllImport("libXi.so.6")] static extern int XISelectEvents(nint screen, nint window, ref Wanted wanted, int count);

    static nint screen;

    /// <summary>Takes a display connection that nothing else uses.</summary>
    internal static void Watch(nint own)
    {
        try
        {
            int major = 2, minor = 2;
            if (XIQueryVersion(own, ref major, ref minor) != 0) return;
            uint events = 1 << buttonDown;
            Wanted wanted = new() { Devices = everyMouse, Length = sizeof(uint), Events = &events };
            if (XISelectEvents(own, XDefaultRootWindow(own), ref wanted, 1) == 0) screen = own;
        }
        // Without the extension, only clicks that last for a frame are noticed.
        catch (DllNotFoundException) { }
    }

    /// <summary>Whether the left button was pressed since the last call.</summary>
    internal static bool Any()
    {
        bool any = false;
        while (screen != 0 && XPending(screen) > 0)
        {
            XNextEvent(screen, out Happened next);
            if (next.Kind != ofAnExtension || XGetEventData(screen, ref next) == 0) continue;
            any |= next.What == buttonDown && *(int*)(next.More + button) == leftButton;
            XFreeEventData(screen, ref next);
        }
        return any;
    }
}
