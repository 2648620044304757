using System.Collections.Concurrent;
using System.Runtime.CompilerServices;

namespace Simulation;

/// Stands in for a body that is still to be written: gives a neutral value and counts who asked.
/// The list must be empty before a match counts as football.
public static class Missing
{
    static readonly ConcurrentDictionary<string, int> calls = new();

    public static IReadOnlyDictionary<string, int> Calls => calls;

    public static T Value<T>([CallerFilePath] string file = "", [CallerMemberName] string member = "")
    {
        Body(file, member);
        return default!;
    }

    public static void Body([CallerFilePath] string file = "", [CallerMemberName] string member = "") =>
        calls.AddOrUpdate($"{Path.GetFileNameWithoutExtension(file)}.{member}", 1, static (_, count) => count + 1);
}
