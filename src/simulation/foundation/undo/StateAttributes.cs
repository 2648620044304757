namespace Simulation;

/// <summary>Excludes a field from snapshots and checksums: temporary data, shared content, or data that only views
/// read.</summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property | AttributeTargets.Class)]
sealed class ScratchAttribute : Attribute;

/// <summary>Content shared by all matches. Checksums depend on which object is referenced, not on its fields.</summary>
[AttributeUsage(AttributeTargets.Class)]
sealed class SharedAttribute : Attribute;

/// <summary>Excludes a field from snapshots, but not from checksums: it does not change while steps can be undone, or its owner
/// restores it explicitly.</summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
sealed class NoSnapshotAttribute : Attribute;

/// <summary>Part of its owner's state that has a class of its own. For checksums its fields count as those of the owner, so that
/// moving fields into such a class does not change them.</summary>
[AttributeUsage(AttributeTargets.Class)]
sealed class PartOfOwnerAttribute : Attribute;
