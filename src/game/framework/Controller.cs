namespace LuaFramework;

public interface IController
{
    void RegisterCommand(string name, Func<ICommand> create);
    void RegisterViewCommand(IView view, params string[] names);
    void ExecuteCommand(IMessage message);
    void RemoveCommand(string name);
    void RemoveViewCommand(IView view, params string[] names);
    bool HasCommand(string name);
}

/// <summary>Delivers messages by name. If a command is registered for a name, it gets the message; otherwise, all views that
/// subscribe to the name do. Handlers run on the thread of the sender.</summary>
public sealed class Controller : IController
{
    static readonly Lock m_staticSyncRoot = new();
    static volatile IController? m_instance;

    readonly Lock m_syncRoot = new();
    Dictionary<string, Func<ICommand>> m_commandMap = null!;
    /// <summary>The message names to which each view subscribes, in the order of registration.</summary>
    OrderedDictionary<IView, List<string>> m_viewCmdMap = null!;

    Controller() => InitializeController();

    /// <summary>The only instance. Created by the first call, which can come from any thread.</summary>
    public static IController Instance
    {
        get
        {
            if (m_instance == null)
                lock (m_staticSyncRoot) m_instance ??= new Controller();
            return m_instance;
        }
    }

    void InitializeController() => (m_commandMap, m_viewCmdMap) = ([], []);

    public void ExecuteCommand(IMessage message)
    {
        Func<ICommand>? command;
        IView[] views = [];
        lock (m_syncRoot)
        {
            if (!m_commandMap.TryGetValue(message.Name, out command))
                views = [.. m_viewCmdMap.Where(entry => entry.Value.Contains(message.Name)).Select(entry => entry.Key)];
        }
        command?.Invoke().Execute(message);
        foreach (IView view in views) view.OnMessage(message);
    }

    public void RegisterCommand(string name, Func<ICommand> create)
    {
        lock (m_syncRoot) m_commandMap[name] = create;
    }

    public void RemoveCommand(string name)
    {
        lock (m_syncRoot) m_commandMap.Remove(name);
    }

    public bool HasCommand(string name)
    {
        lock (m_syncRoot) return m_commandMap.ContainsKey(name);
    }

    public void RegisterViewCommand(IView view, params string[] names)
    {
        lock (m_syncRoot)
        {
            if (!m_viewCmdMap.TryGetValue(view, out List<string>? subscribed)) m_viewCmdMap[view] = subscribed = [];
            subscribed.AddRange(names.Except(subscribed));
        }
    }

    public void RemoveViewCommand(IView view, params string[] names)
    {
        lock (m_syncRoot)
        {
            if (!m_viewCmdMap.TryGetValue(view, out List<string>? subscribed)) return;
            subscribed.RemoveAll(names.Contains);
            if (subscribed.Count == 0) m_viewCmdMap.Remove(view);
        }
    }
}
