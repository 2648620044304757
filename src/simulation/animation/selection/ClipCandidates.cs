namespace Simulation;

public partial class HumanoidBase
{
    // Values that clips are compared with. Set before each selection, so they do not carry over between steps.
    [Scratch] internal FootSide sortFootSide;
    [Scratch] internal Gait sortGait;
    [Scratch] internal string sortVariableName = "";
    [Scratch] internal SFix sortVariableTarget;
    [Scratch] internal FixVector3 wantedLocalFacing;
    [Scratch] internal FixVector3 localBumpDirection;
    /// <summary>Intended direction of a kick, in body coordinates.</summary>
    [Scratch] internal FixVector3 localBallDirection;
    [Scratch] internal FixVector3 desiredMove;
    /// <summary>Angle of `desiredMove` from straight ahead, in 1/10000 radians.</summary>
    [Scratch] internal long desiredMoveAngle;
    /// <summary>The velocity that the body should have at the end of the next clip, relative to its direction of
    /// travel.</summary>
    [Scratch] protected FixVector3 expectedEndOffset;
    [Scratch] protected FixVector3 lookAtPoint;
    [Scratch] internal FixVector3 localLookAt;

    [Scratch]
    protected readonly ClipRankCriterion endDirectionCriterion, endOffsetCriterion, leadFootCriterion,
        clipVariableCriterion, startFacingCriterion, speedBandCriterion, bumpDirectionCriterion, ballDirectionCriterion,
        baseAnimCriterion, retainStateCriterion, idleFacingCriterion;

    /// <summary>Sets the direction in which the body was pushed, in body coordinates.</summary>
    public void SetStoredVectorA(FixVector3 bumpDirection) => localBumpDirection = bumpDirection;
    /// <summary>Sets the direction that the body faces, relative to its direction of travel.</summary>
    public void SetStoredVectorB(FixVector3 localFacing) => wantedLocalFacing = localFacing;
    public void SetGait(Gait gait) => sortGait = gait;
    /// <summary>Sets the foot that the next clip should start on.</summary>
    public void SetMode(FootSide foot) => sortFootSide = foot;

    const long notRanked = long.MaxValue;
    [Scratch] long[] sortKeys = new long[1000];
    [Scratch] int[] sortClips = new int[1000];

    /// <summary>0°, 45°, 90° and 135° to both sides.</summary>
    static readonly FixVector3[] directionSet =
        [.. new long[] { 0, -7854, 7854, -15708, 15708, -23562, 23562 }.Select(angle => FixVector3.NegUnitY.RotateXYRaw(angle))];

    internal AnimClip GetClip(int clipIndex) => library.GetClip(clipIndex);
    internal ref readonly AnimationLibrary.ClipEnd GetClipEnd(int clipIndex) => ref library.GetEnd(clipIndex);

    /// <summary>Rounds to the nearest of the directions that clips are authored for.</summary>
    public static FixVector3 SnapToDirectionSet(FixVector3 vector)
    {
        int chosen = 0;
        long best = -10000;
        for (int i = 0; i < directionSet.Length; i++)
        {
            long product = FixVector3.Dot(directionSet[i], vector);
            if (product <= best) continue;
            chosen = i;
            best = product;
        }
        return directionSet[chosen];
    }

    public long GetEndOffsetKey(int clipIndex, FixVector3 direction)
    {
        ref readonly var end = ref library.GetEnd(clipIndex);
        long distance = (expectedEndOffset - end.velocity).Magnitude();
        return distance - 4 * Math.Abs(FixVector3.Dot(direction, end.nearestDirection));
    }

    /// <summary>Stable sort: the last criterion counts most, and earlier ones break its ties.</summary>
    public void SortClipsByKey(List<int> list, ClipRankCriterion criterion)
    {
        if (list.Count < 2) return;
        PrepareKeys(list, criterion);
        if (!IsRankedInOrder(list.Count)) SortRanked(list, list.Count);
    }

    /// <summary>Finds the best clip without sorting, because only the clips that are kept have to be sorted. With `basicFirst`,
    /// basic clips come before all others.</summary>
    int FindBest(List<int> list, ClipRankCriterion criterion, bool basicFirst)
    {
        CopyClips(list);
        int best = 0;
        for (int i = 0; i < list.Count; i++)
        {
            int clip = sortClips[i];
            long group = basicFirst ? GetGroupKey(clip) : 0;
            bool isWorse = i > 0 && criterion.ComputeKeyLowerBound(clip) + group >= sortKeys[best];
            sortKeys[i] = isWorse ? notRanked : criterion.ComputeKey(clip) + group;
            if (sortKeys[i] < sortKeys[best]) best = i;
        }
        return best;
    }

    /// <summary>Outweighs all other keys.</summary>
    long GetGroupKey(int clipIndex) => baseAnimCriterion.ComputeKey(clipIndex) << 40;

    void KeepRanked(int from, int to, ClipRankCriterion criterion, bool basicFirst)
    {
        int clip = sortClips[to] = sortClips[from];
        sortKeys[to] = sortKeys[from] != notRanked ? sortKeys[from]
            : criterion.ComputeKey(clip) + (basicFirst ? GetGroupKey(clip) : 0);
    }

    /// <summary>Fills the list with the first `count` ranked clips, sorted by their keys.</summary>
    void SortRanked(List<int> list, int count)
    {
        // With the index in its lowest bits, every key is different, and even an unstable sort keeps the order.
        const int indexBits = 16;
        var keys = sortKeys.AsSpan(0, count);
        for (int i = 0; i < count; i++) keys[i] = keys[i] << indexBits | (uint)i;
        keys.Sort();
        list.Clear();
        foreach (long key in keys) list.Add(sortClips[key & (1 << indexBits) - 1]);
    }

    /// <summary>Whether the ranked clips are sorted already. They usually are, because most sorts only break ties of the
    /// next.</summary>
    bool IsRankedInOrder(int count)
    {
        for (int i = 1; i < count; i++)
            if (sortKeys[i] < sortKeys[i - 1]) return false;
        return true;
    }

    void PrepareKeys(List<int> list, ClipRankCriterion criterion)
    {
        CopyClips(list);
        for (int i = 0; i < list.Count; i++) sortKeys[i] = criterion.ComputeKey(sortClips[i]);
    }

    void CopyClips(List<int> list)
    {
        if (sortKeys.Length < list.Count)
        {
            sortKeys = new long[2 * list.Count];
            sortClips = new int[2 * list.Count];
        }
        list.CopyTo(sortClips);
    }

    /// <summary>Used for officials and for idle clips. The exact steps of this unstable sort decide the order of equal clips, and
    /// both sides of a network match must agree on it: do not replace it.</summary>
    void QuickSortClips(List<int> list, ClipRankCriterion criterion)
    {
        if (list.Count < 2) return;
        PrepareKeys(list, criterion);
        QuickSort(0, list.Count - 1);
        for (int i = 0; i < list.Count; i++) list[i] = sortClips[i];
    }

    void QuickSort(int low, int high)
    {
        if (low >= high) return;
        var keys = sortKeys;
        long pivot = keys[low + (high - low) / 2];
        int i = low, j = high;
        while (true)
        {
            while (i < high && keys[i] < pivot) i++;
            while (j > low && pivot < keys[j]) j--;
            if (i > j) break;
            (keys[i], keys[j]) = (keys[j], keys[i]);
            (sortClips[i], sortClips[j]) = (sortClips[j], sortClips[i]);
            i++;
            j--;
        }
        if (low < j) QuickSort(low, j);
        if (i < high) QuickSort(i, high);
    }
}
