namespace Simulation;

/// <summary>Lines and planes at both ends of the pitch that the ball's way is tested against. Side -1 is the goal at negative x.
/// Built once for a match: its pitch never changes size.</summary>
public sealed class GoalGeometry
{
    /// <summary>The net side of the line, where a ball is in for certain.</summary>
    public const long BehindLine = 2 * GameDefines.kLineHalfWL;
    const long ProfileHeight = 200000;

    readonly FixSegment[] endLines = new FixSegment[2];
    readonly FixSegment[] goalLineProfiles = new FixSegment[2];
    readonly FixTriangle[][] goalMouths = new FixTriangle[2][];

    public GoalGeometry(long pitchWidth, long pitchHeight, long goalWidth, long goalHeight)
    {
        for (int i = 0; i < 2; i++)
        {
            int side = i == 0 ? -1 : 1;
            long x = side * (pitchWidth / 2);
            endLines[i] = new FixSegment(new(x, -pitchHeight / 2, 0), new(x, pitchHeight / 2, 0));
            goalLineProfiles[i] = new FixSegment(new(x, 0, 0), new(x, ProfileHeight, 0));
            goalMouths[i] = GoalMouth(side, x + side * BehindLine, goalWidth / 2, goalHeight);
        }
    }

    public FixSegment GetEndLine(int side) => endLines[side == -1 ? 0 : 1];

    /// <summary>Seen from the touch line: y is the height.</summary>
    public FixSegment GetGoalLineProfile(int side) => goalLineProfiles[side == -1 ? 0 : 1];

    /// <summary>Two triangles that fill the goal; their normals point into the pitch.</summary>
    public FixTriangle[] GetGoalMouthTriangles(int side) => goalMouths[side == -1 ? 0 : 1];

    static FixTriangle[] GoalMouth(int side, long x, long halfWidth, long height) =>
    [
        Triangle(side, new(x, halfWidth, 0), new(x, -halfWidth, 0), new(x, halfWidth, height)),
        Triangle(side, new(x, -halfWidth, 0), new(x, -halfWidth, height), new(x, halfWidth, height)),
    ];

    static FixTriangle Triangle(int side, FixVector3 a, FixVector3 b, FixVector3 c)
    {
        var triangle = new FixTriangle();
        triangle.SetVertex(0, a);
        triangle.SetVertex(1, b);
        triangle.SetVertex(2, c);
        triangle.SetNormal(new(-side * 10000, 0, 0));
        return triangle;
    }
}
