using System.Runtime.InteropServices;

namespace Engine;

/// <summary>.NET's background compiler, which recompiles code that runs often. The script `play` raises the idle timeout of its
/// thread, so that the thread lives as long as the game.</summary>
static class BackgroundCompiler
{
    [DllImport("libc")] static extern int setpriority(int which, int who, int priority);

    /// <summary>Gives the compiler's thread the lowest priority: without a GPU all cores render, and a frame is late when one of
    /// them is shared.</summary>
    internal static void LowerPriority()
    {
        const int thread = 0, lowest = 19;
        if (!OperatingSystem.IsLinux()) return;
        foreach (string task in Directory.EnumerateDirectories("/proc/self/task"))
        {
            try
            {
                if (File.ReadAllText($"{task}/comm").StartsWith(".NET Tiered", StringComparison.Ordinal))
                    _ = setpriority(thread, int.Parse(Path.GetFileName(task)), lowest);
            }
            catch (IOException) { /* Another thread that has just ended. */ }
        }
    }
}
