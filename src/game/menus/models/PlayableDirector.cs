namespace LuaFramework;

/// <summary>Plays a motion of its scene whenever the scene becomes visible.</summary>
public sealed class PlayableDirector : Component
{
    /// <summary>Name of the motion. Empty: none.</summary>
    public string Asset { get; set; } = "";

    protected override void OnEnable()
    {
        if (Asset != "") Node.Play(Asset);
    }
}
