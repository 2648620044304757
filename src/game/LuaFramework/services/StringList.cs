using Simulation;

namespace LuaFramework;

/// <summary>Names that are needed for a moment. They are lent again and again.</summary>
public sealed class StringList : ResettableItem
{
    public List<string> list { get; } = [];

    public override void Reset()
    {
        base.Reset();
        list.Clear();
    }
}
