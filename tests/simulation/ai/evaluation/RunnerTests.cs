namespace Simulation.Tests;

public class RunnerTests
{
    /// <summary>The expected values come from a second implementation. If two machines got different ones, their online match
    /// would desync.</summary>
    [Theory]
    [InlineData(0, 0, 1000, 0, 0, 80000, true, -1, 3, 3)]               // already there
    [InlineData(0, 0, 10000, 0, 0, 80000, true, -1, 4, 350)]            // arrives while still accelerating
    [InlineData(60000, 0, 50000, 0, 0, 80000, true, -1, 405, 712)]      // running towards it
    [InlineData(-60000, 0, 50000, 0, 0, 80000, true, -1, 1635, 1376)]   // running away from it
    [InlineData(0, 50000, 30000, 0, 0, 80000, true, -1, 697, 831)]
    [InlineData(60000, 0, 30000, 0, 0, 80000, true, 300, 237, 820)]     // too late for the limit
    [InlineData(0, 0, 170000, 0, 0, 80000, true, -1, 3052, 2794)]
    [InlineData(0, 0, 170000, 0, 0, 80000, false, -1, 2632, 2832)]      // far away, only estimated
    [InlineData(35000, -12000, 20000, -3000, 8000, 91234, true, -1, 224, 400)]
    public void ReachTimesAreExact(long vx, long vy, long x, long y, long z, long topSpeed, bool longRange, int limit,
        int contact, int arrival) =>
        Assert.Equal(new ReachTimes(contact, arrival),
            DribbleEvaluator.EstimateInterceptTime(default, new(vx, vy, 0), new(x, y, z), topSpeed, longRange, limit));

    /// <summary>Players whose target is beyond `GetMaxReach` are skipped, so none of them may be able to reach it.</summary>
    [Fact]
    public void NobodyReachesPointsBeyondHisMaximumReach()
    {
        var random = new Random(3);
        for (int i = 0; i < 300000; i++)
        {
            double heading = random.NextDouble() * 7, speed = random.Next(100000);
            Runner runner = new(default, new((long)(Math.Cos(heading) * speed), (long)(Math.Sin(heading) * speed), 0),
                random.Next(50000, 110000));
            int time = random.Next(300) * 10;
            double to = random.NextDouble() * 7,
                distance = runner.GetMaxReach(time) + 2 + random.Next(random.Next(2) == 0 ? 100 : 100000);
            FixVector3 target = new((long)(Math.Cos(to) * distance), (long)(Math.Sin(to) * distance), 0);
            var times = runner.GetReachTimes(target, random.Next(2) == 0, time);
            Assert.True(times.contact > time && times.arrival > time,
                $"{runner.velocity} at {runner.topSpeed}: {target} in {time}: {times}");
        }
    }

    [Fact]
    public void PlayersWhoAreCertainlyLateAreLate()
    {
        var random = new Random(4);
        int lateCount = 0, detectedCount = 0;
        for (int i = 0; i < 300000; i++)
        {
            double heading = random.NextDouble() * 7, speed = random.Next(random.Next(3) == 0 ? 20000 : 100000);
            Runner runner = new(default, new((long)(Math.Cos(heading) * speed), (long)(Math.Sin(heading) * speed), 0),
                random.Next(50000, 110000));
            int time = random.Next(300) * 10;
            bool longRange = random.Next(2) == 0, touchCounts = random.Next(2) == 0;
            double to = random.NextDouble() * 7, distance = random.Next(random.Next(2) == 0 ? 30000 : 300000);
            FixVector3 target = new((long)(Math.Cos(to) * distance), (long)(Math.Sin(to) * distance), 0);
            var times = runner.GetReachTimes(target, longRange, time);
            bool isLate = times.arrival > time && (!touchCounts || times.contact > time);
            if (isLate) lateCount++;
            if (!runner.IsCertainlyLate(target, longRange, time, touchCounts)) continue;
            Assert.True(isLate, $"{runner.velocity} at {runner.topSpeed}: {target} in {time}: {times}");
            detectedCount++;
        }
        // The quick check has to find most of them, or it would not be worth its time.
        Assert.InRange(detectedCount, lateCount / 2, lateCount);
    }

    [Theory]
    [InlineData(0, 4, -12, 3)]
    [InlineData(0, 0, 5, 0)]
    [InlineData(1, 0, 1, -1)]
    [InlineData(1, -5, 6, 2)]
    [InlineData(1, 1, -2, 1)]
    public void SolvesForTheSmallestRootOfAtLeastOne(long a, long b, long c, int root) =>
        Assert.Equal(root, DribbleEvaluator.SolveSmallestRoot(a, b, c));
}
