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

/// <summary>Nothing has to be there on this platform that the start itself would not miss.</summary>
public sealed class CheckEnvironmentCommand : ControllerCommand;
