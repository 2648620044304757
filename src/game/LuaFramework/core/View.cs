namespace LuaFramework;

public enum PanelGroup { None, Resident, Login, TreeView, SceneMian, SceneBattle }

public interface IView
{
    void OnMessage(IMessage message);
}

/// A panel with code of its own behind it.
public class View : Base, IView
{
    public Widget? UIPanel { get; set; }
    public PanelGroup PanleType { get; private set; }
    /// The news it hears, listed before Init.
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

    /// However it ends, nobody may call it any more.
    protected override void OnDestroy() => RemoveMessage(this, MessageList);
}
