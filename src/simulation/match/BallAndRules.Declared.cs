/*
 * Declares the ball, the referee and the statistics of a match, and the record that carries a
 * finished match to the menus. The three classes implement `ISnapshots` themselves instead of
 * deriving from `Undoable`, so an `Undoable` owner can drive them as parts, calling their snapshot
 * methods before it handles its own copy. Ball shows its touch and model state through properties
 * that only it can set. MatchStatistics pairs methods that take a `side` with public arrays of two
 * entries.
 */
namespace Simulation;

// Bodies are on their way.
public sealed partial class Ball : ISnapshots
{
    public Ball(MatchSimulation match) => Missing.Body();
    /// <summary>
    /// Built from two whole numbers, so no floating-point literal enters the simulation.
    /// `StatePlan` reads instance fields only, so these static factors never appear in a state
    /// image.
    /// </summary>
    public static readonly SFix fdpFactor = new(125, 100);
    public static readonly SFix dpFactor = new(130, 100);
    public static readonly SFix idleFactor = new(12, 10);
    public bool BallTouchesNet => Missing.Value<bool>();
    public void Process() => Missing.Body();
    /// <summary>
    /// Receives the spins that `BallBodyContact` passes back through its ref parameters. The
    /// dribble functions have only two, `ComputeKick` has three, so after a dribble touch the
    /// caller must choose `z` itself.
    /// </summary>
    public void SetRotation(SFix x, SFix y, SFix z, SFix blend, bool recompute) => Missing.Body();
    public void PreparePutBuffers(ulong time) => Missing.Body();
    public void FetchPutBuffers(ulong time) => Missing.Body();
    /// <summary>
    /// `StatePlan` finds the field behind this property and starts its slot name with
    /// ".PutPosition", so renaming the property renames the slots too.
    /// </summary>
    public FixVector3 PutPosition { get; private set; }
    public FixQuaternion PutOrientation { get; private set; }
    /// <summary>
    /// An `Undoable` owner calls this once for each step, before it pushes its own copy. The ball's
    /// snapshots must stay level with the owner's, or the same `oldest` would pick different steps
    /// in the two.
    /// </summary>
    public void TakeSnapshot() => Missing.Body();
    /// <summary>
    /// In `Undoable`, restoring only peeks at a snapshot and leaves it stored; dropping it is the
    /// work of `DiscardSnapshot`. A part needs the same split to stay in step with its owner.
    /// </summary>
    public void RestoreSnapshot(bool oldest) => Missing.Body();
    public void DiscardSnapshot(bool oldest) => Missing.Body();
    public void ClearSnapshots() => Missing.Body();
    /// <summary>
    /// `player` may be null here, as in `SetBallTouchState`, while `CanTouchBall` and
    /// `AddModelPower` demand one.
    /// </summary>
    public void Touch(FixVector3 velocity, PlayerActionType kind, MatchPlayer? player) => Missing.Body();
    public bool CanTouchBall(int teamIndex, MatchPlayer player, bool withSkills) => Missing.Value<bool>();
    public void SetBallTouchState(short level, MatchPlayer? player, ulong durationMs) => Missing.Body();
    public void SetSpecialTouchLevel(MatchPlayer player, ulong durationMs) => Missing.Body();
    public void AddModelPower(MatchPlayer player, SFix power, int effectType, ulong durationMs) => Missing.Body();
    public void ResetModelPower() => Missing.Body();
    public void TryResetModelPower(MatchPlayer player) => Missing.Body();
    public void AddSkill(int skillId, MatchPlayer owner, SkillEffectDefine action) => Missing.Body();
    public void ClearAddSkill() => Missing.Body();
    public short TouchLevel { get; private set; }
    /// <summary>
    /// Unsigned, so subtracting a later time wraps instead of going below zero: 100 - 101 gives
    /// 18446744073709551615. Compare two times directly rather than testing the sign of their
    /// difference.
    /// </summary>
    public ulong TouchLevelEndtime { get; private set; }
    /// <summary>
    /// Can be null, so test it before use; the level and the end time beside it are plain values
    /// and cannot show that no player is set.
    /// </summary>
    public MatchPlayer? SetTouchLevelPlayer { get; private set; }
    public int SetTouchLevelTeamId { get; private set; }
    public MatchPlayer? ThroughKeepPlayer { get; private set; }
    public ulong ThroughKeepTime { get; private set; }
    public SFix ModelPower { get; private set; }
    public MatchPlayer? ModelSourcePlayer { get; private set; }
    public ulong ModelPowerEndTime { get; private set; }
    public short ModelEffectType { get; private set; }
    public FixVector3 CurrentPos() => Missing.Value<FixVector3>();
    public FixVector3 PredictL(int ms) => Missing.Value<FixVector3>();
    public SVector3 Predict(int ms) => Missing.Value<SVector3>();
    /// <summary>
    /// Returns nothing, so results can only reach the caller through the array. The caller owns it,
    /// chooses its length and can reuse it between calls.
    /// </summary>
    public void GetPredictionArray(FixVector3[] points) => Missing.Body();
    public FixVector3 GetMovementL() => Missing.Value<FixVector3>();
    public SVector3 GetMovement() => Missing.Value<SVector3>();
    /// <summary>
    /// Takes uint where `Predict` takes int. A negative int forced through an unchecked cast
    /// becomes a huge span: -1 turns into 4294967295.
    /// </summary>
    public FixVector3 GetAveragePosition(uint ms) => Missing.Value<FixVector3>();
    public PlayerActionType GetBallTouchType() => Missing.Value<PlayerActionType>();
    public FixQuaternion GetOrientation() => Missing.Value<FixQuaternion>();
    public void SetPosition(FixVector3 position) => Missing.Body();
    public void ResetSituation(SVector3 spot) => Missing.Body();
    public ulong CollisionNeg { get; set; }
    /// <summary>
    /// Readonly fixes the list object, not its contents, which any code can change. The 4 is a
    /// starting capacity, not a limit; a fifth point makes the list grow. `StatePlan` marks the
    /// list as owned.
    /// </summary>
    public readonly List<FixVector3> groundPoints = new(4);
}

public sealed partial class MatchReferee : ISnapshots
{
    public MatchReferee(MatchSimulation match) => Missing.Body();
    /// <summary>
    /// Null is a possible answer, so callers must test it before they use the offender.
    /// </summary>
    public MatchPlayer? GetFoulOffender() => Missing.Value<MatchPlayer?>();
    public int GetFoulSeverity() => Missing.Value<int>();
    public void JudgeContactFoul(MatchPlayer victim, MatchPlayer offender, int contactKind) => Missing.Body();
    public void CheckOffside() => Missing.Body();
    public void BeginStoryRestart(StoryMatchConfig config) => Missing.Body();
    public void SetupTutorialRestart(TutorialCheckType lesson) => Missing.Body();
    public void SetupRecordedSituation(FixVector3 ballPosition, int holderId, ulong time, int controlSide, int controllerIndex) => Missing.Body();
    public ButtonFunction GetAutoKickButton() => Missing.Value<ButtonFunction>();
    public void TakeSnapshot() => Missing.Body();
    public void RestoreSnapshot(bool oldest) => Missing.Body();
    public void DiscardSnapshot(bool oldest) => Missing.Body();
    public void ClearSnapshots() => Missing.Body();
    public void Release() => Missing.Body();
    public void AwardRestart(SetPieceType kind, bool shortDelay) => Missing.Body();
    /// <summary>
    /// Four bools in a row can be swapped without a compile error, so name the arguments at the
    /// call.
    /// </summary>
    public void RunPauseWindow(bool applyPause, bool requireNoGoal, bool suppressMask, bool maskValue) => Missing.Body();
    public void ResumePlay() => Missing.Body();
    public RestartState GetRestartState() => Missing.Value<RestartState>();
    public void Tick() => Missing.Body();
    public bool IsPeriodOver() => Missing.Value<bool>();
    public void EndPeriod(bool shortDelay) => Missing.Body();
    /// <summary>
    /// May be null, so check before calling. If several handlers are combined, all run but only the
    /// last one's result comes back. `StatePlan` writes it as text, by target type and method name.
    /// </summary>
    public Func<bool>? LessonArrangesRestart { get; set; }
    public bool AllowChangeControl { get; set; }
}

public sealed partial class MatchStatistics : ISnapshots
{
    public MatchStatistics(TeamData team0, TeamData team1) => Missing.Body();
    /// <summary>
    /// Takes the end type as int, like the field `matchEndType`, whereas `GameOver` takes the enum;
    /// going from one to the other needs a cast.
    /// </summary>
    public void SetMatchEndTime(ulong timeMs, int endType) => Missing.Body();
    public void GameOver(int localSide, MatchEndType endType, ulong endTimeMs) => Missing.Body();
    public MatchResultReport GetResultReport(int localSide, bool task1, bool task2, bool task3) => Missing.Value<MatchResultReport>();
    public void SimGameData(MatchSimulation match, int skipType) => Missing.Body();
    public void Reset(bool newSecondTeam) => Missing.Body();
    public void ResetSituation() => Missing.Body();
    public void ResetForRecording(int side) => Missing.Body();
    public void TakeSnapshot() => Missing.Body();
    public void RestoreSnapshot(bool oldest) => Missing.Body();
    public void DiscardSnapshot(bool oldest) => Missing.Body();
    public void ClearSnapshots() => Missing.Body();
    public TeamData GetTeamData(int side) => Missing.Value<TeamData>();
    public void SetTeamData(int side, TeamData teamData) => Missing.Body();
    public int GetGoalCount(int side) => Missing.Value<int>();
    public void SetGoalCount(int side, int count) => Missing.Body();
    public void AddGoalCount(int side) => Missing.Body();
    /// <summary>
    /// The player may be null, unlike in `AddSteals`, which asks for one.
    /// </summary>
    public void AddAssists(int side, MatchPlayer? player) => Missing.Body();
    public void AddPass(int side) => Missing.Body();
    public int GetPass(int side) => Missing.Value<int>();
    public void AddPassSuccess(int side) => Missing.Body();
    public int GetPassSuccess(int side) => Missing.Value<int>();
    public void AddPassFails(int side, PlayerData playerData) => Missing.Body();
    public void AddSteals(int side, MatchPlayer player) => Missing.Body();
    public int GetSteals(int side) => Missing.Value<int>();
    public void AddShot(int side) => Missing.Body();
    public int GetShots(int side) => Missing.Value<int>();
    public void AddShotForGoal(int side) => Missing.Body();
    public int GetShotForGoal(int side) => Missing.Value<int>();
    public void AddFoul(int side) => Missing.Body();
    public int GetFoul(int side) => Missing.Value<int>();
    public void AddOffSide(int side) => Missing.Body();
    public int GetOffSide(int side) => Missing.Value<int>();
    public void AddCorners(int side) => Missing.Body();
    public int GetCorners(int side) => Missing.Value<int>();
    public void AddFreekicks(int side) => Missing.Body();
    public int GetFreekicks(int side) => Missing.Value<int>();
    public void AddFreeKickOrCorner(int side, PlayerData playerData) => Missing.Body();
    public int GetAttackRounds(int side) => Missing.Value<int>();
    public ulong GetPossessionTime_ms(int side) => Missing.Value<ulong>();
    public void AddPossessionTime_ms(int side, ulong ms) => Missing.Body();
    /// <summary>
    /// An int, while `GetPossessionTime_ms` returns ulong; C# will not add the two without a cast.
    /// </summary>
    public int GetRoundPossessionTime_ms(int side) => Missing.Value<int>();
    public int GetRoundTouchPossessionTime_ms(int side) => Missing.Value<int>();
    public SFix GetPossessionFactor_60seconds() => Missing.Value<SFix>();
    public int GetTeamPossessionPercent(int side) => Missing.Value<int>();
    public bool ShotForGoalJudge(int side, bool onTarget) => Missing.Value<bool>();
    public void AddPossessionTime_10ms(int side, MatchSimulation match) => Missing.Body();
    public void Process(MatchSimulation match) => Missing.Body();
    public int WinTeamID { get; private set; }
    public int MVPSideID { get; private set; }
    /// <summary>
    /// A public field that any code can write, unlike `WinTeamID`, which only this class can set.
    /// </summary>
    public ulong matchEndTimems;
    public int matchEndType;
    /// <summary>
    /// One entry per side, so 0 and 1 are the valid indexes and others throw. Readonly protects the
    /// array, not the counts: outside code can change an entry without going through the Add
    /// methods. The arrays below follow the same pattern.
    /// </summary>
    public readonly int[] shots = new int[2];
    public readonly int[] shotsForGoal = new int[2];
    public readonly int[] fouls = new int[2];
    public readonly int[] offsides = new int[2];
    public readonly int[] corners = new int[2];
    public readonly int[] freekicks = new int[2];
    public readonly int[] FakeTeamPossessionPercent = new int[2];
    public readonly int[] FakeTeamPassPercent = new int[2];
}

/// What the menus want to know of a match that is over. AvatarScore and AvatarGoals are -1 when the user's own
/// footballer did not play.
public sealed record MatchResultReport(int Goals0, int Goals1, float AvatarScore, int AvatarGoals, bool Task1, bool Task2, bool Task3);
