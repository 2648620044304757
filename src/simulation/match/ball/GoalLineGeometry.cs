namespace Simulation;

/// <summary>Lines and planes at both ends of the pitch, for tests against the ball's path. Side -1 is the goal at negative x.
/// Built once per match, since the pitch never changes size.</summary>
sealed class GoalLineGeometry
{
    /// <summary>Distance behind the middle of the goal line at which the whole ball is over the line.</summary>
    public const long OverLineDistance = 2 * GameDefines.kLineHalfWL;
    const long ProfileHeight = 200000;

    readonly FixSegment negativeEndLine, positiveEndLine, negativeGoalLineProfile, positiveGoalLineProfile;
    readonly FixTriangle[] negativeGoalMouth, positiveGoalMouth;

    internal GoalLineGeometry(long pitchWidth, long pitchHeight, long goalWidth, long goalHeight)
    {
        (negativeEndLine, positiveEndLine) = (EndLine(-1), EndLine(1));
        (negativeGoalLineProfile, positiveGoalLineProfile) = (Profile(-1), Profile(1));
        (negativeGoalMouth, positiveGoalMouth) = (Mouth(-1), Mouth(1));

        long LineX(int side) => side * (pitchWidth / 2);
        FixSegment EndLine(int side) => new(new(LineX(side), -pitchHeight / 2, 0), new(LineX(side), pitchHeight / 2, 0));
        FixSegment Profile(int side) => new(new(LineX(side), 0, 0), new(LineX(side), ProfileHeight, 0));
        FixTriangle[] Mouth(int side) => GoalMouth(side, LineX(side) + side * OverLineDistance, goalWidth / 2, goalHeight);
    }

    internal FixSegment GetEndLine(int side) => side == -1 ? negativeEndLine : positiveEndLine;

    /// <summary>The goal line in a side view of the pitch: a vertical segment, with the height as y.</summary>
    internal FixSegment GetGoalLineProfile(int side) => side == -1 ? negativeGoalLineProfile : positiveGoalLineProfile;

    /// <summary>Two triangles that cover the goal mouth. Their normals point into the pitch.</summary>
    internal FixTriangle[] GetGoalMouthTriangles(int side) => side == -1 ? negativeGoalMouth : positiveGoalMouth;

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
