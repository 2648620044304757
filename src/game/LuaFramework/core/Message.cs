namespace LuaFramework;

public interface IMessage
{
    string Name { get; }
    object? Body { get; set; }
    string? Type { get; set; }
}

public sealed class Message(string name, object? body = null, string? type = null) : IMessage
{
    public string Name { get; } = name;
    public object? Body { get; set; } = body;
    public string? Type { get; set; } = type;

    public override string ToString() => $"Notification Name: {Name}\nBody:{Body ?? "null"}\nType:{Type ?? "null"}";
}

public interface ICommand
{
    void Execute(IMessage message);
}

/// <summary>Made anew for each message.</summary>
public abstract class ControllerCommand : ICommand
{
    public virtual void Execute(IMessage message) { }
}

/// <summary>Before anything else begins: whoever lacks what the game needs reads it in the window. He can install it and go
/// on.</summary>
public sealed class CheckEnvironmentCommand : ControllerCommand
{
    public override void Execute(IMessage message)
    {
        if (Util.CheckRuntimeFile() != 0) LoadTipsView.Tell("BootNoFiles", App.Quit, Util.AppContentPath);
        else if (!Util.CheckEnvironment()) LoadTipsView.Tell("BootNoScripts", () => Execute(message), Lua.Missing());
    }
}
