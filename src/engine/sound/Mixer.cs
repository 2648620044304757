using System.Diagnostics;
using System.Globalization;

namespace Engine;

/// <summary>A sound that is being played. The audio thread reads it.</summary>
sealed class Voice
{
    internal required Sound Sound;
    internal required string Group;
    internal double Position;
    internal volatile float Volume, Pitch, Loudness, Pan;
    /// <summary>Loudness at the end of the last mixed block; below 0: none was mixed yet.</summary>
    internal float LastLoudness = -1, LastPan;
    internal volatile bool Loop, Stopping, IsOver;
}

/// <summary>Mixes all sounds. "mixer.txt" contains snapshots, which set the volume of each group in dB: `cheers  crowd=0
/// effects=-6`.</summary>
public static class Mixer
{
    /// <summary>An inaudible volume, in dB.</summary>
    public const float Silence = -80;

    internal const int Rate = 44100;
    /// <summary>Maximum number of voices: more at once sound like noise. Beyond it the oldest one ends.</summary>
    const int maxVoices = 40;
    /// <summary>Seconds that it takes to fade out a stopped loop, or a sound longer than `shortSound` seconds. Shorter ones end
    /// at once.</summary>
    const float fadeOut = 0.3f, shortSound = 2;

    /// <summary>Receives what a sound device would play: samples of the left and right channel in turn. Only called where there
    /// is no such device.</summary>
    internal static Action<float[]>? Recorder { get; set; }
    static double unmixedFrames;

    static readonly List<Voice> voices = [];
    static readonly Dictionary<string, float> groupLevels = [], userVolumes = [];
    static readonly Dictionary<string, Dictionary<string, float>> snapshots = [];
    static Dictionary<string, float> blendFrom = [], blendTo = [];
    static double blendStart, blendDuration;
    static bool hasReadSnapshots;
    static volatile float masterFactor = 1;

    /// <summary>Master volume in dB. 0: as recorded; -80: silent.</summary>
    public static float MasterVolume { get; set; }

    /// <summary>Fades the volumes of all groups to those of a snapshot.</summary>
    public static void FadeTo(string snapshot, float seconds)
    {
        if (!hasReadSnapshots) ReadSnapshots();
        if (!snapshots.TryGetValue(snapshot, out Dictionary<string, float>? levels))
        {
            Log.WarnOnce($"mixer.txt has no snapshot \"{snapshot}\".");
            return;
        }
        blendFrom = new(groupLevels);
        blendTo = levels;
        blendStart = App.Now;
        blendDuration = seconds;
        if (seconds <= 0) Tick();
    }

    /// <summary>Sets the user's volume for a group, from 0 to 1. It applies on top of every snapshot.</summary>
    public static void SetVolume(string group, float volume) => userVolumes[group] = volume;

    public static void PlayOnce(Sound? sound)
    {
        if (sound != null) Start(sound, 1, 1, false, "");
    }

    static void ReadSnapshots()
    {
        hasReadSnapshots = true;
        foreach (string line in (Assets.Has<string>("mixer") ? Assets.Load<string>("mixer")! : "").Split('\n'))
        {
            string[] words = line.Split([' ', '\t', '\r'], StringSplitOptions.RemoveEmptyEntries);
            if (words.Length == 0 || words[0][0] == '#') continue;
            Dictionary<string, float> levels = snapshots[words[0]] = [];
            foreach (string word in words.Skip(1))
                if (word.Split('=') is [var group, var level]
                    && float.TryParse(level, CultureInfo.InvariantCulture, out float value))
                    levels[group] = value;
        }
    }

    internal static Voice Start(Sound sound, float volume, float pitch, bool loop, string group, float pan = 0)
    {
        Voice voice =
            new() { Sound = sound, Group = group, Volume = volume, Pitch = pitch, Loop = loop, Pan = pan, LastPan = pan };
        if (App.HasWindow) SoundDevice.Open();
        voice.Loudness = GetLoudness(voice);
        lock (voices)
        {
            if (voices.Count >= maxVoices && voices.Find(static voice => !voice.Loop && !voice.Stopping) is { } oldest)
                oldest.Stopping = true;
            voices.Add(voice);
        }
        return voice;
    }

    static float GetLoudness(Voice voice) =>
        voice.Volume * ToLinear(groupLevels.GetValueOrDefault(voice.Group)) * userVolumes.GetValueOrDefault(voice.Group, 1);
    static float ToLinear(float db) => db <= -80 ? 0 : MathF.Pow(10, db / 20);
    static float ToDb(float linear) => MathF.Max(-80, 20 * MathF.Log10(linear));

    /// <summary>Silences everything until the next tick.</summary>
    internal static void Mute() => masterFactor = 0;

    internal static void Tick()
    {
        if (blendTo.Count > 0)
        {
            float progress = blendDuration <= 0 ? 1 : (float)Math.Clamp((App.Now - blendStart) / blendDuration, 0, 1);
            // Interpolates amplitudes, not dB: half way from silence is half as loud, not still silent.
            foreach (var (group, level) in blendTo)
                groupLevels[group] = progress >= 1 ? level
                    : ToDb(Maths.Lerp(ToLinear(blendFrom.GetValueOrDefault(group)), ToLinear(level), progress));
            if (progress >= 1) blendTo = [];
        }
        masterFactor = ToLinear(MasterVolume);
        lock (voices)
        {
            foreach (Voice voice in voices)
            {
                bool fadesOut = voice.Loop || voice.Sound.Length > shortSound;
                if (!voice.Stopping) voice.Loudness = GetLoudness(voice);
                else voice.Loudness = fadesOut ? MathF.Max(0, voice.Loudness - App.Delta / fadeOut) : 0;
                // Without a sound device, playback positions still advance.
                if (!SoundDevice.IsAlive && Recorder == null) Advance(voice, App.Delta);
            }
            if (!SoundDevice.IsOpen && Recorder != null)
            {
                unmixedFrames += App.Delta * Rate;
                float[] samples = new float[(int)unmixedFrames * 2];
                unmixedFrames -= (int)unmixedFrames;
                Mix(samples);
                Recorder(samples);
            }
            voices.RemoveAll(static voice => voice.IsOver);
        }
    }

    static void Advance(Voice voice, double seconds)
    {
        voice.Position += seconds * voice.Sound.Rate * voice.Pitch;
        if (voice.Stopping || voice.Position >= voice.Sound.FrameCount && !voice.Loop) voice.IsOver = true;
        else if (voice.Position >= voice.Sound.FrameCount) voice.Position %= Math.Max(1, voice.Sound.FrameCount);
    }

    /// <summary>Returns the milliseconds that it takes to mix one second of the current sounds.</summary>
    internal static double MeasureMixing()
    {
        float[] samples = new float[Rate * 2];
        long from = Stopwatch.GetTimestamp();
        Mix(samples);
        return Stopwatch.GetElapsedTime(from).TotalMilliseconds;
    }

    /// <summary>Stops all sounds, and closes the device.</summary>
    internal static void Close()
    {
        lock (voices) voices.Clear();
        SoundDevice.Close();
    }

    /// <summary>Adds all sounds to these samples, for the left and right channel in turn.</summary>
    internal static void Mix(Span<float> mix)
    {
        lock (voices)
        {
            foreach (Voice voice in voices)
                if (!voice.IsOver) MixVoice(voice, mix);
        }
        // A soft limiter compresses loud peaks instead of clipping them. It leaves some headroom for peaks between two samples.
        const float threshold = 0.7f, range = 0.15f;
        foreach (ref float sample in mix)
            if (MathF.Abs(sample) > threshold)
                sample = MathF.CopySign(threshold + range * MathF.Tanh((MathF.Abs(sample) - threshold) / range), sample);
    }

    static void MixVoice(Voice voice, Span<float> mix)
    {
        Sound sound = voice.Sound;
        short[] samples = sound.Samples;
        int count = sound.FrameCount, channels = sound.Channels;
        double at = voice.Position, step = voice.Pitch * sound.Rate / Rate;
        // The loudness changes gradually within the block: a jump would click.
        float targetLoudness = voice.Loudness * masterFactor,
            loudness = voice.LastLoudness < 0 ? targetLoudness : voice.LastLoudness,
            loudnessStep = (targetLoudness - loudness) / (mix.Length / 2);
        float pan = voice.LastPan, panStep = (voice.Pan - pan) / (mix.Length / 2);
        for (int i = 0; i < mix.Length; i += 2)
        {
            int frame = (int)at;
            if (frame >= count)
            {
                if (!voice.Loop || count == 0) { voice.IsOver = true; break; }
                at %= count;
                frame = (int)at;
            }
            float fraction = (float)(at - frame);
            int next = frame + 1;
            if (next >= count) next = voice.Loop ? 0 : frame;
            float left = samples[frame * channels] * (1 - fraction) + samples[next * channels] * fraction;
            float right = channels == 1 ? left : samples[frame * 2 + 1] * (1 - fraction) + samples[next * 2 + 1] * fraction;
            mix[i] += left * loudness * MathF.Min(1, 1 - pan) / 32768;
            mix[i + 1] += right * loudness * MathF.Min(1, 1 + pan) / 32768;
            loudness += loudnessStep;
            pan += panStep;
            at += step;
        }
        voice.Position = at;
        voice.LastLoudness = targetLoudness;
        voice.LastPan = voice.Pan;
        if (voice.Stopping && targetLoudness <= 0) voice.IsOver = true;
    }
}
