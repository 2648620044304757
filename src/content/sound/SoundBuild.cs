/*
 * Renders every line of sounds/sounds.txt into its own .wav file below the build folder. Run turns
 * the lines into actions, and each action calls Write, which parses the words of one line and has
 * Synthesize pick the generator for its kind. Write then processes the samples in a fixed order:
 * stereo mix, echo, scaling to the wanted peak, halving of the rate, file. Randomness comes only
 * from seeds derived from a line's position, so unchanged input gives the same noise on each
 * build.
 */
using Engine;

namespace Content;

/// <summary>Synthesises all sounds that sounds/sounds.txt describes.</summary>
static class SoundBuild
{
    const int rate = Synthesizer.Rate;

    public static IEnumerable<string> Sources(string content) => Directory.EnumerateFiles(Path.Combine(content, "sounds"));

    /// <summary>
    /// The position of a line is part of its seed, so inserting a line changes the random details
    /// of all sounds after it. A line of one word is reported by that word, as it has no name.
    /// </summary>
    public static void Run(string content, string build) =>
        Faults.RunAll(ContentFiles.ReadWords(Path.Combine(content, "sounds", "sounds.txt")).Select((line, i) =>
            ContentFiles.WithLocation($"sounds/sounds.txt, {line.ElementAtOrDefault(1) ?? line[0]}",
                () => Write(line, 100 + i, build))));

    static void Write(string[] line, int seed, string folder)
    {
        // The words are kind, name, seconds, pitch, peak volume and then options. Fewer than five
        // words make line[5..] throw.
        float N(int i) => Number.ParseFloat(line[i]);
        float[] Synthesize(int seed) => SoundBuild.Synthesize(new(seed), line[0], N(2), N(3), line[5..]);

        float[] sound = Synthesize(seed);
        // Crowds and music are stereo: two independent takes, each also heard a little on the other side.
        bool isStereo = line[0] is "crowd" or "song" or "roar" or "groan" or "protest" or "applause" or "music" or "evening"
            or "rhythm";
        // The other seed gives different noise but the same length, which MixStereo relies on.
        if (isStereo) sound = MixStereo(sound, Synthesize(seed + 1000));
        if (line[0] is "whistle" or "whistle3" or "clang") sound = AddStadiumEcho(sound);
        // Measured after mixing and echo, since both change the peak. The lower limit below keeps
        // silence from dividing by zero.
        float loudest = sound.Max(MathF.Abs);
        for (int i = 0; i < sound.Length; i++) sound[i] *= N(4) / MathF.Max(loudest, 1e-6f);
        // The menu music is long and has no high frequencies: half the sample rate is enough.
        bool isMusic = line[0] is "music" or "evening";
        // Downsample expects interleaved stereo, so both music kinds must also be in isStereo.
        // Output 3 averages samples 5 and 7, both from the right channel. The number of sample
        // pairs must be even, or the last index passes the end.
        if (isMusic) sound = [.. Enumerable.Range(0, sound.Length / 2).Select(i => Downsample(sound, i))];
        string path = Path.Combine(folder, line[1] + ".wav");
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using FileStream stream = File.Create(path);
        Sound.FromSamples(sound, isMusic ? rate / 2 : rate, isStereo ? 2 : 1).Write(stream);
    }

    static float[] Synthesize(Random random, string kind, float seconds, float pitch, string[] options)
    {
        // All generators draw from one Random, so the order of draws within a kind shapes its
        // sound.
        EffectSounds effects = new(random);
        CrowdSounds crowd = new(random);
        Music music = new(random);
        return kind switch
        {
            "kick" => effects.Kick(seconds, pitch, options.Length > 0 ? Number.ParseFloat(options[0]) : 1),
            "swish" => effects.Swish(seconds, pitch),
            "rise" => effects.Whoosh(seconds, pitch),
            "force" => effects.PowerUp(seconds, pitch, Number.ParseFloat(options[0])),
            "step" => effects.Footstep(seconds, pitch),
            "projector" => effects.Projector(seconds, pitch),
            "clang" => effects.Clang(seconds, pitch),
            "click" => EffectSounds.Click(seconds, pitch),
            "whistle" => effects.Whistle(seconds, pitch),
            "whistle3" => effects.ThreeWhistles(seconds, pitch),
            "crowd" => crowd.Noise(seconds, pitch > 0),
            "roar" => crowd.Roar(seconds, pitch),
            "groan" => crowd.Groan(seconds, pitch),
            "protest" => crowd.Protest(seconds, pitch, (int)Number.ParseFloat(options[0])),
            "applause" => crowd.Applause(seconds),
            "call" => crowd.Call(seconds, pitch, (int)Number.ParseFloat(options[0])),
            "rhythm" => crowd.Rhythm(seconds, [.. options.Select(Number.ParseFloat)]),
            "song" => crowd.Song(seconds, pitch, options),
            "music" => music.Menu(seconds, pitch),
            "evening" => music.Evening(seconds, pitch),
            "chime" => Music.Chime(seconds, pitch, options),
            _ => throw new ContentException($"sounds/sounds.txt: the kind {kind} is unknown"),
        };
    }

    static float[] MixStereo(float[] left, float[] right)
    {
        const float crosstalk = 0.3f;
        float[] both = new float[left.Length * 2];
        for (int i = 0; i < left.Length; i++)
            (both[2 * i], both[2 * i + 1]) = (left[i] + crosstalk * right[i], right[i] + crosstalk * left[i]);
        return both;
    }

    /// <summary>Halves the sample rate of a stereo sound by averaging neighbouring samples.</summary>
    static float Downsample(float[] sound, int i) => (sound[i / 2 * 4 + i % 2] + sound[i / 2 * 4 + 2 + i % 2]) / 2;

    /// <summary>Adds the echo of the stands, delayed and muffled. Without it, everything would seem to happen in a small
    /// room.</summary>
    static float[] AddStadiumEcho(float[] sound)
    {
        // The silent tail of 0.7 seconds gives the echoes room to die away.
        float[] all = [.. sound, .. new float[rate * 7 / 10]];
        // Each delay reads the dry sound, not the earlier echoes, so the four run in parallel.
        foreach (float delay in (float[])[0.061f, 0.087f, 0.113f, 0.149f])
        {
            float[] delayLine = new float[(int)(delay * rate)];
            float muffled = 0;
            for (int i = 0; i < all.Length; i++)
            {
                // This slot was last written one full delay ago; it must be read before it is
                // overwritten below.
                float echo = delayLine[i % delayLine.Length];
                // Moving only 30% towards the new value smooths the signal, so each repeat is
                // duller than the one before.
                muffled += 0.3f * (echo - muffled);
                // Feedback below 1 makes the repeats decay instead of growing.
                delayLine[i % delayLine.Length] = (i < sound.Length ? sound[i] : 0) + muffled * 0.62f;
                all[i] += muffled * 0.1f * MathF.Min(1, (all.Length - i) / (0.3f * rate));
            }
        }
        return all;
    }
}
