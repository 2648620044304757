using System.Globalization;

namespace Content;

/// <summary>The crowd: murmuring, shouting, singing and clapping.</summary>
sealed class CrowdSounds(Random random) : Synthesizer(random)
{
    /// <summary>The first two formants of each vowel, in Hz: ah, eh, aw, oh, oo. Shouts use only the first three
    /// vowels.</summary>
    static readonly (float First, float Second)[] vowels = [(780, 1300), (620, 1850), (680, 1080), (500, 880), (340, 820)];
    const int shoutedVowels = 3, ah = 0, aw = 2, oh = 3, oo = 4;

    /// <summary>Turns a few voices into a crowd by adding copies of them, which are delayed and muffled as if from further
    /// back.</summary>
    float[] AddPeopleBehind(float[] near, float maxDelay, bool loops = false, float volume = 0.4f)
    {
        const int copies = 9, warmUp = 400;
        float[] all = [.. near];
        for (int stand = 0; stand < copies; stand++)
        {
            int delay = (int)(RandomBetween(0.03f, maxDelay) * Rate);
            float muffled = 0, filter = RandomBetween(0.12f, 0.4f);
            for (int i = loops ? -warmUp : delay; i < all.Length; i++)
            {
                muffled += filter * (near[(i - delay + 2 * all.Length) % all.Length] - muffled);
                if (i >= 0) all[i] += muffled * volume;
            }
        }
        return all;
    }

    /// <summary>Applies a low-pass filter, which sounds like mouths that open and close. `cutoff` returns the cutoff frequency in
    /// Hz for a time in seconds.</summary>
    static void LowPass(float[] sound, Func<float, float> cutoff)
    {
        float once = 0, twice = 0;
        for (int i = 0; i < sound.Length; i++)
        {
            float part = 1 - MathF.Exp(-MathF.Tau * cutoff((float)i / Rate) / Rate);
            once += part * (sound[i] - once);
            twice += part * (once - twice);
            sound[i] = twice;
        }
    }

    /// <summary>Adds a whistle through two fingers.</summary>
    void AddFingerWhistle(float[] to, float at, float volume)
    {
        int first = (int)(at * Rate), count = (int)(RandomBetween(0.25f, 0.7f) * Rate);
        float top = RandomBetween(1900, 3000), low = RandomBetween(0.6f, 0.85f), phase = 0;
        for (int i = 0; i < count; i++)
        {
            float t = (float)i / count;
            phase += top * (low + (1 - low) * MathF.Sin(MathF.PI * MathF.Sqrt(t))) / Rate;
            to[(first + i) % to.Length] += MathF.Sin(MathF.Tau * phase) * MathF.Min(1, t * 8) * MathF.Min(1, (1 - t) * 6)
                * volume;
        }
    }

    /// <summary>Thousands of people talking or shouting. Loops seamlessly.</summary>
    public float[] Noise(float seconds, bool excited)
    {
        float[] all = new float[(int)(seconds * Rate)];
        // People nearby are heard individually: they talk, and now and then somebody shouts.
        int talkers = excited ? 40 : 110, shouts = (int)(seconds * (excited ? 50 : 4));
        for (int i = 0; i < talkers; i++) AddTalk(all, seconds, RandomBetween(105, 240), 0.09f / RandomBetween(2, 6));
        for (int i = 0; i < shouts; i++)
            AddVoice(all, RandomBetween(0, seconds), RandomBetween(0.2f, excited ? 0.8f : 0.5f), RandomBetween(170, 430),
                RandomBetween(0.82f, 1.08f), (excited ? 0.22f : 0.08f) / RandomBetween(2, 7), true);
        for (float at = 0; at < seconds; at += RandomBetween(0, excited ? 0.05f : 0.6f))
            AddClap(all, at, RandomBetween(0.01f, 0.04f));
        // No whistles in a calm crowd: a single one would give the loop away.
        for (int i = 0; excited && i < seconds * 1.2f; i++)
            AddFingerWhistle(all, RandomBetween(0, seconds), RandomBetween(0.004f, 0.016f));
        all = AddPeopleBehind(all, seconds, true, 0.25f);
        float[] background = Murmur(seconds, excited
            ? [(330, 1.6f, 1), (620, 2, 1.1f), (1050, 2.2f, 0.8f), (1900, 2, 0.4f), (3400, 1.5f, 0.2f), (6000, 1, 0.12f)]
            : [(240, 1.6f, 1), (480, 2, 0.8f), (900, 2, 0.4f), (1700, 2, 0.14f), (5000, 1, 0.08f)]);
        for (int i = 0; i < all.Length; i++) all[i] += background[i] * 0.3f;
        return all;
    }

    /// <summary>A crowd so large that no single voice stands out. Loops seamlessly.</summary>
    public float[] Murmur(float seconds, (float Frequency, float Narrow, float Loud)[] bands)
    {
        int length = (int)(seconds * Rate), crossfade = Rate * 2;
        float[] raw = new float[length + crossfade];
        foreach (var (frequency, narrow, volume) in bands)
        {
            BandPass band = new(frequency, narrow);
            float a = RandomBetween(0, 6), b = RandomBetween(0, 6), c = RandomBetween(0.3f, 0.6f);
            for (int i = 0; i < raw.Length; i++)
            {
                float t = (float)i / Rate, swell = 0.75f + 0.15f * MathF.Sin(t * c + a) + 0.1f * MathF.Sin(t * c * 2.7f + b);
                raw[i] += band.Next(RandomBetween(-1, 1)) * volume * swell;
            }
        }
        float[] all = raw[..length];
        for (int i = 0; i < crossfade; i++)
        {
            float t = (float)i / crossfade;
            all[i] = all[i] * MathF.Sqrt(t) + raw[length + i] * MathF.Sqrt(1 - t);
        }
        return all;
    }

    /// <summary>Adds one person who talks: a few syllables at a time, with pauses between them.</summary>
    void AddTalk(float[] to, float seconds, float pitch, float volume)
    {
        for (float at = RandomBetween(0, 2); at < seconds; at += RandomBetween(0.5f, 4))
            for (int syllables = random.Next(2, 9); syllables > 0 && at < seconds; syllables--)
            {
                float length = RandomBetween(0.09f, 0.24f);
                AddVoice(to, at, length, pitch * RandomBetween(0.88f, 1.2f), RandomBetween(0.85f, 1.05f),
                    volume * RandomBetween(0.5f, 1), true);
                at += length * RandomBetween(0.95f, 1.3f);
            }
    }

    public void AddClap(float[] to, float at, float volume)
    {
        int first = (int)(at * Rate);
        BandPass band = new(RandomBetween(900, 1700), 1.6f);
        for (int i = 0; i < 900 && first + i < to.Length; i++)
            to[first + i] += band.Next(RandomBetween(-1, 1)) * MathF.Exp(-i / 160f) * volume * 4;
    }

    /// <summary>Adds one voice. `glide`: ratio of its last pitch to its first. `loops`: whether it may continue at the beginning
    /// of the sound. `vowel`: index of the vowel that it holds; -1: a short call on a random vowel.</summary>
    void AddVoice(float[] to, float at, float seconds, float pitch, float glide, float volume, bool loops = false, int vowel = -1,
        bool isSinging = false)
    {
        int first = (int)(at * Rate), count = (int)(seconds * Rate);
        bool isShouting = vowel < 0 && pitch > 165;
        float brightness = isShouting ? 1.2f : 0.6f;
        var (low, high) = vowels[vowel >= 0 ? vowel : random.Next(isShouting ? shoutedVowels : vowels.Length)];
        BandPass mouth = new(low * RandomBetween(0.92f, 1.12f) * (isShouting ? 1.2f : 1), 4),
            throat = new(high * RandomBetween(0.92f, 1.12f), 6);
        float phase = random.NextSingle(), vibratoRate = RandomBetween(4, 7), vibratoPhase = RandomBetween(0, 6),
            arch = vowel < 0 ? RandomBetween(0.02f, 0.14f) : 0;
        for (int i = 0; i < count && (loops || first + i < to.Length); i++)
        {
            float t = (float)i / count, tone = pitch * (1 + (glide - 1) * t) * (1 + arch * 4 * t * (1 - t))
                * (1 + 0.012f * MathF.Sin(vibratoRate * i / Rate * MathF.Tau + vibratoPhase));
            phase += tone / Rate;
            phase -= MathF.Floor(phase);
            float breath = phase * 2 - 1 + RandomBetween(-0.4f, 0.4f), envelope = isSinging
                ? MathF.Min(1, t * seconds * 14) * MathF.Min(1, (1 - t) * seconds * 8)
                : MathF.Min(1, t * 9) * MathF.Min(1, (1 - t) * 3.5f);
            to[(first + i) % to.Length] += (mouth.Next(breath) + brightness * throat.Next(breath)) * envelope * volume * 5;
        }
    }

    /// <summary>Cheers for a goal, which stay loud for a while and then fade.</summary>
    public float[] Roar(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        for (int i = 0; i < 150; i++)
            AddVoice(all, RandomBetween(0, 0.25f), RandomBetween(1, 2.5f), RandomBetween(200, 430) * pitch,
                RandomBetween(0.85f, 1.05f), 0.34f / RandomBetween(2, 7), vowel: i % 3);
        for (int i = 0; i < seconds * 40; i++)
            AddVoice(all, MathF.Pow(random.NextSingle(), 1.5f) * seconds, RandomBetween(0.5f, 1.7f),
                RandomBetween(170, 430) * pitch, RandomBetween(0.85f, 1.15f), 0.34f / RandomBetween(2, 7));
        for (int i = 0; i < seconds * 60; i++) AddClap(all, seconds * RandomBetween(0.2f, 1), RandomBetween(0.03f, 0.12f));
        for (int i = 0; i < seconds * 2; i++)
            AddFingerWhistle(all, seconds * RandomBetween(0.08f, 0.8f), RandomBetween(0.01f, 0.04f));
        all = AddPeopleBehind(all, 0.3f);
        float[] others = Murmur(seconds,
            [(420 * pitch, 1.5f, 1), (850 * pitch, 1.7f, 1.1f), (1600 * pitch, 1.6f, 0.7f), (3000 * pitch, 1.4f, 0.35f)]);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / all.Length;
            all[i] = (all[i] + others[i] * 0.7f) * MathF.Min(1, 0.12f + i / (0.4f * Rate)) * MathF.Min(1, i / (0.02f * Rate))
                * MathF.Pow(MathF.Min(1, (1 - t) * 1.35f), 1.7f);
        }
        LowPass(all, t => 900 + 8000 * MathF.Min(1, t * 2.2f) * MathF.Exp(-t * 2.2f / seconds));
        return all;
    }

    /// <summary>Disappointment at a missed chance: all start at once, then the voices fall and grow duller.</summary>
    public float[] Groan(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        for (int i = 0; i < 150; i++)
        {
            float at = RandomBetween(0, 0.16f);
            AddVoice(all, at, RandomBetween(0.6f, 1) * (seconds - at), RandomBetween(150, 420) * pitch,
                RandomBetween(0.52f, 0.7f), 0.14f / RandomBetween(1, 4), vowel: i % 2 == 0 ? aw : oh);
        }
        all = AddPeopleBehind(all, 0.12f);
        BandPass breath = new(700 * pitch, 1.2f);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / all.Length;
            all[i] = (all[i] + breath.Next(RandomBetween(-1, 1))) * MathF.Min(1, i / (0.14f * Rate)) * MathF.Pow(1 - t, 1.3f);
        }
        LowPass(all, t => 260 + 2600 * pitch * MathF.Exp(-t * 3.2f / seconds));
        return all;
    }

    /// <summary>Anger at a foul: an outcry of `cries` people, then boos and whistles. Without the outcry, the home fans jeer at
    /// the away team's corners and penalties, and after a defeat.</summary>
    public float[] Protest(float seconds, float pitch, int cries)
    {
        float[] all = new float[(int)(seconds * Rate)];
        for (int i = 0; i < cries; i++)
            AddVoice(all, RandomBetween(0, 0.14f), RandomBetween(0.4f, 1), RandomBetween(180, 420) * pitch,
                RandomBetween(0.75f, 1), 0.2f / RandomBetween(1, 4), vowel: ah);
        for (int i = 0; i < 70; i++)
        {
            float at = RandomBetween(0.3f, 0.9f);
            AddVoice(all, at, RandomBetween(0.7f, 1) * (seconds - at), RandomBetween(100, 190) * pitch,
                RandomBetween(0.85f, 0.95f), 0.1f / RandomBetween(1, 4), vowel: oo);
        }
        for (int i = 0; i < seconds * 9; i++)
            AddFingerWhistle(all, RandomBetween(0.2f, seconds - 0.8f), RandomBetween(0.01f, 0.05f));
        all = AddPeopleBehind(all, 0.15f);
        for (int i = 0; i < all.Length; i++) all[i] *= MathF.Min(1, (all.Length - i) / (0.6f * all.Length));
        return all;
    }

    /// <summary>Applause: people clap out of time with each other, and some cheer.</summary>
    public float[] Applause(float seconds)
    {
        const int people = 130;
        float[] all = new float[(int)(seconds * Rate)];
        for (int i = 0; i < people; i++)
        {
            float beat = RandomBetween(0.19f, 0.31f), volume = 0.6f / RandomBetween(1, 5),
                ends = RandomBetween(0.5f, 1) * seconds;
            for (float at = RandomBetween(0, 0.9f); at < ends; at += beat * RandomBetween(0.94f, 1.06f))
                AddClap(all, at, volume * RandomBetween(0.7f, 1));
        }
        for (int i = 0; i < seconds * 7; i++)
            AddVoice(all, RandomBetween(0, 0.75f) * seconds, RandomBetween(0.3f, 1), RandomBetween(190, 420),
                RandomBetween(0.85f, 1.15f), 0.07f / RandomBetween(2, 7));
        all = AddPeopleBehind(all, 0.4f);
        for (int i = 0; i < all.Length; i++) all[i] *= MathF.Min(1, (all.Length - i) / (0.45f * all.Length));
        return all;
    }

    /// <summary>A shout: one or several people in the stands call something to the players.</summary>
    public float[] Call(float seconds, float pitch, int people)
    {
        float[] all = new float[(int)(seconds * Rate)];
        for (int i = 0; i < people; i++)
        {
            float at = people == 1 ? 0 : RandomBetween(0, 0.12f), first = RandomBetween(0.25f, 0.4f) * seconds;
            AddVoice(all, at, first, pitch * RandomBetween(0.9f, 1.1f), 1.06f, 0.3f / people);
            AddVoice(all, at + first * 1.1f, seconds - at - first * 1.25f, pitch * RandomBetween(1, 1.15f), 0.8f, 0.3f / people);
        }
        return AddPeopleBehind([.. all, .. new float[Rate / 4]], 0.12f, volume: 0.15f);
    }

    /// <summary>Rhythmic clapping of a whole block. `beats`: relative intervals from each clap to the next.</summary>
    public float[] Rhythm(float seconds, float[] beats)
    {
        const int hands = 24;
        float[] all = new float[(int)(seconds * Rate)];
        float beat = (seconds - 0.6f) / beats.Sum(), at = 0.05f;
        foreach (float next in beats)
        {
            for (int i = 0; i < hands; i++) AddClap(all, at + RandomBetween(0, 0.045f), RandomBetween(0.04f, 0.12f));
            at += next * beat;
        }
        return AddPeopleBehind(all, 0.1f);
    }

    /// <summary>A chant, with clapping on every second beat. Notes are written as `SEMITONES:BEATS`, relative to
    /// `pitch`.</summary>
    public float[] Song(float seconds, float pitch, string[] notes)
    {
        const int singers = 30, hands = 34;
        float[] all = new float[(int)(seconds * Rate)];
        (int Semitones, float Beats)[] tune = [.. notes.Select(note => note.Split(':')).Select(parts =>
            (int.Parse(parts[0], CultureInfo.InvariantCulture), Number.ParseFloat(parts[1])))];
        float beat = (seconds - 1) / tune.Sum(note => note.Beats), at = 0;
        for (int note = 0; note < tune.Length; note++)
        {
            var (half, beats) = tune[note];
            float tone = pitch * MathF.Pow(2, half / 12f);
            // Singers only pause for breath at the end of a line, not between two notes.
            bool breathes = note == tune.Length - 1 || beats >= 4;
            for (int i = 0; i < singers; i++)
                AddVoice(all, at + RandomBetween(0, 0.11f),
                    beats * beat * (breathes ? RandomBetween(0.86f, 0.98f) : RandomBetween(1, 1.06f)),
                    tone * RandomBetween(0.985f, 1.015f) * (i % 3 == 0 ? 0.5f : 1), 1, 0.03f, vowel: note % 3 == 1 ? aw : oh,
                    isSinging: true);
            at += beats * beat;
        }
        for (float clap = 0; clap < seconds - 1; clap += 2 * beat)
            for (int i = 0; i < hands; i++) AddClap(all, clap + RandomBetween(0, 0.06f), RandomBetween(0.04f, 0.11f));
        all = AddPeopleBehind(all, 0.14f);
        // A few people start, and a few still sing when most have stopped.
        for (int i = 0; i < all.Length; i++)
            all[i] *= MathF.Min(1, MathF.Min(i / (1.6f * Rate) + 0.15f, (all.Length - i) / (1.2f * Rate)));
        return all;
    }
}
