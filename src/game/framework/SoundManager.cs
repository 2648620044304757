namespace LuaFramework;

/// <summary>Plays music and sounds of the menus. A piece of music fades out before the next one fades in, and important sounds
/// turn the music down.</summary>
public sealed class SoundManager : Manager
{
    const float VOLUME = 1, duckedVolume = 0.1f, noTarget = -1;

    /// <summary>A fade of the music. `time`: its duration; `during`: seconds since it began; `willPlay`: the piece to play
    /// afterwards.</summary>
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

    /// <summary>Returns whether music is on in the settings. If not, stops it.</summary>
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
        // This piece is already playing, or about to.
        if (!CanPlayBackSound() || (audioChange.target == 0 ? audioChange.willPlay : nowPlay) == path) return;
        FadeOut(path);
    }

    public void CloseBacksound()
    {
        if (CanPlayBackSound() && audio.Sound != null) FadeOut("");
    }

    /// <summary>Fades the music out, then plays `next`. If the music is still fading in, it fades out from its current
    /// volume.</summary>
    void FadeOut(string next)
    {
        if (audioChange.target == VOLUME) audioChange.during = MathF.Max(0, audioChange.time - audioChange.during);
        SetAudioChange(VOLUME, 0, next);
    }

    /// <summary>Stops the music at once, without a fade.</summary>
    public void CloseBacksoundImmediately() => ResetAudio();

    public void ResetAudio()
    {
        audio.Stop();
        audio.Sound = null;
        nowPlay = audioChange.willPlay = "";
    }

    public void SetAudioChange(float from, float target, string path) =>
        (audioChange.from, audioChange.target, audioChange.willPlay) = (from, target, path);

    /// <summary>Plays a sound. Returns its length in seconds, or 0 if sounds are off or this one is missing. `ducksMusic`: turns
    /// the music down until the end of the sound.</summary>
    public float PlaySoundEffect(string path, bool ducksMusic = false)
    {
        if (!CanPlaySoundEffect() || LoadAudioClip(path) is not { } clip) return 0;
        Mixer.PlayOnce(clip);
        if (!ducksMusic) return clip.Length;
        // During an earlier sound, the music may already be turned down.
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
