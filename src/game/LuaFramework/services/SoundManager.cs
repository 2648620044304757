namespace LuaFramework;

/// <summary>The music of the menus, faded from one piece to the next, and the sounds of panels.
/// A sound that asks for it turns the music down.</summary>
public sealed class SoundManager : Manager
{
    const float VOLUME = 1, dodged = 0.1f, noTarget = -1;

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
        SetVolume(GameSettings.Instance.Gain("Music"));
    }

    public Sound? LoadAudioClip(string? path)
    {
        if (path == null) return null;
        if (!Assets.Has<Sound>(path)) Log.Error("音频文件未找到" + path); // there is no such sound
        return Assets.Has<Sound>(path) ? Assets.Load<Sound>(path) : null;
    }

    /// <summary>Stops at once when the player has switched the music off.</summary>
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
        // What has just begun is not begun again.
        if (!CanPlayBackSound() || (audioChange.target == 0 ? audioChange.willPlay : nowPlay) == path) return;
        FadeOut(path);
    }

    public void CloseBacksound()
    {
        if (CanPlayBackSound() && audio.Sound != null) FadeOut("");
    }

    /// <summary>What is still fading in goes back from where it is.</summary>
    void FadeOut(string next)
    {
        if (audioChange.target == VOLUME) audioChange.during = MathF.Max(0, audioChange.time - audioChange.during);
        SetAudioChange(VOLUME, 0, next);
    }

    /// <summary>Also what was about to begin.</summary>
    public void CloseBacksoundImmediately() => ResetAudio();

    public void ResetAudio()
    {
        audio.Stop();
        audio.Sound = null;
        nowPlay = audioChange.willPlay = "";
    }

    public void SetAudioChange(float from, float target, string path) =>
        (audioChange.from, audioChange.target, audioChange.willPlay) = (from, target, path);

    /// <summary>How long it lasts, 0 when it is not heard.</summary>
    public float PlaySoundEffect(string path, bool dodge = false)
    {
        if (!CanPlaySoundEffect() || LoadAudioClip(path) is not { } clip) return 0;
        Mixer.PlayOnce(clip);
        if (!dodge) return clip.Length;
        // A second one during the first must not take the lowered music for the usual one.
        if (volumeDodgeTime <= 0) volumeScaleBeforeDodge = volumeScale;
        volumeScale = volumeScaleBeforeDodge * dodged;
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
