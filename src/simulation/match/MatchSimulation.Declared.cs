namespace Simulation;

public sealed partial class MatchSimulation
{
    /// The line-ups belong to the match from now on.
    public MatchSimulation(MatchOptions options, TeamData home, TeamData away) => Missing.Body();

    // Step
    public void ApplyFrameInput() => Missing.Body();
    public void Step() => Missing.Body();
    /// What players saw `msAgo` ms ago.
    public MatchThreadedEvaluator GetEvaluatorAtTime(int msAgo) => Missing.Value<MatchThreadedEvaluator>();
    public SFix GetPossessionHolderTimeDecay(int duration, bool useSecond, ulong now) => Missing.Value<SFix>();
    public void ApplyAiLevel(SFix level, bool alsoBase) => Missing.Body();
    public void SetAIDifficulty(int level) => Missing.Body();
    public void UpdatePairEvent(MatchPlayer? player, SetPieceType kind) => Missing.Body();
    public void EnterPlayback() => Missing.Body();

    // Snapshots
    public void TakeSnapshot() => Missing.Body();
    public void RestoreSnapshot(bool oldest) => Missing.Body();
    public void DiscardSnapshot(bool oldest) => Missing.Body();
    public void ClearSnapshots() => Missing.Body();
    public ulong GetSnapshotClock() => snapshotClock;
    public ulong GetStepClockSinceMark() => snapshotClock - stoppedTime;

    // Restarts
    public void BeginSetPiece(SetPieceType kind) => Missing.Body();
    public void EndSetPiece() => Missing.Body();
    public void ResetSituation(FixVector3 position) => Missing.Body();
    /// True when the taker plays in team 1.
    public bool ResetMatchState(FixVector3 position, ulong time, int takerId) => Missing.Value<bool>();
    public ulong SetClockByMinute(int minute) => Missing.Value<ulong>();
    public void SetPeriod(MatchPeriod value) => Missing.Body();
    public bool InRestartPositioningWindow() => Missing.Value<bool>();
    public bool IsRestartPause() => Missing.Value<bool>();

    // Possession
    public void RecordTouch(int side, BallTouchKind kind) => Missing.Body();
    public void RecordPassIntercepted(MatchPlayer receiver) => Missing.Body();
    /// The last taker of the ball on the side in possession.
    public MatchPlayer? GetPossessionTeamLeadPlayer() => Missing.Value<MatchPlayer?>();
    public MatchPlayer? GetPreviousOwner() => Missing.Value<MatchPlayer?>();
    public SFix GetAverageBalance() => Missing.Value<SFix>();
    /// Players on the pitch only.
    public void CollectTeamPlayers(int side, List<MatchPlayer> players) => Missing.Body();
    public void CollectOfficials(List<MatchPlayerBase> figures) => Missing.Body();
    public MatchPlayer? FindPlayerById(int playerIndex) => Missing.Value<MatchPlayer?>();
    public int GetTeamStat(int side) => Missing.Value<int>();
    public void ExpireStaminaDrain() => Missing.Body();

    // Pause and end
    public bool RequestPause() => Missing.Value<bool>();
    public void CheckMatchEnd() => Missing.Body();
    public void GameOver(MatchEndType reason) => Missing.Body();
    public void RestartMatch() => Missing.Body();

    // Time
    public bool AdvanceTimeBudget() => Missing.Value<bool>();
    public void StartSlowMotion(ulong end, SFix scale, bool autoEnd) => Missing.Body();
    public void StopSlowMotion() => Missing.Body();
    public ulong GetSlowMotionEndTime() => Missing.Value<ulong>();
    public SFix GetTimeRate() => Missing.Value<SFix>();

    // Who steers
    public void BindInputControllers() => Missing.Body();
    public void BindInputController(int side, int index) => Missing.Body();
    public void ReleaseTeamControl(int side) => Missing.Body();
    public InputController GetLocalInputController() => Missing.Value<InputController>();

    // Word to the outside
    public void SendMatchEventNotify(string a, int b, int c, string d) => Missing.Body();
    /// Tells the server what happened; only online matches do. Code, player's database id, side and a value.
    public void NotifyMatchEvent(int code, int databaseId, int side, int value) => Missing.Body();
    public void QueueLuaCall(string module, string function, params object[] arguments) => Missing.Body();
    /// Checksum of everything that a step reads.
    public ulong Checksum() => Missing.Value<ulong>();
}
