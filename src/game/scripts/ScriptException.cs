namespace LuaFramework;

/// <summary>An error in a script. The message names the file and line.</summary>
public sealed class ScriptException(string message, Exception? inner = null) : Exception(message, inner)
{
    public override string ToString() => Message;
}
