namespace LuaFramework;

/// What managers and views have in common: the way to every manager. Null when it is not registered.
public abstract class Base : Component
{
    protected static AppFacade facade => AppFacade.Instance;

    // The names are those that scripts and other machines know, also where they are misspelt.

    /// The one that was found last, as long as it lives.
    protected static T? Manager<T>(T? last, string name) where T : Component => last.Alive() ?? facade.GetManager<T>(name);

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
