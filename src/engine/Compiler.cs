using System.Runtime.InteropServices;

namespace Engine;

/// <summary>What runs often is compiled once more, by a thread of its own that lives as long as the game (`play` sees to
/// that).</summary>
static class Compiler
{
    [DllImport("libc")] static extern int setpriority(int ofWhat, int who, int priority);

    /// <summary>It takes only what pictures leave: without a graphics card every core draws them, and one that has to share is
    /// late.</summary>
    internal static void GiveWay()
    {
        const int thread = 0, last = 19;
        if (!OperatingSystem.IsLinux()) return;
        foreach (string task in Directory.EnumerateDirectories("/proc/self/task"))
        {
            try
            {
                if (File.ReadAllText($"{task}/comm").StartsWith(".NET Tiered", StringComparison.Ordinal))
                    _ = setpriority(thread, int.Parse(Path.GetFileName(task)), last);
            }
            catch (IOException) { /* Another thread that has just ended. */ }
        }
    }
}
