using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>The characters printed on the user's keys. Raylib identifies keys by their position, and names them as on a US
/// keyboard. On systems other than Linux, these names are shown.</summary>
static class KeyboardLayout
{
    // Constants of X11 and of its keyboard extension.
    const uint coreKeyboard = 0x100, firstDeadKey = 0xfe50;

    [StructLayout(LayoutKind.Sequential, Size = 18)]
    struct XkbState { public byte Group; }

    [DllImport("libX11.so.6")] static extern int XkbGetState(nint display, uint device, out XkbState state);
    [DllImport("libX11.so.6")] static extern nuint XkbKeycodeToKeysym(nint display, byte key, int group, int level);

    /// <summary>Keys in the order of their X11 key codes, from `firstKeyCode` on. Digits are left out: they are printed on the
    /// same keys everywhere, even where they can only be typed with Shift.</summary>
    const string keys = "-=__QWERTYUIOP[]__ASDFGHJKL;'`_\\ZXCVBNM,./";
    const int firstKeyCode = 20;

    static nint display;
    /// <summary>Index of the active layout, for users who switch between several.</summary>
    static int group;

    internal static void Start(nint ownDisplay)
    {
        display = ownDisplay;
        Update();
    }

    /// <summary>Reads which layout is active. To be called often, because users can switch at any time.</summary>
    internal static void Update()
    {
        if (display != 0 && XkbGetState(display, coreKeyboard, out XkbState state) == 0) group = state.Group;
    }

    /// <summary>Returns the character printed on a key, in upper case. Keyboards for other scripts, such as Cyrillic, also have
    /// the letters of a US keyboard, which are returned instead.</summary>
    internal static char GetCharacter(KeyboardKey key)
    {
        int index = keys.IndexOf((char)key);
        if (display == 0 || index < 0) return (char)key;
        nuint symbol = XkbKeycodeToKeysym(display, (byte)(firstKeyCode + index), group, 0);
        return symbol switch
        {
            > ' ' and <= 'ÿ' => char.ToUpperInvariant((char)symbol),
            >= firstDeadKey and < firstDeadKey + 4 => "`´^~"[(int)(symbol - firstDeadKey)],
            _ => (char)key,
        };
    }
}
