namespace Simulation;

/// <summary>A player leans on `other` with this weight.</summary>
public readonly record struct BodyContact(MatchPlayer other, SFix push);
