namespace Simulation;

/// <summary>The match's only random number generator. Its whole state is one number, which snapshots keep, so a replayed step
/// draws the same values. The order of draws affects the result.</summary>
public sealed class SimRandom(uint seed = SimRandom.FirstSeed)
{
    public const uint FirstSeed = 1697321;

    uint state = seed;

    public uint GetState() => state;
    public void SetState(uint value) => state = value;

    uint Advance()
    {
        const uint factor = 0x9E3779B9;
        uint a = (state ^ 0xA3C59AC3) * factor;
        a ^= a >> 16;
        a *= factor;
        a ^= a >> 16;
        return state = a * factor;
    }

    /// <summary>Returns a random number from `min` to `max`. `max` itself comes only once in about four billion draws.</summary>
    public int Next(int min, int max) => min + (int)((ulong)Advance() * (uint)(max - min) / uint.MaxValue);

    public uint NextUInt(uint max) => (uint)((ulong)Advance() * max / uint.MaxValue);

    public int RandomInt(int min, int max) => Next(min, max);

    /// <summary>Returns a random number from `min` to `max` in steps of 1/10000.</summary>
    public SFix RandomFixRange(int min, int max) => SFix.FromRaw(Next(min * 10000, max * 10000) * SFix.kOneRaw / 10000);

    /// <summary>Returns a random number from `min` to `max` - 1, all equally likely. Takes two draws, rarely more.</summary>
    public long RandomLong(long min, long max)
    {
        long range = max - min;
        if (range <= 0)
            throw new ArgumentOutOfRangeException(nameof(max), "max must be > min!");
        // Rejects values from the last, incomplete repetition of the range: they would favour its beginning.
        ulong limit = ulong.MaxValue - (ulong.MaxValue % (ulong)range + 1) % (ulong)range;
        ulong drawn;
        do
        {
            ulong high = Advance();
            drawn = high << 32 | Advance();
        }
        while (drawn > limit);
        return min + (long)(drawn % (ulong)range);
    }

    /// <summary>Returns a random number from `a` (inclusive) to `b` (exclusive).</summary>
    public SFix Random(SFix a, SFix b) => SFix.FromRaw(RandomLong(a.rawValue, b.rawValue));
}
