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

/// <summary>Base class of commands. Each message is handled by a new instance.</summary>
public abstract class ControllerCommand : ICommand
{
    public virtual void Execute(IMessage message) { }
}

/// <summary>Checks at the start whether files or software are missing. If so, tells the user; when he has installed the software,
/// the start continues.</summary>
public sealed class CheckEnvironmentCommand : ControllerCommand
{
    public override void Execute(IMessage message)
    {
        if (Util.CheckRuntimeFile() != 0) LoadTipsView.Tell("BootNoFiles", App.Quit, Util.AppContentPath);
        else if (!Util.CheckEnvironment()) LoadTipsView.Tell("BootNoScripts", () => Execute(message), Lua.GetMissingSoftware());
    }
}
