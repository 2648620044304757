namespace Simulation;

public partial class HumanoidBase
{
    readonly record struct RankedClip(long Key, int Index);

    // What clips are compared with. Written before each choice, so no step inherits it.
    [Scratch] internal FootSide sortFootSide;
    [Scratch] internal Gait sortGait;
    [Scratch] internal string sortVariableName = "";
    [Scratch] internal SFix sortVariableTarget;
    [Scratch] internal FixVector3 wantedLocalFacing;
    [Scratch] internal FixVector3 localBumpDirection;
    [Scratch] internal FixVector3 desiredMove;
    /// Raw angle of `desiredMove` from forward.
    [Scratch] internal long desiredMoveAngle;
    /// The velocity that the body should have when the next clip ends, seen from its direction of travel.
    [Scratch] protected FixVector3 expectedEndOffset;
    [Scratch] protected FixVector3 lookAtPoint;
    [Scratch] internal FixVector3 localLookAt;

    [Scratch] protected readonly ClipRankCriterion endDirectionCriterion, endOffsetCriterion, leadFootCriterion,
        clipVariableCriterion, startFacingCriterion, speedBandCriterion, bumpDirectionCriterion, baseAnimCriterion,
        retainStateCriterion, idleFacingCriterion;

    [Scratch] RankedClip[] sortScratchA = new RankedClip[1000], sortScratchB = new RankedClip[1000];

    /// Forward, then an eighth, a quarter and three eighths of a turn to both sides.
    static readonly FixVector3[] directionSet =
        [.. new long[] { 0, -7854, 7854, -15708, 15708, -23562, 23562 }.Select(angle => FixVector3.NegUnitY.RotateXYRaw(angle))];

    internal AnimClip GetClip(int clipIndex) => library.GetClip(clipIndex);

    /// The direction that clips are made for and that lies nearest.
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
        var clip = library.GetClip(clipIndex);
        long distance = (expectedEndOffset - clip.GetEndVelocity()).Magnitude();
        return distance - 4 * Math.Abs(FixVector3.Dot(direction, clip.GetNearestEndDirection()));
    }

    /// Sorts and keeps the first `count` entries. Equal clips stay in their order, so the last sort decides and the
    /// earlier ones break its ties.
    public void SortClipsByKey(List<int> list, int count, ClipRankCriterion criterion)
    {
        RankClips(list, criterion);
        for (int width = 1; width < count; width *= 2)
        {
            for (int start = 0; start < count; start += 2 * width)
                MergeRuns(start, Math.Min(start + width, count), Math.Min(start + 2 * width, count));
            (sortScratchA, sortScratchB) = (sortScratchB, sortScratchA);
        }
        list.Clear();
        for (int i = 0; i < count; i++) list.Add(sortScratchA[i].Index);
    }

    void RankClips(List<int> list, ClipRankCriterion criterion)
    {
        if (sortScratchA.Length < list.Count)
        {
            sortScratchA = new RankedClip[2 * list.Count];
            sortScratchB = new RankedClip[2 * list.Count];
        }
        for (int i = 0; i < list.Count; i++) sortScratchA[i] = new(criterion.GetKey(list[i]), list[i]);
    }

    void MergeRuns(int low, int middle, int high)
    {
        int left = low, right = middle;
        for (int k = low; k < high; k++)
        {
            bool takeRight = left >= middle || right < high && sortScratchA[left].Key > sortScratchA[right].Key;
            sortScratchB[k] = takeRight ? sortScratchA[right++] : sortScratchA[left++];
        }
    }

    /// Officials and standing clips are sorted this way. Where clips are equal, the steps of this very procedure decide
    /// which one goes first, and both sides of a network match must agree on that.
    void QuickSortClips(List<int> list, ClipRankCriterion criterion)
    {
        RankClips(list, criterion);
        QuickSort(0, list.Count - 1);
        for (int i = 0; i < list.Count; i++) list[i] = sortScratchA[i].Index;
    }

    void QuickSort(int low, int high)
    {
        if (low >= high) return;
        var ranked = sortScratchA;
        long pivot = ranked[low + (high - low) / 2].Key;
        int i = low, j = high;
        while (true)
        {
            while (i < high && ranked[i].Key < pivot) i++;
            while (j > low && pivot < ranked[j].Key) j--;
            if (i > j) break;
            (ranked[i], ranked[j]) = (ranked[j], ranked[i]);
            i++;
            j--;
        }
        if (low < j) QuickSort(low, j);
        if (i < high) QuickSort(i, high);
    }
}
