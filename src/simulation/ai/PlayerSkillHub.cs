namespace Simulation;

/// A player's buffs and effects.
public partial class PlayerSkillHub : ISnapshots
{
    public PlayerSkillHub(MatchPlayer owner, MatchSimulation match) { }

    public PlayerEffectManager Effects { get; } = new();

    public void AddBuff(int buffId, EventFileKind source, MatchPlayer sourcePlayer, int skillId, string tag, SFix value) => Missing.Body();
    /// Where a skill wants the player in the formation, as an offset; zero: nowhere else.
    public SVector3 GetTargetPoint() => Missing.Value<SVector3>();
    public void RemoveBuff(int buffId) => Missing.Body();
    public void CleanseAndProtect(int durationMs) => Missing.Body();
    public void ShowPlayerEffect(string effect, int durationMs, MatchPlayer? target) => Missing.Body();
    public void ShowPitchEffect(string effect, int durationMs, MatchPlayer? target) => Missing.Body();
    /// Every third step, and only while the ball is in play.
    public void Step() => Missing.Body();
    public void Reset() => Missing.Body();
    public void Release() => Missing.Body();

    public void TakeSnapshot() => Missing.Body();
    public void RestoreSnapshot(bool oldest) => Missing.Body();
    public void DiscardSnapshot(bool oldest) => Missing.Body();
    public void ClearSnapshots() => Missing.Body();
}
