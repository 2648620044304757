namespace Engine;

public sealed class Speaker : Component
{
    Voice? voice;
    float volume = 1, pitch = 1, pan;
    bool loop;

    public Sound? Sound { get; set; }
    public float Volume { get => volume; set { volume = value; UpdateVoice(); } }
    public float Pitch { get => pitch; set { pitch = value; UpdateVoice(); } }
    /// <summary>Stereo position: -1 on the left, 1 on the right.</summary>
    public float Pan { get => pan; set { pan = value; UpdateVoice(); } }
    public bool Loop { get => loop; set { loop = value; UpdateVoice(); } }
    public bool PlayOnEnable { get; set; }
    /// <summary>Name of a group in the mixer, which sets the volume of all its speakers together.</summary>
    public string Group { get; set; } = "";
    public bool Playing => voice is { IsOver: false };

    /// <summary>Plays the sound from the beginning.</summary>
    public void Play()
    {
        Stop();
        if (Sound != null) voice = Mixer.Start(Sound, volume, pitch, loop, Group, pan);
    }

    public void Stop()
    {
        if (voice != null) voice.Stopping = true;
        voice = null;
    }

    /// <summary>Plays another sound at the same time.</summary>
    public void PlayOnce(Sound? sound, float volume = 1)
    {
        if (sound != null) Mixer.Start(sound, this.volume * volume, pitch, false, Group, pan);
    }

    void UpdateVoice()
    {
        if (voice != null) (voice.Volume, voice.Pitch, voice.Loop, voice.Pan) = (volume, pitch, loop, pan);
    }

    protected override void OnEnable()
    {
        if (PlayOnEnable) Play();
    }

    protected override void OnDisable() => Stop();
}
