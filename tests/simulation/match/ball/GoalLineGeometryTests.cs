namespace Simulation.Tests;

public class GoalLineGeometryTests
{
    [Fact]
    public void GoalsAreAtBothEndsOfAnyPitch()
    {
        var geometry = new GoalLineGeometry(1060000, 660000, 73201, 24400);
        Assert.Equal(new(-530000, -330000, 0), geometry.GetEndLine(-1).GetPoint(0));
        Assert.Equal(new(530000, 200000, 0), geometry.GetGoalLineProfile(1).GetPoint(1));
        Assert.Equal(new(300000, 200000, 0), new GoalLineGeometry(600000, 400000, 50000, 20000).GetEndLine(1).GetPoint(1));

        // Whether a path at this place leads into the goal. The two triangles of the goal mouth must have no gap between them.
        bool Enters(int side, long y, long z)
        {
            var path = new FixSegment(new(side * 520000, y, z), new(side * 540000, y, z));
            return geometry.GetGoalMouthTriangles(side).Any(triangle => triangle.IntersectSegment(path, out _));
        }
        foreach (int side in (int[])[-1, 1])
        {
            Assert.True(Enters(side, 0, 12000) && Enters(side, -36000, 500) && Enters(side, 36000, 24000));
            Assert.False(Enters(side, 37000, 12000) || Enters(side, 0, 25000));
        }
    }
}
