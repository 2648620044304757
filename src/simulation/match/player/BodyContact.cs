namespace Simulation;

/// <summary>A player leans on `other` with the weight `push`.</summary>
public readonly record struct BodyContact(MatchPlayer other, SFix push);
