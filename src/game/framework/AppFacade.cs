/*
 * Provides the one facade of the game, whose base constructor calls `InitFramework` and so
 * registers the environment check before `StartUp` can send its message.
 */
namespace LuaFramework;

public sealed class AppFacade : Facade
{
    static AppFacade? _instance;

    public static AppFacade Instance => _instance ??= new();

    public override void InitFramework()
    {
        base.InitFramework();
        RegisterCommand<CheckEnvironmentCommand>(NotiConst.START_UP);
    }

    /// <summary>Checks the environment (`CheckEnvironmentCommand`). Call once.</summary>
    public void StartUp()
    {
        SendMessageCommand(NotiConst.START_UP);
        RemoveMultiCommand(NotiConst.START_UP);
    }
}
