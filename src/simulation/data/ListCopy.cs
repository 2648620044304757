using System.Runtime.InteropServices;

namespace Simulation;

static class ListCopy
{
    /// Makes the target equal to the source. Allocates only while the target grows.
    public static void CopyInto<T>(this List<T> source, List<T> target)
    {
        CollectionsMarshal.SetCount(target, source.Count);
        CollectionsMarshal.AsSpan(source).CopyTo(CollectionsMarshal.AsSpan(target));
    }
}
