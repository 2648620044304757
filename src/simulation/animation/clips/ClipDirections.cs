namespace Simulation;

/// <summary>The directions that clips are authored for. To compare clips, other directions are rounded to these.</summary>
static class ClipDirections
{
    static readonly SFix threeQuarters = new(75, 100);

    /// <summary>The directions in which clips end.</summary>
    static readonly SFix[] listedAngles =
    [
        0, new SFix(111, 1000) * SFix.kPi, -new SFix(111, 1000) * SFix.kPi,
        SFix.kOneFourth * SFix.kPi, -SFix.kOneFourth * SFix.kPi, SFix.kHalf * SFix.kPi, -SFix.kHalf * SFix.kPi,
        threeQuarters * SFix.kPi, -threeQuarters * SFix.kPi, new SFix(999, 1000) * SFix.kPi, -new SFix(999, 1000) * SFix.kPi,
    ];

    static readonly FixVector3[] listedDirections =
        [.. listedAngles.Select(static angle => FixVector3.NegUnitY.RotateXY(angle))];

    /// <summary>Angles between the directions of travel and of facing at the end of a clip.</summary>
    static readonly SFix[] facingOffsetAngles =
    [
        0, SFix.kOneFourth * SFix.kPi, -SFix.kOneFourth * SFix.kPi, SFix.kPiOver2, -SFix.kPiOver2,
        threeQuarters * SFix.kPi, -threeQuarters * SFix.kPi,
    ];

    /// <summary>The directions that a body faces at the start of a clip, relative to its direction of travel: 0°, 45°, 90° and
    /// 135° to both sides.</summary>
    static readonly FixVector3[] directionSet =
        [.. new long[] { 0, -7854, 7854, -15708, 15708, -23562, 23562 }.Select(angle => FixVector3.NegUnitY.RotateXYRaw(angle))];

    public static SFix SnapToListedAngle(SFix angle) => Nearest(listedAngles, angle);

    public static SFix SnapToFacingOffsetAngle(SFix angle) => Nearest(facingOffsetAngles, angle);

    static SFix Nearest(SFix[] angles, SFix angle)
    {
        int chosen = 0;
        for (int i = 1; i < angles.Length; i++)
            if (SFix.Abs(angles[i] - angle) < SFix.Abs(angles[chosen] - angle)) chosen = i;
        return angles[chosen];
    }

    public static FixVector3 SnapToListedDirection(FixVector3 direction) => Nearest(listedDirections, direction);

    public static FixVector3 SnapToDirectionSet(FixVector3 direction) => Nearest(directionSet, direction);

    static FixVector3 Nearest(FixVector3[] directions, FixVector3 direction)
    {
        int chosen = 0;
        long best = -10000;
        for (int i = 0; i < directions.Length; i++)
        {
            long product = FixVector3.Dot(directions[i], direction);
            if (product <= best) continue;
            chosen = i;
            best = product;
        }
        return directions[chosen];
    }
}
