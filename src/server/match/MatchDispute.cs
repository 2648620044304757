namespace Server;

/// <summary>A match about which its two players disagree, with all that it takes to play it again. `Record`: messages, as for
/// somebody who comes back. `Helped`: for each side, whether the computer plays when its person does nothing. `Step`: where the
/// two have come apart, or -1. `Content`: the sum of the game's files with which they play.</summary>
public sealed record MatchDispute(uint Seed, int Define, string[] LineUps, bool[] Helped, byte[][] Record, int Step,
    string Content = "");

/// <summary>What came of it. `Goals`: null when the record does not lead to an end. `Sums`: those of `Step`.</summary>
public sealed record MatchVerdict(int[]? Goals, uint[]? Sums);
