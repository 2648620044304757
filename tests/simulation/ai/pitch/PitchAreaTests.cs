/*
 * Checks how PitchAreaManager divides the pitch into numbered areas, sorts them into groups and
 * merges neighbours into one rectangle. Areas builds a new manager per call from the given pitch
 * size, so the tests share no state.
 */
namespace Simulation.Tests;

public class PitchAreaTests
{
    static PitchAreaManager Areas(long width = 1060000, long height = 660000)
    {
        var options = TestContent.Options() with { PitchWidth = width, PitchHeight = height };
        return new PitchAreaManager(options, new GameDefines(options));
    }

    [Theory]
    [InlineData(1060000, 660000)]
    [InlineData(600000, 400000)]
    public void EveryPointLiesInAnAreaOfItsHalfAndOppositePointsInOppositeAreas(long width, long height)
    {
        var areas = Areas(width, height);
        // The scan starts and ends 20000 outside the pitch, so points beyond the lines need a
        // valid area too.
        for (long x = -width / 2 - 20000; x <= width / 2 + 20000; x += 12345)
        {
            for (long y = -height / 2 - 20000; y <= height / 2 + 20000; y += 9876)
            {
                int id = areas.GetAreaIdAt(new(x, y, 0));
                Assert.InRange(id, x < 0 ? areas.areaCount / 2 + 1 : 1, x < 0 ? areas.areaCount : areas.areaCount / 2);
                // Turning a point around the centre maps area 1 to the last area. Points with x =
                // 0 stay in the lower half of the ids when turned, so the sum can't hold for them.
                if (x != 0) Assert.Equal(areas.areaCount + 1 - id, areas.GetAreaIdAt(new(-x, -y, 0)));
            }
        }
    }

    [Fact]
    public void AreaGroupsDependOnTheDefendedGoal()
    {
        var areas = Areas();
        int inTheirBox = areas.GetAreaIdAt(new(480000, 0, 0));
        Assert.True(areas.IsAreaInGroup(inTheirBox, -1, (int)PitchAreaGroup.AttackedHalf));
        Assert.True(areas.IsAreaInGroup(inTheirBox, 1, (int)PitchAreaGroup.OwnHalf));
        Assert.True(areas.IsAreaInGroup(inTheirBox, -1, (int)PitchAreaGroup.Forbidden));
        Assert.False(areas.IsAreaInGroup(areas.GetAreaIdAt(default), -1, (int)PitchAreaGroup.Forbidden));
        // An unknown group such as 77 contains nothing and must not throw.
        Assert.False(areas.IsAreaInGroup(1, -1, 77));
    }

    [Fact]
    public void AdjacentAreasMergeIntoOneRectangle()
    {
        var areas = Areas();
        var bounds = new long[4];
        areas.GetMergedAreaBounds([4, 3, 2], bounds);
        Assert.Equal([470000, -200000, 530000, 200000], bounds);
    }
}
