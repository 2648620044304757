namespace LuaFramework;

/// <summary>A script has failed. The text names its file and line.</summary>
public sealed class ScriptException(string message, Exception? inner = null) : Exception(message, inner)
{
    public override string ToString() => Message;
}
