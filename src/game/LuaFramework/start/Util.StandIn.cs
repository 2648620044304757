namespace LuaFramework;

public static partial class Util
{
    public static object?[]? CallMethod(string module, string func, params object?[] args) => null;
}
