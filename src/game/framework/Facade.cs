namespace LuaFramework;

/// <summary>Keeps all managers by name, and sends messages.</summary>
public class Facade
{
    static readonly Dictionary<string, object> m_Managers = [];
    static Node? m_GameManager;

    protected IController? m_controller;

    protected Facade() => InitFramework();

    /// <summary>Scene node with all managers. It survives when the scene changes.</summary>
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

    /// <summary>Sends a message, and returns when all handlers have run. For the names, see `NotiConst`.</summary>
    public void SendMessageCommand(string name, object? body = null) => m_controller!.ExecuteCommand(new Message(name, body));

    /// <summary>Returns the manager with this name. Creates it at the first call.</summary>
    public T AddManager<T>(string name) where T : Component, new()
    {
        if (GetManager<T>(name) is { } existing) return existing;
        T manager = AppGameManager.Add<T>();
        m_Managers[name] = manager;
        return manager;
    }

    public void AddManager(string name, object manager)
    {
        if (GetManager<object>(name) == null) m_Managers[name] = manager;
    }

    /// <summary>Returns the manager with this name. `null`: there is none, or it has been destroyed.</summary>
    public T? GetManager<T>(string name) where T : class =>
        m_Managers.TryGetValue(name, out object? found) && found is not Component { IsAlive: false } ? (T)found : null;

    public void RemoveManager(string name)
    {
        if (m_Managers.Remove(name, out object? found)) (found as Component)?.Destroy();
    }
}
