using System.Runtime.InteropServices;

namespace Simulation;

/// <summary>Stable in-place sort: equal items keep their order, so that ties are resolved alike on every machine. Use it for all
/// sorting in a step, since the standard library guarantees neither. Allocates nothing.</summary>
static class StableSort
{
    const int ShortRun = 16;

    public static void Sort<T>(List<T> items) where T : IComparable<T> => Sort(items, Comparer<T>.Default);

    /// <summary>Sorts a list. Pass a static lambda, because one that captures variables is allocated on every call.</summary>
    public static void Sort<T>(List<T> items, Comparison<T> compare) => Sort(CollectionsMarshal.AsSpan(items), compare);

    public static void Sort<T, TComparer>(List<T> items, TComparer comparer) where TComparer : IComparer<T> =>
        Sort(CollectionsMarshal.AsSpan(items), comparer);

    public static void Sort<T>(Span<T> items, Comparison<T> compare) => Sort(items, new ByComparison<T>(compare));

    public static void Sort<T, TComparer>(Span<T> items, TComparer comparer) where TComparer : IComparer<T>
    {
        for (int start = 0; start < items.Length; start += ShortRun)
            InsertionSort(items[start..Math.Min(start + ShortRun, items.Length)], comparer);
        for (int size = ShortRun; size < items.Length; size *= 2)
            for (int start = 0; start + size < items.Length; start += 2 * size)
                MergeRuns(items[start..Math.Min(start + 2 * size, items.Length)], size, comparer);
    }

    static void InsertionSort<T, TComparer>(Span<T> items, TComparer comparer) where TComparer : IComparer<T>
    {
        for (int i = 1; i < items.Length; i++)
        {
            T item = items[i];
            int index = i;
            for (; index > 0 && comparer.Compare(items[index - 1], item) > 0; index--)
                items[index] = items[index - 1];
            items[index] = item;
        }
    }

    /// <summary>Merges two sorted runs that meet at `middle`: swaps the end of the left run with the part of the right run that
    /// belongs before it, which leaves two smaller pairs of runs to merge.</summary>
    static void MergeRuns<T, TComparer>(Span<T> items, int middle, TComparer comparer) where TComparer : IComparer<T>
    {
        if (middle == 0 || middle == items.Length || comparer.Compare(items[middle - 1], items[middle]) <= 0)
            return;
        if (items.Length == 2)
        {
            items.Reverse();
            return;
        }

        int left, right;
        if (middle > items.Length / 2)
        {
            left = middle / 2;
            right = middle + CountBefore(items[middle..], items[left], 0, comparer);
        }
        else
        {
            right = middle + (items.Length - middle) / 2;
            left = CountBefore(items[..middle], items[right], 1, comparer);
        }
        items[left..middle].Reverse();
        items[middle..right].Reverse();
        items[left..right].Reverse();

        int split = left + right - middle;
        MergeRuns(items[..split], left, comparer);
        MergeRuns(items[split..], middle - left, comparer);
    }

    /// <summary>Returns how many items in a sorted run are less than `item` (limit 0), or not greater than it (limit
    /// 1).</summary>
    static int CountBefore<T, TComparer>(Span<T> run, T item, int limit, TComparer comparer) where TComparer : IComparer<T>
    {
        int from = 0;
        int to = run.Length;
        while (from < to)
        {
            int half = (from + to) / 2;
            if (Math.Sign(comparer.Compare(run[half], item)) < limit)
                from = half + 1;
            else
                to = half;
        }
        return from;
    }

    readonly struct ByComparison<T>(Comparison<T> compare) : IComparer<T>
    {
        public int Compare(T? a, T? b) => compare(a!, b!);
    }
}
