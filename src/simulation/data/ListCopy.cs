using System.Runtime.InteropServices;

namespace Simulation;

static class ListCopy
{
    /// <summary>Makes the target equal to the source. Allocates only while the target grows.</summary>
    public static void CopyInto<T>(this List<T> source, List<T> target)
    {
        CollectionsMarshal.SetCount(target, source.Count);
        CollectionsMarshal.AsSpan(source).CopyTo(CollectionsMarshal.AsSpan(target));
    }
}
