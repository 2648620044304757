namespace Simulation;

/// Chains of moves that a side has trained: recognised while they are played, rewarded when they come off.
public partial class TeamTacticRoutineManager : ISnapshots
{
    readonly MatchTeam team;

    public TeamTacticRoutineManager(MatchTeam team) => this.team = team;

    /// The routines that this side can play.
    public List<TacticRoutineEntry> Routines { get; } = new();

    public void Step() => Missing.Body();
    public void TryStartBehaviour(MatchPlayer player, int kind, MatchPlayer? target) => Missing.Body();
    public void ApplyComboBehaviour(MatchPlayer player, int comboSkillId, SkillComboTrigger trigger, SFix energy) => Missing.Body();
    public void AddTacticBuff(int buffId, int durationMs) => Missing.Body();
    public void ResetState() => Missing.Body();
    public void ResetSituation() => Missing.Body();
    public void Release() => Missing.Body();

    public void TakeSnapshot() => Missing.Body();
    public void RestoreSnapshot(bool oldest) => Missing.Body();
    public void DiscardSnapshot(bool oldest) => Missing.Body();
    public void ClearSnapshots() => Missing.Body();
}
