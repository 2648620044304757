namespace LuaFramework;

/// A title, a message and a button that hides both. Whoever has something to say sends "MessageBox" with two texts.
public sealed class MessageBox : View
{
    Text titleText = null!, contentText = null!;

    public override void Init(PanelGroup group)
    {
        MessageList = [NotiConst.Message_Box];
        base.Init(group);
        PanelManager.SetSorting(UIPanel!, 10);
        Node box = Node.Need<Node>("n2");
        (titleText, contentText) = (box.Need<Text>("n9"), box.Need<Text>("n6"));
        box.Need<Widget>("n3").Clicked = () => UIPanel!.Visible = false;
        UIPanel!.Visible = false;
    }

    public override void OnMessage(IMessage message)
    {
        if (message.Name != NotiConst.Message_Box || message.Body is not string[] { Length: > 1 } texts) return;
        titleText.Value = $"[color=#cccccc,#808080]{texts[0]}[/color]";
        contentText.Value = texts[1];
        UIPanel!.Visible = true;
    }
}
