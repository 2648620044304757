using System.Globalization;

namespace Content;

/// <summary>The music of the menus, and other sounds made of notes.</summary>
sealed class Music(Random random) : Synthesizer(random)
{
    readonly CrowdSounds crowd = new(random);

    /// <summary>Root of the chord in each bar, in semitones above the tonic. Chords on the tonic, fourth and fifth are
    /// minor.</summary>
    static readonly int[] verse = [0, 8, 3, 10, 0, 8, 3, 10], chorus = [8, 10, 0, 0, 8, 10, 3, 7];

    /// <summary>Melodies: semitones above the tonic, and length in beats. R is a rest. Each line is two bars.</summary>
    const int R = -99;
    static readonly (int Semitones, float Beats)[] verseMelody =
    [
        (12, 1.5f), (15, 0.5f), (12, 1), (10, 1), (12, 2), (R, 1), (8, 1),
        (7, 1.5f), (10, 0.5f), (15, 1), (12, 1), (14, 3), (R, 1),
        (15, 1.5f), (12, 0.5f), (15, 1), (17, 1), (20, 1), (19, 1), (15, 2),
        (19, 1), (17, 1), (15, 1), (12, 1), (14, 2), (R, 2),
    ];
    static readonly (int Semitones, float Beats)[] chorusMelody =
    [
        (20, 1.5f), (19, 0.5f), (15, 2), (22, 1.5f), (17, 0.5f), (14, 2),
        (19, 1), (15, 1), (12, 2), (R, 2), (12, 1), (15, 1),
        (20, 1), (19, 1), (15, 1), (12, 1), (14, 1), (17, 1), (22, 2),
        (19, 2), (15, 2), (14, 2), (R, 2),
    ];

    /// <summary>A loop of 32 bars: an intro without melody, a verse, a chorus, and the verse again, an octave lower and without
    /// drums.</summary>
    public float[] Menu(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)], melody = new float[all.Length];
        float beat = seconds / 128;
        for (int part = 0; part < 4; part++)
        {
            float partStart = part * 32 * beat;
            bool drums = part is 1 or 2;
            for (int bar = 0; bar < 8; bar++)
            {
                float at = partStart + bar * 4 * beat;
                int root = (part == 2 ? chorus : verse)[bar];
                AddChord(all, at, beat * 4.2f, pitch, root);
                for (int i = 0; i < 8; i++)
                {
                    float volume = i % 4 == 0 ? 0.26f : 0.13f;
                    if (part > 0 || bar > 3)
                        AddNote(all, at + i * beat / 2, beat * 0.45f, Frequency(pitch, root > 4 ? root - 12 : root), volume, 5);
                    if (part != 3) AddHiHat(all, at + i * beat / 2, i % 2 == 0 ? 0.05f : 0.11f);
                }
                for (int i = 0; drums && i < 4; i++)
                    if (i % 2 == 0) AddDrum(all, at + i * beat);
                    else for (int k = 0; k < 3; k++) crowd.AddClap(all, at + i * beat + k * 0.011f, 0.09f);
            }
            float time = partStart;
            if (part == 0) continue;
            foreach (var (half, beats) in part == 2 ? chorusMelody : verseMelody)
            {
                if (half != R)
                    AddNote(melody, time, beats * beat + 0.5f, Frequency(pitch, half + (part == 3 ? 0 : 12)), 0.13f, 2.2f);
                time += beats * beat;
            }
        }
        // Echoes of the melody. Their random volumes differ between the left and right channel.
        for (int i = 0; i < all.Length; i++) all[i] += melody[i];
        for (int echo = 1; echo <= 4; echo++)
        {
            int delay = (int)(echo * 0.75f * beat * Rate);
            float volume = RandomBetween(0, 1.1f) * MathF.Pow(0.65f, echo);
            for (int i = 0; i < all.Length; i++) all[(i + delay) % all.Length] += melody[i] * volume;
        }
        return all;
    }

    /// <summary>The empty stadium at night: the chords of the menu music, slower and distant, a few notes of its melody, wind in
    /// the stands and crickets.</summary>
    public float[] Evening(float seconds, float pitch)
    {
        float[] all = crowd.Murmur(seconds, [(170, 1.2f, 1), (420, 1.5f, 0.3f)]);
        for (int i = 0; i < all.Length; i++) all[i] *= 0.22f;
        float bar = seconds / 8;
        for (int i = 0; i < 8; i++)
        {
            AddChord(all, i * bar, bar * 1.1f, pitch, verse[i]);
            AddNote(all, i * bar, bar, Frequency(pitch, verse[i] > 4 ? verse[i] - 12 : verse[i]), 0.16f, 0.8f, 8);
            foreach (var (offset, half) in ((float, int)[])[(0.25f, verse[i] + 12), (0.5f, verse[(i + 1) % 8] + 12)])
                if (i % 2 == 0) AddNote(all, (i + offset) * bar, bar, Frequency(pitch, half + 12), 0.09f, 1.3f);
        }
        for (int cricket = 0; cricket < 5; cricket++)
        {
            float tone = RandomBetween(3900, 4700), volume = RandomBetween(0.004f, 0.012f), pause = RandomBetween(0.5f, 1.1f);
            for (float at = RandomBetween(0, 1); at < seconds; at += pause * RandomBetween(0.9f, 1.4f))
                for (int chirp = 0; chirp < 3; chirp++)
                    for (int i = 0, first = (int)((at + chirp * 0.045f) * Rate); i < 1300; i++)
                        all[(first + i) % all.Length] +=
                            MathF.Sin(MathF.Tau * tone * i / Rate) * MathF.Sin(MathF.PI * i / 1300) * volume;
        }
        return all;
    }

    static float Frequency(float pitch, int semitones) => pitch * MathF.Pow(2, semitones / 12f);

    void AddChord(float[] to, float at, float seconds, float pitch, int root)
    {
        int third = root is 0 or 5 or 7 ? 3 : 4;
        // The random volumes give each note its own position between left and right. The two channels must be almost in tune,
        // otherwise they would cancel each other out within a bar.
        foreach (int part in (int[])[0, third, 7])
            AddNote(to, at, seconds, Frequency(pitch, (root + part) % 12 + 12) * RandomBetween(0.9995f, 1.0005f),
                RandomBetween(0.02f, 0.14f), 0.2f, 12);
    }

    void AddHiHat(float[] to, float at, float volume)
    {
        BandPass hat = new(7000, 1.5f);
        int first = (int)(at * Rate);
        for (int i = 0; i < 1800 && first + i < to.Length; i++)
            to[first + i] += hat.Next(RandomBetween(-1, 1)) * MathF.Exp(-i / 350f) * volume;
    }

    static void AddDrum(float[] to, float at)
    {
        int first = (int)(at * Rate);
        float phase = 0;
        for (int i = 0; i < 9000 && first + i < to.Length; i++)
        {
            phase += MathF.Tau * (48 + 90 * MathF.Exp(-i / 900f)) / Rate;
            to[first + i] += MathF.Sin(phase) * MathF.Exp(-i / 2600f) * MathF.Min(1, (9000 - i) / 1000f) * 0.4f;
        }
    }

    /// <summary>Adds a note. `attack` and `fade` are rates per second; higher harmonics fade faster.</summary>
    static void AddNote(float[] to, float at, float seconds, float pitch, float volume, float fade, float attack = 300)
    {
        const int harmonics = 7;
        int first = (int)(at * Rate), count = (int)(seconds * Rate);
        float brightnessDecay = MathF.Exp(-(fade * 0.5f + 0.6f) / Rate), brightness = 0.62f;
        for (int i = 0; i < count; i++)
        {
            float t = (float)i / Rate, phase = MathF.Tau * (pitch * t % 1), twice = 2 * MathF.Cos(phase);
            float before = 0, part = MathF.Sin(phase), sum = 0, harmonicVolume = 1;
            for (int k = 1; k <= harmonics; k++)
            {
                sum += part * harmonicVolume / k;
                harmonicVolume *= brightness;
                (before, part) = (part, twice * part - before);
            }
            brightness *= brightnessDecay;
            // In a loop, the last notes ring on into the beginning.
            to[(first + i) % to.Length] += sum * MathF.Exp(-t * fade) * MathF.Min(1, t * attack) * MathF.Min(1, (seconds - t) * 8)
                * volume;
        }
    }

    /// <summary>Notes in quick succession, in semitones above `pitch`. All of them ring on until the end.</summary>
    public static float[] Chime(float seconds, float pitch, string[] notes)
    {
        const float interval = 0.11f;
        float[] all = new float[(int)(seconds * Rate)];
        for (int n = 0; n < notes.Length; n++)
            AddNote(all, n * interval, seconds - n * interval,
                Frequency(pitch, int.Parse(notes[n], CultureInfo.InvariantCulture)), 0.5f, 3.5f);
        return all;
    }
}
