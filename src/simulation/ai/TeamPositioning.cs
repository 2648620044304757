/*
 * Keeps the positioning of one side, bound to its MatchTeam for as long as the object lives.
 * Callers read places, the defensive line and the chosen players through the getters, and arrange
 * restarts through ArrangeForRestart.
 */
namespace Simulation;

/// The shape of a side: where each player belongs, who presses, who runs, who marks, and how it stands at a restart.
public partial class TeamPositioning : ISnapshots
{
    readonly MatchTeam team;

    public TeamPositioning(MatchTeam team) => this.team = team;

    public void Step() => Missing.Body();
    public void Clear() => Missing.Body();
    public void Dispose() => Missing.Body();
    public void RefreshTactics() => Missing.Body();
    public void AssignPresser() => Missing.Body();
    public void AssignMarkers() => Missing.Body();
    public void ReassignFormationSlots() => Missing.Body();

    public FixVector3 GetTargetPosition(MatchPlayer player, bool useAssigned) => Missing.Value<FixVector3>();
    /// <summary>
    /// Changes the caller's target in place, so pass a copy if the unclamped place is still needed.
    /// </summary>
    public void SoftClampToLine(ref FixVector3 target) => Missing.Body();
    public long GetDefensiveLineX() => Missing.Value<long>();
    public MatchPlayer? GetSupportPlayer() => Missing.Value<MatchPlayer?>();
    public MatchPlayer? GetPresser() => Missing.Value<MatchPlayer?>();
    public ulong GetPressUntil() => Missing.Value<ulong>();
    /// <summary>
    /// Zero is the lowest ulong, so a check whether the time is still below it is false at any
    /// time.
    /// </summary>
    public ulong GetRestartHoldUntil() => 0;
    public SetPieceType GetSetPieceKind() => Missing.Value<SetPieceType>();
    public MatchPlayer? GetSetPieceTaker() => Missing.Value<MatchPlayer?>();
    public void SetSetPieceTakerById(int databaseId) => Missing.Body();
    public void SetSpecialRolePlayer(MatchPlayer? player) => Missing.Body();
    /// awardedSide: 0 or 1; (None, -1, None) drops the arrangement.
    public void ArrangeForRestart(SetPieceType kind, int awardedSide, TutorialCheckType option) => Missing.Body();

    /// <summary>
    /// State that changes from step to step has to go through these four calls, or a restored match
    /// would go on with values from a later step.
    /// </summary>
    public void TakeSnapshot() => Missing.Body();
    public void RestoreSnapshot(bool oldest) => Missing.Body();
    public void DiscardSnapshot(bool oldest) => Missing.Body();
    public void ClearSnapshots() => Missing.Body();
}
