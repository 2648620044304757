namespace Simulation;

/// A player leans on `other` with this weight.
public readonly record struct BodyContact(MatchPlayer other, SFix push);
