namespace Simulation;

/// <summary>Excludes a field from snapshots and checksums: temporary data, shared content, or data that only views
/// read.</summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property | AttributeTargets.Class)]
sealed class ScratchAttribute : Attribute;

/// <summary>Marks content that all matches share. Checksums depend on which object is referenced, not on its fields.</summary>
[AttributeUsage(AttributeTargets.Class)]
sealed class SharedAttribute : Attribute;

/// <summary>Excludes a field from snapshots, but not from checksums: it does not change while steps can be undone, or its owner
/// restores it explicitly.</summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
sealed class NoSnapshotAttribute : Attribute;

/// <summary>Marks a class that holds part of its owner's state. In checksums, its fields count as fields of the owner, so moving
/// fields into such a class does not change any checksum.</summary>
[AttributeUsage(AttributeTargets.Class)]
sealed class PartOfOwnerAttribute : Attribute;
