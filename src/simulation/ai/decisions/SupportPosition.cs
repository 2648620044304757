/*
 * Scores a player's own spot and 16 spots around it, and returns one as a place to receive a pass.
 * Find walks through the candidates by index, and GetPoint turns the winning index back into a
 * position. OffBallTarget adds the result as one pull among others, so it is a tendency rather
 * than a destination. The opponent list and score entries are scratch data shared through the
 * match, so searches must not overlap.
 */
namespace Simulation;

/// <summary>Finds where the player who supports his teammate on the ball offers himself for a pass.</summary>
static class SupportPosition
{
    /// <summary>
    /// Keep these ascending, because Find takes a lower index as nearer. They equal 4 m and 9 m.
    /// </summary>
    static readonly long[] radii = [40000, 90000];
    const int directionCount = 8;
    /// <summary>
    /// Must stay below `radii`, since static initialisers run in textual order.
    /// </summary>
    internal static readonly int pointCount = 1 + radii.Length * directionCount;

    /// <summary>Rates the points around `from`, and returns the nearest among the best third of them.</summary>
    public static FixVector3 Find(MatchTeam team, MatchThreadedEvaluator evaluator, FixVector3 desiredPosition, FixVector3 from,
        long offsideX)
    {
        var match = team.GetMatch();
        var passer = team.GetControlledPlayer();
        var opponents = match.Scratch.laneImages;
        opponents.Clear();
        evaluator.FillPlayerImages(team.GetOpponent().GetIndex(), opponents);
        long ahead = team.GetAttackDirection(), length = 2 * match.Defines.pitchHalfWL;
        FixVector3 goal = new(ahead * match.Defines.pitchHalfWL, 0, 0);

        var scores = match.Scratch.supportScores;
        int count = 0;
        for (int index = 0; index < pointCount; index++)
        {
            var point = GetPoint(from, index);
            if (Math.Abs(point.x) > match.Defines.pitchHalfWL || Math.Abs(point.y) > match.Defines.pitchHalfHL) continue;
            SFix openness = DribbleEvaluator.ComputeOpenness(evaluator, team.GetIndex(), point, 6, SFix.kHalf, false);
            SFix passSafety =
                DribbleEvaluator.EvaluatePassLane(passer, point, point, PlayerActionType.ShortPass, opponents, default);
            SFix inPosition = SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(point, desiredPosition), 0, 250000);
            SFix nearGoal = SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(point, goal), 0, length);
            // Multiplying by `ahead` makes one comparison serve both directions: with -1, x =
            // -310000 is beyond a line at -300000.
            SFix onside = point.x * ahead <= offsideX * ahead ? SFix.kOne : SFix.kZero;

            // Skipped points leave no gap, so only the first `count` entries belong to this
            // search.
            var score = scores[count++];
            score.index = index;
            score.total = openness * new SFix(25, 100) + passSafety * new SFix(30, 100) + inPosition * new SFix(20, 100)
                + nearGoal * new SFix(10, 100) + onside * new SFix(15, 100);
            // The weights above add up to 1, so this bonus favours staying put over slightly
            // better spots.
            if (index == 0) score.total += SFix.kDotOne;
        }
        opponents.Clear();
        StableSort.Sort(scores.AsSpan(0, count), Comparer<CandidatePositionScore>.Default);

        int nearest = 0;
        // With all 17 points on the pitch, 5 compete. With fewer than 3, `from` is returned.
        for (int i = 0; i < count / 3; i++)
            if (i == 0 || scores[i].index < nearest) nearest = scores[i].index;
        return GetPoint(from, nearest);
    }

    /// <summary>Returns candidate `index`: 0 is `middle`, the others lie on two circles around it, the inner circle
    /// first.</summary>
    static FixVector3 GetPoint(FixVector3 middle, int index)
    {
        if (index == 0) return middle;
        long away = radii[(index - 1) / directionCount];
        // Index 11 gives 10/8 turns, which is 90 degrees on the outer circle.
        return middle + new FixVector3(away, 0, 0).RotateXYRaw(SFixMath.RawPiTimes2 * (index - 1) / directionCount);
    }
}

public sealed partial class MatchScratch
{
    public readonly CandidatePositionScore[] supportScores =
        [.. Enumerable.Range(0, SupportPosition.pointCount).Select(_ => new CandidatePositionScore())];
}
