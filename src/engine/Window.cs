using System.Diagnostics;

namespace Engine;

static class Window
{
    internal static bool Closing => false;
    internal static bool Open(string title, int width, int height) => false;
    internal static bool? Watch() => null;
    internal static void WaitUntil(Stopwatch clock, double due) { }
    internal static void Show() { }
    internal static void Close() { }
}
