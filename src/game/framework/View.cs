namespace LuaFramework;

public enum PanelGroup { None, Resident, Login, TreeView, SceneMian, SceneBattle }

public interface IView
{
    void OnMessage(IMessage message);
}

/// <summary>Base class of panels that are written in C#, not in Lua.</summary>
public class View : Base, IView
{
    public Widget? UIPanel { get; set; }
    public PanelGroup PanleType { get; private set; }
    /// <summary>Names of the messages that `OnMessage` receives. Set before `Init`.</summary>
    protected List<string>? MessageList { get; set; }
    protected View? child { get; set; }

    public virtual void OnMessage(IMessage message) { }

    public virtual void Init(PanelGroup group)
    {
        PanleType = group;
        RemoveMessage(this, MessageList);
        RegisterMessage(this, MessageList);
    }

    public virtual void Close()
    {
        UIPanel = null;
        child = null;
        Node.Destroy();
    }

    /// <summary>Unsubscribes, however the view was destroyed.</summary>
    protected override void OnDestroy() => RemoveMessage(this, MessageList);
}
