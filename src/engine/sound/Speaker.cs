namespace Engine;

public sealed class Speaker : Component
{
    public Sound? Sound { get; set; }
    public float Volume { get; set; } = 1;
    public float Pitch { get; set; } = 1;
    public bool Loop { get; set; }
    public bool PlayOnEnable { get; set; }
    /// The mixer turns all speakers of a group up and down together.
    public string Group { get; set; } = "";
    public bool Playing => false;

    public void Play() { }
    public void Stop() { }
    /// Beside what it plays.
    public void PlayOnce(Sound? sound, float volume = 1) { }
}
