namespace Simulation;

// Filters clips by the way they end.
public partial class HumanoidBase
{
    static readonly SFix threeQuarters = new(75, 100);

    /// <summary>The directions in which clips are authored to end. Other angles are rounded to them to compare clips.</summary>
    internal static readonly SFix[] ListedAngles =
    [
        0, new SFix(111, 1000) * SFix.kPi, -new SFix(111, 1000) * SFix.kPi,
        SFix.kOneFourth * SFix.kPi, -SFix.kOneFourth * SFix.kPi, SFix.kHalf * SFix.kPi, -SFix.kHalf * SFix.kPi,
        threeQuarters * SFix.kPi, -threeQuarters * SFix.kPi, new SFix(999, 1000) * SFix.kPi, -new SFix(999, 1000) * SFix.kPi,
    ];

    static readonly SFix[] facingOffsetAngles =
    [
        0, SFix.kOneFourth * SFix.kPi, -SFix.kOneFourth * SFix.kPi, SFix.kPiOver2, -SFix.kPiOver2,
        threeQuarters * SFix.kPi, -threeQuarters * SFix.kPi,
    ];

    public static SFix SnapToListedAngle(SFix angle) => Nearest(ListedAngles, angle);

    public static SFix SnapToFacingOffsetAngle(SFix angle) => Nearest(facingOffsetAngles, angle);

    static SFix Nearest(SFix[] angles, SFix angle)
    {
        int chosen = 0;
        for (int i = 1; i < angles.Length; i++)
            if (SFix.Abs(angles[i] - angle) < SFix.Abs(angles[chosen] - angle)) chosen = i;
        return angles[chosen];
    }

    /// <summary>Keeps the clips that end facing in a similar direction to the best one.</summary>
    public void KeepBestDirectionAnims(List<int> list, PlayerCommand command, SFix tolerance, bool fixedTolerance)
    {
        if (list.Count == 0)
        {
            MatchDebugLog.Log("direction filter: empty list");
            return;
        }
        bool basicFirst = fixedTolerance && command.actionType != PlayerActionType.Movement;
        int best = FindBest(list, endDirectionCriterion, basicFirst);
        if (fixedTolerance) tolerance = new SFix(6, 100) * SFix.kPi;
        SFix direction = library.GetEnd(list[best]).lookDirection;
        int kept = 0;
        for (int i = 0; i < list.Count; i++)
            if (i == best || SFix.Abs(library.GetEnd(list[i]).lookDirection - direction) <= tolerance)
                KeepRanked(i, kept++, endDirectionCriterion, basicFirst);
        SortRanked(list, kept);
    }

    /// <summary>Keeps the clips that end with a similar velocity to the best one or, if `referenceClass` is given, to that class.
    /// In the second case, their order does not change.</summary>
    public void KeepBestDirectionAnimsEx(List<int> list, PlayerCommand command, SFix tolerance, bool sameClassOnly,
        int maxGaitDifference, int referenceClass = -1)
    {
        if (list.Count == 0)
        {
            MatchDebugLog.Log("direction filter: empty list");
            return;
        }
        if (referenceClass != -1)
        {
            KeepSimilarEnds(list, tolerance, sameClassOnly, maxGaitDifference, referenceClass);
            return;
        }
        bool basicFirst = sameClassOnly && command.actionType != PlayerActionType.Movement;
        int best = FindBest(list, endOffsetCriterion, basicFirst);
        int wantedClass = library.GetEnd(list[best]).velocityClass;
        int kept = 0;
        for (int i = 0; i < list.Count; i++)
        {
            if (i == best || HasSimilarEnd(list[i], wantedClass, tolerance, sameClassOnly, maxGaitDifference))
                KeepRanked(i, kept++, endOffsetCriterion, basicFirst);
        }
        SortRanked(list, kept);
    }

    /// <summary>Always keeps the first clip, so that the list never becomes empty.</summary>
    void KeepSimilarEnds(List<int> list, SFix tolerance, bool sameClassOnly, int maxGaitDifference, int referenceClass)
    {
        int kept = 1;
        for (int i = 1; i < list.Count; i++)
            if (HasSimilarEnd(list[i], referenceClass, tolerance, sameClassOnly, maxGaitDifference)) list[kept++] = list[i];
        list.RemoveRange(kept, list.Count - kept);
    }

    bool HasSimilarEnd(int clip, int referenceClass, SFix tolerance, bool sameClassOnly, int maxGaitDifference)
    {
        if (sameClassOnly) return library.GetEnd(clip).velocityClass == referenceClass;
        var info = library.GetClip(clip).Info;
        var own = library.GetVelocityClass(info.endVelocityClass);
        var reference = library.GetVelocityClass(referenceClass);
        int gaits = Math.Abs(GameplayTuning.GaitRank(own.gait, true) - GameplayTuning.GaitRank(reference.gait, true));
        return (info.lastDitch || gaits <= maxGaitDifference) && SFix.Abs(own.angle - reference.angle) <= tolerance;
    }
}
