using Simulation;

namespace LuaFramework;

/// <summary>A pooled list of names, for temporary use.</summary>
public sealed class StringList : ResettableItem
{
    public List<string> list { get; } = [];

    public override void Reset()
    {
        base.Reset();
        list.Clear();
    }
}
