using Simulation;

namespace LuaFramework;

/// <summary>A reusable list of strings from a pool.</summary>
public sealed class StringList : ResettableItem
{
    public List<string> list { get; } = [];

    public override void Reset()
    {
        base.Reset();
        list.Clear();
    }
}
