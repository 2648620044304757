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
        public int DeviceId, MaskLength;
        public uint* Mask;
    }

    [StructLayout(LayoutKind.Explicit, Size = 192)]
    struct XGenericEvent
    {
        [FieldOffset(0)] public int Type;
        [FieldOffset(36)] public int EventType;
        [FieldOffset(48)] public byte* Data;
    }

    /// <summary>Offset of the button number in `XGenericEvent.Data`, in bytes.</summary>
    const int buttonOffset = 56;

    [DllImport("libX11.so.6")] static extern nint XDefaultRootWindow(nint display);
    [DllImport("libX11.so.6")] static extern int XPending(nint display);
    [DllImport("libX11.so.6")] static extern int XNextEvent(nint display, out XGenericEvent next);
    [DllImport("libX11.so.6")] static extern int XGetEventData(nint display, ref XGenericEvent next);
    [DllImport("libX11.so.6")] static extern void XFreeEventData(nint display, ref XGenericEvent next);
    [DllImport("libXi.so.6")] static extern int XIQueryVersion(nint display, ref int major, ref int minor);
    [DllImport("libXi.so.6")] static extern int XISelectEvents(nint display, nint window, ref XIEventMask wanted, int count);

    static nint display;

    /// <summary>Starts to listen for clicks, on a display connection whose events nothing else reads.</summary>
    internal static void Start(nint ownDisplay)
    {
        try
        {
            int major = 2, minor = 2;
            if (XIQueryVersion(ownDisplay, ref major, ref minor) != 0) return;
            uint events = 1 << rawButtonPress;
            XIEventMask mask = new() { DeviceId = allMasterDevices, MaskLength = sizeof(uint), Mask = &events };
            if (XISelectEvents(ownDisplay, XDefaultRootWindow(ownDisplay), ref mask, 1) == 0) display = ownDisplay;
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
            if (next.Type != genericEvent || XGetEventData(display, ref next) == 0) continue;
            any |= next.EventType == rawButtonPress && *(int*)(next.Data + buttonOffset) == leftButton;
            XFreeEventData(display, ref next);
        }
        return any;
    }
}
