using System.Globalization;
using Engine;

namespace Content;

/// Makes all sounds out of noise, tones and filters, from sounds/sounds.txt.
sealed class SoundMaker(int seed)
{
    const int Rate = 44100;
    readonly Random random = new(seed);

    float Any(float low, float high) => low + (high - low) * random.NextSingle();

    /// Lets a band of frequencies through.
    struct Band(float pitch, float narrow)
    {
        readonly float a = 2 * MathF.Cos(MathF.Tau * pitch / Rate) * MathF.Exp(-MathF.PI * pitch / narrow / Rate),
            b = -MathF.Exp(-MathF.Tau * pitch / narrow / Rate), gain = 1 - MathF.Exp(-MathF.Tau * pitch / narrow / Rate);
        float before, last, earlier;

        public float Next(float x)
        {
            float y = gain * (x - before) + a * last + b * earlier;
            (earlier, last, before) = (last, y, x);
            return y;
        }
    }

    public static IEnumerable<Action> Work(string file, string folder)
    {
        int seed = 100;
        foreach (string[] line in SceneBuild.Words(file))
        {
            int own = seed++;
            yield return () =>
            {
                float N(int i) => float.Parse(line[i], CultureInfo.InvariantCulture);
                float[] sound = new SoundMaker(own).Make(line[0], N(2), N(3), line[5..]);
                // People sit left and right: two crowds, each heard a little on the other side, too.
                bool wide = line[0] is "crowd" or "song" or "roar" or "groan";
                if (wide) sound = Join(sound, new SoundMaker(own + 1000).Make(line[0], N(2), N(3), line[5..]));
                float loudest = sound.Max(MathF.Abs);
                for (int i = 0; i < sound.Length; i++) sound[i] *= N(4) / MathF.Max(loudest, 1e-6f);
                string path = Path.Combine(folder, line[1] + ".wav");
                Directory.CreateDirectory(Path.GetDirectoryName(path)!);
                using FileStream stream = File.Create(path);
                Sound.From(sound, Rate, wide ? 2 : 1).Write(stream);
            };
        }
    }

    static float[] Join(float[] left, float[] right)
    {
        const float other = 0.3f;
        float[] both = new float[left.Length * 2];
        for (int i = 0; i < left.Length; i++)
            (both[2 * i], both[2 * i + 1]) = (left[i] + other * right[i], right[i] + other * left[i]);
        return both;
    }

    float[] Make(string kind, float seconds, float pitch, string[] more) => kind switch
    {
        "kick" => Kick(seconds, pitch, more.Length > 0 ? float.Parse(more[0], CultureInfo.InvariantCulture) : 1),
        "swish" => Swish(seconds, pitch),
        "rise" => Rise(seconds, pitch),
        "song" => Song(seconds, pitch, more),
        "clang" => Clang(seconds, pitch),
        "whistle" => Whistle(seconds, pitch),
        "whistle3" => Three(seconds, pitch),
        "crowd" => Crowd(seconds, pitch > 0),
        "roar" => Voices(seconds, pitch, 90, true),
        "groan" => Voices(seconds, pitch, 70, false),
        "click" => Clang(seconds, pitch),
        "chime" => Chime(seconds, pitch),
        "music" => Music(seconds, pitch),
        _ => throw new ContentException($"sounds/sounds.txt: there is no kind {kind}"),
    };

    /// The thump of the ball between 80 and 250 Hz, and the click of its leather: small speakers play only the click.
    float[] Kick(float seconds, float pitch, float slaps)
    {
        float[] all = new float[(int)(seconds * Rate)];
        float phase = 0;
        Band slap = new(900, 1.2f), leather = new(2500, 1.3f), skin = new(4600, 1.5f);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / Rate, noise = Any(-1, 1);
            phase += MathF.Tau * pitch * (0.75f + 1.6f * MathF.Exp(-t * 55)) / Rate;
            all[i] = MathF.Sin(phase) * MathF.Exp(-t * 6 / seconds) * MathF.Min(1, t * 900)
                + (slap.Next(noise) * MathF.Exp(-t * 90) * 0.8f + leather.Next(noise) * MathF.Exp(-t * 150) * 2.4f
                    + skin.Next(noise) * MathF.Exp(-t * 260) * 1.4f) * slaps;
            // What is still left at its end would click.
            all[i] *= MathF.Min(1, (seconds - t) * 120);
        }
        return all;
    }

    /// Studs through grass, a ball in a net.
    float[] Swish(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        Band low = new(pitch, 1.3f), high = new(pitch * 2.3f, 1.6f);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / all.Length, noise = Any(-1, 1);
            all[i] = (low.Next(noise) + 0.6f * high.Next(noise)) * MathF.Min(1, t * 12) * (1 - t) * (1 - t)
                * (0.75f + 0.25f * MathF.Sin(t * 90));
        }
        return all;
    }

    /// Somebody gathers his strength: air that rushes faster and faster, and is gone.
    float[] Rise(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        float low = 0, band = 0;
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / all.Length, edge = 2 * MathF.Sin(MathF.PI * pitch * MathF.Pow(5, t) / Rate);
            low += edge * band;
            band += edge * (Any(-1, 1) - low - 0.45f * band);
            all[i] = band * t * t * MathF.Min(1, (1 - t) * 7);
        }
        return all;
    }

    /// Many sing what one began: notes as half tones above the first and the beats that they last. Hands
    /// clap on every second beat.
    float[] Song(float seconds, float pitch, string[] notes)
    {
        const int singers = 30, hands = 34;
        float[] all = new float[(int)(seconds * Rate)];
        (int Half, float Beats)[] tune = [.. notes.Select(note => note.Split(':')).Select(parts =>
            (int.Parse(parts[0], CultureInfo.InvariantCulture), float.Parse(parts[1], CultureInfo.InvariantCulture)))];
        float beat = (seconds - 1) / tune.Sum(note => note.Beats), at = 0;
        foreach (var (half, beats) in tune)
        {
            float tone = pitch * MathF.Pow(2, half / 12f);
            for (int i = 0; i < singers; i++)
                Voice(all, at + Any(0, 0.11f), beats * beat * Any(0.86f, 0.98f),
                    tone * Any(0.985f, 1.015f) * (i % 3 == 0 ? 0.5f : 1), 1, 0.03f);
            at += beats * beat;
        }
        for (float clap = 0; clap < seconds - 1; clap += 2 * beat)
            for (int i = 0; i < hands; i++) Clap(all, clap + Any(0, 0.06f), Any(0.02f, 0.055f));
        // Some begin, others still sing when most have stopped.
        for (int i = 0; i < all.Length; i++)
            all[i] *= MathF.Min(1, MathF.Min(i / (1.6f * Rate) + 0.15f, (all.Length - i) / (1.2f * Rate)));
        return all;
    }

    float[] Clang(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)], parts = [1, 2.76f, 5.4f, 8.93f, 1.51f];
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / Rate;
            for (int k = 0; k < parts.Length; k++)
                all[i] += MathF.Sin(MathF.Tau * pitch * parts[k] * t) * MathF.Exp(-t * (4 + 3 * k) / seconds) / (k + 1);
            all[i] *= MathF.Min(1, t * 1500);
        }
        return all;
    }

    /// A pea chops the tone.
    float[] Whistle(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        float first = 0, second = 0, pea = 0;
        Band breath = new(pitch * 1.05f, 6);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / Rate, left = seconds - t;
            float blow = MathF.Min(1, t * 28) * MathF.Min(1, left * 18);
            pea += MathF.Tau * (34 + 5 * MathF.Sin(t * 9)) / Rate;
            float roll = 0.62f + 0.38f * MathF.Sin(pea),
                bend = 1 - 0.05f * MathF.Exp(-t * 30) - 0.03f * MathF.Max(0, 1 - left * 14) + 0.011f * MathF.Sin(pea);
            first += MathF.Tau * pitch * bend / Rate;
            second += MathF.Tau * pitch * 1.072f * bend / Rate;
            all[i] = (MathF.Sin(first) + 0.75f * MathF.Sin(second) + 0.12f * MathF.Sin(first * 2)
                + breath.Next(Any(-1, 1)) * 1.6f) * roll * blow;
        }
        return all;
    }

    float[] Three(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        foreach (var (at, length) in new[] { (0f, 0.3f), (0.48f, 0.3f), (0.96f, seconds - 0.98f) })
            Whistle(length, pitch).CopyTo(all, (int)(at * Rate));
        return all;
    }

    /// Thousands talk or shout. The end goes over into the beginning.
    float[] Crowd(float seconds, bool excited)
    {
        int length = (int)(seconds * Rate), over = Rate * 2;
        float[] raw = new float[length + over];
        (float Pitch, float Narrow, float Loud)[] bands = excited
            ? [(330, 1.6f, 1), (620, 2, 1.1f), (1050, 2.2f, 0.8f), (1900, 2, 0.4f), (3400, 1.5f, 0.2f)]
            : [(240, 1.6f, 1), (480, 2, 0.8f), (900, 2, 0.4f), (1700, 2, 0.14f)];
        foreach (var (pitch, narrow, loud) in bands)
        {
            Band band = new(pitch, narrow);
            float a = Any(0, 6), b = Any(0, 6), c = Any(0.3f, 0.6f);
            for (int i = 0; i < raw.Length; i++)
            {
                float t = (float)i / Rate, swell = 0.75f + 0.15f * MathF.Sin(t * c + a) + 0.1f * MathF.Sin(t * c * 2.7f + b);
                raw[i] += band.Next(Any(-1, 1)) * loud * swell;
            }
        }
        // Single calls stand out of the murmur.
        int calls = excited ? 150 : 60;
        for (int i = 0; i < calls; i++)
            Voice(raw, Any(0, seconds), Any(0.25f, excited ? 1.2f : 0.7f), Any(150, 420), excited ? 1.06f : 0.96f,
                Any(0.02f, excited ? 0.075f : 0.035f));
        float[] all = raw[..length];
        for (int i = 0; i < over; i++)
        {
            float t = (float)i / over;
            all[i] = all[i] * MathF.Sqrt(t) + raw[length + i] * MathF.Sqrt(1 - t);
        }
        return all;
    }

    void Clap(float[] to, float at, float loud)
    {
        int first = (int)(at * Rate);
        Band band = new(Any(900, 1700), 1.6f);
        for (int i = 0; i < 900 && first + i < to.Length; i++)
            to[first + i] += band.Next(Any(-1, 1)) * MathF.Exp(-i / 160f) * loud * 4;
    }

    /// Somebody calls a vowel; "glide" is how its pitch ends.
    void Voice(float[] to, float at, float seconds, float pitch, float glide, float loud)
    {
        int first = (int)(at * Rate), count = (int)(seconds * Rate);
        Band mouth = new(Any(480, 760), 5), throat = new(Any(950, 1500), 7);
        float phase = random.NextSingle(), shake = Any(4, 7), start = Any(0, 6);
        for (int i = 0; i < count && first + i < to.Length; i++)
        {
            float t = (float)i / count,
                tone = pitch * (1 + (glide - 1) * t) * (1 + 0.012f * MathF.Sin(shake * i / Rate * MathF.Tau + start));
            phase += tone / Rate;
            phase -= MathF.Floor(phase);
            float throatNoise = phase * 2 - 1 + Any(-0.25f, 0.25f);
            float open = MathF.Min(1, t * 9) * MathF.Min(1, (1 - t) * 3.5f);
            to[first + i] += (mouth.Next(throatNoise) + 0.6f * throat.Next(throatNoise)) * open * loud * 5;
        }
    }

    /// A goal, or a chance that is gone.
    float[] Voices(float seconds, float pitch, int count, bool joy)
    {
        float[] all = new float[(int)(seconds * Rate)];
        (float Pitch, float Narrow, float Loud)[] bands = joy
            ? [(420, 1.5f, 1), (850, 1.7f, 1.1f), (1600, 1.6f, 0.7f), (3000, 1.4f, 0.35f)]
            : [(300, 1.8f, 1), (560, 2, 0.9f), (1000, 2, 0.3f)];
        foreach (var (tone, narrow, loud) in bands)
        {
            Band band = new(tone * pitch, narrow);
            for (int i = 0; i < all.Length; i++)
            {
                float t = (float)i / all.Length, rise = joy ? MathF.Min(1, t * 18) : MathF.Min(1, t * 9);
                all[i] += band.Next(Any(-1, 1)) * loud * rise * MathF.Pow(1 - t, joy ? 1.1f : 1.8f) * 0.9f;
            }
        }
        for (int i = 0; i < count; i++)
        {
            float at = joy ? Any(0, 1) * Any(0, 1) * seconds * 0.7f : Any(0, 0.18f),
                length = joy ? Any(0.5f, 1.6f) : Any(1.1f, seconds - 0.3f);
            Voice(all, at, length, Any(140, 400) * pitch, joy ? Any(0.98f, 1.2f) : Any(0.68f, 0.8f),
                (joy ? 0.06f : 0.07f) * (1 - at / seconds));
        }
        return all;
    }

    float[] Chime(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        float[] notes = [1, 1.25f, 1.5f, 2];
        for (int n = 0; n < notes.Length; n++) Note(all, n * 0.09f, seconds - n * 0.09f, pitch * notes[n], 0.5f, 5);
        return all;
    }

    static void Note(float[] to, float at, float seconds, float pitch, float loud, float fade)
    {
        int first = (int)(at * Rate), count = (int)(seconds * Rate);
        for (int i = 0; i < count && first + i < to.Length; i++)
        {
            float t = (float)i / Rate, phase = MathF.Tau * pitch * t;
            to[first + i] += (MathF.Sin(phase) + 0.35f * MathF.Sin(phase * 2) + 0.15f * MathF.Sin(phase * 3))
                * MathF.Exp(-t * fade) * MathF.Min(1, t * 300)
                * MathF.Min(1, (seconds - t) * 60) * loud;
        }
    }

    /// Eight bars for the menus: drums, a bass, soft chords and a tune.
    float[] Music(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        float beat = seconds / 32;
        float N(int half) => pitch * MathF.Pow(2, half / 12f);
        int[] roots = [0, 0, 8, 8, 3, 3, 10, 10];
        int[] tune = [12, 15, 19, 15, 20, 19, 15, 12, 15, 19, 22, 19, 17, 14, 10, 14];
        for (int bar = 0; bar < 8; bar++)
        {
            float at = bar * 4 * beat;
            int root = roots[bar];
            foreach (int part in root is 0 ? (int[])[0, 3, 7] : [0, 4, 7])
                Note(all, at, beat * 4, N(root + part + 12), 0.09f, 0.5f);
            for (int i = 0; i < 8; i++)
            {
                Note(all, at + i * beat / 2, beat * 0.45f, N(root - 12), i % 2 == 0 ? 0.34f : 0.2f, 5);
                Band hat = new(7000, 1.5f);
                int first = (int)((at + i * beat / 2) * Rate);
                for (int k = 0; k < 1800 && first + k < all.Length; k++)
                    all[first + k] += hat.Next(Any(-1, 1)) * MathF.Exp(-k / 350f) * 0.14f;
            }
            for (int i = 0; i < 4; i++)
            {
                int first = (int)((at + i * beat) * Rate);
                if (i % 2 == 0)
                {
                    float phase = 0;
                    for (int k = 0; k < 9000 && first + k < all.Length; k++)
                    {
                        phase += MathF.Tau * (48 + 110 * MathF.Exp(-k / 900f)) / Rate;
                        all[first + k] += MathF.Sin(phase) * MathF.Exp(-k / 3200f) * 0.6f;
                    }
                }
                else for (int k = 0; k < 3; k++) Clap(all, at + i * beat + k * 0.011f, 0.16f);
                if (bar % 4 != 3 || i < 2) Note(all, at + i * beat, beat * 1.4f, N(tune[(bar * 4 + i) % 16] + 12), 0.13f, 3);
            }
        }
        return all;
    }
}
