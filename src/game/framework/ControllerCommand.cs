namespace LuaFramework;

public interface ICommand
{
    void Execute(IMessage message);
}

/// <summary>Base class of commands. Each message is handled by a new instance.</summary>
public abstract class ControllerCommand : ICommand
{
    public virtual void Execute(IMessage message) { }
}
