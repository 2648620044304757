namespace Simulation;

/// Working memory, shared content or what only a view reads: no snapshot keeps it and no checksum counts it.
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property | AttributeTargets.Class)]
public sealed class ScratchAttribute : Attribute;
