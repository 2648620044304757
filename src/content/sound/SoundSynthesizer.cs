using System.Globalization;
using Engine;

namespace Content;

/// <summary>Synthesises all sounds from noise, tones and filters, as sounds/sounds.txt describes them.</summary>
sealed partial class SoundSynthesizer(int seed)
{
    const int rate = 44100;
    readonly Random random = new(seed);

    float RandomBetween(float low, float high) => low + (high - low) * random.NextSingle();

    /// <summary>Band-pass filter.</summary>
    struct BandPass(float frequency, float q)
    {
        readonly float a = 2 * MathF.Cos(MathF.Tau * frequency / rate) * MathF.Exp(-MathF.PI * frequency / q / rate),
            b = -MathF.Exp(-MathF.Tau * frequency / q / rate), gain = 1 - MathF.Exp(-MathF.Tau * frequency / q / rate);
        float previousInput, output1, output2;

        public float Next(float x)
        {
            float y = gain * (x - previousInput) + a * output1 + b * output2;
            (output2, output1, previousInput) = (output1, y, x);
            return y;
        }
    }

    public static IEnumerable<string> Sources(string content) => Directory.EnumerateFiles(Path.Combine(content, "sounds"));
    public static void Run(string content, string build) =>
        Faults.RunAll([.. Work(Path.Combine(content, "sounds", "sounds.txt"), build)]);

    static IEnumerable<Action> Work(string file, string folder)
    {
        int seed = 100;
        foreach (string[] line in ContentFiles.ReadWords(file))
        {
            int lineSeed = seed++;
            yield return ContentFiles.WithLocation($"sounds/sounds.txt, {line[1]}", () =>
            {
                float N(int i) => float.Parse(line[i], CultureInfo.InvariantCulture);
                float[] sound = new SoundSynthesizer(lineSeed).Synthesize(line[0], N(2), N(3), line[5..]);
                // Crowds and music are stereo: two independent takes, each also heard a little on the other side.
                bool isStereo = line[0] is "crowd" or "song" or "roar" or "groan" or "protest" or "applause" or "music"
                    or "evening" or "rhythm";
                if (isStereo)
                    sound = MixStereo(sound, new SoundSynthesizer(lineSeed + 1000).Synthesize(line[0], N(2), N(3), line[5..]));
                if (line[0] is "whistle" or "whistle3" or "clang") sound = AddStadiumEcho(sound);
                float loudest = sound.Max(MathF.Abs);
                for (int i = 0; i < sound.Length; i++) sound[i] *= N(4) / MathF.Max(loudest, 1e-6f);
                // The menu music is long and has no high frequencies: half the sample rate is enough.
                bool isMusic = line[0] is "music" or "evening";
                if (isMusic) sound = [.. Enumerable.Range(0, sound.Length / 2).Select(i => Downsample(sound, i))];
                string path = Path.Combine(folder, line[1] + ".wav");
                Directory.CreateDirectory(Path.GetDirectoryName(path)!);
                using FileStream stream = File.Create(path);
                Sound.FromSamples(sound, isMusic ? rate / 2 : rate, isStereo ? 2 : 1).Write(stream);
            });
        }
    }

    /// <summary>Halves the sample rate of a stereo sound by averaging neighbouring samples.</summary>
    static float Downsample(float[] sound, int i) => (sound[i / 2 * 4 + i % 2] + sound[i / 2 * 4 + 2 + i % 2]) / 2;

    static float[] MixStereo(float[] left, float[] right)
    {
        const float crosstalk = 0.3f;
        float[] both = new float[left.Length * 2];
        for (int i = 0; i < left.Length; i++)
            (both[2 * i], both[2 * i + 1]) = (left[i] + crosstalk * right[i], right[i] + crosstalk * left[i]);
        return both;
    }

    float[] Synthesize(string kind, float seconds, float pitch, string[] options) => kind switch
    {
        "kick" => Kick(seconds, pitch, options.Length > 0 ? float.Parse(options[0], CultureInfo.InvariantCulture) : 1),
        "swish" => Swish(seconds, pitch),
        "rise" => Whoosh(seconds, pitch),
        "force" => PowerUp(seconds, pitch, float.Parse(options[0], CultureInfo.InvariantCulture)),
        "step" => Footstep(seconds, pitch),
        "call" => Call(seconds, pitch, int.Parse(options[0], CultureInfo.InvariantCulture)),
        "rhythm" => Rhythm(seconds, [.. options.Select(beat => float.Parse(beat, CultureInfo.InvariantCulture))]),
        "projector" => Projector(seconds, pitch),
        "evening" => Evening(seconds, pitch),
        "song" => Song(seconds, pitch, options),
        "clang" => Clang(seconds, pitch),
        "whistle" => Whistle(seconds, pitch),
        "whistle3" => ThreeWhistles(seconds, pitch),
        "crowd" => CrowdNoise(seconds, pitch > 0),
        "roar" => Roar(seconds, pitch),
        "groan" => Groan(seconds, pitch),
        "protest" => Protest(seconds, pitch, int.Parse(options[0], CultureInfo.InvariantCulture)),
        "applause" => Applause(seconds),
        "click" => Click(seconds, pitch),
        "chime" => Chime(seconds, pitch, options),
        "music" => Music(seconds, pitch),
        _ => throw new ContentException($"sounds/sounds.txt: the kind {kind} is unknown"),
    };

    /// <summary>Adds the echo of the stands, delayed and muffled. Without it, everything would seem to happen in a small
    /// room.</summary>
    static float[] AddStadiumEcho(float[] sound)
    {
        float[] all = [.. sound, .. new float[rate * 7 / 10]];
        foreach (float delay in (float[])[0.061f, 0.087f, 0.113f, 0.149f])
        {
            float[] delayLine = new float[(int)(delay * rate)];
            float muffled = 0;
            for (int i = 0; i < all.Length; i++)
            {
                float echo = delayLine[i % delayLine.Length];
                muffled += 0.3f * (echo - muffled);
                delayLine[i % delayLine.Length] = (i < sound.Length ? sound[i] : 0) + muffled * 0.62f;
                all[i] += muffled * 0.1f * MathF.Min(1, (all.Length - i) / (0.3f * rate));
            }
        }
        return all;
    }

    /// <summary>A kicked ball: a thump between 80 and 250 Hz, the slap of the leather between 1 and 3 kHz, and the resonance of
    /// the air inside. Small loudspeakers reproduce only the last two.</summary>
    float[] Kick(float seconds, float pitch, float slapVolume)
    {
        const float airResonance = 1033;
        float[] all = new float[(int)(seconds * rate)];
        float phase = 0;
        BandPass slap = new(1500, 1.2f), leather = new(2700, 1.3f), skin = new(4600, 1.5f);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / rate, noise = RandomBetween(-1, 1);
            // The pitch hardly falls; otherwise it would sound like a drum.
            phase += MathF.Tau * pitch * (0.9f + 0.6f * MathF.Exp(-t * 70)) / rate;
            all[i] = (MathF.Sin(phase) + 0.4f * MathF.Sin(phase * 1.59f) * MathF.Exp(-t * 30))
                * MathF.Exp(-t * 5.5f / seconds) * MathF.Min(1, t * 900)
                + (MathF.Sin(MathF.Tau * airResonance * t) * MathF.Exp(-t * 60)
                    + 0.5f * MathF.Sin(MathF.Tau * 1.61f * airResonance * t) * MathF.Exp(-t * 80))
                    * MathF.Min(1, t * 500) * 0.24f
                + (slap.Next(noise) * MathF.Exp(-t * 95) * 2.2f + leather.Next(noise) * MathF.Exp(-t * 150) * 2
                    + skin.Next(noise) * MathF.Exp(-t * 260) * 1.1f) * slapVolume;
            // Fade out, otherwise the end clicks.
            all[i] *= MathF.Min(1, (seconds - t) * 120);
        }
        return all;
    }

    /// <summary>Studs sliding through grass, or a ball in the net.</summary>
    float[] Swish(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * rate)];
        BandPass low = new(pitch, 1.3f), high = new(pitch * 2.3f, 1.6f);
        float roughness = 1, nextRoughness = 1;
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / all.Length, noise = RandomBetween(-1, 1);
            if (i % 900 == 0) nextRoughness = RandomBetween(0.4f, 1.2f);
            roughness += 0.004f * (nextRoughness - roughness);
            all[i] = (low.Next(noise) + 0.6f * high.Next(noise)) * MathF.Min(1, t * 12) * (1 - t) * (1 - t) * roughness;
        }
        return all;
    }

    /// <summary>A skill is being prepared: a whoosh that rises and ends abruptly.</summary>
    float[] Whoosh(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * rate)];
        float low = 0, band = 0;
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / all.Length, cutoff = 2 * MathF.Sin(MathF.PI * pitch * MathF.Pow(5, t) / rate);
            low += cutoff * band;
            band += cutoff * (RandomBetween(-1, 1) - low - 0.45f * band);
            all[i] = band * t * t * MathF.Min(1, (1 - t) * 7);
        }
        return all;
    }

    /// <summary>A skill that takes strength: a low tone with the sound of breath. It swells if its pitch rises, and fades if it
    /// falls.</summary>
    float[] PowerUp(float seconds, float pitch, float pitchRatio)
    {
        float[] all = new float[(int)(seconds * rate)];
        BandPass breath = new(pitch * 5, 1.1f);
        float phase = 0;
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / all.Length, envelope = pitchRatio > 1 ? t * t : MathF.Exp(-t * 3);
            phase += MathF.Tau * pitch * MathF.Pow(pitchRatio, t) / rate;
            // Small loudspeakers only reproduce the second and third harmonic.
            all[i] = (MathF.Sin(phase) + 0.6f * MathF.Sin(2 * phase) + 0.4f * MathF.Sin(3 * phase)
                + breath.Next(RandomBetween(-1, 1)) * 1.4f) * envelope * MathF.Min(1, t * 25) * MathF.Min(1, (1 - t) * 9);
        }
        return all;
    }

    /// <summary>A footstep: the heel hits the turf, then the grass rustles.</summary>
    float[] Footstep(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * rate)];
        BandPass turf = new(pitch * 2.2f, 1), grass = new(2600, 1);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / rate, noise = RandomBetween(-1, 1);
            all[i] = (0.3f * MathF.Sin(MathF.Tau * pitch * t) * MathF.Exp(-t * 90) + turf.Next(noise) * MathF.Exp(-t * 60)
                + grass.Next(noise) * MathF.Exp(-MathF.Pow((t - 0.03f) * 50, 2)))
                * MathF.Min(1, t * 500) * MathF.Min(1, (seconds - t) * 80);
        }
        return all;
    }

    /// <summary>A film projector that shows `pitch` frames per second. Loops seamlessly.</summary>
    float[] Projector(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * rate)];
        BandPass claw = new(1900, 2), housing = new(420, 3);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / rate, framePhase = t * pitch % 1, noise = RandomBetween(-1, 1);
            all[i] = claw.Next(noise) * MathF.Exp(-framePhase * 14) + 2 * housing.Next(noise * MathF.Exp(-framePhase * 7))
                + 0.005f * MathF.Sin(MathF.Tau * 100 * t);
        }
        return all;
    }

    /// <summary>The ball hits the goal frame. A metal tube vibrates in several bending modes at once, each of them slightly
    /// different across and along the pitch.</summary>
    float[] Clang(float seconds, float pitch)
    {
        (float Tone, float Loud)[] modes =
            [(1, 0.06f), (2.76f, 0.35f), (5.4f, 1), (8.93f, 0.8f), (13.34f, 0.45f), (18.64f, 0.25f)];
        float[] all = new float[(int)(seconds * rate)], ball = Kick(0.2f, 130, 0.8f);
        foreach (var (tone, volume) in modes)
            foreach (float detune in (float[])[1, RandomBetween(1.003f, 1.008f)])
                for (int i = 0; i < all.Length; i++)
                {
                    float t = (float)i / rate;
                    all[i] += MathF.Sin(MathF.Tau * pitch * tone * detune * t) * MathF.Exp(-t * (3 + 0.45f * tone) / seconds)
                        * MathF.Min(1, t * 700) * MathF.Min(1, (seconds - t) * 6) * volume;
                }
        for (int i = 0; i < ball.Length; i++) all[i] += ball[i] * 1.6f;
        return all;
    }

    /// <summary>A button. Soft and wooden, because players hear it thousands of times.</summary>
    static float[] Click(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * rate)];
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / rate;
            all[i] = (MathF.Sin(MathF.Tau * pitch * t) + 0.4f * MathF.Sin(MathF.Tau * pitch * 2.7f * t) * MathF.Exp(-t * 200))
                * MathF.Exp(-t * 110) * MathF.Min(1, t * 600) * MathF.Min(1, (seconds - t) * 100);
        }
        return all;
    }

    /// <summary>A referee's whistle. The pea modulates the tones: whenever it rolls past the slot, they nearly stop.</summary>
    float[] Whistle(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * rate)];
        float first = 0, second = 0, third = 0, pea = 2;
        BandPass breath = new(pitch * 1.05f, 6);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / rate, remaining = seconds - t;
            // Sharp attack: the tongue releases the air all at once.
            float envelope = MathF.Min(1, t * 140) * (1 + 0.35f * MathF.Exp(-t * 25)) * MathF.Min(1, remaining * 35);
            pea += MathF.Tau * (41 + 6 * MathF.Sin(t * 9) + RandomBetween(-30, 30)) / rate;
            float peaPosition = 0.5f + 0.5f * MathF.Sin(pea), tremolo = 1 - 0.78f * peaPosition * peaPosition,
                pitchBend = 1 - 0.06f * MathF.Exp(-t * 90) - 0.03f * MathF.Max(0, 1 - remaining * 25) - 0.012f * peaPosition;
            first += MathF.Tau * pitch * pitchBend / rate;
            second += MathF.Tau * pitch * 1.072f * pitchBend / rate;
            third += MathF.Tau * pitch * 0.79f * pitchBend / rate;
            all[i] = (MathF.Sin(first) + 0.75f * MathF.Sin(second) + 0.2f * MathF.Sin(third) + 0.12f * MathF.Sin(first * 2)
                + breath.Next(RandomBetween(-1, 1)) * 1.6f) * tremolo * envelope;
        }
        return all;
    }

    float[] ThreeWhistles(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * rate)];
        foreach (var (at, length) in new[] { (0f, 0.3f), (0.48f, 0.3f), (0.96f, seconds - 0.98f) })
            Whistle(length, pitch).CopyTo(all, (int)(at * rate));
        return all;
    }

    /// <summary>Notes in quick succession, in semitones above `pitch`. All of them ring on until the end.</summary>
    static float[] Chime(float seconds, float pitch, string[] notes)
    {
        const float interval = 0.11f;
        float[] all = new float[(int)(seconds * rate)];
        for (int n = 0; n < notes.Length; n++)
            AddNote(all, n * interval, seconds - n * interval,
                Frequency(pitch, int.Parse(notes[n], CultureInfo.InvariantCulture)), 0.5f, 3.5f);
        return all;
    }
}
