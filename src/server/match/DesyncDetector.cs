using System.Buffers.Binary;
using static Server.MatchProtocol;

namespace Server;

/// <summary>A difference between the matches of both clients. `Step`: the match step at which they differ; -1 if unknown.
/// `Checksums`: what each client has reported for that step; the judge finds out which is right.</summary>
sealed record Desync(string Description, int Step = -1, uint[][]? Checksums = null);

/// <summary>Compares what both clients report about the state of their match: a check byte for each 100 ms, and checksums of all
/// players and the ball for each second.</summary>
sealed class DesyncDetector
{
    const int maxChecks = 20000, maxReports = 64;

    /// <summary>For each client, all check bytes so far.</summary>
    readonly List<byte>[] checks = [[], []];
    /// <summary>For each client, its checksums by step, until those of the other client arrive.</summary>
    readonly Dictionary<int, uint[]>[] reports = [[], []];

    /// <summary>Adds a client's next check byte, one for each 100 ms of the match, and compares it with that of the other client.
    /// Returns `null` if both are equal, or if the other client has not sent its own yet.</summary>
    public Desync? AddCheck(int side, byte check)
    {
        int number = checks[side].Count;
        if (number > maxChecks) return null;
        checks[side].Add(check);
        List<byte> other = checks[1 - side];
        return number < other.Count && other[number] != check ? new($"check {number}") : null;
    }

    /// <summary>Adds a client's checksums of all players and the ball, one set per second of the match, and compares them with
    /// the other client's. Unlike check bytes, they show which player differs.</summary>
    public Desync? AddReport(int side, ReadOnlySpan<byte> message)
    {
        if (message.Length != 6 + 4 * ChecksumsInReport)
            throw new InvalidDataException($"A report must have {ChecksumsInReport} checksums.");
        int step = BinaryPrimitives.ReadInt32LittleEndian(message[2..]);
        uint[] report = new uint[ChecksumsInReport];
        for (int i = 0; i < ChecksumsInReport; i++) report[i] = BinaryPrimitives.ReadUInt32LittleEndian(message[(6 + 4 * i)..]);
        if (!reports[1 - side].Remove(step, out uint[]? other))
        {
            if (reports[side].Count >= maxReports) reports[side].Clear();
            reports[side][step] = report;
            return null;
        }
        int first = report.AsSpan().CommonPrefixLength(other);
        if (first == ChecksumsInReport) return null;
        string what = first == ChecksumsInReport - 1 ? "the ball"
            : $"side {first / PlayersPerTeam}, number {first % PlayersPerTeam + 1}";
        return new($"step {step}: {what}", step, side == 0 ? [report, other] : [other, report]);
    }

    /// <summary>Discards all reports, because both clients load the match again.</summary>
    public void Reset()
    {
        foreach (List<byte> client in checks) client.Clear();
        foreach (Dictionary<int, uint[]> client in reports) client.Clear();
    }
}
