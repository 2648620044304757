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

/// <summary>A new instance handles each message.</summary>
public abstract class ControllerCommand : ICommand
{
    public virtual void Execute(IMessage message) { }
}

/// <summary>Runs first of all. If something that the game needs is missing, the window says what; users can install it and
/// continue.</summary>
public sealed class CheckEnvironmentCommand : ControllerCommand
{
    public override void Execute(IMessage message)
    {
        if (Util.CheckRuntimeFile() != 0) LoadTipsView.Tell("BootNoFiles", App.Quit, Util.AppContentPath);
        else if (!Util.CheckEnvironment()) LoadTipsView.Tell("BootNoScripts", () => Execute(message), Lua.GetMissingSoftware());
    }
}
