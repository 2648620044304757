using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A loaded sound: 16-bit samples, mono or stereo.</summary>
public sealed class Sound
{
    internal short[] Samples = [];
    internal int Channels = 1, Rate = 44100;

    internal int FrameCount => Samples.Length / Channels;
    /// <summary>Duration in seconds.</summary>
    public float Length => FrameCount / (float)Rate;

    /// <summary>Creates a sound from samples between -1 and 1. With two channels, left and right alternate.</summary>
    public static Sound FromSamples(ReadOnlySpan<float> samples, int rate = 44100, int channels = 1)
    {
        short[] converted = new short[samples.Length];
        for (int i = 0; i < converted.Length; i++) converted[i] = (short)(Math.Clamp(samples[i], -1, 1) * short.MaxValue);
        return new() { Samples = converted, Rate = rate, Channels = channels };
    }

    internal static Sound Read(ReadOnlySpan<byte> file)
    {
        if (file.Length < 12 || !file[..4].SequenceEqual("RIFF"u8) || !file[8..12].SequenceEqual("WAVE"u8))
            throw new InvalidDataException("it is not a WAV file.");
        Sound sound = new();
        for (int at = 12; at + 8 <= file.Length;)
        {
            ReadOnlySpan<byte> kind = file.Slice(at, 4);
            int length = Math.Clamp(BitConverter.ToInt32(file.Slice(at + 4, 4)), 0, file.Length - at - 8);
            ReadOnlySpan<byte> body = file.Slice(at + 8, length);
            if (kind.SequenceEqual("fmt "u8))
            {
                if (body.Length < 16) throw new InvalidDataException("its format header is incomplete.");
                sound.Channels = BitConverter.ToInt16(body[2..]);
                sound.Rate = BitConverter.ToInt32(body[4..]);
                if (BitConverter.ToInt16(body[14..]) != 16 || sound.Channels is not (1 or 2) || sound.Rate <= 0)
                    throw new InvalidDataException("only 16-bit mono and stereo are supported.");
            }
            else if (kind.SequenceEqual("data"u8)) sound.Samples = MemoryMarshal.Cast<byte, short>(body).ToArray();
            at += 8 + length + (length & 1);
        }
        return sound;
    }

    /// <summary>Writes a WAV file, as the content tool does.</summary>
    public void Write(Stream stream)
    {
        using BinaryWriter writer = new(stream, System.Text.Encoding.ASCII, true);
        int length = Samples.Length * 2;
        writer.Write("RIFF"u8);
        writer.Write(36 + length);
        writer.Write("WAVEfmt "u8);
        writer.Write(16);
        writer.Write((short)1);
        writer.Write((short)Channels);
        writer.Write(Rate);
        writer.Write(Rate * Channels * 2);
        writer.Write((short)(Channels * 2));
        writer.Write((short)16);
        writer.Write("data"u8);
        writer.Write(length);
        writer.Write(MemoryMarshal.AsBytes(Samples.AsSpan()));
    }
}
