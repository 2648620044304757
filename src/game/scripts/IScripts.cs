namespace LuaFramework;

/// <summary>Calls functions of the Lua scripts. `LuaManager` implements it, and tests replace it.</summary>
public interface IScripts
{
    /// <summary>Calls a function by its full name, "Module.function". Returns `null` if there is no such function, or if it
    /// returns nothing.</summary>
    object?[]? CallFunction(string name, params object?[] arguments);
    void LuaGC();
}
