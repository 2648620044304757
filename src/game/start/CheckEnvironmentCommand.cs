namespace LuaFramework;

/// <summary>Checks at the start whether game files or required software are missing. Without the files, tells the user and quits.
/// Missing software can be installed: after the user has confirmed the message, checks again.</summary>
public sealed class CheckEnvironmentCommand : ControllerCommand
{
    public override void Execute(IMessage message)
    {
        if (Util.CheckRuntimeFile() != 0) LoadTipsView.Tell("BootNoFiles", App.Quit, Util.AppContentPath);
        else if (!Util.CheckEnvironment()) LoadTipsView.Tell("BootNoScripts", () => Execute(message), Lua.GetMissingSoftware());
    }
}
