namespace Simulation;

/// <summary>The clips that a body could play next. Filters and sorts bring the best one to the front.</summary>
[Scratch]
sealed class ClipCandidates(AnimationLibrary library, HumanoidMotionState motion)
{
    /// <summary>The properties that `Find` looks for.</summary>
    public readonly PlayerDecisionFlags Query = new();
    /// <summary>Indexes of the clips in the library.</summary>
    public readonly List<int> Clips = new(200);

    public AnimClip GetClip(int position) => library.GetClip(Clips[position]);

    /// <summary>Finds all clips that match `Query`. `isStable`: whether later sorts keep the order of equal clips.</summary>
    public void Find(bool isStable = true)
    {
        Clips.Clear();
        library.QueryClips(Clips, Query);
        this.isStable = isStable;
        SetMode(motion.footSide);
        SetStoredVectorB(motion.snappedLocalFacing);
        SetGait(motion.gait);
    }

    /// <summary>Finds the idle clip closest to a stance and keeps only that one. Returns its index.</summary>
    public int FindIdleClip(int idleLevel)
    {
        SetIdleQuery();
        Find(isStable: false);
        if (Clips.Count == 0)
            throw new InvalidOperationException("No movement clip starts and ends standing: add one.");

        SortClipsByKey(startFacingCriterion);
        SortClipsByKey(speedBandCriterion);
        SetDesiredMove(FixVector3.NegUnitY, Gait.Idle);
        SortClipsByKey(idleFacingCriterion);
        SortClipsByKey(endOffsetCriterion);
        SortByVariable("idlelevel", idleLevel);
        Clips.RemoveRange(1, Clips.Count - 1);
        return Clips[0];
    }

    /// <summary>Resets `Query` to clips in which the body stands all the time.</summary>
    public void SetIdleQuery()
    {
        Query.Reset();
        Query.useActionType = Query.useGait = Query.useEndGait = true;
        Query.actionType = PlayerActionType.Movement;
        Query.gait = Query.endGait = Gait.Idle;
    }

    // Criteria for the end of a clip

    readonly EndOffsetCriterion endOffsetCriterion = new(library);
    readonly EndDirectionCriterion endDirectionCriterion = new(library);

    /// <summary>Sets the requested gait and direction, relative to the body's direction of travel.</summary>
    public void SetDesiredMove(FixVector3 direction, Gait desiredGait)
    {
        endOffsetCriterion.desiredMove = direction;
        endDirectionCriterion.desiredMoveAngle = direction.AngleToRaw(FixVector3.NegUnitY);

        // A sharp turn at full speed costs up to 90% of the speed.
        var current = FixVector3.FromMetres(SFix.kZero, -motion.speed, SFix.kZero);
        var target = (direction * AnimationLibrary.GetGaitVelocityKey(desiredGait)).NormalizedOr(current);
        SFix turn = SFix.Abs(target.AngleTo(current));
        SFix sharpness = SFix.Sin(turn - SFix.kPiOver2) / 2 + SFix.kHalf;
        SFix pace = SFix.Clamp(SFix.FromRaw(current.Magnitude() * SFix.kOneRaw / 75000), SFix.kZero, SFix.kOne);
        long loss = (long)(SFix.Pow(pace, SFix.kOne) * sharpness * SFix.kDotNine * 10000);
        endOffsetCriterion.expectedEndOffset = direction.WithLength(AnimationLibrary.GetGaitTableValue(desiredGait))
            * (10000 - loss) / 10000;
    }

    /// <summary>Sets the point that the body should look at, in body coordinates.</summary>
    public void SetFacingVector(FixVector3 point) => endDirectionCriterion.localLookAt = point;

    // Filters

    /// <summary>Keeps the clips that end facing in a similar direction to the best one.</summary>
    public void KeepBestDirectionAnims(PlayerActionType action, SFix tolerance, bool fixedTolerance)
    {
        bool basicFirst = fixedTolerance && action != PlayerActionType.Movement;
        int best = FindBest(endDirectionCriterion, basicFirst);
        if (fixedTolerance) tolerance = new SFix(6, 100) * SFix.kPi;
        SFix direction = library.GetEnd(Clips[best]).lookDirection;
        int kept = 0;
        for (int i = 0; i < Clips.Count; i++)
            if (i == best || SFix.Abs(library.GetEnd(Clips[i]).lookDirection - direction) <= tolerance)
                KeepRanked(i, kept++, endDirectionCriterion, basicFirst);
        SortRanked(kept);
    }

    /// <summary>Keeps the clips that end with a similar velocity to the best one or, if `referenceClass` is given, to that class.
    /// In the second case, their order does not change, and the first one always stays.</summary>
    public void KeepBestDirectionAnimsEx(PlayerActionType action, SFix tolerance, bool sameClassOnly, int maxGaitDifference,
        int referenceClass = -1)
    {
        int kept = 0;
        if (referenceClass != -1)
        {
            for (int i = 0; i < Clips.Count; i++)
                if (i == 0 || HasSimilarEnd(Clips[i], referenceClass, tolerance, sameClassOnly, maxGaitDifference))
                    Clips[kept++] = Clips[i];
            Clips.RemoveRange(kept, Clips.Count - kept);
            return;
        }
        bool basicFirst = sameClassOnly && action != PlayerActionType.Movement;
        int best = FindBest(endOffsetCriterion, basicFirst);
        int wantedClass = library.GetEnd(Clips[best]).velocityClass;
        for (int i = 0; i < Clips.Count; i++)
            if (i == best || HasSimilarEnd(Clips[i], wantedClass, tolerance, sameClassOnly, maxGaitDifference))
                KeepRanked(i, kept++, endOffsetCriterion, basicFirst);
        SortRanked(kept);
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

    // Sorts. If several are applied, the last one counts most; the earlier ones only order clips that it rates as equal.

    readonly BallDirectionCriterion ballDirectionCriterion = new(library);
    readonly ClipVariableCriterion clipVariableCriterion = new(library);
    readonly LeadFootCriterion leadFootCriterion = new(library);
    readonly StartFacingCriterion startFacingCriterion = new(library);
    readonly SpeedBandCriterion speedBandCriterion = new(library);
    readonly BumpDirectionCriterion bumpDirectionCriterion = new(library);
    readonly BaseAnimCriterion baseAnimCriterion = new(library);
    readonly RetainStateCriterion retainStateCriterion = new(library);
    readonly IdleFacingCriterion idleFacingCriterion = new(library);

    /// <summary>Sets the foot on which the clips should start.</summary>
    void SetMode(FootSide foot) => leadFootCriterion.sortFootSide = foot;
    /// <summary>Sets the direction in which the body should face at the start of the clips, relative to its direction of
    /// travel.</summary>
    void SetStoredVectorB(FixVector3 facing) => startFacingCriterion.wantedLocalFacing = facing;
    /// <summary>Sets the gait with which the clips should start: the body's current one.</summary>
    void SetGait(Gait gait) => speedBandCriterion.sortGait = gait;
    /// <summary>Prefers clips for a body that has been pushed in this direction, in body coordinates.</summary>
    void SetStoredVectorA(FixVector3 push) => bumpDirectionCriterion.localBumpDirection = push;
    /// <summary>Sets the clip variable to sort by, and its preferred value.</summary>
    void SetTagAndValue(string name, SFix value) =>
        (clipVariableCriterion.sortVariableName, clipVariableCriterion.sortVariableTarget) = (name, value);

    /// <summary>Sorts the clips by the velocity at their end. See `SetDesiredMove`.</summary>
    public void SortByEnd() => SortClipsByKey(endOffsetCriterion);

    /// <summary>Sorts the clips by the direction in which the ball is kicked. See `Query`.</summary>
    public void SortByBallDirection()
    {
        ballDirectionCriterion.localBallDirection = Query.ballDirection;
        SortClipsByKey(ballDirectionCriterion);
    }

    /// <summary>Sorts the clips by the difference between "idlelevel" or "priority" and the requested value.</summary>
    public void SortByVariable(string name, int value)
    {
        SetTagAndValue(name, value);
        SortClipsByKey(clipVariableCriterion);
    }

    /// <summary>Sorts the clips by how well they continue the movement of the body. `push`: direction in which it has been
    /// pushed, in body coordinates; `null`: it has not.</summary>
    public void SortByStart(PlayerActionType action, FixVector3? push)
    {
        SortClipsByKey(leadFootCriterion);
        if (action != PlayerActionType.BallControl) SortClipsByKey(startFacingCriterion);
        SortClipsByKey(speedBandCriterion);
        if (push is { } direction)
        {
            SetStoredVectorA(direction);
            SortClipsByKey(bumpDirectionCriterion);
        }
        if (action == PlayerActionType.Movement) return;
        SortClipsByKey(baseAnimCriterion);
        if (action == PlayerActionType.Deflect) SortClipsByKey(retainStateCriterion);
    }

    const long notRanked = long.MaxValue;
    long[] sortKeys = new long[1000];
    int[] sortClips = new int[1000];
    bool isStable;

    void SortClipsByKey(ClipRankCriterion criterion)
    {
        if (Clips.Count < 2) return;
        PrepareKeys(criterion);
        if (!isStable)
        {
            QuickSort(0, Clips.Count - 1);
            for (int i = 0; i < Clips.Count; i++) Clips[i] = sortClips[i];
        }
        else if (!IsRankedInOrder())
        {
            SortRanked(Clips.Count);
        }
    }

    void PrepareKeys(ClipRankCriterion criterion)
    {
        CopyClips();
        for (int i = 0; i < Clips.Count; i++) sortKeys[i] = criterion.ComputeKey(sortClips[i]);
    }

    /// <summary>Whether the clips are already in the order of their sort keys. They usually are, which saves the sort.</summary>
    bool IsRankedInOrder()
    {
        for (int i = 1; i < Clips.Count; i++)
            if (sortKeys[i] < sortKeys[i - 1]) return false;
        return true;
    }

    /// <summary>Finds the best clip without sorting, because only the clips that are kept have to be sorted. With `basicFirst`,
    /// basic clips (`AnimClipInfo.baseAnim`) come before all others.</summary>
    int FindBest(ClipRankCriterion criterion, bool basicFirst)
    {
        CopyClips();
        int best = 0;
        for (int i = 0; i < Clips.Count; i++)
        {
            int clip = sortClips[i];
            long group = basicFirst ? GetBasicFirstKey(clip) : 0;
            bool isWorse = i > 0 && criterion.ComputeKeyLowerBound(clip) + group >= sortKeys[best];
            sortKeys[i] = isWorse ? notRanked : criterion.ComputeKey(clip) + group;
            if (sortKeys[i] < sortKeys[best]) best = i;
        }
        return best;
    }

    /// <summary>Returns a sort key that outweighs all others, and puts basic clips first.</summary>
    long GetBasicFirstKey(int clipIndex) => baseAnimCriterion.ComputeKey(clipIndex) << 40;

    void KeepRanked(int from, int to, ClipRankCriterion criterion, bool basicFirst)
    {
        int clip = sortClips[to] = sortClips[from];
        sortKeys[to] = sortKeys[from] != notRanked ? sortKeys[from]
            : criterion.ComputeKey(clip) + (basicFirst ? GetBasicFirstKey(clip) : 0);
    }

    /// <summary>Fills `Clips` with the first `count` ranked clips, sorted by their keys. Always stable.</summary>
    void SortRanked(int count)
    {
        // With the index in its lowest bits, every key is different, and even an unstable sort keeps the order.
        const int indexBits = 16;
        var keys = sortKeys.AsSpan(0, count);
        for (int i = 0; i < count; i++) keys[i] = keys[i] << indexBits | (uint)i;
        keys.Sort();
        Clips.Clear();
        foreach (long key in keys) Clips.Add(sortClips[key & (1 << indexBits) - 1]);
    }

    void CopyClips()
    {
        if (sortKeys.Length < Clips.Count)
        {
            sortKeys = new long[2 * Clips.Count];
            sortClips = new int[2 * Clips.Count];
        }
        Clips.CopyTo(sortClips);
    }

    /// <summary>Sorts the clips by their keys. This sort is not stable: its exact steps decide which of two equal clips an
    /// official or a waiting player plays. Do not replace it, since both sides of a network match must agree.</summary>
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
