/*
 * Exercises the containers, the history buffers, the stable sort and the record pool that the
 * simulation builds on. Where behaviour depends on long sequences, a plain collection is driven in
 * parallel and serves as the model: a list for the snapshot ring, LINQ's stable OrderBy for the
 * sort. The other tests use a handful of values and pin what happens at the borders: wrap-around,
 * a requested clear, equal keys, an unsigned time below zero and reuse of a released record.
 */
using System.Numerics;

namespace Simulation.Tests;

public class ContainerTests
{
    /// <summary>
    /// A class, so that the test can tell apart the identity of a slot and the step written into
    /// it.
    /// </summary>
    sealed class Copy
    {
        public int Step;
    }

    /// <summary>Compares the ring with a plain list. Order and objects must survive additions, removals at both ends, and growth
    /// while the ring has wrapped around.</summary>
    [Fact]
    public void SnapshotsStayInOrderWhileTheRingGrows()
    {
        var random = new SimRandom();
        var ring = new SnapshotRing<Copy>();
        var expected = new List<(Copy Slot, int Step)>();
        for (int step = 0; step < 5000; step++)
        {
            int operation = random.Next(0, 100);
            // An empty model forces a push, because there is nothing to drop. Otherwise values
            // below 55 push, 55 to 79 drop the oldest, 80 to 98 drop the newest and 99 clears, so
            // pushes outnumber drops and the ring keeps growing between clears.
            if (operation < 55 || expected.Count == 0)
            {
                Copy slot = ring.Push();
                // The ring reuses its objects, so a push must not return one that is still held.
                // Copy has no equality of its own, so this compares references.
                Assert.DoesNotContain(expected, held => held.Slot == slot);
                // The step goes into the object and also into the model's tuple. If a later push
                // overwrote a live slot, the two would differ in the loop below.
                slot.Step = step;
                expected.Add((slot, step));
            }
            else if (operation == 99)
            {
                ring.Clear();
                expected.Clear();
            }
            else
            {
                bool oldest = operation < 80;
                ring.Drop(oldest);
                expected.RemoveAt(oldest ? 0 : expected.Count - 1);
            }
            Assert.Equal(expected.Count, ring.GetCount());
            for (int i = 0; i < expected.Count; i++)
                Assert.Equal(expected[i], (ring.GetAt(i), ring.GetAt(i).Step));
            // Peek(true) is the oldest snapshot and Peek(false) the newest. The guard is needed
            // because expected[0] throws on an empty list.
            if (expected.Count > 0)
                Assert.Equal((expected[0].Step, expected[^1].Step), (ring.Peek(true).Step, ring.Peek(false).Step));
        }
    }

    static int[] Values(CircularBuffer<int> buffer) => [.. Enumerable.Range(0, buffer.Count()).Select(buffer.GetValue)];

    [Fact]
    public void BuffersKeepTheLastValues()
    {
        var buffer = new CircularBuffer<int>(3);
        buffer.Add(1);
        buffer.Add(2);
        Assert.False(buffer.IsFull());
        // Two values are stored, so index 2 is out of range although the capacity is 3.
        Assert.Throws<IndexOutOfRangeException>(() => buffer.GetValue(2));
        buffer.Add(3);
        Assert.True(buffer.IsFull());
        buffer.Add(4);
        Assert.Equal([2, 3, 4], Values(buffer));

        // The flag has no effect until the next Add, which first empties the buffer and then
        // stores its value, so 5 is alone.
        buffer.clearOnNextAdd = true;
        buffer.Add(5);
        Assert.Equal([5], Values(buffer));
    }

    /// <summary>
    /// Keeps the time and ignores the rest. Clear sets it to 0, and as the test records times from
    /// 1 upwards, a 0 read back means a cleared slot.
    /// </summary>
    sealed class Sample : ITransformSample<string>
    {
        public ulong Time;
        public void Set(ulong time, Vector3 position, Quaternion rotation, string? tag) => Time = time;
        public void Clear() => Time = 0;
    }

    [Fact]
    public void TracksOverwriteTheirOldestSamples()
    {
        var track = new CircularBufferList<Sample, string>(4);
        // Reads all four slots, however many are filled, so that cleared ones show up as 0.
        ulong[] Times() => [.. Enumerable.Range(0, 4).Select(i => track.GetValue(i).Time)];
        void Record(ulong from, ulong to)
        {
            for (ulong time = from; time <= to; time++)
                track.Add(time, default, default, null);
        }

        Record(1, 4);
        // The write index may stand at 4, one past the last slot. Only the fifth sample wraps: it
        // overwrites slot 0, leaves the index at 1 and makes the track full.
        Assert.Equal((4, false), (track.WriteIndex(), track.IsFull()));
        Record(5, 5);
        Assert.Equal((1, true), (track.WriteIndex(), track.IsFull()));
        Assert.Equal([2, 3, 4, 5], Times());
        Record(6, 8);
        Assert.Equal([5, 6, 7, 8], Times());

        track.clearOnNextAdd = true;
        Record(9, 9);
        Assert.Equal((1, false), (track.WriteIndex(), track.IsFull()));
        Assert.Equal([9, 0, 0, 0], Times());
    }

    [Theory]
    [InlineData(90, 0, 0)]
    [InlineData(100, 0, 0)]
    [InlineData(105, 0, 5000)]
    [InlineData(115, 10, 5000)]
    [InlineData(113, 0, 13000)]
    [InlineData(200, 0, 20000)]
    [InlineData(50, 80, 0)]
    public void TheBallsPositionIsInterpolatedBetweenSteps(ulong time, ulong delay, long x)
    {
        var history = new BallPositionHistory();
        Assert.Equal(FixVector3.Zero, history.GetValue(time, delay));
        history.Add(new FixVector3(-7, 0, 0), 90);
        // With a single sample, its position is returned for any time, even one before or after
        // it.
        Assert.Equal(-7, history.GetValue(time, delay).x);
        history.Add(FixVector3.Zero, 100);
        history.Add(FixVector3.UnitX, 110);
        // A second sample for time 110 must not show. If One were used, y and z at time 113 would
        // not be 0.
        history.Add(FixVector3.One, 110);
        history.Add(FixVector3.UnitX * 2, 120);
        // Time 115 with delay 10 means 105, half-way between 0 at 100 and 10000 at 110, hence
        // 5000. Times past the newest sample hold its 20000. For 50 with delay 80 the unsigned
        // difference would wrap to a huge time and give 20000 too, but 0 is required.
        Assert.Equal(new FixVector3(x, 0, 0), history.GetValue(time, delay));
    }

    [Theory]
    [InlineData(2)]
    [InlineData(16)]
    [InlineData(33)]
    [InlineData(500)]
    public void SortingKeepsTheOrderOfEqualItems(int count)
    {
        var random = new SimRandom();
        // One key makes all items equal; each further pass triples the number of keys, so ties
        // become rarer.
        for (int keyCount = 1; keyCount < 2 * count; keyCount *= 3)
        {
            var items = new List<(int Key, int Index)>();
            for (int i = 0; i < count; i++)
                items.Add((random.Next(0, keyCount), i));
            (int, int)[] expected = [.. items.OrderBy(item => item.Key)];
            StableSort.Sort(items, static (a, b) => a.Key - b.Key);
            Assert.Equal(expected, items);
        }
    }

    [Fact]
    public void TheBestPositionComesFirst()
    {
        var candidates = new List<CandidatePositionScore>();
        foreach (int total in (int[])[1, 3, 2, 3])
            candidates.Add(new() { index = candidates.Count, total = total });
        StableSort.Sort(candidates);
        // The highest total comes first. Indexes 1 and 3 tie at 3 and keep the order in which they
        // were added, followed by index 2 with 2 and index 0 with 1.
        Assert.Equal([1, 3, 2, 0], candidates.Select(candidate => candidate.index));
    }

    [Fact]
    public void APoolHandsOutTheOldestFreeRecordAndNeverOneInUse()
    {
        var pool = new PooledList<TimedRecord>();
        var first = pool.Acquire();
        var second = pool.Acquire();
        Assert.NotSame(first, second);
        second.scaleMode = 1;
        // Reset is what gives a record back: the next Acquire returns this same object, with its
        // scaleMode at 0 again.
        second.Reset();
        Assert.Same(second, pool.Acquire());
        Assert.Equal(0, second.scaleMode);
        // After Clear the pool no longer knows its former records, so resetting one of them must
        // not bring it back into circulation.
        pool.Clear();
        first.Reset();
        Assert.NotSame(first, pool.Acquire());
    }
}
