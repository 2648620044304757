namespace Simulation;

/// <summary>Contact of a player who leans on `other` with the weight `push`.</summary>
readonly record struct BodyContact(MatchPlayer other, SFix push);
