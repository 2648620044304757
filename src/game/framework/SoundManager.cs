namespace LuaFramework;

/// <summary>Plays the music of the menus, with fades between pieces, and the sounds of panels. A sound can turn the music down
/// while it plays.</summary>
public sealed class SoundManager : Manager
{
    const float VOLUME = 1, duckedVolume = 0.1f, noTarget = -1;

    struct AudioChange
    {
        public float from, target, time, during;
        public string willPlay;
    }

    Speaker audio = null!;
    string nowPlay = "";
    float volumeScale = VOLUME, volumeScaleBeforeDodge = VOLUME, volumeDodgeTime;
    AudioChange audioChange = new() { target = noTarget, time = 1, willPlay = "" };

    protected override void OnCreate()
    {
        audio = Node.Find<Speaker>() ?? Node.Add<Speaker>(x => (x.Group, x.Loop) = ("music", true));
        SetVolume(GameSettings.Instance.GetGain("Music"));
    }

    public Sound? LoadAudioClip(string? path)
    {
        if (path == null) return null;
        if (!Assets.Has<Sound>(path)) Log.Error("音频文件未找到" + path); // there is no such sound
        return Assets.Has<Sound>(path) ? Assets.Load<Sound>(path) : null;
    }

    /// <summary>Whether the user has music switched on. If not, also stops the music that is still playing.</summary>
    public bool CanPlayBackSound()
    {
        bool on = IsOn("BackSound");
        if (!on) CloseBacksoundImmediately();
        return on;
    }

    public bool CanPlaySoundEffect() => IsOn("SoundEffect");

    static bool IsOn(string name) => Settings.Get(AppConst.AppPrefix + name, 1) == 1;

    public void SwitchBacksound(string path)
    {
        // Don't restart a piece that has just begun.
        if (!CanPlayBackSound() || (audioChange.target == 0 ? audioChange.willPlay : nowPlay) == path) return;
        FadeOut(path);
    }

    public void CloseBacksound()
    {
        if (CanPlayBackSound() && audio.Sound != null) FadeOut("");
    }

    /// <summary>A piece that is still fading in fades out from its current volume.</summary>
    void FadeOut(string next)
    {
        if (audioChange.target == VOLUME) audioChange.during = MathF.Max(0, audioChange.time - audioChange.during);
        SetAudioChange(VOLUME, 0, next);
    }

    /// <summary>Stops the music without a fade, and cancels the piece that was about to begin.</summary>
    public void CloseBacksoundImmediately() => ResetAudio();

    public void ResetAudio()
    {
        audio.Stop();
        audio.Sound = null;
        nowPlay = audioChange.willPlay = "";
    }

    public void SetAudioChange(float from, float target, string path) =>
        (audioChange.from, audioChange.target, audioChange.willPlay) = (from, target, path);

    /// <summary>Returns the length in seconds, or 0 if the sound is switched off or missing. `ducksMusic`: turns the music down
    /// meanwhile.</summary>
    public float PlaySoundEffect(string path, bool ducksMusic = false)
    {
        if (!CanPlaySoundEffect() || LoadAudioClip(path) is not { } clip) return 0;
        Mixer.PlayOnce(clip);
        if (!ducksMusic) return clip.Length;
        // If a second sound begins during the first, the music is already turned down.
        if (volumeDodgeTime <= 0) volumeScaleBeforeDodge = volumeScale;
        volumeScale = volumeScaleBeforeDodge * duckedVolume;
        volumeDodgeTime = MathF.Max(volumeDodgeTime, clip.Length);
        return clip.Length;
    }

    public void SetClickSound(Widget button, string name) => button.ClickSound = "Audio/UI/" + name;

    public void SetVolume(float value)
    {
        if (volumeDodgeTime > 0) volumeScaleBeforeDodge = value;
        else audio.Volume = volumeScale = value;
    }

    protected override void OnUpdate()
    {
        if (volumeDodgeTime > 0 && (volumeDodgeTime -= App.Delta) <= 0) volumeScale = volumeScaleBeforeDodge;
        if (audioChange.target == noTarget)
        {
            audio.Volume = volumeScale;
            return;
        }
        float value = Maths.Lerp(audioChange.from, audioChange.target, audioChange.during / audioChange.time);
        audio.Volume = value * volumeScale;
        if (value != audioChange.target)
        {
            audioChange.during += App.Delta;
            return;
        }
        audioChange.during = 0;
        if (audioChange.willPlay != "")
        {
            nowPlay = audioChange.willPlay;
            audio.Sound = LoadAudioClip(nowPlay);
            audio.Play();
            SetAudioChange(0, VOLUME, "");
            return;
        }
        if (value == 0) ResetAudio();
        audioChange.target = noTarget;
    }
}
