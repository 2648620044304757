namespace LuaFramework;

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
