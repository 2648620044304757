using System.Diagnostics;
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>A sound that is being played. The audio thread reads it.</summary>
sealed class Voice
{
    internal required Sound Sound;
    internal required string Group;
    internal double At;
    internal volatile float Volume, Pitch, Loudness, Pan;
    /// <summary>Loudness at the end of the last mixed block; below 0: none was mixed yet.</summary>
    internal float Heard = -1, HeardPan;
    internal volatile bool Loop, Stopping, Over;
}

/// <summary>Mixes all sounds. "mixer.txt" contains snapshots, which set the volume of each group in dB: `cheers  crowd=0
/// effects=-6`.</summary>
public static unsafe class Mixer
{
    /// <summary>An inaudible volume, in dB.</summary>
    public const float Silence = -80;

    internal const int Rate = 44100;
    /// <summary>Maximum number of voices: more at once sound like noise. Beyond it the oldest one ends.</summary>
    const int most = 40;
    /// <summary>Seconds that it takes to fade out a stopped loop, or a sound longer than `isShort` seconds. Shorter ones end at
    /// once.</summary>
    const float fades = 0.3f, isShort = 2;

    /// <summary>Receives what a sound device would play: samples of the left and right channel in turn. Only called where there
    /// is no such device.</summary>
    internal static Action<float[]>? Recorder { get; set; }
    static double unheard;

    static readonly List<Voice> voices = [];
    static readonly Dictionary<string, float> groups = [], wishes = [];
    static readonly Dictionary<string, Dictionary<string, float>> snapshots = [];
    static Dictionary<string, float> from = [], to = [];
    static double since, lasts;
    static bool read;
    internal static bool HasCard { get; set; }
    static AudioStream stream;
    /// <summary>Seconds without a request after which the sound device counts as lost. One that is unplugged, or whose driver
    /// ends, stops asking for samples without reporting an error.</summary>
    const double patience = 1;
    /// <summary>Time of the device's last request for samples.</summary>
    static long asked;
    static bool IsHeard => HasCard && Stopwatch.GetElapsedTime(Volatile.Read(ref asked)).TotalSeconds < patience;
    static volatile float master = 1;

    /// <summary>Master volume in dB. 0: as recorded; -80: silent.</summary>
    public static float Master { get; set; }

    /// <summary>Fades to a snapshot.</summary>
    public static void Blend(string snapshot, float seconds)
    {
        if (!read) Read();
        if (!snapshots.TryGetValue(snapshot, out Dictionary<string, float>? wanted))
        {
            Log.Missing($"mixer.txt has no snapshot \"{snapshot}\".");
            return;
        }
        (from, to, since, lasts) = (new(groups), wanted, App.Now, seconds);
        if (seconds <= 0) Tick();
    }

    /// <summary>Sets the user's volume for a group, from 0 to 1. It applies on top of every snapshot.</summary>
    public static void SetVolume(string group, float volume) => wishes[group] = volume;

    public static void PlayOnce(Sound? sound)
    {
        if (sound != null) Start(sound, 1, 1, false, "");
    }

    static void Read()
    {
        read = true;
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
            new() { Sound = sound, Group = group, Volume = volume, Pitch = pitch, Loop = loop, Pan = pan, HeardPan = pan };
        if (App.HasWindow && !HasCard) Open();
        voice.Loudness = Loudness(voice);
        lock (voices)
        {
            if (voices.Count >= most && voices.Find(static one => !one.Loop && !one.Stopping) is { } oldest)
                oldest.Stopping = true;
            voices.Add(voice);
        }
        return voice;
    }

    static float Loudness(Voice voice) =>
        voice.Volume * Linear(groups.GetValueOrDefault(voice.Group)) * wishes.GetValueOrDefault(voice.Group, 1);
    static float Linear(float db) => db <= -80 ? 0 : MathF.Pow(10, db / 20);
    static float Db(float linear) => MathF.Max(-80, 20 * MathF.Log10(linear));

    internal static void Tick()
    {
        if (to.Count > 0)
        {
            float done = lasts <= 0 ? 1 : (float)Math.Clamp((App.Now - since) / lasts, 0, 1);
            // Interpolates amplitudes, not dB: half way from silence is half as loud, not still silent.
            foreach (var (group, level) in to)
                groups[group] = done >= 1 ? level : Db(Maths.Lerp(Linear(from.GetValueOrDefault(group)), Linear(level), done));
            if (done >= 1) to = [];
        }
        master = Linear(Master);
        lock (voices)
        {
            foreach (Voice voice in voices)
            {
                voice.Loudness = !voice.Stopping ? Loudness(voice)
                    : voice.Loop || voice.Sound.Length > isShort ? MathF.Max(0, voice.Loudness - App.Delta / fades) : 0;
                // Without a sound device, playback positions still advance.
                if (!IsHeard && Recorder == null) Pass(voice, App.Delta);
            }
            if (!HasCard && Recorder != null)
            {
                unheard += App.Delta * Rate;
                float[] heard = new float[(int)unheard * 2];
                unheard -= (int)unheard;
                Mix(heard);
                Recorder(heard);
            }
            voices.RemoveAll(static voice => voice.Over);
        }
    }

    static void Pass(Voice voice, double seconds)
    {
        voice.At += seconds * voice.Sound.Rate * voice.Pitch;
        if (voice.Stopping || voice.At >= voice.Sound.Frames && !voice.Loop) voice.Over = true;
        else if (voice.At >= voice.Sound.Frames) voice.At %= Math.Max(1, voice.Sound.Frames);
    }

    [DllImport("libc")] static extern int dup(int file);
    [DllImport("libc")] static extern int dup2(int file, int to);
    [DllImport("libc")] static extern int open([MarshalAs(UnmanagedType.LPStr)] string name, int how);
    [DllImport("libc")] static extern int close(int file);
    static bool tried;

    static void Open()
    {
        if (tried) return;
        tried = true;
        // Without a sound device the audio library prints a page of useless errors.
        int errors = -1;
        if (OperatingSystem.IsLinux() && open("/dev/null", 1) is >= 0 and var nothing)
        {
            errors = dup(2);
            dup2(nothing, 2);
            close(nothing);
        }
        Raylib.InitAudioDevice();
        if (errors >= 0)
        {
            dup2(errors, 2);
            close(errors);
        }
        if (!Raylib.IsAudioDeviceReady()) return;
        stream = Raylib.LoadAudioStream(Rate, 32, 2);
        Raylib.SetAudioStreamCallback(stream, &Fill);
        Raylib.PlayAudioStream(stream);
        Volatile.Write(ref asked, Stopwatch.GetTimestamp());
        HasCard = true;
    }

    internal static void Close()
    {
        lock (voices) voices.Clear();
        if (!tried) return;
        // Raylib waits for the device's last callback, and would wait for ever if the device is gone. In that case it stays open
        // until the program ends, and there is no more sound.
        tried = !Task.Run(Leave).Wait(TimeSpan.FromSeconds(patience));
        HasCard = false;
    }

    static void Leave()
    {
        if (HasCard) Raylib.UnloadAudioStream(stream);
        if (Raylib.IsAudioDeviceReady()) Raylib.CloseAudioDevice();
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Fill(void* buffer, uint frames)
    {
        Volatile.Write(ref asked, Stopwatch.GetTimestamp());
        Span<float> mix = new(buffer, (int)frames * 2);
        mix.Clear();
        Mix(mix);
    }

    /// <summary>Returns the milliseconds that it takes to mix one second of the current sounds.</summary>
    internal static double Measure()
    {
        float[] second = new float[Rate * 2];
        long from = Stopwatch.GetTimestamp();
        Mix(second);
        return Stopwatch.GetElapsedTime(from).TotalMilliseconds;
    }

    static void Mix(Span<float> mix)
    {
        lock (voices)
        {
            foreach (Voice voice in voices)
                if (!voice.Over) Add(voice, mix);
        }
        // A soft limiter compresses loud peaks instead of clipping them. It leaves some headroom for peaks between two samples.
        foreach (ref float sample in mix)
            if (MathF.Abs(sample) > 0.7f)
                sample = MathF.CopySign(0.7f + 0.15f * MathF.Tanh((MathF.Abs(sample) - 0.7f) / 0.15f), sample);
    }

    static void Add(Voice voice, Span<float> mix)
    {
        Sound sound = voice.Sound;
        short[] samples = sound.Samples;
        int count = sound.Frames, channels = sound.Channels;
        double at = voice.At, step = voice.Pitch * sound.Rate / Rate;
        // The loudness changes gradually within the block: a jump would click.
        float goal = voice.Loudness * master, now = voice.Heard < 0 ? goal : voice.Heard,
            change = (goal - now) / (mix.Length / 2);
        float side = voice.HeardPan, turn = (voice.Pan - side) / (mix.Length / 2);
        for (int i = 0; i < mix.Length; i += 2)
        {
            int frame = (int)at;
            if (frame >= count)
            {
                if (!voice.Loop || count == 0) { voice.Over = true; break; }
                at %= count;
                frame = (int)at;
            }
            float part = (float)(at - frame);
            int next = frame + 1 < count ? frame + 1 : voice.Loop ? 0 : frame;
            float left = samples[frame * channels] * (1 - part) + samples[next * channels] * part;
            float right = channels == 1 ? left : samples[frame * 2 + 1] * (1 - part) + samples[next * 2 + 1] * part;
            mix[i] += left * now * MathF.Min(1, 1 - side) / 32768;
            mix[i + 1] += right * now * MathF.Min(1, 1 + side) / 32768;
            now += change;
            side += turn;
            at += step;
        }
        voice.At = at;
        (voice.Heard, voice.HeardPan) = (goal, voice.Pan);
        if (voice.Stopping && goal <= 0) voice.Over = true;
    }
}
