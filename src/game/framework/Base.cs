namespace LuaFramework;

/// <summary>Base class of managers and views, with a property for each manager. `null`: that manager is not registered.</summary>
public abstract class Base : Component
{
    protected static AppFacade facade => AppFacade.Instance;

    // Scripts use these names, so misspelt ones can't change. To add a manager, add a line here.
    public PanelManager? PanelManager => field = Manager(field, "PanelManager");
    public UIManager? UIManager => field = Manager(field, "UIManager");
    public LevelManager? LevelManager => field = Manager(field, "LevelManager");
    public SoundManager? SoundManager => field = Manager(field, "SoundManager");
    public TimerManager? TimerManager => field = Manager(field, "TimeManager");
    public ResourceManager? ResManager => field = Manager(field, "ResourceManager");
    public AtlasManager? AtlasManager => field = Manager(field, "AtalsManager");
    public ObjectPoolManager? ObjPoolManager => field = Manager(field, "ObjectPoolManager");
    public SceneBattleResManager? SceneBattleResManager => field = Manager(field, "SceneBattleResManager");
    public ConfigManager? ConfigManager => field = Manager(field, "ConfigManager");
    public GameManager? GameManager => field = Manager(field, "GameManager");
    public GameSDKManager? GameSDKManager => field = Manager(field, "GameSDKManager");
    public ThreadManager? ThreadManager => field = Manager(field, "ThreadManager");
    public VersionManager? VersionManager => field = Manager(field, "VersionManager");
    public GuideManager? GuideManager => field = Manager(field, "GuideManager");
    public PlayerModelManager? PlayerModelManager => field = Manager(field, "PlayerModelManager");
    public MatchDataManager? MatchDataManager => field = Manager(field, "MatchDataManager");
    public LuaManager? LuaManager => field = Manager(field, "LuaManager");
    public NetworkManager? NetManager => field = Manager(field, "NetworkManager");

    /// <summary>Returns `cached`. If it is `null` or has been destroyed, looks the manager up by its name.</summary>
    protected static T? Manager<T>(T? cached, string name) where T : Component => cached.Alive() ?? facade.GetManager<T>(name);

    protected static void RegisterMessage(IView view, List<string>? names)
    {
        if (names is { Count: > 0 }) Controller.Instance.RegisterViewCommand(view, [.. names]);
    }

    protected static void RemoveMessage(IView view, List<string>? names)
    {
        if (names is { Count: > 0 }) Controller.Instance.RemoveViewCommand(view, [.. names]);
    }
}

public abstract class Manager : Base;
