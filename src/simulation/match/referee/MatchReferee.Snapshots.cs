namespace Simulation;

public sealed partial class MatchReferee
{
    sealed class RefereeSnapshot
    {
        public readonly RestartState restart = new();
        public readonly FoulRecord foul = new();
        public readonly List<FoulRecord> pendingCards = new(4);
        public readonly List<OffsideMark> offsideMarks = new(11);
        public MatchPlayer? caughtOffside;
        public FixVector3 offsideSpot;
        public int resumeGrace;
        public ulong keeperHoldDeadline;
        public bool periodKickOffPending;
        public bool crowdAudioStarted;
        public bool allowChangeControl;
        public FixVector3 lastBallPosition;
    }

    [Scratch] readonly SnapshotRing<RefereeSnapshot> snapshots = new();

    public void TakeSnapshot()
    {
        RefereeSnapshot snapshot = snapshots.Push();
        snapshot.restart.CopyFrom(restart);
        snapshot.foul.CopyFrom(foul);
        // A filed card never changes, so both may hold the same record.
        Copy(pendingCards, snapshot.pendingCards);
        Copy(offsideMarks, snapshot.offsideMarks);
        snapshot.caughtOffside = caughtOffside;
        snapshot.offsideSpot = offsideSpot;
        snapshot.resumeGrace = resumeGrace;
        snapshot.keeperHoldDeadline = keeperHoldDeadline;
        snapshot.periodKickOffPending = periodKickOffPending;
        snapshot.crowdAudioStarted = crowdAudioStarted;
        snapshot.allowChangeControl = AllowChangeControl;
        snapshot.lastBallPosition = lastBallPosition;
    }

    public void RestoreSnapshot(bool oldest)
    {
        RefereeSnapshot snapshot = snapshots.Peek(oldest);
        restart.CopyFrom(snapshot.restart);
        foul.CopyFrom(snapshot.foul);
        Copy(snapshot.pendingCards, pendingCards);
        Copy(snapshot.offsideMarks, offsideMarks);
        caughtOffside = snapshot.caughtOffside;
        offsideSpot = snapshot.offsideSpot;
        resumeGrace = snapshot.resumeGrace;
        keeperHoldDeadline = snapshot.keeperHoldDeadline;
        periodKickOffPending = snapshot.periodKickOffPending;
        crowdAudioStarted = snapshot.crowdAudioStarted;
        AllowChangeControl = snapshot.allowChangeControl;
        lastBallPosition = snapshot.lastBallPosition;
    }

    public void DiscardSnapshot(bool oldest) => snapshots.Drop(oldest);

    public void ClearSnapshots() => snapshots.Clear();

    static void Copy<T>(List<T> from, List<T> to)
    {
        to.Clear();
        to.AddRange(from);
    }

    public void Release()
    {
        restart.Release();
        foul.Release();
        pendingCards.Clear();
        ForgetOffside();
        snapshots.Clear();
    }
}
