using System.Diagnostics;
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>One sound that is being played. The sound card's thread reads it.</summary>
sealed class Voice
{
    internal required Sound Sound;
    internal required string Group;
    internal double At;
    internal volatile float Volume, Pitch, Loudness, Pan;
    /// <summary>As loud as its last block ended; below 0: not heard yet.</summary>
    internal float Heard = -1, HeardPan;
    internal volatile bool Loop, Stopping, Over;
}

/// <summary>The volume of everything. Snapshots, how loud each group is in dB, stand in "mixer.txt": `cheers  crowd=0
/// effects=-6`.</summary>
public static unsafe class Mixer
{
    /// <summary>In dB: nobody hears it.</summary>
    public const float Silence = -80;

    internal const int Rate = 44100;
    /// <summary>More at once is noise: then the oldest ends.</summary>
    const int most = 40;
    /// <summary>Who stops a crowd or a piece of music fades it out within so many seconds; short sounds just end.</summary>
    const float fades = 0.3f, isShort = 2;

    /// <summary>Hears what a sound card would: left and right in turn. Only where there is none.</summary>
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
    /// <summary>Seconds. A sound card that is pulled out, or whose driver ends, asks for nothing more and says
    /// nothing.</summary>
    const double patience = 1;
    /// <summary>When the sound card last asked.</summary>
    static long asked;
    static bool IsHeard => HasCard && Stopwatch.GetElapsedTime(Volatile.Read(ref asked)).TotalSeconds < patience;
    static volatile float master = 1;

    /// <summary>In dB, 0: as recorded, -80: silence.</summary>
    public static float Master { get; set; }

    /// <summary>Goes over to a snapshot.</summary>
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

    /// <summary>How loud the player wants a group, from 0 to 1, whatever the snapshots say.</summary>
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
            // Half way from silence is half as loud, not silent still.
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
                // Without a sound card time passes all the same.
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
        // Without a sound card its library writes a page of complaints that help nobody.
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
        // The library waits for the sound card's last word, and would wait for ever for one that has gone. Then it is left to the
        // end of the program, and there is no sound until then.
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

    /// <summary>How many ms of work a second of what is played right now takes.</summary>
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
        // Many loud ones at once are pressed together, not cut off. Between two samples it may go a little higher.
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
        // Loudness goes over within the block: a jump would click.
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
