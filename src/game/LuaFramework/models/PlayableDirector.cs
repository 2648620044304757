namespace LuaFramework;

/// Plays a motion of its scene from the start whenever the scene shows.
public sealed class PlayableDirector : Component
{
    /// Empty: nothing is played.
    public string Asset { get; set; } = "";

    protected override void OnEnable()
    {
        if (Asset != "") Node.Play(Asset);
    }
}
