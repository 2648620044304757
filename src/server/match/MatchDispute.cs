namespace Server;

/// <summary>A disputed match, with everything that is needed to replay it. `Record`: the messages that a reconnecting client
/// gets. `HelpsIdle`: for each side, whether the computer plays when the player does nothing. `Step`: the step at which the
/// clients' matches differed, or -1. `ContentHash`: checksum of the game files that they use.</summary>
public sealed record MatchDispute(uint Seed, int Define, string[] LineUps, bool[] HelpsIdle, byte[][] Record, int Step,
    string ContentHash = "");

/// <summary>The result of the replay. `Goals`: `null` if the match is not over at the end of the record. `Checksums`: the
/// checksums at `MatchDispute.Step`.</summary>
public sealed record MatchVerdict(int[]? Goals, uint[]? Checksums);
