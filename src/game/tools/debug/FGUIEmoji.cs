namespace Game;

/// <summary>Developer log over the match: what the buttons mean, and when they are pressed. Only present where a scene or a test
/// adds it.</summary>
public sealed class FGUIEmoji : Component
{
    public static FGUIEmoji? Instance { get; private set; }

    readonly List<string> messages = [];
    Widget panel = null!;
    ListView messageList = null!;

    public IReadOnlyList<string> Messages => messages;

    protected override void OnCreate()
    {
        Instance = this;
        Node.Add<Canvas>().Sorting = 200;
        panel = Assets.Make("ui://DebugUI/Emoji", Node)!.Require<Widget>();
        messageList = panel.Node.Require<ListView>("list");
        messageList.Render = (row, item) => item.Node.Require<Text>("msg").Value = messages[row];
        panel.Node.Require<Widget>("n19").Clicked = Hide;
        panel.Node.Require<Widget>("n20").Clicked = Clear;
        Hide();
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>Adds a line, and scrolls to it unless the user has scrolled up.</summary>
    public void AddMsg(string text)
    {
        float before = messageList.Scroll.Y;
        bool follows = ToEnd() == before;
        messages.Add(text);
        messageList.Count = messages.Count;
        if (follows) ToEnd();
        else messageList.Scroll = new(0, before);
    }

    float ToEnd()
    {
        messageList.Scroll = new(0, float.MaxValue);
        return messageList.Scroll.Y;
    }

    void Clear()
    {
        messages.Clear();
        messageList.Count = 0;
    }

    public void Show() => panel.Visible = true;
    public void Hide() => panel.Visible = false;
}
