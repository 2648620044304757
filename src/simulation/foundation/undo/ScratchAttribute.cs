namespace Simulation;

/// Working memory, shared content or what only a view reads: no snapshot keeps it and no checksum counts it.
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property | AttributeTargets.Class)]
public sealed class ScratchAttribute : Attribute;

/// State that no copy needs: it stands fast while steps can be undone, or its owner restores it in lines of its own.
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
public sealed class ByHandAttribute : Attribute;
