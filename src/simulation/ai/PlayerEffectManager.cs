namespace Simulation;

/// Which effects a player wears, and until when. The view shows what this tells it.
public partial class PlayerEffectManager
{
    /// `durationMs` 0: until it is stopped.
    public void AddEffect(string name, int durationMs) => Missing.Body();
    public void StopEffect(string name) => Missing.Body();
}
