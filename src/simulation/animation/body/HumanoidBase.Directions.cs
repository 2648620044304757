/*
 * Both filters work in place on the caller's list of clip indices. Unless given a reference class,
 * they sort the list and measure the other clips against its first one, collecting matches in the
 * shared `filteredClips`. `TakeFilteredClips` then writes these back and empties the buffer for
 * the next call. A list with clips in it never comes back empty, because its first clip is kept
 * without a test.
 */
namespace Simulation;

/// Narrows clips down to those that end the way the best one does.
public partial class HumanoidBase
{
    /// <summary>
    /// Must be empty when a filter starts, or clips of an earlier call would end up in the result.
    /// </summary>
    [Scratch] readonly List<int> filteredClips = new(200);

    static readonly SFix threeQuarters = new(75, 100);

    /// Ends of clips that count as different directions.
    static readonly SFix[] listedAngles =
    [
        0, new SFix(111, 1000) * SFix.kPi, -new SFix(111, 1000) * SFix.kPi,
        SFix.kOneFourth * SFix.kPi, -SFix.kOneFourth * SFix.kPi, SFix.kHalf * SFix.kPi, -SFix.kHalf * SFix.kPi,
        threeQuarters * SFix.kPi, -threeQuarters * SFix.kPi, new SFix(999, 1000) * SFix.kPi, -new SFix(999, 1000) * SFix.kPi,
    ];

    static readonly SFix[] filterAngles =
    [
        0, SFix.kOneFourth * SFix.kPi, -SFix.kOneFourth * SFix.kPi, SFix.kPiOver2, -SFix.kPiOver2,
        threeQuarters * SFix.kPi, -threeQuarters * SFix.kPi,
    ];

    public static SFix SnapToListedAngle(SFix angle) => Nearest(listedAngles, angle);

    /// <summary>
    /// Coarser than `SnapToListedAngle`: nothing lies beyond 0.75π, so 0.95π gives 0.75π here but
    /// 0.999π there.
    /// </summary>
    public static SFix SnapToFacingOffsetAngle(SFix angle) => Nearest(filterAngles, angle);

    /// <summary>
    /// Compares plain differences that do not wrap at a full turn, so `angle` should lie between -π
    /// and π. On a tie the earlier entry wins, because only a smaller distance replaces it.
    /// </summary>
    static SFix Nearest(SFix[] angles, SFix angle)
    {
        int chosen = 0;
        for (int i = 1; i < angles.Length; i++)
            if (SFix.Abs(angles[i] - angle) < SFix.Abs(angles[chosen] - angle)) chosen = i;
        return angles[chosen];
    }

    /// <summary>
    /// Adds two snapped angles, so different pairs can share a key: 0.25π + 0.5π equals 0.5π +
    /// 0.25π.
    /// </summary>
    SFix GetEndDirectionKey(int clipIndex)
    {
        var clip = library.GetClip(clipIndex);
        return SnapToFacingOffsetAngle(clip.GetEndFacingOffset()) + SnapToListedAngle(clip.GetEndMoveDirection());
    }

    /// Keeps the clips that end facing like the best one.
    public void KeepBestDirectionAnims(List<int> list, PlayerCommand command, SFix tolerance, bool fixedTolerance)
    {
        if (list.Count == 0)
        {
            MatchDebugLog.Log("direction filter: empty list");
            return;
        }
        SortClipsByKey(list, list.Count, endDirectionCriterion);
        // Replaces the caller's tolerance with 0.06π. For equal facing offsets this keeps
        // neighbouring listed angles apart, as they differ by at least 0.111π, while a key of
        // 0.999π still matches 0.25π + 0.75π = π.
        if (fixedTolerance)
        {
            if (command.actionType != PlayerActionType.Movement) SortClipsByKey(list, list.Count, baseAnimCriterion);
            tolerance = new SFix(6, 100) * SFix.kPi;
        }
        SFix best = GetEndDirectionKey(list[0]);
        filteredClips.Add(list[0]);
        for (int i = 1; i < list.Count; i++)
            if (SFix.Abs(GetEndDirectionKey(list[i]) - best) <= tolerance) filteredClips.Add(list[i]);
        TakeFilteredClips(list);
    }

    /// Keeps the clips that end moving like the best one, or like `referenceClass` if that is not -1.
    public void KeepBestDirectionAnimsEx(List<int> list, PlayerCommand command, SFix tolerance, bool sameClassOnly,
        int maxGaitDifference, int referenceClass)
    {
        if (list.Count == 0)
        {
            MatchDebugLog.Log("direction filter: empty list");
            return;
        }
        // If the caller gives a class, the list is not sorted, and `list[0]` is kept below
        // whatever its class.
        if (referenceClass == -1)
        {
            SortClipsByKey(list, list.Count, endOffsetCriterion);
            if (sameClassOnly && command.actionType != PlayerActionType.Movement)
                SortClipsByKey(list, list.Count, baseAnimCriterion);
            referenceClass = library.GetClip(list[0]).Info.endVelocityClass;
        }
        filteredClips.Add(list[0]);
        for (int i = 1; i < list.Count; i++)
        {
            var info = library.GetClip(list[i]).Info;
            if (sameClassOnly
                ? info.endVelocityClass == referenceClass
                : EndsAlike(info, referenceClass, tolerance, maxGaitDifference))
                filteredClips.Add(list[i]);
        }
        TakeFilteredClips(list);
    }

    /// <summary>
    /// Clips marked `lastDitch` may differ by any number of gaits but must still meet the angle
    /// limit. For other clips, ranks 3 and 1 differ by 2 and fail a limit of 1.
    /// </summary>
    bool EndsAlike(AnimClipInfo info, int referenceClass, SFix tolerance, int maxGaitDifference)
    {
        var own = library.GetVelocityClass(info.endVelocityClass);
        var reference = library.GetVelocityClass(referenceClass);
        int gaits = Math.Abs(GameplayTuning.GaitRank(own.gait, true) - GameplayTuning.GaitRank(reference.gait, true));
        return (info.lastDitch || gaits <= maxGaitDifference) && SFix.Abs(own.angle - reference.angle) <= tolerance;
    }

    void TakeFilteredClips(List<int> list)
    {
        list.Clear();
        list.AddRange(filteredClips);
        filteredClips.Clear();
    }
}
