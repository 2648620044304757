using System.Diagnostics;
using System.Runtime.CompilerServices;

namespace Benchmarks;

readonly record struct Measurement(double Nanoseconds, long Bytes);

static class Benchmark
{
    const int rounds = 15;

    /// <summary>Returns the best of several rounds, because disturbances only ever make a round slower. `work` runs `times`
    /// operations and returns a value that depends on all of their results, so that the compiler cannot leave any out.</summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    public static Measurement Run(Func<int, long> work, int times)
    {
        // Warm up until the JIT compiler has fully optimised the code.
        long warm = Stopwatch.GetTimestamp();
        while (Stopwatch.GetElapsedTime(warm).TotalMilliseconds < 300)
            sink += work(times);

        TimeSpan best = TimeSpan.MaxValue;
        long bytes = GC.GetAllocatedBytesForCurrentThread();
        for (int round = 0; round < rounds; round++)
        {
            long start = Stopwatch.GetTimestamp();
            sink += work(times);
            TimeSpan elapsed = Stopwatch.GetElapsedTime(start);
            if (elapsed < best)
                best = elapsed;
        }
        return new(best.TotalNanoseconds / times, GC.GetAllocatedBytesForCurrentThread() - bytes);
    }

    static long sink;

    /// <summary>Sorts the values and returns their median, or 0 if there are none.</summary>
    public static double Median(double[] values)
    {
        Array.Sort(values);
        return values.Length == 0 ? 0 : values[values.Length / 2];
    }
}
