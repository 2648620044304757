namespace LuaFramework;

/// <summary>A message that a panel has received but not handled yet.</summary>
readonly record struct PendingWindowRequest(string Name, object? Body);
