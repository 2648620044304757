namespace Simulation;

/// <summary>The one source of chance in a match. Its whole state is a number that the snapshots keep, so a step that is
/// played again draws the same; the order of draws is part of the result.</summary>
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

    /// <summary>From min to max; max itself comes once in four thousand million draws.</summary>
    public int Next(int min, int max) => min + (int)((ulong)Advance() * (uint)(max - min) / uint.MaxValue);

    public uint NextUInt(uint max) => (uint)((ulong)Advance() * max / uint.MaxValue);

    public int RandomInt(int min, int max) => Next(min, max);

    /// <summary>Between min and max in steps of 1/10000.</summary>
    public SFix RandomFixRange(int min, int max) => SFix.FromRaw(Next(min * 10000, max * 10000) * SFix.kOneRaw / 10000);

    /// <summary>Every value from min to max - 1 is equally likely. Takes two draws, rarely more.</summary>
    public long RandomLong(long min, long max)
    {
        long range = max - min;
        if (range <= 0)
            throw new ArgumentOutOfRangeException(nameof(max), "max must be > min!");
        // Values from the last, incomplete round of the range would favour its beginning.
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

    /// <summary>From a up to, but not including, b.</summary>
    public SFix Random(SFix a, SFix b) => SFix.FromRaw(RandomLong(a.rawValue, b.rawValue));
}
