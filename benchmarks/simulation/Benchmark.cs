using System.Diagnostics;
using System.Runtime.CompilerServices;

namespace Benchmarks;

readonly record struct Measured(double Nanoseconds, long Bytes);

static class Benchmark
{
    const int rounds = 15;

    /// <summary>The best of several rounds: what disturbs a round only ever makes it slower. `work` carries out `times`
    /// operations and returns something made from all results, so that none can be left out.</summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    public static Measured Run(Func<int, long> work, int times)
    {
        // Long enough for the compiler to bring out its best version.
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
}
