using System.Runtime.InteropServices;

namespace Simulation;

public static partial class GameplayTuning
{
    /// <summary>Makes the destination equal to the source. Allocates only while it grows.</summary>
    internal static void CopyList<T>(List<T> destination, List<T> source)
    {
        CollectionsMarshal.SetCount(destination, source.Count);
        CollectionsMarshal.AsSpan(source).CopyTo(CollectionsMarshal.AsSpan(destination));
    }

    /// <summary>The destination is at least as long as the source.</summary>
    internal static void CopyRawArray(long[] destination, long[] source) => source.CopyTo(destination, 0);
}
