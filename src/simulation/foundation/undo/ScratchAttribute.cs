namespace Simulation;

/// <summary>Working memory, shared content or what only a view reads: no snapshot keeps it and no checksum counts it.</summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property | AttributeTargets.Class)]
public sealed class ScratchAttribute : Attribute;

/// <summary>Content that all matches share: which of it is in use counts, not what stands in it.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class SharedAttribute : Attribute;

/// <summary>State that no copy needs: it stands fast while steps can be undone, or its owner restores it in lines of its
/// own.</summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
public sealed class ByHandAttribute : Attribute;
