using System.Buffers.Binary;

namespace Server;

/// <summary>Where the matches of both clients have diverged. `Checksums`: what each client has reported for `Step`; the judge
/// finds out which is right.</summary>
sealed record Desync(string Place, int Step = -1, uint[][]? Checksums = null);

/// <summary>Compares what both clients report about the state of their match.</summary>
sealed class DesyncDetector
{
    const int maxChecks = 20000, maxReports = 64;

    /// <summary>For each client, the check bytes in their order.</summary>
    readonly List<byte>[] checks = [[], []];
    /// <summary>For each client, the checksums by their step, as long as those of the other one are missing.</summary>
    readonly Dictionary<int, uint[]>[] reports = [[], []];

    /// <summary>Compares one byte for each 100 ms of the match. It only shows that the clients have diverged.</summary>
    public Desync? AddCheck(int side, byte check)
    {
        int number = checks[side].Count;
        if (number > maxChecks) return null;
        checks[side].Add(check);
        List<byte> other = checks[1 - side];
        return number < other.Count && other[number] != check ? new($"check {number}") : null;
    }

    /// <summary>Compares checksums of every player and the ball, one set per second of the match, which show where the clients
    /// have diverged.</summary>
    public Desync? AddReport(int side, ReadOnlySpan<byte> message)
    {
        const int checksumCount = ServerMessage.ChecksumsInReport;
        if (message.Length != 6 + 4 * checksumCount)
            throw new InvalidDataException($"A report must have {checksumCount} checksums.");
        int step = BinaryPrimitives.ReadInt32LittleEndian(message[2..]);
        uint[] report = new uint[checksumCount];
        for (int i = 0; i < checksumCount; i++) report[i] = BinaryPrimitives.ReadUInt32LittleEndian(message[(6 + 4 * i)..]);
        if (!reports[1 - side].Remove(step, out uint[]? other))
        {
            if (reports[side].Count >= maxReports) reports[side].Clear();
            reports[side][step] = report;
            return null;
        }
        int first = report.AsSpan().CommonPrefixLength(other);
        if (first == checksumCount) return null;
        string what = first == checksumCount - 1 ? "the ball" : $"side {first / 11}, number {first % 11 + 1}";
        return new($"step {step}: {what}", step, side == 0 ? [report, other] : [other, report]);
    }

    /// <summary>Forgets everything that was reported, because both clients begin again.</summary>
    public void Reset()
    {
        foreach (List<byte> client in checks) client.Clear();
        foreach (Dictionary<int, uint[]> client in reports) client.Clear();
    }
}
