namespace Simulation;

/// Left out of snapshots and checksums: no later step reads what stands there.
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property | AttributeTargets.Class)]
public sealed class ScratchAttribute : Attribute;
