namespace Content;

/// <summary>Short sounds of the match and the menus: ball, boots, skills, whistle, buttons.</summary>
sealed class EffectSounds(Random random) : Synthesizer(random)
{
    /// <summary>A kicked ball: a thump between 80 and 250 Hz, the slap of the leather between 1 and 3 kHz, and the resonance of
    /// the air inside. Small loudspeakers reproduce only the last two.</summary>
    public float[] Kick(float seconds, float pitch, float slapVolume)
    {
        const float airResonance = 1033;
        float[] all = new float[(int)(seconds * Rate)];
        float phase = 0;
        BandPass slap = new(1500, 1.2f), leather = new(2700, 1.3f), skin = new(4600, 1.5f);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / Rate, noise = RandomBetween(-1, 1);
            // The pitch hardly falls; otherwise it would sound like a drum.
            phase += MathF.Tau * pitch * (0.9f + 0.6f * MathF.Exp(-t * 70)) / Rate;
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
    public float[] Swish(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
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

    /// <summary>The sound of a skill being prepared: a whoosh that rises and ends abruptly.</summary>
    public float[] Whoosh(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        float low = 0, band = 0;
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / all.Length, cutoff = 2 * MathF.Sin(MathF.PI * pitch * MathF.Pow(5, t) / Rate);
            low += cutoff * band;
            band += cutoff * (RandomBetween(-1, 1) - low - 0.45f * band);
            all[i] = band * t * t * MathF.Min(1, (1 - t) * 7);
        }
        return all;
    }

    /// <summary>The sound of a skill that takes strength: a low tone with breath. It swells if its pitch rises, and fades if it
    /// falls.</summary>
    public float[] PowerUp(float seconds, float pitch, float pitchRatio)
    {
        float[] all = new float[(int)(seconds * Rate)];
        BandPass breath = new(pitch * 5, 1.1f);
        float phase = 0;
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / all.Length, envelope = pitchRatio > 1 ? t * t : MathF.Exp(-t * 3);
            phase += MathF.Tau * pitch * MathF.Pow(pitchRatio, t) / Rate;
            // Small loudspeakers only reproduce the second and third harmonic.
            all[i] = (MathF.Sin(phase) + 0.6f * MathF.Sin(2 * phase) + 0.4f * MathF.Sin(3 * phase)
                + breath.Next(RandomBetween(-1, 1)) * 1.4f) * envelope * MathF.Min(1, t * 25) * MathF.Min(1, (1 - t) * 9);
        }
        return all;
    }

    /// <summary>A footstep: the heel hits the turf, then the grass rustles.</summary>
    public float[] Footstep(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        BandPass turf = new(pitch * 2.2f, 1), grass = new(2600, 1);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / Rate, noise = RandomBetween(-1, 1);
            all[i] = (0.3f * MathF.Sin(MathF.Tau * pitch * t) * MathF.Exp(-t * 90) + turf.Next(noise) * MathF.Exp(-t * 60)
                + grass.Next(noise) * MathF.Exp(-MathF.Pow((t - 0.03f) * 50, 2)))
                * MathF.Min(1, t * 500) * MathF.Min(1, (seconds - t) * 80);
        }
        return all;
    }

    /// <summary>A film projector that shows `pitch` frames per second. Loops seamlessly.</summary>
    public float[] Projector(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        BandPass claw = new(1900, 2), housing = new(420, 3);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / Rate, framePhase = t * pitch % 1, noise = RandomBetween(-1, 1);
            all[i] = claw.Next(noise) * MathF.Exp(-framePhase * 14) + 2 * housing.Next(noise * MathF.Exp(-framePhase * 7))
                + 0.005f * MathF.Sin(MathF.Tau * 100 * t);
        }
        return all;
    }

    /// <summary>The sound of a ball that hits the goal frame: a metal tube vibrates in several bending modes at once, each of
    /// them slightly different across and along the pitch.</summary>
    public float[] Clang(float seconds, float pitch)
    {
        (float Tone, float Loud)[] modes =
            [(1, 0.06f), (2.76f, 0.35f), (5.4f, 1), (8.93f, 0.8f), (13.34f, 0.45f), (18.64f, 0.25f)];
        float[] all = new float[(int)(seconds * Rate)], ball = Kick(0.2f, 130, 0.8f);
        foreach (var (tone, volume) in modes)
            foreach (float detune in (float[])[1, RandomBetween(1.003f, 1.008f)])
                for (int i = 0; i < all.Length; i++)
                {
                    float t = (float)i / Rate;
                    all[i] += MathF.Sin(MathF.Tau * pitch * tone * detune * t) * MathF.Exp(-t * (3 + 0.45f * tone) / seconds)
                        * MathF.Min(1, t * 700) * MathF.Min(1, (seconds - t) * 6) * volume;
                }
        for (int i = 0; i < ball.Length; i++) all[i] += ball[i] * 1.6f;
        return all;
    }

    /// <summary>The click of a button: soft and wooden, because users hear it thousands of times.</summary>
    public static float[] Click(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / Rate;
            all[i] = (MathF.Sin(MathF.Tau * pitch * t) + 0.4f * MathF.Sin(MathF.Tau * pitch * 2.7f * t) * MathF.Exp(-t * 200))
                * MathF.Exp(-t * 110) * MathF.Min(1, t * 600) * MathF.Min(1, (seconds - t) * 100);
        }
        return all;
    }

    /// <summary>A referee's whistle. The pea modulates the tones: whenever it rolls past the slot, they nearly stop.</summary>
    public float[] Whistle(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        float first = 0, second = 0, third = 0, pea = 2;
        BandPass breath = new(pitch * 1.05f, 6);
        for (int i = 0; i < all.Length; i++)
        {
            float t = (float)i / Rate, remaining = seconds - t;
            // Sharp attack: the tongue releases the air all at once.
            float envelope = MathF.Min(1, t * 140) * (1 + 0.35f * MathF.Exp(-t * 25)) * MathF.Min(1, remaining * 35);
            pea += MathF.Tau * (41 + 6 * MathF.Sin(t * 9) + RandomBetween(-30, 30)) / Rate;
            float peaPosition = 0.5f + 0.5f * MathF.Sin(pea), tremolo = 1 - 0.78f * peaPosition * peaPosition,
                pitchBend = 1 - 0.06f * MathF.Exp(-t * 90) - 0.03f * MathF.Max(0, 1 - remaining * 25) - 0.012f * peaPosition;
            first += MathF.Tau * pitch * pitchBend / Rate;
            second += MathF.Tau * pitch * 1.072f * pitchBend / Rate;
            third += MathF.Tau * pitch * 0.79f * pitchBend / Rate;
            all[i] = (MathF.Sin(first) + 0.75f * MathF.Sin(second) + 0.2f * MathF.Sin(third) + 0.12f * MathF.Sin(first * 2)
                + breath.Next(RandomBetween(-1, 1)) * 1.6f) * tremolo * envelope;
        }
        return all;
    }

    public float[] ThreeWhistles(float seconds, float pitch)
    {
        float[] all = new float[(int)(seconds * Rate)];
        foreach (var (at, length) in new[] { (0f, 0.3f), (0.48f, 0.3f), (0.96f, seconds - 0.98f) })
            Whistle(length, pitch).CopyTo(all, (int)(at * Rate));
        return all;
    }
}
