using System.Runtime.InteropServices;

namespace Simulation;

public static partial class GameplayTuning
{
    /// <summary>Makes `destination` equal to `source`. Only allocates when it has to grow.</summary>
    internal static void CopyList<T>(List<T> destination, List<T> source)
    {
        CollectionsMarshal.SetCount(destination, source.Count);
        CollectionsMarshal.AsSpan(source).CopyTo(CollectionsMarshal.AsSpan(destination));
    }

    /// <summary>`destination` must be at least as long as `source`.</summary>
    internal static void CopyRawArray(long[] destination, long[] source) => source.CopyTo(destination, 0);
}
