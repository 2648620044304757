namespace LuaFramework;

/// <summary>News that a panel has heard and not yet handled.</summary>
readonly record struct PendingWindowRequest(string Name, object? Body);
