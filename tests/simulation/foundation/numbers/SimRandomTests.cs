namespace Simulation.Tests;

public class SimRandomTests
{
    [Fact]
    public void ReturnsTheExpectedSequence()
    {
        var random = new SimRandom();
        var drawn = new List<(int, uint)>();
        for (int i = 0; i < 5; i++)
            drawn.Add((random.Next(0, 100), random.GetState()));
        Assert.Equal([(36, 1570375990u), (38, 1652531270), (83, 3591956679), (95, 4107684816), (63, 2708357338)], drawn);

        random.SetState(0);
        Assert.Equal(5, random.Next(5, 5));
        Assert.Equal(0x67B2772Fu, random.GetState());
    }

    [Fact]
    public void LongNumbersUseTwoStatesHighHalfFirst()
    {
        var random = new SimRandom();
        Assert.Equal((long)((1570375990UL << 32 | 1652531270) % 1000) - 500, random.RandomLong(-500, 500));
        Assert.Equal(1652531270u, random.GetState());
        Assert.Throws<ArgumentOutOfRangeException>(() => random.Random(1, 1));
    }

    [Fact]
    public void FractionsAreMultiplesOfOneTenThousandth()
    {
        var random = new SimRandom();
        SFix expected = new((int)(1570375990L * 10000 / uint.MaxValue), 10000);
        Assert.Equal(expected, random.RandomFixRange(0, 1));
    }
}
