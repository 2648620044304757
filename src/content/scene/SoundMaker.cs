using System.Globalization;
using Engine;

namespace Content;

/// Makes all sounds out of noise, tones and filters, from sounds/sounds.txt.
sealed partial class SoundMaker(int seed)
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
            yield return SceneBuild.Read($"sounds/sounds.txt, {line[1]}", () =>
            {
                float N(int i) => float.Parse(line[i], CultureInfo.InvariantCulture);
                float[] sound = new SoundMaker(own).Make(line[0], N(2), N(3), line[5..]);
                // People sit left and right: two crowds, each heard a little on the other side, too.
                bool wide = line[0] is "crowd" or "song" or "roar" or "groan" or "applause" or "music";
                if (wide) sound = Join(sound, new SoundMaker(own + 1000).Make(line[0], N(2), N(3), line[5..]));
                if (line[0] is "whistle" or "whistle3" or "clang") sound = Stadium(sound);
                float loudest = sound.Max(MathF.Abs);
                for (int i = 0; i < sound.Length; i++) sound[i] *= N(4) / MathF.Max(loudest, 1e-6f);
                // The menus' music has nothing high in it, and is long.
                bool isMusic = line[0] == "music";
                if (isMusic) sound = [.. Enumerable.Range(0, sound.Length / 2).Select(i => Between(sound, i))];
                string path = Path.Combine(folder, line[1] + ".wav");
                Directory.CreateDirectory(Path.GetDirectoryName(path)!);
                using FileStream stream = File.Create(path);
                Sound.From(sound, isMusic ? Rate / 2 : Rate, wide ? 2 : 1).Write(stream);
            });
        }
    }

    /// Of both sides: every second moment, as loud as it and the next one on the whole.
    static float Between(float[] sound, int i) => (sound[i / 2 * 4 + i % 2] + sound[i / 2 * 4 + 2 + i % 2]) / 2;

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
        "roar" => Roar(seconds, pitch),
        "groan" => Groan(seconds, pitch),
        "applause" => Applause(seconds),
        "click" => Clang(seconds, pitch),
        "chime" => Chime(seconds, pitch),
        "music" => Music(seconds, pitch),
        _ => throw new ContentException($"sounds/sounds.txt: there is no kind {kind}"),
    };

    /// What the stands give back, late and dull: without it all would happen in a small room.
    static float[] Stadium(float[] sound)
    {
        float[] all = [.. sound, .. new float[Rate * 7 / 10]];
        foreach (float late in (float[])[0.061f, 0.087f, 0.113f, 0.149f])
        {
            float[] way = new float[(int)(late * Rate)];
            float dull = 0;
            for (int i = 0; i < all.Length; i++)
            {
                float back = way[i % way.Length];
                dull += 0.3f * (back - dull);
                way[i % way.Length] = (i < sound.Length ? sound[i] : 0) + dull * 0.62f;
                all[i] += dull * 0.1f * MathF.Min(1, (all.Length - i) / (0.3f * Rate));
            }
        }
        return all;
    }

    /// The thump of the ball between 80 and 250 Hz, and the click of its leather: small speakers play only the click.
    float[] Kick(float seconds, float pitch, float slaps)
    {
        float[] all = new float[(int)(seconds * Rate)];
        float phase = 0;
        Band slap = new(900, 1.2f), leather = new(2500, 1.3f), skin = new(4600, 1.5f);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / Rate, noise = Any(-1, 1);
            // Its pitch hardly falls: a drum's does.
            phase += MathF.Tau * pitch * (0.9f + 0.6f * MathF.Exp(-t * 70)) / Rate;
            all[i] = (MathF.Sin(phase) + 0.4f * MathF.Sin(phase * 1.59f) * MathF.Exp(-t * 30))
                * MathF.Exp(-t * 7 / seconds) * MathF.Min(1, t * 900)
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
        float rough = 1, next = 1;
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / all.Length, noise = Any(-1, 1);
            if (i % 900 == 0) next = Any(0.4f, 1.2f);
            rough += 0.004f * (next - rough);
            all[i] = (low.Next(noise) + 0.6f * high.Next(noise)) * MathF.Min(1, t * 12) * (1 - t) * (1 - t) * rough;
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

    float[] Chime(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        float[] notes = [1, 1.25f, 1.5f, 2];
        for (int n = 0; n < notes.Length; n++) Note(all, n * 0.09f, seconds - n * 0.09f, pitch * notes[n], 0.5f, 5);
        return all;
    }
}
