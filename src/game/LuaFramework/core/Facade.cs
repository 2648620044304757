namespace LuaFramework;

/// <summary>The managers by their names, and news that is sent by name.</summary>
public class Facade
{
    static readonly Dictionary<string, object> m_Managers = [];
    static Node? m_GameManager;

    protected IController? m_controller;

    protected Facade() => InitFramework();

    /// <summary>Carries the managers that are components. It stays when the scene changes.</summary>
    public static Node AppGameManager =>
        m_GameManager = m_GameManager.Alive() ?? App.Find("GameManager") ?? new Node("GameManager", App.Root);

    public virtual void InitFramework() => m_controller ??= Controller.Instance;

    public virtual void RegisterCommand<T>(string name) where T : ICommand, new() =>
        m_controller!.RegisterCommand(name, static () => new T());
    public virtual void RemoveCommand(string name) => m_controller!.RemoveCommand(name);
    public virtual bool HasCommand(string name) => m_controller!.HasCommand(name);

    public void RegisterMultiCommand<T>(params ReadOnlySpan<string> names) where T : ICommand, new()
    {
        foreach (string name in names) RegisterCommand<T>(name);
    }

    public void RemoveMultiCommand(params ReadOnlySpan<string> names)
    {
        foreach (string name in names) RemoveCommand(name);
    }

    /// <summary>Returns when everybody who listens has heard it.</summary>
    public void SendMessageCommand(string name, object? body = null) => m_controller!.ExecuteCommand(new Message(name, body));

    /// <summary>The one that stands under this name, or a new one.</summary>
    public T AddManager<T>(string name) where T : Component, new()
    {
        if (GetManager<T>(name) is { } known) return known;
        T made = AppGameManager.Add<T>();
        m_Managers[name] = made;
        return made;
    }

    public void AddManager(string name, object manager)
    {
        if (GetManager<object>(name) == null) m_Managers[name] = manager;
    }

    /// <summary>Null when there is none. One that was destroyed counts as none.</summary>
    public T? GetManager<T>(string name) where T : class =>
        m_Managers.TryGetValue(name, out object? found) && found is not Component { IsAlive: false } ? (T)found : null;

    public void RemoveManager(string name)
    {
        if (m_Managers.Remove(name, out object? found)) (found as Component)?.Destroy();
    }
}

public sealed class AppFacade : Facade
{
    static AppFacade? _instance;

    public static AppFacade Instance => _instance ??= new();

    public override void InitFramework()
    {
        base.InitFramework();
        RegisterCommand<CheckEnvironmentCommand>(NotiConst.START_UP);
    }

    /// <summary>Once: what it runs is then forgotten.</summary>
    public void StartUp()
    {
        SendMessageCommand(NotiConst.START_UP);
        RemoveMultiCommand(NotiConst.START_UP);
    }
}
