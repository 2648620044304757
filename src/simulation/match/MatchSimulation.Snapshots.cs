namespace Simulation;

/// Steps on guessed inputs are kept one by one, so that they can be taken back. Every part of the match keeps its own
/// state; position i of all rings belongs to the same step. A snapshot lies between the two halves of a step.
public sealed partial class MatchSimulation
{
    [Scratch] readonly SnapshotRing<MatchSnapshot> snapshots = new();
    /// Time up to which everything is certain while guesses are held, else 0.
    [Scratch] ulong snapshotClock;

    public ulong GetSnapshotClock() => snapshotClock;
    public ulong GetStepClockSinceMark() => snapshotClock - stoppedTime;

    public void TakeSnapshot()
    {
        referee.TakeSnapshot();
        ball.TakeSnapshot();
        teams[0].TakeSnapshot();
        teams[1].TakeSnapshot();
        officialsCrew.TakeSnapshot();
        statistics.TakeSnapshot();
        Events.TakeSnapshot();
        View.TakeSnapshot();

        var s = snapshots.Push();
        s.randomState = Random.GetState();
        s.slowMotionEndTime = slowMotionEndTime;
        s.timeRate = timeRate;
        s.slowMotionKind = slowMotionKind;
        s.matchClock = matchClock;
        s.runningTime = runningTime;
        s.stepClock = stepClock;
        s.stoppedTime = stoppedTime;
        s.stepCount = stepCount;
        s.goalCelebrationTime = goalCelebrationTime;
        s.isPlayback = isPlayback;
        s.period = period;
        s.ballInPlay = ballInPlay;
        s.inputEnabled = inputEnabled;
        s.playStopped = playStopped;
        s.setPieceType = setPieceType;
        s.goalScored = goalScored;
        s.ballInGoal = ballInGoal;
        s.scoringSide = scoringSide;
        s.scorer = scorer;
        lastTouchSide.CopyTo(s.lastTouchSide, 0);
        s.possessionSide = possessionSide;
        s.controlSide = controlSide;
        s.lastPasser = lastPasser;
        s.previousOwnerId = previousOwnerId;
        s.ballOwner = ballOwner;
        s.ballHolder = ballHolder;
        s.attackingSide = attackingSide;
        s.lastDeflectionTime = lastDeflectionTime;
        s.ballPositionBefore = ballPositionBefore;
        s.balanceWindow.CopyFrom(balanceWindow);
        s.balanceSum = balanceSum;
        s.historyBaseTime = historyBaseTime;
        s.aiLevel = aiLevel;
        s.baseAiLevel = baseAiLevel;
        s.hasPairEvent = pairEvent != null;
        if (pairEvent != null) s.pairEvent.CopyFrom(pairEvent);

        if (snapshotClock == 0) snapshotClock = stepClock;
    }

    public void RestoreSnapshot(bool oldest)
    {
        referee.RestoreSnapshot(oldest);
        ball.RestoreSnapshot(oldest);
        teams[0].RestoreSnapshot(oldest);
        teams[1].RestoreSnapshot(oldest);
        officialsCrew.RestoreSnapshot(oldest);
        statistics.RestoreSnapshot(oldest);
        Events.RestoreSnapshot(oldest);
        View.RestoreSnapshot(oldest);

        var s = snapshots.Peek(oldest);
        Random.SetState(s.randomState);
        slowMotionEndTime = s.slowMotionEndTime;
        timeRate = s.timeRate;
        slowMotionKind = s.slowMotionKind;
        matchClock = s.matchClock;
        runningTime = s.runningTime;
        stepClock = s.stepClock;
        // The restored step is not due by itself: whoever goes on grants its time.
        timeBudget = stepClock;
        stoppedTime = s.stoppedTime;
        stepCount = s.stepCount;
        goalCelebrationTime = s.goalCelebrationTime;
        isPlayback = s.isPlayback;
        period = s.period;
        ballInPlay = s.ballInPlay;
        inputEnabled = s.inputEnabled;
        playStopped = s.playStopped;
        setPieceType = s.setPieceType;
        goalScored = s.goalScored;
        ballInGoal = s.ballInGoal;
        scoringSide = s.scoringSide;
        scorer = s.scorer;
        s.lastTouchSide.CopyTo(lastTouchSide, 0);
        possessionSide = s.possessionSide;
        controlSide = s.controlSide;
        lastPasser = s.lastPasser;
        previousOwnerId = s.previousOwnerId;
        ballOwner = s.ballOwner;
        ballHolder = s.ballHolder;
        attackingSide = s.attackingSide;
        lastDeflectionTime = s.lastDeflectionTime;
        ballPositionBefore = s.ballPositionBefore;
        balanceWindow.CopyFrom(s.balanceWindow);
        balanceSum = s.balanceSum;
        historyBaseTime = s.historyBaseTime;
        aiLevel = s.aiLevel;
        baseAiLevel = s.baseAiLevel;
        if (s.hasPairEvent) (pairEvent ??= new PlayerPairEvent()).CopyFrom(s.pairEvent);
        else pairEvent = null;

        // What players saw after the restored step they must not know yet.
        while (evaluatorHistory.Count > 0 && evaluatorHistory[0].CaptureTime > stepClock) SpareEvaluator(0);
    }

    /// Dropping the oldest confirms its step.
    public void DiscardSnapshot(bool oldest)
    {
        if (oldest) ReleaseVerificationData(snapshots.Peek(true).stepClock + GameDefines.kLogicFrameTime);
        referee.DiscardSnapshot(oldest);
        ball.DiscardSnapshot(oldest);
        teams[0].DiscardSnapshot(oldest);
        teams[1].DiscardSnapshot(oldest);
        officialsCrew.DiscardSnapshot(oldest);
        statistics.DiscardSnapshot(oldest);
        Events.DiscardSnapshot(oldest);
        View.DiscardSnapshot(oldest);
        snapshots.Drop(oldest);
        if (oldest && evaluatorHistory.Count > kEvaluators) SpareEvaluator(^1);
        if (snapshots.GetCount() == 0) snapshotClock = 0;
        else if (oldest) snapshotClock += GameDefines.kLogicFrameTime;
    }

    /// The state stays as it is; the way back is gone.
    public void ClearSnapshots()
    {
        referee.ClearSnapshots();
        ball.ClearSnapshots();
        teams[0].ClearSnapshots();
        teams[1].ClearSnapshots();
        officialsCrew.ClearSnapshots();
        statistics.ClearSnapshots();
        Events.ClearSnapshots();
        View.ClearSnapshots();
        snapshots.Clear();
        ClearVerificationData();
        snapshotClock = 0;
        while (evaluatorHistory.Count > kEvaluators) SpareEvaluator(^1);
    }

    void SpareEvaluator(Index place)
    {
        int index = place.GetOffset(evaluatorHistory.Count);
        evaluatorSpares.Add(evaluatorHistory[index]);
        evaluatorHistory.RemoveAt(index);
    }

    [Scratch] StateImage? image;

    /// One number for everything that a later step reads. Two machines that disagree on it play different matches.
    public ulong Checksum()
    {
        image ??= new StateImage();
        image.Capture(this);
        return image.Checksum();
    }
}
