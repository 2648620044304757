namespace Simulation;

// The supporting player rates the positions around him.
public sealed partial class AiPlayerController
{
    static readonly long[] supportRadii = [40000, 90000];
    const int supportDirections = 8;

    /// <summary>Returns the nearest among the best third of them.</summary>
    FixVector3 FindSupportPosition(MatchThreadedEvaluator evaluator, FixVector3 desiredPosition, FixVector3 ownPoint,
        long offsideX)
    {
        var passer = ownTeam.GetControlledPlayer();
        var opponents = match.Scratch.laneImages;
        opponents.Clear();
        evaluator.FillPlayerImages(opponentTeam.GetIndex(), opponents);
        long ahead = ownTeam.GetAttackDirection(), length = 2 * match.Defines.pitchHalfWL;
        FixVector3 goal = new(ahead * match.Defines.pitchHalfWL, 0, 0);

        var scores = match.Scratch.supportScores;
        int count = 0;
        for (int index = 0; index <= supportRadii.Length * supportDirections; index++)
        {
            var point = SupportPoint(ownPoint, index);
            if (Math.Abs(point.x) > match.Defines.pitchHalfWL || Math.Abs(point.y) > match.Defines.pitchHalfHL) continue;
            var score = scores[count++];
            score.index = index;
            score.score1 = DribbleEvaluator.ComputeOpenness(evaluator, ownTeam.GetIndex(), point, 6, SFix.kHalf, false);
            score.score2 =
                DribbleEvaluator.EvaluatePassLane(passer, point, point, PlayerActionType.ShortPass, opponents, default);
            score.score3 = SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(point, desiredPosition), 0, 250000);
            score.score4 = SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(point, goal), 0, length);
            score.score5 = point.x * ahead <= offsideX * ahead ? SFix.kOne : SFix.kZero;
            score.total = score.score1 * new SFix(25, 100) + score.score2 * new SFix(30, 100) + score.score3 * new SFix(20, 100)
                + score.score4 * new SFix(10, 100) + score.score5 * new SFix(15, 100);
            if (index == 0) score.total += SFix.kDotOne;
        }
        opponents.Clear();
        StableSort.Sort(scores.AsSpan(0, count), Comparer<CandidatePositionScore>.Default);

        int nearest = 0;
        for (int i = 0; i < count / 3; i++)
            if (i == 0 || scores[i].index < nearest) nearest = scores[i].index;
        return SupportPoint(ownPoint, nearest);
    }

    /// <summary>0: his own position, then points around him, first on the inner circle.</summary>
    static FixVector3 SupportPoint(FixVector3 ownPoint, int index)
    {
        if (index == 0) return ownPoint;
        long away = supportRadii[(index - 1) / supportDirections];
        return ownPoint + new FixVector3(away, 0, 0).RotateXYRaw(SFixMath.RawPiTimes2 * (index - 1) / supportDirections);
    }
}

public sealed partial class MatchScratch
{
    public readonly CandidatePositionScore[] supportScores =
        [.. Enumerable.Range(0, 17).Select(_ => new CandidatePositionScore())];
}
