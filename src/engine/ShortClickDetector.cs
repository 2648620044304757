using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Detects mouse clicks that begin and end between two frames. Raylib only reports the button's current state, and on a
/// slow machine a click is shorter than a frame; some touchpads always send such short ones.</summary>
static unsafe class ShortClickDetector
{
    // Constants of X11 and of its extension XInput 2.
    const int allMasterDevices = 1, genericEvent = 35, rawButtonPress = 15, leftButton = 1;

    struct XIEventMask
    {
        public int DeviceId, Length;
        public uint* Events;
    }

    [StructLayout(LayoutKind.Explicit, Size = 192)]
    struct XGenericEvent
    {
        [FieldOffset(0)] public int Kind;
        [FieldOffset(36)] public int What;
        [FieldOffset(48)] public byte* More;
    }

    /// <summary>Offset of the button number in `More`.</summary>
    const int buttonOffset = 56;

    [DllImport("libX11.so.6")] static extern nint XDefaultRootWindow(nint screen);
    [DllImport("libX11.so.6")] static extern int XPending(nint screen);
    [DllImport("libX11.so.6")] static extern int XNextEvent(nint screen, out XGenericEvent next);
    [DllImport("libX11.so.6")] static extern int XGetEventData(nint screen, ref XGenericEvent next);
    [DllImport("libX11.so.6")] static extern void XFreeEventData(nint screen, ref XGenericEvent next);
    [DllImport("libXi.so.6")] static extern int XIQueryVersion(nint screen, ref int major, ref int minor);
    [DllImport("libXi.so.6")] static extern int XISelectEvents(nint screen, nint window, ref XIEventMask wanted, int count);

    static nint display;

    /// <summary>Takes a display connection that nothing else uses.</summary>
    internal static void Start(nint ownDisplay)
    {
        try
        {
            int major = 2, minor = 2;
            if (XIQueryVersion(ownDisplay, ref major, ref minor) != 0) return;
            uint events = 1 << rawButtonPress;
            XIEventMask wanted = new() { DeviceId = allMasterDevices, Length = sizeof(uint), Events = &events };
            if (XISelectEvents(ownDisplay, XDefaultRootWindow(ownDisplay), ref wanted, 1) == 0) display = ownDisplay;
        }
        // Without the extension, only clicks that last for a frame are noticed.
        catch (DllNotFoundException) { }
    }

    /// <summary>Whether the left button was pressed since the last call.</summary>
    internal static bool WasPressed()
    {
        bool any = false;
        while (display != 0 && XPending(display) > 0)
        {
            XNextEvent(display, out XGenericEvent next);
            if (next.Kind != genericEvent || XGetEventData(display, ref next) == 0) continue;
            any |= next.What == rawButtonPress && *(int*)(next.More + buttonOffset) == leftButton;
            XFreeEventData(display, ref next);
        }
        return any;
    }
}
