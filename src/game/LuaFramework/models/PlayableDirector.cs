namespace LuaFramework;

/// <summary>Plays a motion of its scene from the start whenever the scene shows.</summary>
public sealed class PlayableDirector : Component
{
    /// <summary>Empty: nothing is played.</summary>
    public string Asset { get; set; } = "";

    protected override void OnEnable()
    {
        if (Asset != "") Node.Play(Asset);
    }
}
